#include "view3d/tools/AnimationDriver.h"

#include <gtest/gtest.h>

#include "tests/support/AnimationClock.h"
#include "tests/view3d/Scenes.h"

namespace {

/// Writes "name percent" for each frame into a shared log, and "name." when it cleans up. It lasts 100 ms.
struct SLogged : KvAnimatedObject {
  static inline const CbRTTI RTTI{"SLogged", {&KvAnimatedObject::RTTI}};

  SLogged(std::string& sharedLog, char letter) : log(sharedLog), name(letter) { SetAnimationLength(100); }
  const CbRTTI& GetRTTI() const override { return RTTI; }
  bool operator==(const KvAnimatedObject& other) const override {
    return dynamic_cast<const SLogged&>(other).name == name;
  }
  void continueAnimation(float t) override {
    log += name + std::to_string(std::lround(100 * t)) + " ";
    if (hook) hook();
  }
  bool flyToAnimation() override { return false; }
  void onCleanAfterAnimation() override { log += name + std::string(". "); }

  std::string& log;
  char name;
  std::function<void()> hook;
};

struct AnimationDriver : testing::Test {
  AnimationDriver() { driver.SetScene(scene); }

  std::shared_ptr<SLogged> Make(char name) { return std::make_shared<SLogged>(log, name); }
  SLogged& Add(char name, const std::string& token = {}) {
    const auto animation = Make(name);
    animation->SetSyncToken(token);
    driver.AddAnimation(animation);
    return *animation;
  }
  std::string Step(int milliseconds) {
    clock.Advance(milliseconds);
    goesOn = driver.Continue();
    return TakeLog();
  }
  std::string TakeLog() { return std::exchange(log, {}); }

  CTestClock clock;
  std::string log;
  KvD3DScene scene{std::make_unique<IMessageDisplayer>(), "Test"};
  KvAnimationDriver driver;
  bool goesOn = false;
};

}  // namespace

TEST_F(AnimationDriver, StepsInTheOrderOfAdditionUntilEachHasEnded) {
  const auto a = Make('a');
  driver.AddAnimation(a);
  driver.AddAnimation(a);
  EXPECT_EQ(Step(500), "a0 ");
  Add('b');
  EXPECT_EQ(Step(60), "a60 b0 ");
  EXPECT_EQ(Step(60), "a100 a. b60 ");
  EXPECT_FALSE(driver.IsAnimating(*a));
  driver.AddAnimation(a);
  EXPECT_EQ(Step(60), "b100 b. a0 ");
  EXPECT_TRUE(goesOn);
  Step(100);
  EXPECT_FALSE(goesOn);
}

TEST_F(AnimationDriver, SynchronizedOnesWaitForTheirToken) {
  Add('a', "one");
  Add('b', "One");
  Add('c', "one");
  EXPECT_EQ(Step(10), "");
  EXPECT_FALSE(goesOn);
  driver.TerminateAllAnimations();
  driver.StartSynchronizedAnimations("one");
  EXPECT_EQ(Step(10), "a0 c0 ");
}

TEST_F(AnimationDriver, APausedOneKeepsItsTime) {
  Add('a');
  Step(0);
  Step(30);
  driver.PauseOrResumeAnimation(KvSceneControl::RTTI);
  driver.PauseOrResumeAnimation(KvAnimatedObject::RTTI);
  driver.TerminateAllAnimations();
  EXPECT_EQ(Step(5000), "");
  EXPECT_TRUE(goesOn);
  driver.PauseOrResumeAnimation(SLogged::RTTI);
  EXPECT_EQ(Step(5000), "a30 ");
  EXPECT_EQ(Step(10), "a40 ");
}

TEST_F(AnimationDriver, TerminatesByObjectIdEqualityAndType) {
  SLogged& a = Add('a');
  Add('b').SetAnimationID(7);
  SLogged& c = Add('c');
  Add('c');
  Add('c', "later");
  Step(0);
  Add('d');
  Add('e').SetFlyToAnimation(true);
  driver.TerminateAnimation(a, true);
  EXPECT_EQ(TakeLog(), "a100 a. ");
  driver.TerminateAnimations(7, false);
  EXPECT_EQ(TakeLog(), "b. ");
  driver.TerminateAnimations(c, false);
  driver.StartSynchronizedAnimations("later");
  EXPECT_EQ(TakeLog(), "c. c. ");
  driver.TerminateAnimations(SLogged::RTTI, true);
  EXPECT_EQ(TakeLog(), "d0 d100 d. e100 e. ");
  EXPECT_EQ(Step(10), "");
}

TEST_F(AnimationDriver, AHookMayEndItselfAndTheNextAndAddAnother) {
  SLogged &a = Add('a'), &b = Add('b');
  Add('c');
  a.hook = [&] {
    driver.TerminateAnimation(a, false);
    driver.TerminateAnimation(b, false);
    Add('d');
  };
  EXPECT_EQ(Step(0), "a0 a. b. c0 ");
  EXPECT_EQ(Step(10), "c10 d0 ");
}

TEST_F(AnimationDriver, ADestroyedControlIsForgotten) {
  for (const bool isPaused : {false, true}) {
    driver.AddAnimation(scene.GetSceneGraph().AppendControl(std::make_unique<KvSceneControl>()));
    EXPECT_TRUE(driver.Continue());
    if (isPaused) driver.PauseOrResumeAnimation(KvSceneControl::RTTI);
    scene.GetSceneGraph().RemoveAllControls();
    EXPECT_FALSE(driver.Continue());
  }
}
