#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "foundation/base/Failures.h"

/// Keeps a slot connected for as long as it lives.
class [[nodiscard]] CConnection {
 public:
  CConnection() = default;
  explicit CConnection(std::shared_ptr<const void> slot) : slot_(std::move(slot)) {}
  CConnection(CConnection&&) = default;
  CConnection& operator=(CConnection&&) = default;

 private:
  std::shared_ptr<const void> slot_;
};

/// Calls functions in the order of their connection. May be used from several threads; slots run on the emitting one,
/// and may connect and disconnect. An exception in a slot does not stop the next ones: the first is thrown at the end.
template <class... A>
class CbSignalT {
 public:
  using Slot = std::function<void(A...)>;

  [[nodiscard]] CConnection Connect(Slot function) {
    auto slot = std::make_shared<const Slot>(std::move(function));
    const std::scoped_lock lock(mutex_);
    std::erase_if(slots_, [](const auto& other) { return other.expired(); });
    slots_.push_back(slot);
    return CConnection(std::move(slot));
  }

  void Emit(A... arguments) const {
    CFailures failures;
    for (const auto& weakSlot : copySlots()) {
      if (const auto slot = weakSlot.lock()) failures.Guard([&] { (*slot)(arguments...); });
    }
    failures.Throw();
  }

 private:
  std::vector<std::weak_ptr<const Slot>> copySlots() const {
    const std::scoped_lock lock(mutex_);
    return slots_;
  }

  mutable std::mutex mutex_;
  std::vector<std::weak_ptr<const Slot>> slots_;
};
