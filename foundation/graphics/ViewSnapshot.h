#pragma once

#include "foundation/graphics/Device.h"
#include "foundation/math/Matrix4.h"

namespace Graphics {

/// Remembers a device's world, view and projection transformations and its viewport, and sets them again when it goes.
/// Objects that replace them from BeginDraw to EndDraw keep one in a std::optional.
class CViewSnapshot {
 public:
  explicit CViewSnapshot(CDevice& device);
  ~CViewSnapshot();
  CViewSnapshot(const CViewSnapshot&) = delete;
  CViewSnapshot& operator=(const CViewSnapshot&) = delete;

 private:
  CDevice& device_;
  CbMatrix4Rf world_, view_, projection_;
  CViewport viewport_;
};

}  // namespace Graphics
