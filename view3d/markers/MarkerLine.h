#pragma once

#include <vector>

#include "foundation/base/Color.h"
#include "view3d/lines/PolylineObject.h"

/// A thin line that its group places anew for each picture. It cannot be picked, and it has no bounds: its points are
/// pixels, or depend on the bounds of the scene themselves.
class KvMarkerLine : public KvPolylineObject {
 public:
  explicit KvMarkerLine(KvColorRGBA color);

  /// Shows these points from this picture on. Costs nothing when they are the same as before.
  void Place(Graphics::CDevice& device, const std::vector<CbVector3f>& points);

  void ComputeBoundingBox() override {}
  void ComputeBoundingSphere() override {}
};
