#include "view3d/render/ShaderProperty.h"

#include <cmath>

const CbRTTI KvShaderProperty::RTTI{"KvShaderProperty"};
const CbRTTI KvPropertyPhong::RTTI{
    "KvPropertyPhong", {&KvShaderProperty::RTTI}, CreateObject<KvPropertyPhong>, CloneObject<KvPropertyPhong>};
const CbRTTI KvPropertyMetallic::RTTI{
    "KvPropertyMetallic", {&KvShaderProperty::RTTI}, CreateObject<KvPropertyMetallic>, CloneObject<KvPropertyMetallic>};

void KvShaderProperty::SetOpacity(float opacity) { opacity_ = opacity > 0 ? std::min(opacity, 1.0f) : 0.0f; }

KvColorRGBA KvShaderProperty::withOpacity(KvColorRGBA color) const {
  return {(color.value & 0x00FFFFFFu) | uint32_t(KvColorRGBA::ConvertToUInt8(opacity_)) << 24};
}

void KvShaderProperty::readOpacity(CbStreamReadBinary& stream) {
  const float opacity = stream.Read<float>();
  SetOpacity(std::isnan(opacity) ? 1.0f : opacity);
}

KvColorRGBA KvPropertyPhong::GetColorDiffuseBackFace() const {
  return withOpacity(diffuseBackFace_.value == 0 ? diffuse_ : diffuseBackFace_);
}

bool KvPropertyPhong::UsesVertexColorAlpha() const {
  const uint32_t source = GetDiffuseMaterialSource();
  return source == eDMS_VertexColorAlpha || source == eDMS_VertexColorAlpha2;
}

void KvPropertyPhong::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  stream.Write(GetOpacity());
  for (const KvColorRGBA color : {diffuse_, diffuseBackFace_, ambient_, specular_, emissive_}) {
    stream.Write(color.value);
  }
  stream.Write(power_);
  stream.Write(sources_);
}

void KvPropertyPhong::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(2);
  if (version == 0) stream.Read<uint32_t>();
  readOpacity(stream);
  diffuse_ = {stream.Read<uint32_t>()};
  diffuseBackFace_ = {version == 2 ? stream.Read<uint32_t>() : 0};
  ambient_ = {stream.Read<uint32_t>()};
  specular_ = {stream.Read<uint32_t>()};
  emissive_ = {stream.Read<uint32_t>()};
  power_ = stream.Read<float>();
  sources_ = stream.Read<uint32_t>();
}

void KvPropertyMetallic::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  stream.Write(GetOpacity());
  stream.Write(diffuse_);
  stream.Write(specular_);
  for (const float value : {gamma_, intensity_, intensityBackface_, satination_, contrast_}) stream.Write(value);
}

void KvPropertyMetallic::Serialize(CbStreamReadBinary& stream) {
  if (stream.ReadAndCompareVersion(1) == 0) stream.Read<uint32_t>();
  readOpacity(stream);
  diffuse_ = stream.Read<KvColorRGBA>();
  specular_ = stream.Read<KvColorRGBA>();
  for (float* const value : {&gamma_, &intensity_, &intensityBackface_, &satination_, &contrast_}) {
    *value = stream.Read<float>();
  }
}
