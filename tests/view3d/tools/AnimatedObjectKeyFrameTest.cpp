#include "view3d/tools/AnimatedObjectKeyFrame.h"

#include <gtest/gtest.h>

#include "foundation/math/Pi.h"
#include "tests/support/AnimationClock.h"
#include "tests/view3d/Scenes.h"
#include "view3d/tools/AnimationDriver.h"

namespace {

using EContinuity = KvAnimatedObjectKeyFrame::EContinuity;

KvTransformation MakeKey(const CbVector3f& place, const CbVector3f& axis, float angle, float scaling = 1) {
  KvTransformation key;
  key.SetTranslation(place);
  key.SetRotation(CbMatrix4Rf::CreateRotation(axis, angle));
  key.SetScaling(scaling);
  return key;
}

struct KeyFrames : testing::Test {
  KeyFrames() {
    driver.SetScene(scene);
    motion->SetAnimationDest(object);
    keys[1].SetRotationPivot({1, 2, 3});
    keys[2].SetScalingPivot({4, 0, -1});
  }
  void AppendKeys() {
    for (size_t i = 0; i < keys.size(); ++i) {
      motion->AppendKeyFrame(keys[i], i == 2 ? EContinuity::Corner : EContinuity::Smooth, durations[i]);
    }
  }
  void Start(const std::shared_ptr<KvAnimatedObject>& animation) {
    driver.AddAnimation(animation);
    driver.Continue();
  }
  bool Step(int milliseconds) {
    clock.Advance(milliseconds);
    return driver.Continue();
  }
  bool IsAt(const KvTransformation& key) const { return object.GetTransformation().IsEqualTol(key, 1e-4f); }

  CTestClock clock;
  CTestScene scene;
  KvAnimationDriver driver;
  KvGroupObject& object = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  const std::shared_ptr<KvAnimatedObjectKeyFrameObject> motion = std::make_shared<KvAnimatedObjectKeyFrameObject>();
  std::vector<KvTransformation> keys{MakeKey({0, 0, 0}, {0, 0, 1}, 0), MakeKey({10, 2, 0}, {1, 0, 0}, 1),
                                     MakeKey({10, 2, 0}, {1, 2, 3}, 3, 2), MakeKey({-7, 30, 5}, {0, 1, 0}, -2, 0.5f)};
  const std::vector<int> durations{500, 1500, 700, 300};
};

}  // namespace

TEST_F(KeyFrames, EveryKeyIsMetAtItsTimeAndAnEndlessRunLeadsBack) {
  AppendKeys();
  EXPECT_FALSE(motion->AppendKeyFrame({}, EContinuity::Smooth, 0));
  for (const bool isEndless : {false, true}) {
    motion->SetEndlessAnimation(isEndless);
    Start(motion);
    EXPECT_EQ(motion->GetAnimationLength(), isEndless ? 3000 : 2700);
    for (size_t i = 0; i < keys.size(); ++i) {
      EXPECT_TRUE(IsAt(keys[i])) << i;
      EXPECT_EQ(Step(durations[i]), isEndless || i < 2);
    }
    EXPECT_TRUE(IsAt(isEndless ? keys.front() : keys.back()));
  }
  Step(0);
  Step(durations[0]);
  EXPECT_TRUE(IsAt(keys[1])) << "in the second round";
}

TEST_F(KeyFrames, HalfwayIsHalfTheWayAndHalfTheAngle) {
  motion->AppendKeyFrame(MakeKey({0, 0, 0}, {1, 1, 0}, 0), EContinuity::Smooth, 1000);
  motion->AppendKeyFrame(MakeKey({99, 99, 99}, {0, 0, 1}, 2), EContinuity::Smooth, 1000);
  motion->AppendKeyFrame(MakeKey({8, 0, 4}, {1, 1, 0}, c_pi / 2, 3), EContinuity::Smooth, 1000);
  motion->GetKeyFrameList()[1].SetMilliSeconds(0);
  Start(motion);
  Step(500);
  EXPECT_TRUE(IsAt(MakeKey({4, 0, 2}, {1, 1, 0}, c_pi / 4, 2)));
  scene.GetSceneGraph().RemoveAllItems();
  EXPECT_FALSE(Step(500));
}

TEST_F(KeyFrames, OneLongStepEqualsManyShortOnes) {
  AppendKeys();
  Start(motion);
  for (int i = 0; i < 230; ++i) Step(10);
  const KvTransformation afterShortSteps = object.GetTransformation();
  driver.TerminateAllAnimations();
  Start(motion);
  EXPECT_FALSE(IsAt(afterShortSteps));
  Step(2300);
  EXPECT_TRUE(IsAt(afterShortSteps));
}

TEST_F(KeyFrames, TheCameraFliesFromViewToView) {
  KvCamera& camera = scene.camera->GetCamera();
  for (const auto projection : {KvCamera::EProjectionMode::Perspective, KvCamera::EProjectionMode::Orthographic}) {
    camera.SetMode(projection, KvCamera::EViewMode::Keep);
    camera.SetViewParams({0, 10, 0}, {0, 0, 0}, {0, 0, 1});
    camera.SetScaling(1);
    KvCamera target = camera;
    target.SetMode(KvCamera::EProjectionMode::Perspective, KvCamera::EViewMode::Keep);  // the first key frame decides
    target.SetViewParams({10, 0, 6}, {2, 0, 0}, {0, 1, 1});
    target.SetScaling(3);
    const auto flight = std::make_shared<KvAnimatedObjectKeyFrameCamera>();
    flight->AppendKeyFrame(camera, EContinuity::Smooth, 1000);
    flight->AppendKeyFrame(target, EContinuity::Smooth, 1000);
    Start(flight);
    Step(500);
    EXPECT_LT((camera.GetEyePt() - CbVector3f{5, 5, 3}).Length(), 1e-4f);
    EXPECT_NEAR(camera.GetScaling(), camera.IsOrthographic() ? 2 : 1, 1e-4f);
    EXPECT_FALSE(Step(500));
    EXPECT_LT((camera.GetLookAt() - target.GetLookAt()).Length() + (camera.GetUpVec() - target.GetUpVec()).Length(),
              1e-4f);
  }
}
