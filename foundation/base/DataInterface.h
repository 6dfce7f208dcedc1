#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "foundation/base/Exception.h"
#include "foundation/base/Node.h"

namespace KvDataAccess {

enum class ELockingMethod : uint32_t {
  None = 0,
  TryOnce = 1,  ///< for drawing, which must not wait for a worker
  Wait = 3,
};

/// Keeps the node and the lock of its manager, if it has one. Null when the lock was not obtained.
std::shared_ptr<const void> Lock(const KvNodePtr& node, ELockingMethod method);

}  // namespace KvDataAccess

/// For callers that cannot go on without the data: passes an access on, and throws CbException when it is null.
template <class T>
std::shared_ptr<T> RequireAccess(std::shared_ptr<T> access) {
  if (!access) throw CbException("The data of the object is missing or in use.");
  return access;
}

/// How an object holds data that others may hold, too: a triangulation, a polyline. It holds them directly, or through
/// a node when other threads work on them.
///
/// An access lasts as long as the pointer that it returned, which is null without data and when the lock was not
/// obtained. Accesses nest on one thread. Data held directly is never locked, whatever the locking method.
template <class T>
class KvDataInterface {
 public:
  using ELockingMethod = KvDataAccess::ELockingMethod;

  KvDataInterface() = default;
  explicit KvDataInterface(std::shared_ptr<T> data) : data_(std::move(data)) {}
  /// Throws CbExceptionPreconditionViolation unless the node's data is a T.
  explicit KvDataInterface(KvNodePtr node) : data_(node ? node->GetData<T>() : nullptr), node_(std::move(node)) {
    if (!data_) throw CbExceptionPreconditionViolation("The node holds no data of the kind that is needed.");
  }

  /// The data is held directly from now on.
  void SetData(std::shared_ptr<T> data) {
    data_ = std::move(data);
    node_ = nullptr;
  }
  const std::shared_ptr<T>& GetData() const { return data_; }  ///< without its lock
  KvNodePtr GetDataNode() const { return node_; }              ///< null for data that is held directly

  std::shared_ptr<const T> GetScopedAccessRead(ELockingMethod method = ELockingMethod::Wait) const {
    return access(method);
  }
  std::shared_ptr<T> GetScopedAccessWrite(ELockingMethod method = ELockingMethod::Wait) { return access(method); }

 private:
  std::shared_ptr<T> access(ELockingMethod method) const {
    if (!node_) return data_;
    const std::shared_ptr<const void> lock = KvDataAccess::Lock(node_, method);
    return lock ? std::shared_ptr<T>(lock, data_.get()) : nullptr;
  }

  std::shared_ptr<T> data_;
  KvNodePtr node_;
};
