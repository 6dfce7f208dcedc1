#pragma once

#include <QElapsedTimer>

#include "foundation/graphics/Device.h"

namespace Graphics {

/// Measures how long a device works. Drawing only queues the work, so the timer waits for the device at both ends.
/// It runs from its construction and must not outlive the device.
class CTimer {
 public:
  explicit CTimer(CDevice& device) : device_(device) { Restart(); }

  void Restart() {
    device_.Finish();
    timer_.start();
  }
  double GetElapsedSeconds() const {
    device_.Finish();
    return std::chrono::duration<double>(std::chrono::nanoseconds(timer_.nsecsElapsed())).count();
  }

 private:
  CDevice& device_;
  QElapsedTimer timer_;
};

}  // namespace Graphics
