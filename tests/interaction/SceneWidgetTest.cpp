#include "interaction/SceneWidget.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QTest>

#include "interaction/D3DSceneInteractive.h"
#include "interaction/VMAnalyzeScene.h"
#include "tests/support/Meshes.h"
#include "tests/view3d/Scenes.h"

namespace {

class CScene : public KvD3DSceneInteractive {
 public:
  CScene() : KvD3DSceneInteractive(std::make_unique<IMessageDisplayer>(), "Test") {
    GetViewModeManager().Register(navigation);
  }
  ~CScene() override { Destroy(); }

  KvCamera& Camera() { return GetSceneGraph().GetActiveCameraObject()->GetCamera(); }

  KvVMAnalyzeScene navigation;

 protected:
  void onCreate() override {
    AddLightAndCamera(*this, KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Front);
    auto& box = GetSceneGraph().AppendItem(std::make_unique<KvTriangulationObject>(
        std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1}))));
    LookAt(box, 0);
    GetViewModeManager().Start(navigation);
  }
};

class SceneWidget : public ::testing::Test {
 protected:
  static void SetUpTestSuite() {
    static int count = 1;
    static char name[] = "tests";
    static char* arguments[] = {name, nullptr};
    if (!QCoreApplication::instance()) new QApplication(count, arguments);
  }

  /// Lets the event loop run until nothing is left to do.
  static void Settle() { QTest::qWait(50); }
};

}  // namespace

TEST_F(SceneWidget, DrawsOnlyWhenSomethingChanged) {
  CScene scene;
  KvSceneWidget widget(scene);
  ASSERT_TRUE(scene.IsCreated());
  widget.resize(120, 80);
  widget.show();
  Settle();
  EXPECT_EQ(scene.GetPicture().size(), QSize(120, 80));
  const uint32_t drawn = scene.GetFrameNumber();

  widget.update();  // uncovered: the picture is still good
  QTest::mouseMove(&widget, {60, 40});
  Settle();
  EXPECT_EQ(scene.GetFrameNumber(), drawn);

  QTest::mousePress(&widget, Qt::LeftButton, {}, {60, 40});
  QTest::mouseMove(&widget, {70, 40});
  QTest::mouseMove(&widget, {80, 40});
  Settle();
  EXPECT_EQ(scene.GetFrameNumber(), drawn + 1);  // several moves, one picture
  QTest::mouseRelease(&widget, Qt::LeftButton, {}, {80, 40});

  scene.InitiateRendering();  // by idle work of the owner
  EXPECT_TRUE(scene.Render());
  Settle();
  EXPECT_EQ(scene.GetFrameNumber(), drawn + 2);
}

TEST_F(SceneWidget, NavigatesWithAllButtonsAndTheWheel) {
  CScene scene;
  KvSceneWidget widget(scene);
  widget.resize(100, 100);
  widget.show();
  Settle();

  struct SCase {
    const char* name;
    Qt::MouseButton button;
    Qt::KeyboardModifiers modifiers;
    bool turns, shifts, zooms;
  };
  for (const SCase& c :
       {SCase{"rotate", Qt::LeftButton, {}, true, false, false}, SCase{"pan", Qt::RightButton, {}, false, true, false},
        SCase{"dolly", Qt::MiddleButton, {}, false, false, true},
        SCase{"dolly with shift", Qt::LeftButton, Qt::ShiftModifier, false, false, true}}) {
    SCOPED_TRACE(c.name);
    const KvCamera before = scene.Camera();
    QTest::mousePress(&widget, c.button, c.modifiers, {50, 50});
    const QPointF end(60, 65);
    QMouseEvent move(QEvent::MouseMove, end, widget.mapToGlobal(end), Qt::NoButton, c.button, c.modifiers);
    QApplication::sendEvent(&widget, &move);
    QTest::mouseRelease(&widget, c.button, c.modifiers, end.toPoint());
    const KvCamera& after = scene.Camera();
    EXPECT_EQ((after.GetViewDir() - before.GetViewDir()).Length() > 0.01f, c.turns);
    EXPECT_EQ((after.GetLookAt() - before.GetLookAt()).Length() > 0.01f, c.shifts);
    EXPECT_EQ(std::abs(after.GetEyeDistance() / before.GetEyeDistance() - 1) > 0.01f, c.zooms);
  }

  const float distance = scene.Camera().GetEyeDistance();
  QWheelEvent wheel({50, 50}, widget.mapToGlobal(QPointF(50, 50)), {}, {0, 120}, Qt::NoButton, Qt::NoModifier,
                    Qt::NoScrollPhase, false);
  QApplication::sendEvent(&widget, &wheel);
  EXPECT_NEAR(distance / scene.Camera().GetEyeDistance(), 1.1f, 0.01f);
}

TEST_F(SceneWidget, TheWheelsZoomIsBounded) {
  CScene scene;
  KvSceneWidget widget(scene);
  scene.Camera().TranslateAbs({0.5f, 0.5f, 0.5f});
  const KvCamera before = scene.Camera();
  for (const int delta : {120, -120}) {
    for (int notch = 0; notch < 1000; ++notch) scene.OnMouseWheel(0, delta, {});
    const float zoom = before.GetEyeDistance() / scene.Camera().GetEyeDistance();
    const float strength = delta > 0 ? zoom : 1 / zoom;
    EXPECT_TRUE(strength > 20 && strength < 1000) << delta << ": " << strength;
    EXPECT_LT((scene.Camera().GetViewDir() - before.GetViewDir()).Length(), 0.01f) << delta;
  }
}

TEST_F(SceneWidget, MayOutliveItsScene) {
  auto scene = std::make_unique<CScene>();
  KvSceneWidget widget(*scene);
  widget.show();
  QTest::mousePress(&widget, Qt::LeftButton, {}, {5, 5});
  scene.reset();
  QTest::mouseRelease(&widget, Qt::LeftButton, {}, {5, 5});
  widget.update();
  Settle();
}

TEST_F(SceneWidget, ShowsACursorOfTheCallersOwnAndMovesIt) {
  CScene scene;
  KvSceneWidget widget(scene);
  widget.setGeometry(100, 50, 120, 80);
  widget.show();
  QImage picture(16, 16, QImage::Format_ARGB32);
  picture.fill(Qt::red);
  constexpr ECursorShape c_own{100};
  scene.RegisterCursorShape(c_own, {.picture = picture, .hotSpot = {3, 4}});
  scene.SetCursorShape(c_own);
  EXPECT_EQ(widget.cursor().hotSpot(), QPoint(3, 4));

  widget.SetCursorPosition({30, 20});
  EXPECT_EQ(QCursor::pos(), widget.geometry().topLeft() + QPoint(30, 20));
  EXPECT_EQ(widget.GetCursorPosition(), QPoint(30, 20));
}
