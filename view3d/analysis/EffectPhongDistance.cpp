#include "view3d/analysis/EffectPhongDistance.h"

#include <utility>

#include "foundation/base/ColorMap.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/render/Constants.h"
#include "view3d/scenegraph/VisualTransforms.h"
#include "view3d/textures/ColorMapTextureObject.h"

const CbRTTI KvEffectPhongDistance::RTTI{
    "KvEffectPhongDistance", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongDistance>};

namespace {

struct SDistance {  // block cbDistance
  CbMatrix4Rf localToTexture[2], localToCamera[2];
  CbVector2f texelOffset[2];
  float shift = 0, scale = 0;
  float depthRange[2] = {};
};
static_assert(sizeof(SDistance) == 288);

}  // namespace

KvEffectPhongDistance::KvEffectPhongDistance()
    : KvEffectPhong("effect phong distance", {.resource = EEffectResource::Distance, .technique = "PhongDistance"}) {}

void KvEffectPhongDistance::SetDepthTexture(uint32_t slot, KvTextureDepthObject* texture) {
  if (slot < depthTextures_.size()) depthTextures_[slot] = texture;
}

KvTextureDepthObject* KvEffectPhongDistance::GetDepthTexture(uint32_t slot) const {
  return slot < depthTextures_.size() ? depthTextures_[slot].Get() : nullptr;
}

void KvEffectPhongDistance::SetColorMapTexture(KvColorMapTextureObject* texture) { colorMap_ = texture; }

void KvEffectPhongDistance::UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms) {
  visualTransforms_ = std::move(transforms);
  isFull_ = false;
}

void KvEffectPhongDistance::UpdateVisualTransformsFull() {
  visualTransforms_ = nullptr;
  isFull_ = true;
}

void KvEffectPhongDistance::DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                                       KvShaderProperty* property) {
  if (!object) return;
  for (const auto& texture : depthTextures_) {
    if (texture) texture->Draw(device, false);
  }
  if (colorMap_) colorMap_->GetInitialized(device);
  KvEffectPhong::DrawShader(device, object, attribute, property);
}

std::vector<KvTextureDepthObject*> KvEffectPhongDistance::getPresentDepthTextures() const {
  std::vector<KvTextureDepthObject*> present;
  if (!colorMap_ || !colorMap_->Get()) return present;
  for (const auto& texture : depthTextures_) {
    if (texture && texture->Get()) present.push_back(texture.Get());
  }
  return present;
}

std::string KvEffectPhongDistance::getTechniqueName(const KvSceneObject& object,
                                                    const KvShaderProperty* property) const {
  return KvEffectPhong::getTechniqueName(object, property) + "_" + std::to_string(getPresentDepthTextures().size());
}

void KvEffectPhongDistance::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                               KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  const std::vector<KvTextureDepthObject*> textures = getPresentDepthTextures();
  if (textures.empty()) return;

  SDistance record;
  const CbMatrix4Rf world =
      KvVisualTransforms::ComputeCoordTransformLocalToWorld(object, visualTransforms_.get(), isFull_);
  for (size_t i = 0; i < textures.size(); ++i) {
    const KvCamera& camera = textures[i]->GetCamera();
    const CbMatrix4Rf toCamera = world * camera.GetViewMatrix();
    getEffect()->SetTexture("texDepth" + std::to_string(i), textures[i]->Get());
    record.localToTexture[i] = (toCamera * camera.GetProjMatrix()).GetTransposed();
    record.localToCamera[i] =
        (toCamera * CbMatrix4Rf::CreateTranslation({0, 0, -camera.GetNearPlane()})).GetTransposed();
    record.depthRange[i] = camera.GetFarPlane() - camera.GetNearPlane();
    record.texelOffset[i] = {1 / static_cast<float>(textures[i]->GetWidth()),
                             1 / static_cast<float>(textures[i]->GetHeight())};
  }

  const KvColorTable& table = *colorMap_->GetColorTable();
  const auto width = static_cast<float>(colorMap_->GetWidth());
  getEffect()->SetTexture("texColorMap", colorMap_->Get());
  record.shift = -table.GetMin();
  record.scale = (width / (width + 2) + 1 / width) * Kv3DView::GetRangeScale(table.GetMin(), table.GetMax());
  setConstants(device, "cbDistance", record);
}
