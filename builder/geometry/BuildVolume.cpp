#include "builder/geometry/BuildVolume.h"

#include <algorithm>

namespace Geometry {

bool SBuildVolume::IsAboveArea(float x, float y, float tolerance) const {
  if (contour == EContour::Rectangle)
    return x >= -tolerance && y >= -tolerance && x <= width + tolerance && y <= depth + tolerance;
  const float u = (x - width / 2) / (width / 2 + tolerance), v = (y - depth / 2) / (depth / 2 + tolerance);
  return u * u + v * v <= 1;
}

bool SBuildVolume::IsInside(const CTriangulation& mesh, const CbMatrix4Rf& pose, float tolerance) const {
  return std::ranges::all_of(mesh.GetPositions(), [&](const CbVector3f& position) {
    const CbVector3f p = pose.TransformPoint(position);
    return p.z >= -tolerance && p.z <= height + tolerance && IsAboveArea(p.x, p.y, tolerance);
  });
}

}  // namespace Geometry
