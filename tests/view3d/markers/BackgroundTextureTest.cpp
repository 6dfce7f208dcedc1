#include <gtest/gtest.h>

#include "tests/support/Meshes.h"
#include "tests/view3d/Placed.h"
#include "view3d/effects/EffectPhongTexture.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/markers/BillboardObject.h"

namespace {

/// 100 x 100 texels whose red counts the columns and whose green the rows.
std::unique_ptr<KvTexture2DObject> MakeRamps() {
  QImage picture(100, 100, QImage::Format_ARGB32);
  for (int i = 0; i < 100 * 100; ++i) picture.setPixel(i % 100, i / 100, qRgb(i % 100, i / 100, 0));
  return std::make_unique<KvTexture2DObject>(picture);
}

void ExpectTexel(const QImage& picture, QPoint pixel, QPoint texel) {
  EXPECT_NEAR(qRed(picture.pixel(pixel)), texel.x(), 1.5) << pixel.x() << " " << pixel.y();
  EXPECT_NEAR(qGreen(picture.pixel(pixel)), texel.y(), 1.5) << pixel.x() << " " << pixel.y();
}

TEST(BackgroundTexture, FollowsTheViewportBehindTheObjects) {
  CTestScene scene({100, 100});
  auto& background = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvBackgroundTextureObject>(MakeRamps()));
  EXPECT_EQ(scene.Draw(), background.GetTexture2DObject()->GetTexels());

  scene.OnSize(200, 100);
  ExpectTexel(scene.Draw(), {199, 0}, {99, 0});
  background.SetPreserverAspectRatioTexture(true);
  ExpectTexel(scene.Draw(), {0, 0}, {0, 25});
  ExpectTexel(scene.GetPicture(), {199, 99}, {99, 74});
  scene.OnSize(50, 100);
  ExpectTexel(scene.Draw(), {0, 99}, {25, 99});

  scene.AddUnlit(TestMeshes::MakeBall(1), KvColorRGBA::c_BLUE);
  scene.LookFrom({0, 1, 0});
  EXPECT_EQ(scene.Draw().pixel(25, 50), KvColorRGBA::c_BLUE.value);
  background.SetDepth(0);
  ExpectTexel(scene.Draw(), {25, 50}, {50, 50});
}

TEST(BackgroundTexture, CanBePlacedMovedAndTintedAndOutliveItsTexture) {
  CTestScene scene({100, 100});
  auto& texture = scene.GetSceneGraph().AppendViewItem(MakeRamps());
  auto& background = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvBackgroundTextureObject>(texture));
  background.SetPosition({10, 20}, {60, 70});
  background.SetTranslation({30, 5, 0});
  ExpectTexel(scene.Draw(), {10, 69}, {0, 99});
  EXPECT_EQ(scene.GetPicture().pixel(9, 69), KvColorRGBA::c_WHITE.value);
  background.SetUseTransformation(true);
  background.SetColor(KvColorRGBA::c_LIME);
  ExpectTexel(scene.Draw(), {89, 74}, {0, 99});
  scene.GetSceneGraph().RemoveItem(texture);
  EXPECT_EQ(scene.Draw().pixel(89, 74), KvColorRGBA::c_WHITE.value);
}

TEST(Billboard, FacesTheCameraFromEverySideInATurnedGroup) {
  for (const auto projection : c_projections) {
    CTestScene scene({100, 100});
    KvCamera& camera = scene.camera->GetCamera();
    auto& group = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
    const CbMatrix4Rf ofGroup = Place(group, {1, 3, 2}, 1.3f, {-1, 0.5f, -2});
    auto& billboard = group.AppendItem(std::make_unique<KvBillboardTexturedObject>());
    billboard.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_RED));
    billboard.SetScaling(CbVector2f{2, 1});
    billboard.SetPosition({1, 2, 3});
    const CbVector3f pivot{1, -1, 0.5f};
    scene.camera->SetRotationPivot(pivot);
    camera.SetMode(projection, KvCamera::EViewMode::Keep);
    camera.SetScaling(0.15f);
    for (const auto& [eye, isOrigin] : {std::pair{CbVector3f{30, 10, 20}, false}, {{-10, -35, -5}, true}}) {
      camera.SetViewParams(eye, {0, 0, 0}, {0, 0, 1});
      billboard.SetUsePositionAsOrigin(isOrigin);
      const CbVector3f away = -eye.GetNormalized(), right = Cross({0, 0, 1}, away).GetNormalized(),
                       up = Cross(away, right);
      RayCheck::CWorld world;
      world.Add(TestMeshes::MakeBox({-2, -1, 0}, {2, 1, 1e-3f}),
                CbMatrix4Rf::CreateFromRows(
                    right, up, away, isOrigin ? ofGroup.TransformPoint({1, 2, 3}) : pivot + right - up * 2 + away * 3),
                KvColorRGBA::c_RED);
      EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(RayCheck::ViewOf(camera))));
    }
    camera.SetViewParams({0, 0, 5}, {0, 0, 0}, {0, 0, 1});
    EXPECT_THROW(billboard.DrawGeometry(*scene.GetDevice(), 0), KvExceptionNotInvertible);
  }
}

TEST(Billboard, ShowsItsTextureUpright) {
  CTestScene scene({100, 100});
  KvSceneGraph& graph = scene.GetSceneGraph();
  auto& effect = graph.AppendViewItem(std::make_unique<KvEffectPhongTexture2D>());
  effect.SetTexture2D(&graph.AppendViewItem(MakeRamps()));
  auto& billboard = graph.AppendItem(std::make_unique<KvBillboardTexturedObject>());
  const auto white = std::make_shared<KvPropertyPhong>();
  white->SetColorSpecular(KvColorRGBA::c_BLACK);
  billboard.GetCurrentMaterial().SetProperty(0, white);
  billboard.GetCurrentMaterial().SetShader(0, &effect);
  KvCamera& camera = scene.camera->GetCamera();
  camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
  camera.SetViewParams({3, 4, 5}, {0, 0, 0}, {0, 0, 1});
  camera.SetScaling(0.02f);
  const QImage picture = scene.Draw();
  EXPECT_GT(qRed(picture.pixel(90, 10)), 5 * qGreen(picture.pixel(90, 10)));
  EXPECT_GT(qGreen(picture.pixel(10, 90)), 5 * qRed(picture.pixel(10, 90)));

  billboard.SetRotation(CbMatrix4Rf::CreateRotation({1, 3, 2}, 1.3f));
  EXPECT_TRUE(RayCheck::Matches(scene.Draw(), picture)) << "also as bright when the object is turned";
}

}  // namespace
