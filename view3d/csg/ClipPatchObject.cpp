#include "view3d/csg/ClipPatchObject.h"

#include <memory>

#include "foundation/base/StreamBinary.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvClipPatchObject::RTTI{
    "KvClipPatchObject", {&KvTriangulationObject::RTTI}, CreateObject<KvClipPatchObject>};

namespace {

/// Replaces properties that take colours from the vertices by copies that do not.
void IgnoreVertexColors(KvMaterial& material) {
  for (const auto& [attribute, property] : material.GetPropertyMap()) {
    const auto* const phong = dynamic_cast<const KvPropertyPhong*>(property.get());
    if (!phong || !(phong->GetDiffuseMaterialSource() | phong->GetSpecularMaterialSource() |
                    phong->GetAmbientMaterialSource() | phong->GetEmissiveMaterialSource())) {
      continue;
    }
    const auto plain = std::make_shared<KvPropertyPhong>(*phong);
    plain->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_Material);
    plain->SetSpecularMaterialSource(KvPropertyPhong::eSMS_Material);
    plain->SetAmbientMaterialSource(KvPropertyPhong::eAMS_Material);
    plain->SetEmissiveMaterialSource(KvPropertyPhong::eEMS_Material);
    material.SetProperty(attribute, plain);
  }
}

}  // namespace

const KvSceneObject* KvClipPatchObject::FindClippedObject(const KvSceneObject& object) {
  const auto* const patch = dynamic_cast<const KvClipPatchObject*>(&object);
  return patch ? patch->GetClippedObject() : nullptr;
}

int32_t KvClipPatchObject::BeginDraw(Graphics::CDevice& device) {
  if (clippedObject_) takeOverLook(*clippedObject_);
  return KvTriangulationObject::BeginDraw(device);
}

void KvClipPatchObject::takeOverLook(const KvSceneObject& clipped) {
  SetCurrentState(clipped.GetCurrentState());
  SetPickability(clipped.GetPickability());
  GetRenderStates() = clipped.GetRenderStates();
  if (!hasOwnMaterial_) GetCurrentMaterial() = clipped.GetCurrentMaterial();
  if (!clipped.HasVertexColors()) IgnoreVertexColors(GetCurrentMaterial());
}

void KvClipPatchObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvTriangulationObject::Serialize(stream);
}

void KvClipPatchObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvTriangulationObject::Serialize(stream);
  clippedObject_ = nullptr;
}
