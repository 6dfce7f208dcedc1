#include <gtest/gtest.h>

#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/render/TransparencyManager.h"

namespace {

/// Unlit plates, one above the other, seen from above.
class TransparencyTest : public testing::Test {
 protected:
  TransparencyTest() {
    KvCamera& camera = scene.camera->GetCamera();
    camera.SetViewParams({0, 0, 50}, {0, 0, 0}, {0, -1, 0});
    camera.SetProjParams(0.1f, 1, 100);
  }

  KvTriangulationObject& AddPlate(float z, KvColorRGBA color, float opacity) {
    Geometry::CTriangulation plate({{-1, -1, z}, {1, -1, z}, {1, 1, z}, {-1, 1, z}}, {{0, 1, 2}, {0, 2, 3}});
    KvTriangulationObject& object = scene.Add(std::move(plate), color, opacity);
    auto property = std::make_shared<KvPropertyPhong>();
    property->SetColorDiffuse(KvColorRGBA::c_BLACK);
    property->SetColorSpecular(KvColorRGBA::c_BLACK);
    property->SetColorEmissive(color);
    property->SetOpacity(opacity);
    object.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
    return object;
  }

  /// Each plate over what lies below it.
  static CbVector3f Blend(std::initializer_list<std::pair<KvColorRGBA, float>> fromBelow) {
    CbVector3f sum{1, 1, 1};
    for (const auto& [color, opacity] : fromBelow) {
      const auto [r, g, b, a] = color.GetFloats();
      sum = sum * (1 - opacity) + CbVector3f{r, g, b} * opacity;
    }
    return sum * 255;
  }

  void ExpectMiddle(const CbVector3f& expected) {
    const QRgb pixel = scene.Draw().pixel(40, 40);
    EXPECT_NEAR(qRed(pixel), expected.x, 3);  // rounded once per layer
    EXPECT_NEAR(qGreen(pixel), expected.y, 3);
    EXPECT_NEAR(qBlue(pixel), expected.z, 3);
  }

  CTestScene scene{{80, 80}, false};
};

const KvColorRGBA c_red = KvColorRGBA::c_RED, c_green = KvColorRGBA::c_LIME, c_blue = KvColorRGBA::c_BLUE;

TEST_F(TransparencyTest, BlendsByDepthWhateverTheOrder) {
  AddPlate(3, c_blue, 0.5f);
  AddPlate(1, c_red, 0.7f);
  AddPlate(2, c_green, 0.4f);
  ExpectMiddle(Blend({{c_red, 0.7f}, {c_green, 0.4f}, {c_blue, 0.5f}}));
  AddPlate(2.5f, c_red, 1);
  ExpectMiddle(Blend({{c_red, 1}, {c_blue, 0.5f}}));
}

TEST_F(TransparencyTest, ShowsAsManyLayersAsItMay) {
  auto* const peeling = dynamic_cast<KvEffectTransparencyDepthPeelingSRT*>(
      scene.GetSceneGraph().GetTransparencyManager()->GetTransparencyEffect());
  ASSERT_TRUE(peeling);
  AddPlate(1, c_red, 0.5f);
  AddPlate(2, c_green, 0.5f);
  AddPlate(3, c_blue, 0.5f);
  peeling->SetMaxPassesCount(2);
  ExpectMiddle(Blend({{c_green, 0.5f}, {c_blue, 0.5f}}));
  peeling->SetMaxPassesCount(0);
  ExpectMiddle(Blend({}));
  peeling->SetMaxPassesCount(3);
  ExpectMiddle(Blend({{c_red, 0.5f}, {c_green, 0.5f}, {c_blue, 0.5f}}));
  scene.OnSize(100, 90);
  EXPECT_EQ(scene.Draw().size(), QSize(100, 90));
}

TEST_F(TransparencyTest, TriesAgainWhenThereWasNoRoomForTheLayers) {
  AddPlate(1, c_red, 0.5f);
  Graphics::CDevice& device = *scene.GetDevice();
  const Graphics::CViewport viewport = device.GetViewport();
  device.SetViewport({0, 0, 1e6f, 1});  // no texture is as wide
  EXPECT_FALSE(scene.Render());
  device.SetViewport(viewport);
  ExpectMiddle(Blend({{c_red, 0.5f}}));
}

TEST_F(TransparencyTest, ShowsTheFarSideThroughTransparentVertexColors) {
  Geometry::CTriangulation box = TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1});
  box.GetOrCreate(Geometry::Attributes::Color).assign(box.GetVertexCount(), {0x80FFFFFF});
  auto property = std::make_shared<KvPropertyPhong>();
  property->SetColorEmissive(c_red);
  property->SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColorAlpha);
  scene.Add(std::move(box), c_red).GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, property);
  ExpectMiddle(Blend({{c_red, 0.5f}, {c_red, 0.5f}}));
}

TEST_F(TransparencyTest, WorksWithoutARenderer) {
  scene.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(
      KvTransparencyManager::ETransparencyRenderer::None);
  AddPlate(1, c_red, 0.5f);
  AddPlate(2, c_green, 0.5f);
  ExpectMiddle(Blend({{c_red, 0.5f}, {c_green, 0.5f}}));
}

TEST_F(TransparencyTest, DrawsLinesOnceOutsideTheLayers) {
  AddPlate(1, c_red, 0.5f);
  auto polyline = std::make_shared<KvPolyline3D>();
  polyline->AppendVertexTail({-1, 0, 2});
  polyline->AppendVertexTail({1, 0, 2});
  auto& line = scene.GetSceneGraph().AppendItem(std::make_unique<KvPolylineObject>(polyline));
  const auto property = line.GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0);
  static_cast<KvPropertyPhong&>(*property).SetColorDiffuse(c_green);
  property->SetOpacity(0.5f);
  ExpectMiddle(Blend({{c_red, 0.5f}, {c_green, 0.5f}}));
}

}  // namespace
