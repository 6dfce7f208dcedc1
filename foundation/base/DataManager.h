#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <thread>

/// The one lock over the data of any number of nodes. It belongs to one thread at a time, whether that reads or
/// writes, and that thread may take it again.
class KvDataManager {
 public:
  struct SUnlock {
    void operator()(KvDataManager* manager) const { manager->unlock(); }
  };
  /// Holds the lock as long as it lives; null when the lock was not obtained. It must not outlive the manager.
  using Lock = std::unique_ptr<KvDataManager, SUnlock>;

  static constexpr std::chrono::milliseconds c_withoutLimit{-1};
  /// Who must not wait and got no lock tries again after this time: sooner would keep its thread busy for nothing.
  static constexpr std::chrono::milliseconds c_retryDelay{50};

  [[nodiscard]] Lock TryLock() { return TryLockAndWait({}); }
  [[nodiscard]] Lock TryLockAndWait(std::chrono::milliseconds limit = c_withoutLimit);

 private:
  void unlock();

  std::mutex mutex_;
  std::condition_variable released_;
  std::thread::id owner_;
  uint32_t depth_ = 0;
};
