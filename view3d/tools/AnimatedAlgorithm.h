#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "foundation/base/Algorithm.h"
#include "view3d/tools/AnimationBase.h"

/// A long computation on a worker thread, while the caller of Compute plays an animation. Compute throws CbException
/// when either fails, and never before the worker has finished.
///
/// The worker calls a virtual function, so the destructor of a derived class must call Wait.
class KvAnimatedAlgorithm : public KvAlgorithm, public KvAnimationBase {
 public:
  enum class EMode : uint32_t {
    Wait = 0,        ///< Compute plays the animation and waits for the worker
    Background = 1,  ///< Compute returns as soon as the worker runs
  };
  enum class EPriority : int32_t { Idle = -3, Lowest, BelowNormal, Normal, AboveNormal, Highest, TimeCritical };

  static const CbRTTI RTTI;

  KvAnimatedAlgorithm();
  ~KvAnimatedAlgorithm() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Without it the work is done on the caller's thread.
  bool IsAnimationEnabled() const { return animationEnabled_; }
  void SetAnimationEnabled(bool enabled) { animationEnabled_ = enabled; }
  EMode GetMode() const { return mode_; }
  void SetMode(EMode mode) { mode_ = mode; }

  /// Waits until the worker has finished. False when its work failed; true also when there is no worker.
  bool Wait();

  /// One rung up or down for the worker, or without one for the next worker. The system lets only privileged
  /// processes raise a priority, so for most the steps up move the rung alone.
  void SpeedUpComputation() { changePriority(1); }
  void SlowDownComputation() { changePriority(-1); }
  EPriority GetPriority() const;  ///< of the worker; Normal without one

 protected:
  virtual bool computeAlgorithm() = 0;  ///< the work; false when it failed
  virtual void prepareAnimation() = 0;

  bool checkPreConditions() const override { return !isComputed(); }
  void compute() override;

  /// For the work to tell other threads that it is done.
  bool isComputed() const { return computed_; }
  void setComputed(bool computed) { computed_ = computed; }

 private:
  class CWorker;

  void changePriority(int32_t steps);

  std::unique_ptr<CWorker> worker_;
  bool animationEnabled_ = true;
  EMode mode_ = EMode::Wait;
  std::atomic<bool> computed_ = false;
  int32_t pendingSteps_ = 0;
};
