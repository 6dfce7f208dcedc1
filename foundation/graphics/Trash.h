#pragma once

#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

#include "foundation/graphics/Resources.h"

namespace Graphics {

/// OpenGL names whose owners have gone, on whatever thread, until their device deletes them.
class CTrash {
 public:
  void Add(CHandle::EKind kind, uint32_t name);
  void Empty();  // with the device's context current

 private:
  std::mutex mutex_;
  std::vector<std::pair<CHandle::EKind, uint32_t>> names_;
  std::atomic<bool> isEmpty_ = true;
};

}  // namespace Graphics
