#include "view3d/effects/EffectPhong.h"

#include "view3d/render/Constants.h"
#include "view3d/render/ShaderProperty.h"

using Kv3DView::RGBAToVector4;
using Kv3DView::RGBToVector3;

const CbRTTI KvEffectPhong::RTTI{"KvEffectPhong", {&KvEffect::RTTI}, CreateObject<KvEffectPhong>};

KvEffectPhong::KvEffectPhong(const QString& name)
    : KvEffectPhong(name, {.resource = EEffectResource::Phong, .technique = "Phong", .hasVertexAlpha = true}) {}

KvEffectPhong::KvEffectPhong(const QString& name, const SFamily& family)
    : KvEffectLit(name, family.resource), family_(family) {}

std::string KvEffectPhong::getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const {
  return family_.technique + getVertexColorSuffix(object, property);
}

std::string KvEffectPhong::getVertexColorSuffix(const KvSceneObject& object, const KvShaderProperty* property) const {
  if (!requiresVertexColoring(property, object)) return "";
  return family_.hasVertexAlpha && property->UsesVertexColorAlpha() ? "VCMultAlpha" : "VC";
}

void KvEffectPhong::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                       KvShaderProperty* property) {
  KvEffectLit::setEffectConstants(device, object, attribute, property);
  static const KvPropertyPhong c_default;
  const auto* const own = dynamic_cast<const KvPropertyPhong*>(property);
  const KvPropertyPhong& phong = own ? *own : c_default;
  setMaterialConstants(device, {.diffuse = RGBAToVector4(phong.GetColorDiffuse()),
                                .diffuseBackFace = RGBToVector3(phong.GetColorDiffuseBackFace()),
                                .hasSpecular = phong.GetColorSpecular() != KvColorRGBA::c_BLACK,
                                .specular = RGBToVector3(phong.GetColorSpecular()),
                                .power = phong.GetPower(),
                                .ambient = RGBToVector3(phong.GetColorAmbient()),
                                .emissive = RGBToVector3(phong.GetColorEmissive())});
}
