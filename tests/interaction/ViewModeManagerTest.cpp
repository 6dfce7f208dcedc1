#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>

#include "interaction/D3DSceneInteractive.h"
#include "interaction/ViewMode.h"
#include "tests/support/FakeSpaceball.h"
#include "tests/view3d/Scenes.h"

using namespace EventManager;

namespace {

template <class T>
concept CModifier = requires(T modifier) { ClickLeft + modifier; };
static_assert(CModifier<EModifier> && !CModifier<Qt::KeyboardModifier>, "Qt's have other numbers and never match.");

/// Writes down what it is told, and answers as it is set up.
class CRecorder : public KvViewMode {
 public:
  CRecorder(KvViewModeManager& manager, std::string& log, std::string name, int priority = 0)
      : log_(log), name_(std::move(name)), priority_(priority) {
    manager.Register(*this);
  }
  ~CRecorder() override { unregister(); }

  SClick click = ClickLeft;
  int answer = 1;
  bool throwsOnMove = false, throwsOnPress = false, stopsOnPress = false;
  std::function<void()> released;  // may destroy the mode

 protected:
  void registerEventHandlers() override {
    const auto note = [this](const char* event) {
      return [this, event](QPoint point) {
        log_ += name_ + event + std::to_string(point.x()) + " ";
        return answer;
      };
    };
    getViewModeManager()->RegisterEventHandler(KvMouseButtonRegistration{*this, click,
                                                                         [this, note](QPoint p) {
                                                                           note("press")(p);
                                                                           if (throwsOnPress)
                                                                             throw std::runtime_error("");
                                                                           if (stopsOnPress)
                                                                             getViewModeManager()->Stop(*this);
                                                                           return answer;
                                                                         },
                                                                         [this, note](QPoint p) {
                                                                           if (throwsOnMove)
                                                                             throw std::runtime_error("");
                                                                           return note("drag")(p);
                                                                         },
                                                                         [this, note](QPoint p) {
                                                                           const int used = note("release")(p);
                                                                           if (const auto call = released) call();
                                                                           return used;
                                                                         }});
    getViewModeManager()->RegisterEventHandler(
        KvMouseMoveRegistration{*this, note("enter"), note("move"), note("leave")});
  }
  void onBreak() override { log_ += name_ + "break "; }
  void onException(std::exception_ptr) override { log_ += name_ + "exception "; }
  int onExit(int result) override { return log_ += name_ + "exit ", result; }
  int getPriority() const override { return priority_; }

 private:
  std::string& log_;
  std::string name_;
  int priority_;
};

class ViewModes : public ::testing::Test {
 protected:
  std::string Take() { return std::exchange(log, {}); }

  KvD3DSceneInteractive scene{std::make_unique<IMessageDisplayer>(), "Test"};
  KvViewModeManager& manager = scene.GetViewModeManager();
  std::string log;
};

}  // namespace

TEST_F(ViewModes, AreAskedByPriorityThenLastStartedFirst) {
  CRecorder low(manager, log, "low ", -100), a(manager, log, "a "), b(manager, log, "b ");
  for (CRecorder* mode : {&a, &low, &b}) {
    mode->answer = 0;
    EXPECT_EQ(manager.Start(*mode), 1);
    EXPECT_EQ(manager.Start(*mode), 0);
  }
  EXPECT_FALSE(scene.OnMousePress(ClickLeft, {1, 0}));
  EXPECT_EQ(Take(), "b press1 a press1 low press1 ");

  a.answer = 1;
  EXPECT_TRUE(scene.OnMousePress(ClickLeft, {2, 0}));
  EXPECT_TRUE(scene.OnMousePress(ClickRight, {3, 0}));  // ignored while the left button drags
  scene.OnMouseMove({4, 0}, Qt::LeftButton | Qt::RightButton);
  scene.OnMouseRelease(Qt::RightButton, {5, 0});
  scene.OnMouseRelease(Qt::LeftButton, {6, 0});
  EXPECT_EQ(Take(), "b press2 a press2 a drag4 a release6 ");

  scene.OnMouseMove({7, 0}, Qt::NoButton);
  EXPECT_EQ(Take(), "b enter7 a enter7 low enter7 b move7 a move7 ");
  scene.OnMouseLeave();
  EXPECT_EQ(Take(), "b leave7 a leave7 low leave7 ");
}

TEST_F(ViewModes, ModifiersMustBeEqual) {
  CRecorder mode(manager, log, "");
  mode.click = ClickLeft + Ctrl;
  manager.Start(mode);
  EXPECT_FALSE(scene.OnMousePress(ClickLeft, {}));
  EXPECT_FALSE(scene.OnMousePress(ClickLeft + Ctrl + Shift, {}));
  EXPECT_FALSE(scene.OnMousePress(ClickRight + Ctrl, {}));
  EXPECT_TRUE(scene.OnMousePress(ClickLeft + Ctrl, {}));
}

TEST_F(ViewModes, InterruptedDragsEndAtTheirLastPoint) {
  CRecorder mode(manager, log, "");
  const auto drag = [&] {
    manager.Start(mode);
    scene.OnMousePress(ClickLeft, {1, 0});
    scene.OnMouseMove({2, 0}, Qt::LeftButton);
    EXPECT_EQ(Take(), "press1 drag2 ");
  };
  drag();
  scene.OnCaptureLost();
  EXPECT_EQ(Take(), "release2 break ");

  drag();
  scene.OnMouseMove({3, 0}, Qt::NoButton);  // the release went to somebody else
  EXPECT_EQ(Take(), "release2 break enter3 move3 ");

  drag();
  manager.Stop(mode);
  EXPECT_EQ(Take(), "release2 break exit ");
  EXPECT_FALSE(scene.OnMouseRelease(Qt::LeftButton, {4, 0}));
}

TEST_F(ViewModes, AHandlersExceptionIsCaughtAndEndsTheDrag) {
  CRecorder mode(manager, log, "");
  manager.Start(mode);
  mode.throwsOnMove = true;
  scene.OnMousePress(ClickLeft, {1, 0});
  scene.OnMouseMove({2, 0}, Qt::LeftButton);
  EXPECT_EQ(Take(), "press1 exception release2 break ");
  EXPECT_FALSE(manager.IsDragging());

  mode.throwsOnPress = true;
  EXPECT_TRUE(scene.OnMousePress(ClickLeft, {3, 0}));
  EXPECT_EQ(Take(), "press3 exception release3 break ");
}

TEST_F(ViewModes, MayBeStoppedOrDestroyedInTheirOwnHandlers) {
  auto mode = std::make_unique<CRecorder>(manager, log, "");
  mode->stopsOnPress = true;
  manager.Start(*mode);
  scene.OnMousePress(ClickLeft, {1, 0});
  EXPECT_FALSE(manager.IsDragging());
  EXPECT_EQ(Take(), "press1 exit ");

  mode->stopsOnPress = false;
  manager.Start(*mode);
  scene.OnMousePress(ClickLeft, {2, 0});
  mode.reset();
  EXPECT_EQ(Take(), "press2 release2 break exit ");
  EXPECT_FALSE(scene.OnMousePress(ClickLeft, {}));
}

TEST_F(ViewModes, EndOnceWhenTheirReleaseEndsThemToo) {
  auto mode = std::make_unique<CRecorder>(manager, log, "");
  const auto drag = [&](std::function<void()> released) {
    mode->released = std::move(released);
    manager.Start(*mode);
    scene.OnMousePress(ClickLeft, {1, 0});
  };
  drag([&] { manager.Stop(*mode); });
  EXPECT_EQ(manager.Stop(*mode), 1);
  EXPECT_EQ(Take(), "press1 release1 exit ");

  drag([&] { manager.Stop(*mode), manager.Start(*mode); });
  EXPECT_EQ(manager.Stop(*mode), 1);
  EXPECT_FALSE(mode->IsActive());
  EXPECT_EQ(Take(), "press1 release1 exit exit ") << "once for each start";

  drag([&] { mode.reset(); });
  EXPECT_EQ(manager.Unregister(*mode), 1);
  EXPECT_EQ(Take(), "press1 release1 exit ");
}

namespace {

class CButton : public KvSceneControl {
 public:
  std::string log;
  void ShowMouseOver() override { log += "over "; }
  void ShowNormal() override { log += "normal "; }
  void ShowSelected() override { log += "selected "; }
  void OnLeftClick(int) override { log += "click "; }
  void OnReleaseSelection() override { log += "released "; }
};

}  // namespace

TEST_F(ViewModes, OverlayControlsTakeTheMouseFirst) {
  CRecorder mode(manager, log, "");
  manager.Start(mode);
  auto& button = scene.GetSceneGraph().AppendControl(std::make_unique<CButton>());  // 50 x 50 pixels
  scene.OnMouseMove({10, 10}, Qt::NoButton);
  scene.OnMousePress(ClickLeft, {10, 10});
  scene.OnMouseRelease(Qt::LeftButton, {10, 10});
  EXPECT_EQ(std::exchange(button.log, {}), "over selected released click normal over ");

  scene.OnMousePress(ClickLeft, {10, 10});
  scene.OnMouseMove({90, 10}, Qt::LeftButton);
  scene.OnMouseRelease(Qt::LeftButton, {90, 10});  // beside it: no click
  EXPECT_EQ(std::exchange(button.log, {}), "selected released normal ");
  EXPECT_EQ(Take(), "enter10 ");

  button.SetPickable(false);
  EXPECT_TRUE(scene.OnMousePress(ClickLeft, {10, 10}));
  EXPECT_EQ(Take(), "press10 ");
}

TEST_F(ViewModes, The3DMouseIsReadInIdleTime) {
  CFakeSpaceball spaceball;
  CRecorder mode(manager, log, "");
  manager.Start(mode);
  const auto note = [this](const char* phase) {
    return [this, phase](const SSpaceballMotion&) { return log += phase, 1; };
  };
  manager.RegisterEventHandler(KvSpaceballRegistration{mode, note("begin "), note("move "), note("end ")});
  for (int report = 0; report < 2; ++report) {
    spaceball.next = SSpaceballMotion{};
    EXPECT_NE(scene.OnIdle(0), 0);
  }
  EXPECT_TRUE(scene.IsInputDeviceInteracting());
  EXPECT_EQ(scene.OnIdle(0), 0);
  EXPECT_EQ(Take(), "begin move end ");

  scene.spaceballEnabled = false;
  spaceball.next = SSpaceballMotion{};
  EXPECT_EQ(scene.OnIdle(0), 0);
}
