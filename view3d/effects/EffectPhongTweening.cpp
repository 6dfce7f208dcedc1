#include "view3d/effects/EffectPhongTweening.h"

#include <algorithm>

#include "view3d/render/ShaderProperty.h"

const CbRTTI KvEffectPhongTweening::RTTI{
    "KvEffectPhongTweening", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongTweening>};

namespace {

struct STweening {  // block cbTweening
  float factor;
  float pad[7] = {};
};

}  // namespace

KvEffectPhongTweening::KvEffectPhongTweening()
    : KvEffectPhong("effect phong tweening", {.resource = EEffectResource::Tweening, .technique = "PhongTweening"}) {}

void KvEffectPhongTweening::SetTweeningFactor(float factor) { factor_ = factor > 0 ? std::min(factor, 1.0f) : 0.0f; }

std::string KvEffectPhongTweening::getTechniqueName(const KvSceneObject& object,
                                                    const KvShaderProperty* property) const {
  if (!dynamic_cast<const KvPropertyPhong*>(property)) return "";
  const Graphics::CVertexDeclaration* const vertices = object.GetVertexDeclaration();
  const bool blendsColors = requiresVertexColoring(property, object) && vertices && vertices->HasElement(c_targetColor);
  return KvEffectPhong::getTechniqueName(object, property) + (blendsColors ? "ColorInterp" : "");
}

void KvEffectPhongTweening::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                               KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  setConstants(device, "cbTweening", STweening{.factor = factor_});
}
