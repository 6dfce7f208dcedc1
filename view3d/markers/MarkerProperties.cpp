#include "view3d/markers/MarkerProperties.h"

#include "view3d/render/Material.h"

std::shared_ptr<KvPropertyPhong> MakeDiffuseProperty(KvColorRGBA color) {
  auto property = std::make_shared<KvPropertyPhong>();
  property->SetColorDiffuse(color);
  return property;
}

std::shared_ptr<KvPropertyPhong> MakeMatteProperty(KvColorRGBA color) {
  auto property = MakeDiffuseProperty(color);
  property->SetColorAmbient(KvColorRGBA::c_BLACK);
  property->SetColorSpecular(KvColorRGBA::c_BLACK);
  property->SetColorEmissive(KvColorRGBA::c_BLACK);
  return property;
}

KvPropertyPhong& GetPhongProperty(KvSceneObject& object, KvSceneObject::EObjectState state) {
  KvMaterial& material = object.GetMaterial(state);
  if (!std::dynamic_pointer_cast<KvPropertyPhong>(material.GetProperty(0))) {
    material.SetProperty(0, std::make_shared<KvPropertyPhong>());
  }
  return static_cast<KvPropertyPhong&>(*material.GetProperty(0));
}
