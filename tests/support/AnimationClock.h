#pragma once

#include <chrono>
#include <functional>
#include <utility>

#include "view3d/scenegraph/AnimatedObject.h"

/// The clock of all animations as long as it lives. It stands still unless it is advanced.
class CTestClock {
 public:
  CTestClock() : former_(std::exchange(AnimationClock(), [this] { return now_; })) {}
  ~CTestClock() { AnimationClock() = former_; }

  void Advance(int milliseconds) { now_ += std::chrono::milliseconds(milliseconds); }

 private:
  std::chrono::steady_clock::time_point now_;
  std::function<std::chrono::steady_clock::time_point()> former_;
};
