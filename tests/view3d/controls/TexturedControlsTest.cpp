#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "tests/support/GuiApplication.h"
#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"
#include "tests/view3d/controls/Controls.h"
#include "view3d/controls/SceneControlFactory.h"
#include "view3d/controls/SceneControlPieTimer.h"
#include "view3d/controls/SceneControlRoundedEdgeRect.h"
#include "view3d/controls/SceneControlSlider.h"

namespace {

constexpr KvColorRGBA c_red = KvColorRGBA::c_RED, c_blue = KvColorRGBA::c_BLUE, c_lime = KvColorRGBA::c_LIME;

struct TexturedControls : testing::Test {
  static void SetUpTestSuite() { EnsureGuiApplication(); }

  template <class T>
  T& Add(const QRect& place) {
    T& control = graph.AppendControl(std::make_unique<T>());
    control.SetPosition(place.topLeft());
    control.SetSize(place.size());
    return control;
  }

  CTestScene scene{{160, 120}};
  KvSceneGraph& graph = scene.GetSceneGraph();
};

}  // namespace

TEST_F(TexturedControls, APictureCoversItsPartAndDecidesWhereTheControlIsHit) {
  auto& control = Add<KvSceneControlMultiTextured>({10, 20, 100, 40});
  control.AddTexture(5, AddPlainTexture(graph, c_red));
  control.AddTexture(6, AddPlainTexture(graph, {0}));
  control.SetTextureScaling({0.5f, 2});
  control.SetTextureOffset({25, 0});
  EXPECT_EQ(FindColor(scene.Draw(), c_red), QRect(35, 20, 50, 40));
  EXPECT_TRUE(control.IsOverControl({100, 30}));
  control.SetMouseOverOutsideTexture(false);
  EXPECT_FALSE(control.IsOverControl({100, 30}));
  EXPECT_TRUE(control.IsOverControl({85, 30})) << "exactly on the picture's right edge";
  control.SetCurrentTexture(6);
  EXPECT_FALSE(control.IsOverControl({50, 30}));

  control.CopyTextureReference(6, 5);
  EXPECT_TRUE(control.IsOverControl({50, 30}));
  graph.RemoveViewItem(*control.GetTexture(5));
  EXPECT_FALSE(control.IsOverControl({50, 30}));
  const QImage withoutTexture = scene.Draw();
  control.SetVisible(false);
  EXPECT_TRUE(scene.Draw() == withoutTexture);
  control.SetVisible(true);
  control.SetText("Print");
  control.SetTextColor(c_blue);
  EXPECT_FALSE(FindColor(scene.Draw(), c_blue).isNull()) << "the text needs no picture";
}

TEST_F(TexturedControls, ASliderDrawsTrackEndsAndHandle) {
  auto& slider = Add<KvSceneControlSlider>({20, 30, 120, 20});
  EXPECT_FALSE(slider.IsOverControl({25, 35}));
  EXPECT_EQ(slider.SetSliderPosition(QPoint(50, 0)), 0.25f) << "also without a handle";
  auto handle = std::make_unique<KvSceneControlButton>();
  handle->AddTexture(KvSceneControlButton::EState::Normal, AddPlainTexture(graph, c_red));
  handle->SetSize(20, 10);
  slider.SetSliderHandle(std::move(handle));
  slider.SetSliderTexture(AddPlainTexture(graph, c_blue));
  slider.SetSliderEndTextures(nullptr, AddPlainTexture(graph, c_lime));
  slider.SetSliderEndTextureSizes({}, {10, 6});
  slider.SetSliderEndTextureOffsets({}, {1, 8});
  EXPECT_EQ(slider.SetSliderPosition(QPoint(80, 0)), 0.5f);
  EXPECT_EQ(FindColor(scene.Draw(), c_red), QRect(70, 35, 20, 10));
  EXPECT_EQ(FindColor(scene.GetPicture(), c_blue), QRect(20, 30, 120, 20));
  EXPECT_EQ(FindColor(scene.GetPicture(), c_lime), QRect(76, 55, 10, 6));

  slider.SetSize(50, 50);  // a square one is vertical, for the mouse as for the eye
  EXPECT_EQ(slider.SetSliderPosition(QPoint(0, 500)), 1);
  EXPECT_EQ(FindColor(scene.Draw(), c_red), QRect(35, 70, 20, 10));
  delete slider.GetSliderHandle();
  EXPECT_EQ(slider.GetSliderHandle(), nullptr);
}

TEST_F(TexturedControls, APieFillsClockwiseAroundItsPointInTheWorld) {
  auto& pie = graph.AppendControl(std::make_unique<KvSceneControlPieTimer>());
  pie.SetPositionWorld({1, 2, -1});
  pie.SetColorBefore(c_red);
  pie.SetColorAfter(c_blue);
  pie.SetPercentage(25);
  scene.camera->GetCamera().LookAt(KvBoundingSphere({0, 0, 0}, 8), {1, 3, 1}, 0);
  for (const auto projection : {KvCamera::EProjectionMode::Orthographic, KvCamera::EProjectionMode::Perspective}) {
    graph.SetCameraMode(projection);
    const QImage picture = scene.Draw();
    const QPoint centre = pie.GetPosition();
    const QPointF projected = RayCheck::ViewOf(scene.camera->GetCamera()).Project(pie.GetPositionWorld());
    EXPECT_LE((projected - centre).manhattanLength(), 2);
    QImage expected(picture.size(), picture.format());
    for (int y = 0; y < expected.height(); ++y) {
      for (int x = 0; x < expected.width(); ++x) {
        const QPointF d = QPointF(x + 0.5, y + 0.5) - centre;
        const KvColorRGBA inside = d.x() > 0 && d.y() < 0 ? c_red : c_blue;
        expected.setPixel(x, y, std::hypot(d.x(), d.y()) > 32 ? KvColorRGBA::c_WHITE.value : inside.value);
      }
    }
    EXPECT_TRUE(RayCheck::Matches(picture, expected));
    EXPECT_TRUE(pie.IsOverControl(centre - QPoint(20, 20)) && !pie.IsOverControl(centre + QPoint(40, 40)));
  }

  const CbVector3f shown = pie.GetPositionWorld();
  const KvCamera& camera = scene.camera->GetCamera();
  const CbVector3f ahead = (camera.GetLookAt() - camera.GetEyePt()).GetNormalized() * camera.GetNearPlane();
  for (const CbVector3f& hidden : {2 * camera.GetEyePt() - shown, camera.GetEyePt() + 0.5f * ahead}) {
    pie.SetPositionWorld(hidden);
    EXPECT_TRUE(FindColor(scene.Draw(), c_red).isNull()) << "behind the eye or too near";
    EXPECT_FALSE(pie.IsOverControl(pie.GetPosition()));
  }
  pie.SetPositionWorld(shown);

  pie.SetColorAfter(KvColorRGBA::c_YELLOW);
  pie.SetTextureObject(AddPlainTexture(graph, KvColorRGBA::c_CYAN));
  const QPoint corner = pie.GetPosition() + QPoint(-30, 30);
  EXPECT_EQ(scene.Draw().pixel(corner), c_lime.value);
  graph.RemoveViewItem(*pie.GetTextureObject());
  EXPECT_EQ(scene.Draw().pixel(corner), KvColorRGBA::c_WHITE.value);
  graph.SetActiveCameraObject(nullptr);
  EXPECT_TRUE(FindColor(scene.Draw(), c_red).isNull());
}

TEST_F(TexturedControls, ARoundedPanelFollowsItsTextInTheFirstFrame) {
  auto& panel = Add<KvSceneControlRoundedEdgeRect>({10, 10, 1, 1});
  KvTexture2DObject& mask = *AddPlainTexture(graph, c_blue);
  panel.SetTextBackgroundTexture(&mask);
  panel.SetColor(c_red);
  panel.SetText("Layer 1");
  const QImage picture = scene.Draw();
  EXPECT_EQ(FindColor(picture, c_red), QRect(panel.GetPosition(), panel.GetSize()));
  EXPECT_EQ(picture.pixel(10, 10), KvColorRGBA::c_WHITE.value);

  const auto isOpaque = [&](int x, int y) { return qAlpha(mask.GetTexels().pixel(x, y)) != 0; };
  panel.SetSize(40, 20);
  EXPECT_TRUE(isOpaque(3, 3) && isOpaque(33, 0) && isOpaque(39, 13));
  EXPECT_FALSE(isOpaque(0, 0) || isOpaque(39, 0) || isOpaque(0, 19) || isOpaque(39, 19));
  panel.SetCornerRadius(0xFFFFFFFF);
  panel.SetSize(0, 20);
  panel.SetSize(40, 20);
  EXPECT_TRUE(isOpaque(1, 10) && isOpaque(20, 0) && !isOpaque(2, 2));
}

TEST_F(TexturedControls, TheFactoryKeepsColoursAndLeavesOutWhatItCannotLoad) {
  const QTemporaryDir folder;
  const auto save = [&](const QString& name, QRgb topLeft) {
    QImage picture(4, 4, QImage::Format_ARGB32);
    picture.fill(c_blue.value);
    picture.setPixel(0, 0, topLeft);
    picture.save(folder.filePath(name));
    return folder.filePath(name);
  };
  const QString red = save("red.bmp", c_red.value), faint = save("faint.png", 0x80102030);
  const uint32_t before = graph.GetViewObjects().GetObjectCount();
  auto& box = KvSceneControlFactory::AddCheckBoxButton(
      graph,
      {.disabled = "missing.bmp", .normal = red, .mouseOver = faint, .normalChecked = faint, .mouseOverChecked = red});
  EXPECT_EQ(graph.GetViewObjects().GetObjectCount(), before + 6);
  std::vector<QRgb> corners;
  for (uint32_t id = 0; id < 7; ++id)
    corners.push_back(box.GetTexture(id) ? box.GetTexture(id)->GetTexels().pixel(0, 0) : 0);
  EXPECT_EQ(corners, (std::vector<QRgb>{0, c_red.value, 0x80102030, 0x80102030, 0x80102030, c_red.value, c_red.value}));
  EXPECT_TRUE(box.GetTexture(1)->GetCreateMips());
  EXPECT_EQ(scene.Draw().pixel(2, 2), c_red.value);

  auto& button = KvSceneControlFactory::AddButton(graph, {.normal = red}, {.mirror = true});
  EXPECT_EQ(button.GetTexture(1)->GetTexels().pixel(3, 0), c_red.value);
  EXPECT_EQ(KvSceneControlFactory::AddTexture(graph, red, {.upsideDown = true})->GetTexels().pixel(0, 3), c_red.value);
  EXPECT_EQ(KvSceneControlFactory::AddMultiTexturedCtrl(graph, red).GetCurrentTexture(), 0u);
}
