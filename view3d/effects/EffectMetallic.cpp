#include "view3d/effects/EffectMetallic.h"

#include "view3d/render/Constants.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvEffectMetallic::RTTI{"KvEffectMetallic", {&KvEffect::RTTI}, CreateObject<KvEffectMetallic>};

namespace {

struct SMetal {  // block cbMetal
  float gamma, intensity, satination, contrast, intensityBackface;
  float pad[3] = {};
};

}  // namespace

void KvEffectMetallic::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                          KvShaderProperty* property) {
  KvEffectLit::setEffectConstants(device, object, attribute, property);
  static const KvPropertyMetallic c_default;
  const auto* const own = dynamic_cast<const KvPropertyMetallic*>(property);
  const KvPropertyMetallic& metal = own ? *own : c_default;
  setMaterialConstants(device, {.diffuse = Kv3DView::RGBAToVector4(metal.GetColorDiffuse()),
                                .specular = Kv3DView::RGBToVector3(metal.GetColorSpecular())});
  setConstants(device, "cbMetal",
               SMetal{.gamma = metal.GetSpecularGamma(),
                      .intensity = metal.GetSpecularIntensity(),
                      .satination = metal.GetSpecularSatination(),
                      .contrast = metal.GetSpecularContrast(),
                      .intensityBackface = metal.GetSpecularIntensityBackface()});
}
