#include "view3d/effects/EffectPhongSurfel.h"

#include "foundation/graphics/VertexDeclaration.h"
#include "view3d/effects/PropertyPhongSurfel.h"
#include "view3d/effects/SurfelSource.h"
#include "view3d/render/Constants.h"

const CbRTTI KvEffectPhongSurfel::RTTI{
    "KvEffectPhongSurfel", {&KvEffectPhong::RTTI}, CreateObject<KvEffectPhongSurfel>};

namespace {

struct SSurfel {  // block cbPhongSurfel
  CbVector4f backColor;
  float diameter;  // in the object's space; added to that of the vertex
  float shiftFactor;
  float pad[2] = {};
};

bool HasElement(const KvSceneObject& object, uint32_t usage) {
  const Graphics::CVertexDeclaration* const vertices = object.GetVertexDeclaration();
  return vertices && vertices->FindUsage(usage);
}

}  // namespace

KvEffectPhongSurfel::KvEffectPhongSurfel(const QString& name)
    : KvEffectPhong(name, {.resource = EEffectResource::Surfel, .technique = "PhongSurfel"}) {}

std::string KvEffectPhongSurfel::getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const {
  return dynamic_cast<const ISurfelSource*>(&object) ? KvEffectPhong::getTechniqueName(object, property) : "";
}

bool KvEffectPhongSurfel::requiresVertexColoring(const KvShaderProperty* property, const KvSceneObject& object) const {
  const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property);
  const bool glows =
      phong && phong->GetEmissiveMaterialSource() != 0 && !HasElement(object, Graphics::VertexUsage::Normal);
  return (glows && object.HasVertexColors()) || KvEffectPhong::requiresVertexColoring(property, object);
}

KvColorRGBA KvEffectPhongSurfel::getBackColor(const KvShaderProperty* property) const {
  const auto* const surfel = dynamic_cast<const KvPropertyPhongSurfel*>(property);
  return surfel ? surfel->GetColorDiffuseBackFace() : KvColorRGBA::c_BLACK;
}

void KvEffectPhongSurfel::setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                             KvShaderProperty* property) {
  KvEffectPhong::setEffectConstants(device, object, attribute, property);
  const auto* const source = dynamic_cast<const ISurfelSource*>(&object);
  const auto* const surfel = dynamic_cast<const KvPropertyPhongSurfel*>(property);
  const bool needsDiameter = source && !HasElement(object, Graphics::VertexUsage::PointSize);
  setConstants(device, "cbPhongSurfel",
               SSurfel{.backColor = Kv3DView::RGBAToVector4(getBackColor(property)),
                       .diameter = needsDiameter ? 2 * source->GetDefaultRadius() : 0,
                       .shiftFactor = surfel ? surfel->GetShiftFactor() : 0});
}
