#include "foundation/base/DataManager.h"

KvDataManager::Lock KvDataManager::TryLockAndWait(std::chrono::milliseconds limit) {
  std::unique_lock guard(mutex_);
  const auto isAvailable = [this] { return depth_ == 0 || owner_ == std::this_thread::get_id(); };
  if (limit.count() < 0) released_.wait(guard, isAvailable);
  if (limit.count() > 0) released_.wait_for(guard, limit, isAvailable);
  if (!isAvailable()) return nullptr;
  owner_ = std::this_thread::get_id();
  ++depth_;
  return Lock(this);
}

void KvDataManager::unlock() {
  const std::scoped_lock guard(mutex_);
  if (--depth_ == 0) released_.notify_all();
}
