#include "view3d/tools/AnimatedAlgorithm.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <functional>
#include <semaphore>
#include <thread>

namespace {

using EPriority = KvAnimatedAlgorithm::EPriority;

/// With an animation its work goes on only after that has begun.
struct SAlgorithm : KvAnimatedAlgorithm {
  ~SAlgorithm() override { Wait(); }

  bool computeAlgorithm() override {
    if (IsAnimationEnabled()) mayWork.acquire();
    worker = std::this_thread::get_id();
    setComputed(true);
    return work();
  }
  void prepareAnimation() override { ++prepared; }
  bool runAnimation() override {
    mayWork.release();
    return animation();
  }
  using KvAnimatedAlgorithm::isComputed;

  std::function<bool()> work = [] { return true; }, animation = work;
  std::binary_semaphore mayWork{0};
  std::thread::id worker;
  int prepared = 0;
};

}  // namespace

TEST(AnimatedAlgorithm, WorksOnAnotherThreadOnlyWithAnAnimation) {
  for (const bool isAnimated : {true, false}) {
    SAlgorithm algorithm;
    algorithm.SetAnimationEnabled(isAnimated);
    EXPECT_TRUE(algorithm.Compute());
    EXPECT_EQ(algorithm.worker != std::this_thread::get_id(), isAnimated);
    EXPECT_FALSE(algorithm.Compute()) << "it is computed already";
    EXPECT_EQ(algorithm.prepared, isAnimated);
  }
}

TEST(AnimatedAlgorithm, EveryFailureIsThrownAfterTheWorkerHasFinished) {
  const std::function<bool()> failures[] = {[] { return false; }, []() -> bool { throw CbException("failed"); }};
  for (const auto& failure : failures) {
    for (const auto part : {&SAlgorithm::work, &SAlgorithm::animation}) {
      SAlgorithm algorithm;
      algorithm.*part = failure;
      EXPECT_THROW(algorithm.Compute(), CbException);
      EXPECT_TRUE(algorithm.isComputed());
    }
  }
}

TEST(AnimatedAlgorithm, InTheBackgroundItsPriorityClimbsALadder) {
  SAlgorithm algorithm;
  algorithm.SetMode(KvAnimatedAlgorithm::EMode::Background);
  algorithm.work = [] { return false; };
  for (int i = 0; i < 4; ++i) algorithm.SpeedUpComputation();
  EXPECT_TRUE(algorithm.Compute());
  EXPECT_FALSE(algorithm.isComputed());
  EXPECT_EQ(algorithm.GetPriority(), EPriority::TimeCritical);
  const int ownNiceness = getpriority(PRIO_PROCESS, 0);
  for (int i = 0; i < 8; ++i) algorithm.SlowDownComputation();
  EXPECT_EQ(algorithm.GetPriority(), EPriority::Idle);
  EXPECT_EQ(getpriority(PRIO_PROCESS, 0), ownNiceness);
  for (int i = 0; i < 3; ++i) algorithm.SpeedUpComputation();
  EXPECT_EQ(algorithm.GetPriority(), EPriority::Normal);
  algorithm.mayWork.release();
  EXPECT_FALSE(algorithm.Wait());
}
