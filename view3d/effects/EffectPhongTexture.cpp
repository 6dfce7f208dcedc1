#include "view3d/effects/EffectPhongTexture.h"

#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "view3d/textures/Texture2DProjectedObject.h"
#include "view3d/textures/Texture3DObject.h"

using Graphics::ETextureFilter;
using Graphics::ETextureWrapMode;

const CbRTTI KvEffectPhongTexture2D::RTTI{
    "KvEffectPhongTexture2D", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongTexture2D>};
const CbRTTI KvEffectPhongTexture3D::RTTI{
    "KvEffectPhongTexture3D", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongTexture3D>};

namespace {

struct STexture2D {  // block cbTexture2D
  CbMatrix4Rf toTexture;
  ETextureFilter minFilter, magFilter;
  int32_t mipFilter = 0;
  ETextureWrapMode addressU, addressV;
  uint32_t borderColor;
  float uTexelOffset, vTexelOffset;
};
static_assert(sizeof(STexture2D) == 96);

struct STexture3D {  // block cbTexture3D
  CbMatrix4Rf toTexture;
  ETextureFilter minFilter, magFilter;
  int32_t mipFilter = 0;
  ETextureWrapMode addressU, addressV, addressW;
  uint32_t borderColor;
  uint32_t pad = 0;
};
static_assert(sizeof(STexture3D) == 96);

uint32_t GetBorderColor(const KvTextureObject& texture) {
  return texture.HasBorderColor() ? texture.GetBorderColor().value : 0;
}

}  // namespace

// Pictures

KvEffectPhongTexture2D::KvEffectPhongTexture2D(const QString& name, EEffectResource resource)
    : KvEffectPhong(name, {.resource = resource, .technique = "PhongTexture2D"}) {}

void KvEffectPhongTexture2D::SetTexture2D(KvTexture2DObject* texture) { texture_ = texture; }

std::string KvEffectPhongTexture2D::getTechniqueName(const KvSceneObject& object,
                                                     const KvShaderProperty* property) const {
  if (!texture_) return "";
  if (!texture_->IsKindOf(KvTexture2DProjectedObject::RTTI)) return KvEffectPhong::getTechniqueName(object, property);
  return "PhongTexture2DProjected" + getVertexColorSuffix(object, property);
}

void KvEffectPhongTexture2D::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                                KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  if (!texture_) return;
  getEffect()->SetTexture("tex_2D", texture_->GetInitialized(device));
  CbMatrix4Rf toTexture;
  if (const auto* const projected = dynamic_cast<const KvTexture2DProjectedObject*>(texture_.Get())) {
    projected->GetTransformation(toTexture);
  }
  setConstants(device, "cbTexture2D",
               STexture2D{.toTexture = toTexture.GetTransposed(),
                          .minFilter = texture_->GetFilter(),
                          .magFilter = texture_->GetFilter(),
                          .addressU = texture_->GetWrapMode(),
                          .addressV = texture_->GetWrapMode(),
                          .borderColor = GetBorderColor(*texture_),
                          .uTexelOffset = 0.5f / static_cast<float>(texture_->GetTexWidth()),
                          .vTexelOffset = 0.5f / static_cast<float>(texture_->GetTexHeight())});
}

// Voxels

KvEffectPhongTexture3D::KvEffectPhongTexture3D()
    : KvEffectPhong("effect phong texture 3d",
                    {.resource = EEffectResource::Texture3D, .technique = "PhongTexture3D"}) {}

void KvEffectPhongTexture3D::SetTexture3D(KvTexture3DProjectedObject* texture) { texture_ = texture; }

std::string KvEffectPhongTexture3D::getTechniqueName(const KvSceneObject& object,
                                                     const KvShaderProperty* property) const {
  return texture_ ? KvEffectPhong::getTechniqueName(object, property)
                  : "Phong" + getVertexColorSuffix(object, property);
}

void KvEffectPhongTexture3D::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                                KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  if (!texture_) return;
  getEffect()->SetTexture("tex_3D", texture_->GetInitialized(device));
  CbMatrix4Rf toTexture;
  texture_->GetTransformation(toTexture);
  setConstants(device, "cbTexture3D",
               STexture3D{.toTexture = toTexture.GetTransposed(),
                          .minFilter = texture_->GetFilter(),
                          .magFilter = texture_->GetFilter(),
                          .addressU = texture_->GetWrapMode(),
                          .addressV = texture_->GetWrapMode(),
                          .addressW = texture_->GetWrapMode(),
                          .borderColor = GetBorderColor(*texture_)});
}
