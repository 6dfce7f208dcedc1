#pragma once

#include <mutex>
#include <optional>

/// A value that follows from others, kept beside the key that it was computed from. Several threads may ask at once;
/// a copy starts with the same value.
template <class Key, class Value>
class CCached {
 public:
  CCached() = default;
  CCached(const CCached& other) { *this = other; }
  CCached& operator=(const CCached& other) {
    if (this == &other) return *this;
    std::scoped_lock lock(mutex_, other.mutex_);
    key_ = other.key_;
    value_ = other.value_;
    return *this;
  }

  template <class Compute>
  Value Get(const Key& key, Compute compute) const {
    std::lock_guard lock(mutex_);
    if (key_ != key) {
      value_ = compute();
      key_ = key;
    }
    return value_;
  }

  void Forget() const {
    std::lock_guard lock(mutex_);
    key_.reset();
    value_ = {};
  }

 private:
  mutable std::mutex mutex_;
  mutable std::optional<Key> key_;
  mutable Value value_{};
};
