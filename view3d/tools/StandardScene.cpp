#include "view3d/tools/StandardScene.h"

#include <map>

#include "view3d/cameras/CameraObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/SceneGraph.h"

KvCameraObject& AddLightAndCamera(KvD3DScene& scene, KvCamera::EProjectionMode projection, KvCamera::EViewMode view) {
  auto light = std::make_shared<KvLight>(KvColorRGBA::c_WHITE, KvColorRGBA::c_WHITE, KvColorRGBA::c_WHITE);
  light->SetCameraLight(true);
  light->SetDirection({0, 0, 1});
  scene.GetSceneGraph().AppendItem(std::make_unique<KvLightObject>(std::move(light))).SetName("light");

  auto& cameras = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvGroupObject>());
  cameras.SetName("cameras");
  auto& camera = cameras.AppendItem(std::make_unique<KvCameraObject>(projection, view));
  camera.SetName("camera");
  camera.SetVisible(false);
  camera.GetCamera().SetNearPlane(0.01f);
  scene.SetActiveCamera("camera", nullptr, true);
  return camera;
}

void SetCameraPreset(KvCamera& camera, ECameraPreset preset) {
  struct SView {
    CbVector3f eye;
    CbVector3f up{0, 0, 1};
  };
  static const std::map<ECameraPreset, SView> views{
      {ECameraPreset::Default, {.eye = {0, 2.5f, 1}}},
      {ECameraPreset::Top, {.eye = {0, 0, 1}, .up = {0, -1, 0}}},
      {ECameraPreset::Bottom, {.eye = {0, 0, -1}, .up = {0, 1, 0}}},
      {ECameraPreset::Front, {.eye = {0, 1, 0}}},
      {ECameraPreset::Back, {.eye = {0, -1, 0}}},
      {ECameraPreset::Left, {.eye = {-1, 0, 0}}},
      {ECameraPreset::Right, {.eye = {1, 0, 0}}},
  };
  const SView& view = views.at(preset);
  camera.SetViewParams(view.eye, {0, 0, 0}, view.up);
}

void SetPhongColor(KvPropertyPhong& property, KvColorRGBA color) {
  const auto darken = [](KvColorRGBA c, float amount) {
    return KvColorRGBA::InterpolateRGB(c, KvColorRGBA::c_BLACK, amount);
  };
  property.SetColorEmissive(KvColorRGBA::c_BLACK);
  property.SetColorAmbient(darken(color, 0.75f));
  property.SetColorDiffuse(darken(color, 0.25f));
  property.SetColorSpecular(darken({color.value ^ 0x00FFFFFF}, 0.5f));
  property.SetPower(120);
}

std::shared_ptr<KvPropertyPhong> MakePhongProperty(KvColorRGBA color) {
  auto property = std::make_shared<KvPropertyPhong>();
  SetPhongColor(*property, color);
  return property;
}
