#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

class KvD3DScene;
struct CbRTTI;

/// Maps the progress of an animation, from 0 to 1, to what is shown.
struct IAnimationTimeFunction {
  virtual ~IAnimationTimeFunction() = default;
  virtual float func(float progress) const = 0;
};

struct KvAnimationTimeFunctionLinear : IAnimationTimeFunction {
  float func(float progress) const override { return progress; }
};

/// Starts and ends slowly. Stays below 1: only the final frame is that.
struct KvAnimationTimeFunctionSinus : IAnimationTimeFunction {
  float func(float progress) const override;
};

/// The time that all animations go by. Whoever records a film frame by frame, or tests, puts another clock in its place
/// while no animation runs.
std::function<std::chrono::steady_clock::time_point()>& AnimationClock();

/// Something that moves while its owner calls ContinueAnimation again and again.
class KvAnimatedObject {
 public:
  static const CbRTTI RTTI;

  KvAnimatedObject();
  virtual ~KvAnimatedObject() = default;
  virtual const CbRTTI& GetRTTI() const { return RTTI; }

  /// For KvAnimationDriver::TerminateAnimations: whether the other one animates the same thing. Here: never.
  virtual bool operator==(const KvAnimatedObject& /*other*/) const { return false; }

  /// One step: true while the animation goes on, false when this step has ended it.
  bool ContinueAnimation();
  void EndAnimation();        ///< shows the final frame at once
  void TerminateAnimation();  ///< stays where it is
  void ResetAnimation();      ///< begins anew at the next step
  void PauseAnimation();      ///< until the next step
  void SetAnimationToLastFrame();
  void InitAnimationObject(KvD3DScene& scene) { onInitAnimationObject(scene); }

  float GetAnimationLength() const { return length_; }  ///< in milliseconds
  void SetAnimationLength(float milliseconds) { length_ = milliseconds; }
  bool IsAnimated() const { return length_ > 0; }
  bool IsAnimationRunning() const { return timer_.running; }
  bool IsAnimationEnded() const { return ended_; }
  uint32_t GetElapsedMilliSecs() const { return static_cast<uint32_t>(timer_.GetElapsed().count()); }

  /// Starts over after each pass.
  bool IsAnimationEndless() const { return endless_; }
  void SetEndlessAnimation(bool endless) { endless_ = endless; }
  bool IsEndlessAnimationStopped() const { return ended_; }
  /// First calls flyToAnimation step by step until that is there.
  void SetFlyToAnimation(bool flyTo) { flyTo_ = flyTo; }

  uint32_t GetAnimationID() const { return id_; }  ///< free for the owner
  void SetAnimationID(uint32_t id) { id_ = id; }
  /// Names the group of animations that start together.
  const std::string& GetSyncToken() const { return syncToken_; }
  void SetSyncToken(std::string token) { syncToken_ = std::move(token); }
  bool IsSynchronized() const { return !syncToken_.empty(); }
  void SetTimeFunction(std::shared_ptr<const IAnimationTimeFunction> function) { timeFunction_ = std::move(function); }

 protected:
  using Milliseconds = std::chrono::milliseconds;

  /// A stopped timer keeps its time.
  struct STimer {
    bool running = false;
    std::chrono::steady_clock::time_point start{};
    std::chrono::steady_clock::duration before{};

    Milliseconds GetElapsed() const;
    void Start();
    void Stop();
    void Reset() { *this = {}; }
    void Advance(Milliseconds time) { before += time; }
  };

  virtual void continueAnimation(float /*t*/) {}  ///< shows the state at t; exactly 1 for the final frame
  virtual bool flyToAnimation() { return true; }  ///< true when it is there
  virtual void resetAnimation() {}
  virtual void onInitAnimationObject(KvD3DScene&) {}
  virtual void onCleanAfterAnimation() {}

  void startAnimation();
  void stopAnimation();
  void stopEndlessAnimation();  ///< the next step shows the final frame
  STimer& getTimer() { return timer_; }
  bool isFlyingInProgress() const { return flying_; }

 private:
  float length_ = 300;
  bool endless_ = false;
  bool ended_ = true;
  bool stopping_ = false;  // it has ended but for its final frame
  bool flyTo_ = false;
  bool flyToDone_ = false;
  bool flying_ = false;
  uint32_t id_ = 0;
  STimer timer_;
  std::string syncToken_;
  std::shared_ptr<const IAnimationTimeFunction> timeFunction_;
};
