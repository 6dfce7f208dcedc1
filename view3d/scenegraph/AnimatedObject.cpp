#include "view3d/scenegraph/AnimatedObject.h"

#include <cmath>

#include "foundation/base/RTTI.h"
#include "foundation/math/Pi.h"

const CbRTTI KvAnimatedObject::RTTI{"KvAnimatedObject"};

std::function<std::chrono::steady_clock::time_point()>& AnimationClock() {
  static std::function<std::chrono::steady_clock::time_point()> clock = std::chrono::steady_clock::now;
  return clock;
}

float KvAnimationTimeFunctionSinus::func(float progress) const {
  constexpr float c_belowOne = 0.999998987f;
  const float value = 0.5f - 0.5f * std::cos(c_pi * progress);
  return value >= 1 ? c_belowOne : value;
}

KvAnimatedObject::Milliseconds KvAnimatedObject::STimer::GetElapsed() const {
  const auto now = running ? AnimationClock()() - start : std::chrono::steady_clock::duration{};
  return std::chrono::duration_cast<Milliseconds>(before + now);
}

void KvAnimatedObject::STimer::Start() {
  if (running) return;
  running = true;
  start = AnimationClock()();
}

void KvAnimatedObject::STimer::Stop() {
  if (!running) return;
  before += AnimationClock()() - start;
  running = false;
}

KvAnimatedObject::KvAnimatedObject() : timeFunction_(std::make_shared<KvAnimationTimeFunctionLinear>()) {}

bool KvAnimatedObject::ContinueAnimation() {
  if (stopping_) {
    EndAnimation();
    return false;
  }
  if (flyTo_ && !flyToDone_) {
    flyToDone_ = flyToAnimation();
    flying_ = true;
    return true;
  }
  if (!timer_.running) startAnimation();
  const float t = length_ == 0 ? 1 : static_cast<float>(timer_.GetElapsed().count()) / length_;
  if (t < 1) {
    continueAnimation(timeFunction_->func(t));
    return true;
  }
  if (endless_ && length_ != 0) {
    continueAnimation(1);
    ResetAnimation();
    return true;
  }
  EndAnimation();
  return false;
}

void KvAnimatedObject::EndAnimation() {
  stopAnimation();
  continueAnimation(1);
  onCleanAfterAnimation();
}

void KvAnimatedObject::TerminateAnimation() {
  stopAnimation();
  onCleanAfterAnimation();
}

void KvAnimatedObject::ResetAnimation() {
  flyToDone_ = flying_ = false;
  timer_.Reset();
  resetAnimation();
}

void KvAnimatedObject::PauseAnimation() { timer_.Stop(); }

void KvAnimatedObject::SetAnimationToLastFrame() {
  if (!timer_.running) startAnimation();
  timer_.Advance(Milliseconds(static_cast<int64_t>(std::ceil(length_))));
}

void KvAnimatedObject::startAnimation() {
  timer_.Start();
  ended_ = false;
}

void KvAnimatedObject::stopAnimation() {
  timer_.Reset();
  ended_ = true;
  stopping_ = false;
}

void KvAnimatedObject::stopEndlessAnimation() {
  if (!ended_) stopping_ = true;
  ended_ = true;
}
