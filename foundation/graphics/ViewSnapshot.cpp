#include "foundation/graphics/ViewSnapshot.h"

#include "foundation/graphics/Exception.h"

namespace Graphics {

CViewSnapshot::CViewSnapshot(CDevice& device)
    : device_(device),
      world_(device.GetTransform(ETransform::World)),
      view_(device.GetTransform(ETransform::View)),
      projection_(device.GetTransform(ETransform::Projection)),
      viewport_(device.GetViewport()) {}

CViewSnapshot::~CViewSnapshot() {
  device_.SetTransform(ETransform::World, world_);
  device_.SetTransform(ETransform::View, view_);
  device_.SetTransform(ETransform::Projection, projection_);
  try {
    device_.SetViewport(viewport_);
  } catch (const CException&) {
    // The device has failed: whoever draws next will hear of it.
  }
}

}  // namespace Graphics
