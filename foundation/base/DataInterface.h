#pragma once

#include <memory>
#include <utility>

/// How an object holds data that others may hold, too: a triangulation, a polyline.
///
/// An access lasts as long as the pointer that it returned, which is null without data. Data held directly is never
/// locked, whatever the locking method.
template <class T>
class KvDataInterface {
 public:
  KvDataInterface() = default;
  explicit KvDataInterface(std::shared_ptr<T> data) : data_(std::move(data)) {}

  void SetData(std::shared_ptr<T> data) { data_ = std::move(data); }
  const std::shared_ptr<T>& GetData() const { return data_; }

  std::shared_ptr<const T> GetScopedAccessRead(int /*lockingMethod*/ = 3) const { return data_; }
  std::shared_ptr<T> GetScopedAccessWrite(int /*lockingMethod*/ = 3) { return data_; }

 private:
  std::shared_ptr<T> data_;
};
