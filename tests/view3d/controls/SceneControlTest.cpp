#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "tests/support/GuiApplication.h"
#include "tests/view3d/Scenes.h"
#include "view3d/controls/SceneControlStatic.h"

TEST(SceneControl, IsHitInsideItsTurnedRectangle) {
  KvSceneGraph graph;
  auto& group = graph.AppendControl(std::make_unique<KvSceneControlGroup>());
  group.SetPosition({100, 100});
  auto& control = group.AddControl(std::make_unique<KvSceneControl>());
  control.SetPosition({10, 20});
  control.SetSize({100, 20});
  const auto isHit = [&](int x, int y) { return graph.IsOverControl({x, y}) == &control; };
  EXPECT_TRUE(isHit(110, 120));
  EXPECT_TRUE(isHit(209, 139));
  EXPECT_FALSE(isHit(210, 130));

  control.SetRotationCenter({0.5f, 0.5f});
  control.SetRotation(c_pi / 2);  // upright, around (160, 130)
  EXPECT_TRUE(isHit(160, 85));
  EXPECT_TRUE(isHit(160, 175));
  EXPECT_FALSE(isHit(115, 130));
  group.SetVisible(false);
  EXPECT_FALSE(isHit(160, 130));
}

TEST(SceneControl, FrontMostIsTheHighestAndAmongEqualsTheFirst) {
  KvSceneControlGroup group;
  std::vector<KvSceneControl*> controls;
  for (const int z : {0, 5, 5, 2}) {
    controls.push_back(&group.AddControl(std::make_unique<KvSceneControl>()));
    controls.back()->SetZIndex(z);
  }
  EXPECT_EQ(group.GetChildList(), (std::vector{controls[1], controls[2], controls[3], controls[0]}));
  EXPECT_EQ(group.IsOverControl({5, 5}), controls[1]);
  controls[0]->SetZIndex(3);
  EXPECT_EQ(group.GetChildList(), (std::vector{controls[1], controls[2], controls[0], controls[3]}));

  const std::unique_ptr<KvSceneControl> removed = group.RemoveControl(*controls[1]);
  EXPECT_EQ(removed->GetParent(), nullptr);
  EXPECT_EQ(group.RemoveControl(*removed), nullptr);
  delete controls[2];
  EXPECT_EQ(group.GetChildList(), (std::vector{controls[0], controls[3]}));
}

TEST(SceneControl, OpacityOfTheGroupsAroundItCounts) {
  KvSceneControlGroup group;
  auto& control = group.AddControl(std::make_unique<KvSceneControl>());
  group.SetRelOpacity(0.5f);
  control.SetRelOpacity(0.5f);
  EXPECT_EQ(control.GetColor().GetAlpha(), 127);
  EXPECT_EQ(control.GetParentRelativeOpacity(), 0.25f);
  control.SetRelOpacity(1.5f);
  EXPECT_EQ(control.GetRelOpacity(), 1);
}

TEST(SceneControlStatic, FollowsTheSizeOfItsText) {
  EnsureGuiApplication();
  CTestScene scene({800, 600});
  auto& label = scene.GetSceneGraph().AppendControl(std::make_unique<KvSceneControlStaticAutoPositioning>());
  label.SetTextFormat({"Arial", 20});
  label.SetText("Layer 1");
  EXPECT_EQ(label.GetSize(), QSize(50, 50));  // measured when it is first drawn
  scene.Draw();
  const QSize plain = label.GetSize();
  EXPECT_GT(plain.width(), 50);
  label.SetTextOffset({4, 2});
  label.SetTextShadow(true);
  label.SetText("Layer 1");
  EXPECT_EQ(label.GetSize(), plain + QSize(8 + 1, 4 + 1));

  using EPosition = KvSceneControlStaticAutoPositioning::EReferencePosition;
  label.SetAutoSizeToTextSize(false);
  label.SetSize({100, 20});
  label.SetOffset({-10, -10});
  label.SetReferencePosition(EPosition::BottomRight, true);
  scene.Draw();
  EXPECT_EQ(label.GetPosition(), QPoint(690, 570));
  label.SetReferencePosition(EPosition::MiddleLeft, false);
  scene.Draw();
  EXPECT_EQ(label.GetPosition(), QPoint(-10, 280));
}

namespace {

struct CRecordedAnimation : KvAnimatedObject {
  std::vector<float> shown;
  int cleaned = 0;
  using KvAnimatedObject::getTimer;
  using KvAnimatedObject::stopEndlessAnimation;

 protected:
  void continueAnimation(float t) override { shown.push_back(t); }
  void onCleanAfterAnimation() override { ++cleaned; }
};

}  // namespace

TEST(AnimatedObject, EndsWithExactlyOne) {
  CRecordedAnimation animation;
  animation.SetAnimationLength(100000);
  animation.SetTimeFunction(std::make_shared<KvAnimationTimeFunctionSinus>());
  EXPECT_TRUE(animation.ContinueAnimation());
  animation.getTimer().Advance(std::chrono::milliseconds(50000));
  animation.PauseAnimation();
  EXPECT_TRUE(animation.ContinueAnimation());  // goes on from where it was
  EXPECT_NEAR(animation.shown.back(), 0.5f, 0.01f);
  animation.SetAnimationToLastFrame();
  EXPECT_FALSE(animation.ContinueAnimation());
  EXPECT_EQ(animation.shown.back(), 1);
  EXPECT_EQ(animation.cleaned, 1);
  EXPECT_TRUE(animation.IsAnimationEnded());
}

TEST(AnimatedObject, AnEndlessOneStopsWhenTold) {
  CRecordedAnimation animation;
  animation.SetEndlessAnimation(true);
  for (int pass = 0; pass < 3; ++pass) {
    animation.SetAnimationToLastFrame();
    EXPECT_TRUE(animation.ContinueAnimation());
    EXPECT_EQ(animation.shown.back(), 1);
  }
  animation.stopEndlessAnimation();  // between two passes
  EXPECT_FALSE(animation.ContinueAnimation());
  EXPECT_EQ(animation.cleaned, 1);

  EXPECT_TRUE(animation.ContinueAnimation());
  animation.stopEndlessAnimation();  // within one
  EXPECT_FALSE(animation.ContinueAnimation());
  EXPECT_EQ(animation.cleaned, 2);
}
