#include "view3d/effects/EffectPhongAmbientOcclusion.h"

const CbRTTI KvEffectPhongAmbientOcclusionBase::RTTI{"KvEffectPhongAmbientOcclusionBase"};
const CbRTTI KvEffectPhongAmbientOcclusion::RTTI{"KvEffectPhongAmbientOcclusion",
                                                 {&KvEffectPhongAmbientOcclusionBase::RTTI, &KvEffectPhong::RTTI},
                                                 CreateObject<KvEffectPhongAmbientOcclusion>};
const CbRTTI KvEffectPhongAmbientOcclusionTexture2D::RTTI{
    "KvEffectPhongAmbientOcclusionTexture2D",
    {&KvEffectPhongAmbientOcclusionBase::RTTI, &KvEffectPhongTexture2D::RTTI},
    CreateObject<KvEffectPhongAmbientOcclusionTexture2D>};

std::string KvEffectPhongAmbientOcclusionBase::nameTechnique(const std::string& family, const KvSceneObject& object,
                                                             const std::string& vertexColorSuffix) {
  const Graphics::CVertexDeclaration* const vertices = object.GetVertexDeclaration();
  return vertices ? family + (vertices->HasElement(c_occlusion) ? "AO" : "") + vertexColorSuffix : "";
}

// Without a picture

KvEffectPhongAmbientOcclusion::KvEffectPhongAmbientOcclusion()
    : KvEffectPhong("effect phong ambient occlusion",
                    {.resource = EEffectResource::AmbientOcclusion, .technique = "Phong"}) {}

std::string KvEffectPhongAmbientOcclusion::getTechniqueName(const KvSceneObject& object,
                                                            const KvShaderProperty* property) const {
  return nameTechnique("Phong", object, getVertexColorSuffix(object, property));
}

void KvEffectPhongAmbientOcclusion::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object,
                                                       uint32_t attribute, KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  setConstants(device, "cbAmbientOcclusion", getOcclusionConstants());
}

// With a picture

KvEffectPhongAmbientOcclusionTexture2D::KvEffectPhongAmbientOcclusionTexture2D()
    : KvEffectPhongTexture2D("effect phong ambient occlusion texture 2d", EEffectResource::AmbientOcclusion) {}

std::string KvEffectPhongAmbientOcclusionTexture2D::getTechniqueName(const KvSceneObject& object,
                                                                     const KvShaderProperty* property) const {
  return GetTexture2D() ? nameTechnique("PhongTexture2D", object, getVertexColorSuffix(object, property)) : "";
}

void KvEffectPhongAmbientOcclusionTexture2D::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object,
                                                                uint32_t attribute, KvShaderProperty* property) {
  KvEffectPhongTexture2D::setEffectConstants(device, object, attribute, property);
  setConstants(device, "cbAmbientOcclusion", getOcclusionConstants());
}
