#include "view3d/effects/EffectTextureDepth.h"

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/StateDescriptions.h"

const CbRTTI KvEffectTextureDepth::RTTI{"KvEffectTextureDepth", {&KvEffect::RTTI}, CreateObject<KvEffectTextureDepth>};

namespace {

struct STextureDepth {  // block cbTextureDepth
  CbMatrix4Rf worldViewProj;
};

}  // namespace

KvEffectTextureDepth::KvEffectTextureDepth() : KvEffect("effect texture depth") {
  SetEffectResource(EEffectResource::TextureDepth);
}

bool KvEffectTextureDepth::begin(Graphics::CDevice& device) {
  if (!prepare(device)) return false;
  device.SetRasterizer({.cullMode = cullMode_});
  SetTechnique("TextureDepth");
  return true;
}

void KvEffectTextureDepth::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                      KvShaderProperty* property) {
  if (object && begin(device)) KvEffect::DrawShader(device, object, attribute, property);
}

void KvEffectTextureDepth::DrawShader(Graphics::CDevice& device, KvSceneObject* object, KvShaderProperty* property) {
  if (object && begin(device)) KvEffect::DrawShader(device, object, property);
}

void KvEffectTextureDepth::setEffectConstants(Graphics::CDevice& device, KvSceneObject&, uint32_t, KvShaderProperty*) {
  setConstants(device, "cbTextureDepth",
               STextureDepth{device.GetTransformForShader(Graphics::ETransform::WorldViewProjection)});
}

void KvEffectTextureDepth::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffect::Serialize(stream);
}

void KvEffectTextureDepth::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffect::Serialize(stream);
  SetEffectResource(EEffectResource::TextureDepth);
  cullMode_ = Graphics::ECullMode::Back;
}
