#include "view3d/objects/SurfelMaterials.h"

#include "foundation/shapes/SurfelCollection.h"
#include "view3d/effects/EffectPhongSurfel.h"
#include "view3d/effects/PropertyPhongSurfel.h"
#include "view3d/render/Material.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

bool IsLit(const KvSurfelCollectionBase& surfels) {
  return surfels.Has(KvSurfelCollectionBase::ESurfelAttribute::Normal);
}

}  // namespace

std::shared_ptr<KvShaderProperty> MakeSurfelProperty(const KvSurfelCollectionBase& surfels, KvColorRGBA color) {
  const auto property = std::make_shared<KvPropertyPhongSurfel>();
  if (IsLit(surfels)) {
    property->SetColorDiffuse(color);
  } else {
    property->SetColorEmissive(color);
  }
  return property;
}

std::shared_ptr<KvShaderProperty> MakeSurfelProperty(const KvSurfelCollectionBase& surfels) {
  const auto property = std::make_shared<KvPropertyPhongSurfel>();
  if (IsLit(surfels)) {
    property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
  } else {
    property->SetEmissiveMaterialSource(KvPropertyPhong::eEMS_VertexColor);
  }
  return property;
}

void UseSurfelEffect(KvSceneGraph& graph, KvSceneObject& object, const std::shared_ptr<KvShaderProperty>& property) {
  auto& effect = graph.AppendViewItem(std::make_unique<KvEffectPhongSurfel>());
  for (uint32_t state = 0; state < KvSceneObject::c_stateCount; ++state) {
    KvMaterial& material = object.GetMaterial(static_cast<KvSceneObject::EObjectState>(state));
    material.SetShader(0, &effect);
    material.SetProperty(0, property);
  }
}
