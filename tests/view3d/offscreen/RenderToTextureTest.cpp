#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <cmath>
#include <numbers>

#include "foundation/graphics/Resources.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Placed.h"
#include "tests/view3d/offscreen/Shapes.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/markers/BackgroundTextureObject.h"
#include "view3d/markers/LabelObject.h"
#include "view3d/offscreen/RenderSceneObjectToTexture.h"
#include "view3d/offscreen/SceneGraphZoomObject.h"
#include "view3d/render/TransparencyManager.h"

namespace {

constexpr QSize c_textureSize{64, 48};
constexpr QRgb c_sky = KvColorRGBA::c_LIGHTSKYBLUE.value, c_red = KvColorRGBA::c_RED.value;

class CRenderer : public KvRenderSceneObjectToTexture {
 public:
  using KvRenderSceneObjectToTexture::copyTextureToBitmap;
  using KvRenderSceneObjectToTexture::KvRenderSceneObjectToTexture;
  using KvRenderSceneObjectToTexture::setCameraParameters;

  void onPrepare(Graphics::CDevice&) override { ++renderings; }
  void onRender(Graphics::CDevice&, bool transparentPass) override {
    if (fails && transparentPass) throw CbException("Drawing fails on purpose.");
  }

  int renderings = 0;
  bool fails = false;
};

class RenderToTextureTest : public testing::Test {
 protected:
  QImage DrawTexture() {
    renderer.Update();
    scene.Draw();
    return texture.GetTexels();
  }
  int CountInTexture(QRgb color) {
    const QImage picture = DrawTexture();
    const auto* const texels = reinterpret_cast<const QRgb*>(picture.constBits());
    return int(std::count(texels, texels + picture.width() * picture.height(), color));
  }
  /// The ray check of the letter in that place, seen from above with +x up and filling a fifth more than the height.
  QImage Foretell(const CbMatrix4Rf& place, KvColorRGBA color) {
    const KvBoundingSphere sphere = scene.object.GetBoundingSphere().Transform(place);
    const float fov = 0.3926991f, distance = sphere.GetRadius() / 1.2f / std::tan(fov / 2);
    RayCheck::CWorld world;
    world.Add(MakeLetterF(), place, color);
    return world.Paint(
        {sphere.GetCenter() + CbVector3f{0, 0, distance}, sphere.GetCenter(), {1, 0, 0}, c_textureSize, fov},
        [](const auto&, auto hits) { return RayCheck::Blend(hits, {c_sky}); });
  }

  CPlacedScene scene{KvCamera::EProjectionMode::Orthographic, MakeLetterF()};
  KvSceneObjectList objects{&scene.object};
  std::vector<CbMatrix4Rf> transformations;
  std::vector<const KvMaterial*> materials;
  std::vector<bool> visibilities;
  KvTexture2DObject& texture = scene.AddToView<KvTexture2DObject>(
      c_textureSize.width(), c_textureSize.height(), Graphics::EFormat::Color, KvTexture2DObject::EUsage::RenderTarget);
  CRenderer& renderer =
      scene.AddToView<CRenderer>(objects, texture, CRenderer::SOverrides{&transformations, &materials, &visibilities});
};

TEST_F(RenderToTextureTest, ShowsTheObjectWhereItStandsInTheWorld) {
  EXPECT_TRUE(RayCheck::Matches(DrawTexture(), Foretell(scene.world, {c_red})));
  const CbVector3f middle = renderer.GetDeviceCoordinates(scene.object.GetWorldBoundingSphere().GetCenter());
  EXPECT_NEAR(middle.x, 0.5, 1e-4);
  EXPECT_NEAR(middle.y, 0.5, 1e-4);

  renderer.MoveTo(scene.father);  // whose transformation must not count twice
  renderer.SetIgnoreTransformation(true);
  EXPECT_TRUE(RayCheck::Matches(DrawTexture(), Foretell(scene.father.GetLocalXform(), {c_red})));

  KvMaterial blue;
  blue.SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_BLUE));
  materials = {&blue};
  renderer.SetUseShaderAndProperties(true);
  transformations = {CbMatrix4Rf::CreateRotation({1, 0, 0}, 1)};
  const CbMatrix4Rf place = scene.object.GetLocalXform() * transformations[0] * scene.father.GetLocalXform();
  EXPECT_TRUE(RayCheck::Matches(DrawTexture(), Foretell(place, KvColorRGBA::c_BLUE)));
  materials = {&blue, &blue};
  EXPECT_TRUE(RayCheck::Matches(DrawTexture(), Foretell(place, {c_red})));
}

TEST_F(RenderToTextureTest, EqualsALitWindowWithThatCamera) {
  scene.object.GetCurrentMaterial().SetProperty(0, MakePhongProperty(KvColorRGBA::c_GOLD));
  renderer.SetCameraEye({1, 2, 1});
  renderer.SetCameraUp({0, 0, 1});
  renderer.SetBackgroundColor(KvColorRGBA::c_WHITE);
  const QImage offscreen = DrawTexture();
  scene.OnSize(c_textureSize.width(), c_textureSize.height());
  renderer.setCameraParameters(scene.camera->GetCamera());
  EXPECT_TRUE(RayCheck::Matches(offscreen, scene.Draw()));

  const QTemporaryDir folder;
  EXPECT_EQ(renderer.copyTextureToBitmap(folder.filePath("f"), Graphics::EImageFileFormat::Bmp), offscreen);
  EXPECT_EQ(QImage(folder.filePath("f")).pixel(32, 24), offscreen.pixel(32, 24));
  renderer.SetGradient(KvColorRGBA::c_BLUE, KvColorRGBA::c_LIME);
  EXPECT_GT(qBlue(DrawTexture().pixel(0, 0)), 245);
  EXPECT_GT(qGreen(texture.GetTexels().pixel(0, 47)), 245);
}

TEST_F(RenderToTextureTest, DrawsOnceUnlessSomethingAsksForMore) {
  const auto countRenderings = [&] {
    renderer.renderings = 0;
    scene.Draw();
    scene.Draw();
    return renderer.renderings;
  };
  EXPECT_EQ(countRenderings(), 1);
  scene.OnSize(50, 60);
  EXPECT_EQ(countRenderings(), 1);
  texture.ResetSize(100, 90);
  EXPECT_EQ(countRenderings(), 1);
  EXPECT_EQ(texture.GetTexels().pixel(99, 89), c_sky);
  renderer.SetDrawOnce(false);
  renderer.MoveTo(scene.father);
  EXPECT_EQ(countRenderings(), 2);
  renderer.SetSceneObject(&scene.father);  // which holds the renderer itself
  EXPECT_GT(CountInTexture(c_red), 0);
  renderer.SetSceneObject(&scene.object);
  scene.father.RemoveItem(scene.object);
  EXPECT_EQ(CountInTexture(c_sky), 100 * 90);
}

TEST_F(RenderToTextureTest, OverridesVisibilityAndTransparency) {
  const int whole = CountInTexture(c_red);
  ASSERT_GT(whole, 300);
  scene.object.SetVisible(false);
  EXPECT_EQ(CountInTexture(c_red), whole);
  objects = {&scene.father};
  EXPECT_EQ(CountInTexture(c_red), whole) << "an invisible member";
  objects = {&scene.object};
  visibilities = {true};
  scene.object.SetVisible(0, false);
  EXPECT_EQ(CountInTexture(c_red), 0);
  renderer.SetIgnoreVisibilityAttributes(true);
  EXPECT_EQ(CountInTexture(c_red), whole);
  visibilities = {};
  EXPECT_EQ(CountInTexture(c_red), 0) << "the list has switched ignoring off";

  scene.object.SetVisible(true);
  scene.object.GetCurrentMaterial().GetProperty(0)->SetOpacity(0.5f);
  EXPECT_EQ(CountInTexture(c_red), 0);
  EXPECT_EQ(CountInTexture(c_sky), c_textureSize.width() * c_textureSize.height() - whole);
  renderer.SetIgnoreTransparency(true);
  EXPECT_EQ(CountInTexture(c_red), whole);

  scene.object.GetCurrentMaterial().SetProperty(0, nullptr);
  const auto& shared = scene.GetSceneGraph().GetDefaultProperty(KvSceneObject::eOS_Normal);
  const QImage opaque = DrawTexture();
  shared->SetOpacity(0.5f);
  EXPECT_TRUE(DrawTexture() == opaque) << "translucent through the scene's default property";
  EXPECT_EQ(shared->GetOpacity(), 0.5f);
}

TEST_F(RenderToTextureTest, ShowsAnObjectOfAnotherScene) {
  const QImage expected = DrawTexture();
  CTestScene other;
  other.Add(MakeLetterF(), KvColorRGBA::c_BLUE);
  scene.object.MoveTo(other.GetSceneGraph().GetSceneObjects());
  scene.object.SetTransformation(KvTransformation(scene.world));
  other.LookFrom({0, 0, 20});
  const QImage picture = other.Draw();
  EXPECT_TRUE(RayCheck::Matches(DrawTexture(), Foretell(scene.world, {c_red})));
  EXPECT_EQ(texture.GetTexels(), expected);
  EXPECT_EQ(other.Draw(), picture);
}

TEST_F(RenderToTextureTest, StaysDueWhileAWorkerHoldsTheData) {
  const auto manager = std::make_shared<KvDataManager>();
  auto& model = scene.father.AppendItem(std::make_unique<KvTriangulationObject>(
      std::make_shared<KvNode>("", manager, std::make_shared<Geometry::CTriangulation>(MakeLetterF()))));
  model.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_BLUE));
  objects = {&model};
  {
    const CLockedElsewhere worker(*manager);
    scene.Draw();
  }
  scene.Draw();
  EXPECT_GT(CountPixels(texture.GetTexels(), KvColorRGBA::c_BLUE), 300);
}

TEST_F(RenderToTextureTest, ACSGProductKeepsItsHole) {
  auto& product = scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
  scene.AddUnlit(TestMeshes::MakeBox({-3, -3, -1}, {3, 3, 1}), {c_red}).MoveTo(product);
  KvTriangulationObject& drill = scene.AddUnlit(TestMeshes::MakeBox({-1, -1, -2}, {1, 1, 2}), KvColorRGBA::c_BLUE);
  drill.MoveTo(product);
  product.SetComplemented(drill, true);
  product.EnableCSG(true);
  objects = {&product};
  const QImage picture = DrawTexture();
  EXPECT_EQ(picture.pixel(32, 24), c_sky);
  EXPECT_EQ(picture.pixel(44, 24), c_red);
}

TEST_F(RenderToTextureTest, LeavesTheWindowAsItWasAlsoAfterAnException) {
  scene.object.GetCurrentMaterial().GetProperty(0)->SetOpacity(0.5f);
  KvTriangulationObject& hidden = scene.AddUnlit(TestMeshes::MakeBall(20), KvColorRGBA::c_LIME);
  hidden.SetVisible(false);
  renderer.SetVisible(false);
  const QImage before = scene.Draw();
  const auto manager = scene.GetSceneGraph().GetTransparencyManager();

  objects.push_back(&hidden);
  const KvMaterial plain;
  materials = {&plain, nullptr};
  transformations = {CbMatrix4Rf::CreateTranslation({9, 9, 9})};
  renderer.SetUseShaderAndProperties(true);
  renderer.SetDrawOnce(false);
  renderer.SetVisible(true);
  EXPECT_EQ(scene.Draw(), before);
  renderer.fails = true;
  EXPECT_FALSE(scene.Render());
  renderer.SetVisible(false);
  EXPECT_EQ(scene.Draw(), before);
  EXPECT_EQ(scene.GetSceneGraph().GetActiveCameraObject(), scene.camera);
  EXPECT_EQ(scene.GetSceneGraph().GetTransparencyManager(), manager);
  EXPECT_TRUE(scene.GetSceneGraph().IsClippingAllowed());
}

/// Centre and diameter of the blue disc within the rectangle.
std::pair<QPointF, double> MeasureMark(const QImage& picture, const QRect& rectangle) {
  QPointF sum;
  double area = 0;
  for (int y = rectangle.top(); y <= rectangle.bottom(); ++y) {
    for (int x = rectangle.left(); x <= rectangle.right(); ++x) {
      const double share = 1 - qGreen(picture.pixel(x, y)) / 255.0;
      sum += QPointF(x + 0.5, y + 0.5) * share;
      area += share;
    }
  }
  return {sum / area, 2 * std::sqrt(area / std::numbers::pi)};
}

TEST(ZoomObject, EnlargesWhatIsAtTheMidPosition) {
  for (const auto projection : c_projections) {
    CTestScene scene({401, 300});
    scene.SetBackgroundColor(KvColorRGBA::c_WHITE);
    KvCamera& camera = scene.camera->GetCamera();
    camera.SetMode(projection, KvCamera::EViewMode::Keep);
    camera.SetViewParams({0, 700, 0}, {0, 0, 0}, {0, 0, 1});
    camera.SetProjParams(0.4f, 10, 2000);
    camera.SetScaling(0.9f);
    const QPoint mid(260, 200);
    const RayCheck::SRay ray = RayCheck::ViewOf(camera).GetRay(mid);
    const float radius = 6, distance = 700;
    scene.AddUnlit(TestMeshes::MakeBall(radius, 48), KvColorRGBA::c_BLUE)
        .SetTranslation(ray.origin + ray.direction * distance);

    auto& zoom = scene.GetSceneGraph().AppendItem(std::make_unique<KvSceneGraphZoomObject>(scene));
    zoom.SetRenderCrosshair(false);  // too early
    zoom.Init(scene.GetSceneGraph());
    zoom.SetMidPosition(mid);
    const QRect target(0, 0, 200, 150);
    zoom.SetTargetRect({.left = 0, .right = 200, .top = 0, .bottom = 150});
    const QImage crossed = scene.Draw();
    EXPECT_EQ(zoom.GetBackgroundTextureObject()->GetTexture2DObject()->GetTexels().size(), target.size());
    const auto isBlack = [&](int x, int y) { return crossed.pixel(x, y) == qRgb(0, 0, 0); };
    EXPECT_TRUE(isBlack(112, 74) || isBlack(112, 75));
    EXPECT_FALSE(isBlack(116, 74) || isBlack(116, 75));

    zoom.SetRenderCrosshair(false);
    const auto [centre, diameter] = MeasureMark(scene.Draw(), target);
    EXPECT_LT((centre - QPointF(100, 75)).manhattanLength(), 1);
    // The rectangle is half as large as the window.
    const double expected = camera.IsPerspective() ? 150 * radius / distance / std::tan(0.4 / 20) : radius / 0.09;
    EXPECT_NEAR(diameter, expected, 0.03 * expected);

    zoom.SetMidPosition({-1, -1});
    EXPECT_LT((MeasureMark(scene.Draw(), target).first - QPointF(mid) / 2).manhattanLength(), 1);
  }
}

/// Looks along -y at the origin, with a magnifier over the top left quarter of the window.
struct CMagnifiedScene : CTestScene {
  explicit CMagnifiedScene(KvCamera::EProjectionMode projection) : CTestScene({400, 300}) {
    EnsureGuiApplication();
    camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    camera->GetCamera().LookAt(KvBoundingSphere({}, 10), 0);
    zoom.Init(GetSceneGraph());
    zoom.SetRenderCrosshair(false);
    zoom.SetTargetRect({.left = 0, .right = 200, .top = 0, .bottom = 150});
  }

  KvSceneGraphZoomObject& zoom = GetSceneGraph().AppendViewItem(std::make_unique<KvSceneGraphZoomObject>(*this));
};

TEST(ZoomObject, ShowsTranslucentObjectsInTheColorOfTheWindow) {
  CMagnifiedScene scene(KvCamera::EProjectionMode::Perspective);
  scene.SetBackgroundColor(KvColorRGBA::c_GOLD);
  const auto expectSameColor = [&] {
    const QImage picture = scene.Draw();
    EXPECT_EQ(CountPixels(picture.copy(100, 75, 1, 1), {picture.pixel(220, 150)}), 1)
        << std::hex << picture.pixel(100, 75) << " for " << picture.pixel(220, 150);
  };
  for (const auto& [y, color] : {std::pair{0.0f, KvColorRGBA{0x80FF0000}}, {1, {0x4C0000FF}}}) {
    scene.AddUnlit({{{-3, y, -3}, {3, y, -3}, {3, y, 3}, {-3, y, 3}}, {{0, 1, 2}, {0, 2, 3}}}, color);
    expectSameColor();
  }

  const auto way = std::make_shared<KvPolyline3D>();
  way->AppendVertexTail({-3, 2, 0});
  way->AppendVertexTail({3, 2, 0});
  auto& line = scene.GetSceneGraph().AppendItem(std::make_unique<KvPolylineObject>(way));
  line.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty({0x80000000}));
  expectSameColor();
}

TEST(ZoomObject, LetsTheWindowShineThroughWithATranslucentColor) {
  CMagnifiedScene scene(KvCamera::EProjectionMode::Perspective);
  scene.AddUnlit(TestMeshes::MakeBox({-2, -2, -2}, {2, 2, 2}), KvColorRGBA::c_GRAY);
  scene.zoom.GetBackgroundTextureObject()->SetColor({0x80FFFFFF});
  for (int frame = 0; frame < 2; ++frame) EXPECT_NEAR(qGreen(scene.Draw().pixel(100, 75)), (128 + 255) / 2, 2);
}

TEST(ZoomObject, ShowsALabelAtItsPlace) {
  for (const auto projection : c_projections) {
    CMagnifiedScene scene(projection);
    auto& label = scene.GetSceneGraph().AppendItem(std::make_unique<KvLabelObject>());
    label.SetLabels({{0, 0, 0}}, {"F"});
    const QImage picture = scene.Draw();
    const QImage inWindow = picture.copy(200, 150, 16, 16), magnified = picture.copy(100, 75, 16, 16);
    EXPECT_LT(CountPixels(inWindow, KvColorRGBA::c_WHITE), 16 * 16);
    EXPECT_TRUE(magnified == inWindow);
  }
}

}  // namespace
