// Draws a golden ball into ball.png, without a window or a display.

#include <foundation/shapes/Primitive.h>
#include <view3d/objects/TriangulationObject.h>
#include <view3d/render/D3DScene.h>
#include <view3d/render/Material.h>
#include <view3d/render/ShaderProperty.h>
#include <view3d/scenegraph/SceneGraph.h>
#include <view3d/tools/StandardScene.h>

int main() {
  KvD3DScene scene(std::make_unique<IMessageDisplayer>(), "Ball");
  if (!scene.Create(320, 240)) return 1;
  AddLightAndCamera(scene, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::FrontAbove);
  auto mesh = std::make_shared<Geometry::CTriangulation>(Geometry::MakePrimitive(Geometry::EPrimitiveType::Sphere));
  auto& ball = scene.GetSceneGraph().AppendItem(std::make_unique<KvTriangulationObject>(mesh));
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(KvColorRGBA::c_GOLD));
  scene.LookAt(ball, 0.2f);
  scene.SetWindowVisibilityIgnored(true);
  if (!scene.Render()) return 1;
  scene.SaveScreenshot("ball.png", Graphics::EImageFileFormat::Png);
}
