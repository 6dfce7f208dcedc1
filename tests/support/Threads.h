#pragma once

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <thread>

#include "foundation/base/DataManager.h"

/// Runs this thread's event loop until the condition holds. False when it still does not after half a minute.
inline bool ProcessEventsUntil(const std::function<bool()>& condition) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  QTimer wakeUp;
  wakeUp.start(1);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return true;
}

/// Runs the function on another thread while this one serves its event loop; what it throws is thrown here.
inline void RunOnWorker(const std::function<void()>& function) {
  std::future<void> done = std::async(std::launch::async, function);
  ProcessEventsUntil([&] { return done.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
  done.get();
}

/// Another thread holds the manager's lock as long as this object lives.
class CLockedElsewhere {
 public:
  explicit CLockedElsewhere(KvDataManager& manager)
      : thread_([&] {
          const KvDataManager::Lock lock = manager.TryLockAndWait();
          locked_.set_value();
          release_.get_future().wait();
        }) {
    locked_.get_future().wait();
  }
  ~CLockedElsewhere() { release_.set_value(); }

 private:
  std::promise<void> locked_, release_;
  std::jthread thread_;
};
