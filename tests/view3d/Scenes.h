#pragma once

#include <gtest/gtest.h>

#include <QImage>
#include <memory>
#include <string>
#include <vector>

#include "foundation/graphics/Device.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

/// Writes down what an object tells its observers.
class CMessages : public KvObserver {
 public:
  explicit CMessages(KvObservable& sender) { Observe(sender); }
  std::vector<EMessage> Take() { return std::exchange(messages_, {}); }
  void Update(KvObservable&, EMessage message, void*) override { messages_.push_back(message); }

 private:
  std::vector<EMessage> messages_;
};

/// Phong without light: only the emissive colour shows, so that a picture can be foretold exactly.
inline std::shared_ptr<KvPropertyPhong> MakeUnlitProperty(KvColorRGBA color) {
  auto property = MakePhongProperty(KvColorRGBA::c_BLACK);
  property->SetColorDiffuseBackFace(KvColorRGBA::c_BLACK);
  property->SetColorSpecular(KvColorRGBA::c_BLACK);
  property->SetColorEmissive(color);
  property->SetOpacity(color.GetFloats()[3]);
  return property;
}

/// A small scene without a window, with a camera and its light. A failed frame fails the test.
class CTestScene : public KvD3DScene {
 public:
  explicit CTestScene(QSize size = {80, 80}, bool withLight = true)
      : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Test") {
    SetWindowVisibilityIgnored(true);
    Create(static_cast<uint32_t>(size.width()), static_cast<uint32_t>(size.height()));
    camera = &AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Front);
    if (!withLight) GetSceneGraph().GetSceneObjects().RemoveAllLights();
  }

  KvTriangulationObject& Add(Geometry::CTriangulation mesh, KvColorRGBA color, float opacity = 1) {
    auto& object = GetSceneGraph().AppendItem(
        std::make_unique<KvTriangulationObject>(std::make_shared<Geometry::CTriangulation>(std::move(mesh))));
    auto property = MakePhongProperty(color);
    property->SetOpacity(opacity);
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
    return object;
  }

  /// In exactly that colour from every side, whatever the light; its alpha is the opacity.
  KvTriangulationObject& AddUnlit(Geometry::CTriangulation mesh, KvColorRGBA color) {
    KvTriangulationObject& object = Add(std::move(mesh), color);
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakeUnlitProperty(color));
    return object;
  }

  /// From the eye towards the middle of all scene objects, with z up or, looking along z, y.
  void LookFrom(const CbVector3f& eye) {
    const bool alongZ = eye.x == 0 && eye.y == 0;
    camera->GetCamera().SetViewParams(eye, {0, 0, 0}, alongZ ? CbVector3f{0, -1, 0} : CbVector3f{0, 0, 1});
    LookAt(GetSceneGraph().GetSceneObjects(), 0);
  }

  QImage Draw() {
    EXPECT_TRUE(Render());
    return GetPicture();
  }

  KvCameraObject* camera;
};
