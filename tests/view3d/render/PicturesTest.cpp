#include <gtest/gtest.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Picture.h"
#include "tests/view3d/Scenes.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/render/RenderStates.h"
#include "view3d/scenegraph/LightObject.h"

using Geometry::CTriangulation;
using Geometry::EPrimitiveType;

namespace {

CTriangulation Shape(EPrimitiveType type, const CbVector3f& scale, const CbVector3f& place = {}) {
  CTriangulation shape = Geometry::MakePrimitive(type);
  Geometry::Transform(shape, CbMatrix4Rf::CreateScaling(scale) * CbMatrix4Rf::CreateTranslation(place));
  Geometry::IdentifyNormalSets(shape);
  return shape;
}

}  // namespace

TEST(Pictures, RoundPartsAreSmoothAndEdgesHard) {
  CTestScene scene;
  scene.Add(Shape(EPrimitiveType::Cylinder, {2, 2, 2}), KvColorRGBA::c_ORANGE);
  scene.LookFrom({0, 2, 1.5f});
  EXPECT_PICTURE(scene.Draw(), "cylinder");
}

TEST(Pictures, BackFacesHaveTheirOwnColor) {
  CTestScene scene;
  CTriangulation cup = Shape(EPrimitiveType::Cylinder, {2, 2, 2});
  std::vector<bool> lid;
  for (const auto& triangle : cup.GetTriangles()) {
    lid.push_back(std::ranges::all_of(triangle, [&](uint32_t i) { return cup.GetPositions()[i].z > 1.9f; }));
  }
  cup.RemoveTriangles(lid);
  KvTriangulationObject& object = scene.Add(cup, KvColorRGBA::c_ORANGE);
  const auto property = object.GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0);
  static_cast<KvPropertyPhong&>(*property).SetColorDiffuseBackFace(KvColorRGBA::c_ROYALBLUE);
  // Otherwise back faces get ambient light only.
  KvSceneObject* const light = scene.GetSceneGraph().GetSceneObjects().GetLightObjectList().front();
  static_cast<KvLightObject*>(light)->GetLight().SetTwoSidedLighting(true);
  scene.LookFrom({0, 2, 1.5f});
  EXPECT_PICTURE(scene.Draw(), "cup");
}

TEST(Pictures, TwoLightsAddUp) {
  CTestScene scene({80, 80}, false);
  const auto addLight = [&](KvColorRGBA color, const CbVector3f& direction) {
    auto light = std::make_shared<KvLight>(color, KvColorRGBA::c_BLACK, KvColorRGBA::c_BLACK);
    light->SetDirection(direction);
    scene.GetSceneGraph().AppendItem(std::make_unique<KvLightObject>(light));
  };
  addLight(KvColorRGBA::c_RED, {-1, 0, 0.5f});
  addLight(KvColorRGBA::c_LIME, {1, 0, 0.5f});
  scene.Add(Shape(EPrimitiveType::Sphere, {2, 2, 2}), KvColorRGBA::c_WHITE);
  scene.LookFrom({0, 2, 0});
  EXPECT_PICTURE(scene.Draw(), "two_lights");
}

TEST(Pictures, TheFirstEightVisibleLightsShine) {
  CTestScene scene({8, 8}, false);
  KvTriangulationObject& cube = scene.Add(Shape(EPrimitiveType::Cube, {2, 2, 2}), KvColorRGBA::c_WHITE);
  cube.GetCurrentMaterial().SetProperty(0, std::make_shared<KvPropertyPhong>());
  scene.LookFrom({0, 2, 0});
  for (int count = 1; count <= 9; ++count) {
    for (const bool visible : {false, true}) {
      auto light = std::make_shared<KvLight>(KvColorRGBA{0xFF140000}, KvColorRGBA::c_BLACK, KvColorRGBA::c_BLACK);
      light->SetDirection({0, -1, 0});
      scene.GetSceneGraph().AppendItem(std::make_unique<KvLightObject>(light)).SetVisible(visible);
    }
    EXPECT_NEAR(qRed(scene.Draw().pixel(4, 4)), 0x14 * std::min(count, 8), 1) << count;
  }
}

TEST(Pictures, TranslucentPlatesLieInTheirOrderFromBothSides) {
  CTestScene scene;
  scene.Add(Shape(EPrimitiveType::Cube, {2, 0.1f, 2}, {0.6f, 0.5f, 0.6f}), KvColorRGBA::c_RED, 0.5f);
  scene.Add(Shape(EPrimitiveType::Cube, {2, 0.1f, 2}, {0, -0.5f, 0}), KvColorRGBA::c_BLUE, 0.5f);
  scene.Add(Shape(EPrimitiveType::Sphere, {1, 1, 1}), KvColorRGBA::c_WHITE);
  scene.LookFrom({0, 2, 0});
  EXPECT_PICTURE(scene.Draw(), "plates_red_in_front");
  scene.LookFrom({0, -2, 0});
  EXPECT_PICTURE(scene.Draw(), "plates_blue_in_front");
}

TEST(Pictures, ATranslucentWireFrameStandsAroundAModel) {
  CTestScene scene;
  scene.Add(Shape(EPrimitiveType::Sphere, {2, 2, 2}), KvColorRGBA::c_GOLD);
  KvTriangulationObject& volume = scene.Add(Shape(EPrimitiveType::Cube, {3, 3, 3}), KvColorRGBA::c_BLACK, 0.3f);
  volume.GetRenderStates().GetRasterizerState().SetFillMode(Graphics::EFillMode::Wireframe);
  scene.LookFrom({1, 2, 1});
  EXPECT_PICTURE(scene.Draw(), "wire_frame");
}

TEST(Pictures, PartsOutsideTheVolumeAreMarkedWhereverTheEyeIs) {
  CTestScene scene;
  KvTriangulationObject& volume = scene.Add(Shape(EPrimitiveType::Cube, {4, 4, 4}), KvColorRGBA::c_BLACK);
  volume.SetVisible(false);
  auto& marking = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
  marking.SetPenetrationColor({0xFFFF1199});
  marking.SetPenetrationMode(KvEffectPhongPenetration::EPenetrationMode::Outside);
  marking.AddPenetratingObject(volume);
  for (const float x : {-1.0f, 2.0f}) {  // inside, and sticking out
    KvTriangulationObject& ball = scene.Add(Shape(EPrimitiveType::Sphere, {2, 2, 2}, {x, 0, 0}), KvColorRGBA::c_GOLD);
    ball.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &marking);
  }
  KvCamera& camera = scene.camera->GetCamera();
  camera.SetViewParams({0, 9, 0}, {0.5f, 0, 0}, {0, 0, 1});
  camera.SetProjParams(0.8f, 0.1f, 100);
  // The marks are small: their edges may differ, but not all of them.
  EXPECT_PICTURE(scene.Draw(), "marking_from_outside", .differing = 0.003);
  camera.SetEyePt({0, 1.9f, 0});
  camera.SetFOV(2);
  EXPECT_PICTURE(scene.Draw(), "marking_from_inside", .differing = 0.003);
}

TEST(Pictures, TheBackgroundFades) {
  CTestScene scene({40, 40});
  auto& gradient = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
  EXPECT_PICTURE(scene.Draw(), "gradient");
  gradient.SetColors(KvColorRGBA::c_RED, KvColorRGBA::c_LIME, KvColorRGBA::c_BLUE, KvColorRGBA::c_WHITE);
  EXPECT_PICTURE(scene.Draw(), "gradient_four_colors");
}

TEST(Pictures, TextStandsInFront) {
  EnsureGuiApplication();
  CTestScene scene({100, 50});
  scene.Add(Shape(EPrimitiveType::Sphere, {2, 2, 2}), KvColorRGBA::c_GOLD);
  scene.LookFrom({0, 2, 0});
  KvSceneGraph& graph = scene.GetSceneGraph();
  auto& group = graph.AppendControl(std::make_unique<KvSceneControlGroup>());
  group.SetPosition({5, 5});
  auto& label = group.AddControl(std::make_unique<KvSceneControlStatic>());
  label.SetTextFormat({"Arial", 14});
  label.SetText("Height 12.5");
  label.SetTextColor(KvColorRGBA::c_BLACK);
  auto& corner = graph.AppendControl(std::make_unique<KvSceneControlStaticAutoPositioning>());
  corner.SetTextFormat({"Arial", 14});
  corner.SetText("L1");
  corner.SetTextShadow(true);
  corner.SetReferencePosition(KvSceneControlStaticAutoPositioning::EReferencePosition::BottomRight, false);
  // Font versions differ in the edges of letters.
  EXPECT_PICTURE(scene.Draw(), "text", .step = 24, .differing = 0.05);
}

// The letter faces whoever looks from the side that the view is named after.
TEST(Pictures, AnFReadsAsAnFFromEverySide) {
  EnsureGuiApplication();
  const struct {
    const char* name;
    CbVector3f right, up, towardsEye;  // of the reader, in the world
  } cases[] = {
      {"top", {1, 0, 0}, {0, -1, 0}, {0, 0, 1}},   {"front", {1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
      {"back", {-1, 0, 0}, {0, 0, 1}, {0, -1, 0}}, {"right", {0, -1, 0}, {0, 0, 1}, {1, 0, 0}},
      {"left", {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}},
  };
  const CTriangulation letter = Geometry::MakeText("F", "Arial", 10, 1).mesh;
  for (const auto& c : cases) {
    for (const auto projection : {KvCamera::EProjectionMode::Perspective, KvCamera::EProjectionMode::Orthographic}) {
      SCOPED_TRACE(c.name);
      CTestScene scene;
      KvTriangulationObject& object = scene.Add(letter, KvColorRGBA::c_BLACK);
      object.SetTransformation(KvTransformation(CbMatrix4Rf::CreateFromRows(c.right, -c.up, c.towardsEye)));
      scene.camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
      scene.camera->GetCamera().SetViewParams(c.towardsEye, {0, 0, 0}, c.up);
      scene.LookAt(object, 0);
      const QImage picture = scene.Draw();

      QRect ink;
      const auto isInk = [&](int x, int y) { return qGray(picture.pixel(x, y)) < 128; };
      for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
          if (isInk(x, y)) ink |= QRect(x, y, 1, 1);
        }
      }
      const auto isInkAt = [&](double x, double y) {
        return isInk(ink.left() + static_cast<int>(x * ink.width()), ink.top() + static_cast<int>(y * ink.height()));
      };
      EXPECT_GT(ink.height(), ink.width());
      EXPECT_TRUE(isInkAt(0.05, 0.5)) << "stem";
      EXPECT_TRUE(isInkAt(0.05, 0.95)) << "foot of the stem";
      EXPECT_TRUE(isInkAt(0.9, 0.05)) << "upper arm";
      EXPECT_FALSE(isInkAt(0.9, 0.95)) << "nothing below the arms";
      if (HasFailure()) picture.save(QString("F_%1.png").arg(c.name));
    }
  }
}
