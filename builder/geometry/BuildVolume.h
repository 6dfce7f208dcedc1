#pragma once

#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {

enum class EContour { Rectangle, Ellipse };

/// Where a printer can print: from (0, 0, 0) to (width, depth, height).
struct SBuildVolume {
  EContour contour = EContour::Rectangle;
  float width = 100, depth = 50, height = 100;

  bool operator==(const SBuildVolume&) const = default;

  CbVector3f GetCentre() const { return {width / 2, depth / 2, height / 2}; }
  /// Whether the point lies above or on the build area, at whatever height.
  bool IsAboveArea(float x, float y, float tolerance = 1e-3f) const;
  /// Whether the whole mesh lies inside. For an ellipse its points count, not its box.
  bool IsInside(const CTriangulation&, const CbMatrix4Rf& pose, float tolerance = 1e-3f) const;
};

}  // namespace Geometry
