#include "view3d/objects/SceneContent.h"

#include "view3d/cameras/CameraObject.h"
#include "view3d/effects/ShaderProperty.h"
#include "view3d/objects/LightObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

KvLightObject& Kv3DView::AppendCameraLight(KvSceneGraph& graph, bool twoSided) {
  constexpr KvColorRGBA c_white = KvColorRGBA::c_WHITE;
  auto light = std::make_shared<KvLight>(c_white, c_white, c_white);
  light->SetCameraLight(true);
  light->SetDirection({0, 0, 1});
  light->SetTwoSidedLighting(twoSided);
  auto& object = graph.AppendItem(std::make_unique<KvLightObject>(std::move(light)));
  object.SetName("light");
  return object;
}

KvCameraObject& Kv3DView::AppendCamera(KvD3DScene& scene, KvCamera::EProjectionMode projection) {
  auto& cameras = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvGroupObject>());
  cameras.SetName("cameras");
  auto& object = cameras.AppendItem(std::make_unique<KvCameraObject>(projection, KvCamera::EViewMode::FrontAbove));
  object.SetName("camera");
  scene.SetActiveCamera("camera", nullptr, true);
  return object;
}

void Kv3DView::SetPhongColor(KvPropertyPhong& property, KvColorRGBA color) {
  const auto darker = [](KvColorRGBA c, float part) {
    return KvColorRGBA::InterpolateRGB(c, KvColorRGBA::c_BLACK, part);
  };
  const KvColorRGBA inverse{(~color.value & 0x00FFFFFF) | 0xFF000000};
  property.SetColorEmissive(KvColorRGBA::c_BLACK);
  property.SetColorAmbient(darker(color, 0.75f));
  property.SetColorDiffuse(darker(color, 0.25f));
  property.SetColorSpecular(darker(inverse, 0.5f));
  property.SetPower(120);
}

std::shared_ptr<KvPropertyPhong> Kv3DView::MakePhongProperty(KvColorRGBA color) {
  auto property = std::make_shared<KvPropertyPhong>();
  SetPhongColor(*property, color);
  return property;
}
