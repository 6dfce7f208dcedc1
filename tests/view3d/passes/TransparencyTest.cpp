#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Scenes.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/passes/EffectTransparencyDepthPeelingMRT.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/render/TransparencyManager.h"

namespace {

using ERenderer = KvTransparencyManager::ETransparencyRenderer;
constexpr ERenderer c_renderers[] = {ERenderer::WeightedAverage, ERenderer::DepthPeelingMRT, ERenderer::DepthPeelingSRT,
                                     ERenderer::LinkedLists};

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

  KvEffectTransparency* Use(ERenderer renderer) {
    KvTransparencyManager& manager = *scene.GetSceneGraph().GetTransparencyManager();
    manager.SetTransparencyRenderer(renderer);
    return manager.GetTransparencyEffect();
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
  peeling->SetMaxPassesCount(1000000);
  EXPECT_EQ(peeling->GetMaxPassesCount(), 64u);
  peeling->SetMaxPassesCount(3);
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

// The stencil counts both red plates, but they make one layer.
TEST_F(TransparencyTest, CoincidingFacesLetNothingShineThroughAnOpaqueObject) {
  for (const float z : {2.0f, 2.0f}) AddPlate(z, c_red, 0.5f);
  AddPlate(1, c_green, 1);
  for (const float z : {0.0f, 1.0f}) AddPlate(z, c_blue, 0.5f);
  for (const ERenderer renderer : {ERenderer::DepthPeelingMRT, ERenderer::DepthPeelingSRT}) {
    Use(renderer);
    ExpectMiddle(Blend({{c_green, 1}, {c_red, 0.5f}}));
  }
  Graphics::CDevice& device = *scene.GetDevice();
  device.SetTarget(*device.GetTargets().colors[0], nullptr);  // without depths nothing is hidden
  ExpectMiddle(Blend({{c_green, 1}, {c_blue, 0.5f}, {c_blue, 0.5f}, {c_red, 0.5f}}));
}

TEST_F(TransparencyTest, WorksWithoutARenderer) {
  Use(ERenderer::None);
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
  for (const ERenderer renderer : c_renderers) {
    Use(renderer);
    ExpectMiddle(Blend({{c_red, 0.5f}, {c_green, 0.5f}}));
  }
}

/// What the renderer should make of a ray's hits, on white.
KvColorRGBA Foretell(ERenderer renderer, std::span<const RayCheck::SHit> hits) {
  const auto opaque = std::ranges::find_if(hits, [](const auto& hit) { return hit.color.GetAlpha() == 255; });
  const KvColorRGBA background = opaque == hits.end() ? KvColorRGBA::c_WHITE : opaque->color;
  const std::span layers(hits.begin(), opaque);
  if (renderer == ERenderer::LinkedLists || layers.empty()) return RayCheck::Blend(layers, background);
  if (renderer != ERenderer::WeightedAverage) {
    return RayCheck::Blend(layers.first(std::min<size_t>(layers.size(), 4)), background);
  }
  CbVector3f colors;
  float opacities = 0;
  for (const RayCheck::SHit& hit : layers) {
    const auto [r, g, b, a] = hit.color.GetFloats();
    colors += CbVector3f{r, g, b} * a;
    opacities += a;
  }
  colors = colors / opacities;
  const auto count = float(layers.size());
  return KvColorRGBA::InterpolateRGB(KvColorRGBA::ConvertToUInt32(colors.x, colors.y, colors.z, 1), background,
                                     std::pow(1 - opacities / count, count));
}

TEST_F(TransparencyTest, EachRendererFollowsItsFormulaWithCrossingSheets) {
  const struct {
    KvColorRGBA color;
    float z, tilt;
  } sheets[] = {{{0x80FF0000}, 0.5f, 0.5f},  {{0x4000C000}, -0.9f, 0.1f}, {{0xB00000FF}, 0.6f, -0.4f},
                {{0x60FFFF00}, 1.5f, 0.05f}, {{0xFF404040}, 0, 0.9f},     {{0x90FF00FF}, -1.5f, -0.1f},
                {{0x3000FFFF}, 2, -0.15f}};
  const Geometry::CTriangulation sheet({{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
  KvCamera& camera = scene.camera->GetCamera();
  camera.SetScaling(0.06f);
  RayCheck::CWorld world;
  float shift = -0.9f;
  for (const auto& [color, z, tilt] : sheets) {
    const CbMatrix4Rf place = CbMatrix4Rf::CreateScaling({1.3f, color.GetAlpha() == 255 ? 0.4f : 1.3f, 1}) *
                              CbMatrix4Rf::CreateRotation({0.2f, 1, 0}, tilt) *
                              CbMatrix4Rf::CreateTranslation({shift, shift / 2, z});
    shift += 0.3f;
    scene.AddUnlit(sheet, color).SetTransformation(KvTransformation(place));
    world.Add(sheet, place, color);
    camera.SetMode(
        camera.IsPerspective() ? KvCamera::EProjectionMode::Orthographic : KvCamera::EProjectionMode::Perspective,
        KvCamera::EViewMode::Keep);
    for (const ERenderer renderer : c_renderers) {
      Use(renderer);
      const QImage expected =
          world.Paint(RayCheck::ViewOf(camera), [&](const auto&, auto hits) { return Foretell(renderer, hits); });
      const int step = renderer == ERenderer::WeightedAverage ? 2 : renderer == ERenderer::LinkedLists ? 3 : 4;
      EXPECT_TRUE(RayCheck::Matches(scene.Draw(), expected, {.step = step}))
          << "renderer " << int(renderer) << ", z " << z;
    }
  }
}

TEST_F(TransparencyTest, ASceneCanBeReadBackWhateverItsRenderer) {
  for (const ERenderer renderer : c_renderers) {
    Use(renderer);
    KvSceneGraph read;
    EXPECT_TRUE(Load(read, Store(scene.GetSceneGraph()))) << int(renderer);
  }
  const auto getPeeling = [](KvSceneGraph& graph) -> KvEffectTransparencyDepthPeeling& {
    return dynamic_cast<KvEffectTransparencyDepthPeeling&>(*graph.GetTransparencyManager()->GetTransparencyEffect());
  };
  KvSceneGraph written, read;
  getPeeling(written).SetMaxPassesCount(9);
  Load(read, Store(written));
  EXPECT_EQ(getPeeling(read).GetMaxPassesCount(), 9u);

  KvEffectTransparencyDepthPeelingMRT peeling;
  peeling.SetMaxPassesCount(7);
  ExpectSoundStoredForm(peeling);
  EXPECT_THROW(Load(peeling, Store(peeling).chopped(4) + QByteArray::fromHex("41000000")), CbException);
}

TEST_F(TransparencyTest, AViewportWithAnOffsetShowsTheSameThere) {
  AddPlate(2, c_green, 0.5f);
  AddPlate(1, c_red, 0.5f).SetTranslation({1, 0.5f, 0});
  for (const ERenderer renderer : c_renderers) {
    Use(renderer);
    scene.GetDevice()->SetViewport({0, 0, 40, 40});
    const QImage atOrigin = scene.Draw().copy(0, 0, 40, 40);
    scene.GetDevice()->SetViewport({37, 22, 40, 40});
    EXPECT_TRUE(RayCheck::Matches(scene.Draw().copy(37, 22, 40, 40), atOrigin)) << int(renderer);
    EXPECT_EQ(scene.GetDevice()->GetViewport().x, 37);
  }
}

TEST_F(TransparencyTest, ListsThatOverflowSpoilNoOtherPixelAndNoLaterFrame) {
  Use(ERenderer::LinkedLists);
  AddPlate(0, c_red, 0.5f).SetTranslation({0, 1.4f, 0});
  const QImage before = scene.Draw();
  auto& pile = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  for (int i = 0; i < 30; ++i) {  // each over half of the picture, the other half
    KvTriangulationObject& plate = AddPlate(0, c_blue, 0.1f);
    plate.SetScaling(3);
    plate.SetTranslation({0, -3, float(i) / 10});
    plate.MoveTo(pile);
  }
  const QImage full = scene.Draw();
  int incomplete = 0;
  for (int i = 0; i < 80 * 80; ++i) {  // any fragment may be missing, but none may show up elsewhere
    const QPoint at(i % 80, i / 80);
    const QRgb pixel = full.pixel(at);
    if (at.y() < 40) {
      ASSERT_TRUE(qRed(pixel) == qGreen(pixel) && qBlue(pixel) == 255) << i;
      incomplete += qRed(pixel) > 20;
    } else {
      ASSERT_TRUE(pixel == before.pixel(at) || pixel == KvColorRGBA::c_WHITE.value) << i;
    }
  }
  EXPECT_GT(incomplete, 0);
  pile.SetVisible(false);
  EXPECT_EQ(scene.Draw(), before);
}

TEST_F(TransparencyTest, ListsOfALargePictureFitTheDevice) {
  Use(ERenderer::LinkedLists);
  AddPlate(1, c_red, 0.5f);
  scene.OnSize(1920, 1080);
  EXPECT_NEAR(qGreen(scene.Draw().pixel(960, 540)), 127, 2);
}

}  // namespace
