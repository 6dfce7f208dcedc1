#include "view3d/effects/EffectPhongNormalMap.h"

#include <algorithm>

#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/textures/Texture2DProjectedObject.h"

const CbRTTI KvEffectPhongNormalMap::RTTI{
    "KvEffectPhongNormalMap", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongNormalMap>};
const CbRTTI KvEffectPhongNormalMapTangentSpace::RTTI{
    "KvEffectPhongNormalMapTangentSpace", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongNormalMapTangentSpace>};

namespace {

struct SNormalMap {  // block cbPhongNormalMap
  CbMatrix4Rf toTexture[2];
  CbVector3f cameraDirection0;
  float confidenceStart;
  CbVector3f cameraDirection1;
  float confidencePower;
};
static_assert(sizeof(SNormalMap) == 160);

struct STangentSpace {  // block cbNormalMapTangentSpace
  CbVector2f stretchFactor;
  float pad[6] = {};
};

}  // namespace

// Projected maps

KvEffectPhongNormalMap::KvEffectPhongNormalMap()
    : KvEffectPhong("effect phong normal map",
                    {.resource = EEffectResource::NormalMap, .technique = "PhongNormalMap"}) {}

void KvEffectPhongNormalMap::SetNormalMapTexture(uint32_t slot, KvTexture2DProjectedObject* texture) {
  if (slot < textures_.size()) textures_[slot] = texture;
}

KvTexture2DProjectedObject* KvEffectPhongNormalMap::GetTexture(uint32_t slot) const {
  return slot < textures_.size() ? textures_[slot].Get() : nullptr;
}

std::string KvEffectPhongNormalMap::getTechniqueName(const KvSceneObject& object,
                                                     const KvShaderProperty* property) const {
  const auto count = std::ranges::count_if(textures_, [](const auto& texture) { return bool(texture); });
  return KvEffectPhong::getTechniqueName(object, property) + "_" + std::to_string(count);
}

void KvEffectPhongNormalMap::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                                KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  SNormalMap record{.confidenceStart = confidenceStart_, .confidencePower = confidencePower_};
  size_t index = 0;  // a single map is the programs' first, whichever slot holds it
  for (const auto& texture : textures_) {
    if (!texture) continue;
    getEffect()->SetTexture("texNormalMap" + std::to_string(index), texture->GetInitialized(device));
    CbMatrix4Rf toTexture;
    texture->GetTransformation(toTexture);
    record.toTexture[index] = toTexture.GetTransposed();
    (index == 0 ? record.cameraDirection0 : record.cameraDirection1) = texture->GetCamera().GetViewDir();
    ++index;
  }
  setConstants(device, "cbPhongNormalMap", record);
}

// A map in tangent space

KvEffectPhongNormalMapTangentSpace::KvEffectPhongNormalMapTangentSpace()
    : KvEffectPhong("effect phong normal map tangent space",
                    {.resource = EEffectResource::NormalMapTangentSpace, .technique = "PhongNormalMapTangentSpace"}) {}

void KvEffectPhongNormalMapTangentSpace::SetTextureNormalMap(KvTexture2DObject* texture) { texture_ = texture; }

std::string KvEffectPhongNormalMapTangentSpace::getTechniqueName(const KvSceneObject& object,
                                                                 const KvShaderProperty* property) const {
  if (!texture_) return "Phong" + getVertexColorSuffix(object, property);
  // Each pixel is lit by itself: leaving the missing lights out halves the software renderer's time.
  return KvEffectPhong::getTechniqueName(object, property) + (findLights(object).size() <= 1 ? "_OneLight" : "");
}

void KvEffectPhongNormalMapTangentSpace::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object,
                                                            uint32_t attribute, KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  setConstants(device, "cbNormalMapTangentSpace", STangentSpace{.stretchFactor = stretchFactor_});
  if (texture_) getEffect()->SetTexture("texNormalMap", texture_->GetInitialized(device));
}
