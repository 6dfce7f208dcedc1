#include "foundation/graphics/StateDescriptions.h"

#include "foundation/base/StreamChecks.h"

namespace Graphics {
namespace {

constexpr uint32_t c_version = 0;

template <class T>
void WriteCode(CbStreamWriteBinary& stream, T code) {
  stream.Write(static_cast<uint32_t>(code));
}

template <class T>
T ReadCode(CbStreamReadBinary& stream, T highest) {
  return ReadInRange(stream, T{1}, highest, "Unknown render state.");
}

void WriteFace(CbStreamWriteBinary& stream, const SStencilFace& face) {
  WriteCode(stream, face.fail);
  WriteCode(stream, face.depthFail);
  WriteCode(stream, face.pass);
  WriteCode(stream, face.function);
}

SStencilFace ReadFace(CbStreamReadBinary& stream) {
  SStencilFace face;
  face.fail = ReadCode(stream, EStencilOperation::Decrement);
  face.depthFail = ReadCode(stream, EStencilOperation::Decrement);
  face.pass = ReadCode(stream, EStencilOperation::Decrement);
  face.function = ReadCode(stream, EComparisonFunction::Always);
  return face;
}

}  // namespace

void CRasterizerStateDesc::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(c_version);
  WriteCode(stream, fillMode);
  WriteCode(stream, cullMode);
  stream.Write(depthClamp);
}

void CRasterizerStateDesc::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(c_version);
  fillMode = stream.Read<uint32_t>() == uint32_t(EFillMode::Wireframe) ? EFillMode::Wireframe : EFillMode::Solid;
  cullMode = ReadCode(stream, ECullMode::Back);
  depthClamp = stream.Read<bool>();
}

CBlendStateDesc CBlendStateDesc::CreateBlending(EBlend source, EBlend destination, EBlend sourceAlpha,
                                                EBlend destinationAlpha) {
  CBlendStateDesc desc;
  desc.enabled = true;
  desc.source = source;
  desc.destination = destination;
  desc.sourceAlpha = sourceAlpha;
  desc.destinationAlpha = destinationAlpha;
  return desc;
}

void CBlendStateDesc::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(c_version);
  stream.Write(enabled);
  WriteCode(stream, source);
  WriteCode(stream, destination);
  WriteCode(stream, operation);
  WriteCode(stream, sourceAlpha);
  WriteCode(stream, destinationAlpha);
  WriteCode(stream, operationAlpha);
  stream.Write(writeMask);
}

void CBlendStateDesc::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(c_version);
  enabled = stream.Read<bool>();
  source = ReadCode(stream, EBlend::SourceAlphaSaturated);
  destination = ReadCode(stream, EBlend::SourceAlphaSaturated);
  operation = ReadCode(stream, EBlendOp::Maximum);
  sourceAlpha = ReadCode(stream, EBlend::SourceAlphaSaturated);
  destinationAlpha = ReadCode(stream, EBlend::SourceAlphaSaturated);
  operationAlpha = ReadCode(stream, EBlendOp::Maximum);
  writeMask = stream.Read<uint8_t>();
}

void CDepthStencilStateDesc::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(c_version);
  stream.Write(depthEnabled);
  stream.Write(depthWrite);
  WriteCode(stream, depthFunction);
  stream.Write(stencilEnabled);
  stream.Write(stencilReadMask);
  stream.Write(stencilWriteMask);
  WriteFace(stream, front);
  WriteFace(stream, back);
}

void CDepthStencilStateDesc::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(c_version);
  depthEnabled = stream.Read<bool>();
  depthWrite = stream.Read<bool>();
  depthFunction = ReadCode(stream, EComparisonFunction::Always);
  stencilEnabled = stream.Read<bool>();
  stencilReadMask = stream.Read<uint8_t>();
  stencilWriteMask = stream.Read<uint8_t>();
  front = ReadFace(stream);
  back = ReadFace(stream);
}

}  // namespace Graphics
