#include <algorithm>

#include "builder/geometry/Nesting.h"

namespace Geometry {

std::vector<CbVector3f> ArrangeNextToPlatform(std::span<const KvBoundingBox3D> pieces,
                                              std::span<const KvBoundingBox3D> standing, const SBuildVolume& volume) {
  constexpr float c_Distance = 3;  // mm
  float width = 1, depth = 1;
  for (const KvBoundingBox3D& piece : pieces) {
    width = std::max(width, piece.GetWidth() + c_Distance);
    depth = std::max(depth, piece.GetHeight() + c_Distance);
  }
  // A grid of equal places, filled column by column away from the platform.
  const int rows = std::max(1, int(volume.depth / depth));
  std::vector<CbVector3f> shifts;
  int place = 0;
  for (const KvBoundingBox3D& piece : pieces) {
    while (true) {
      const float x = volume.width + c_Distance + float(place / rows) * width, y = float(place % rows) * depth;
      ++place;
      const bool isFree = std::ranges::none_of(standing, [&](const KvBoundingBox3D& other) {
        return other.IsValid() && other.GetMin().x < x + width && other.GetMax().x > x - c_Distance &&
               other.GetMin().y < y + depth && other.GetMax().y > y - c_Distance;
      });
      if (!isFree) continue;
      const CbVector3f middle = piece.GetCenter();
      shifts.push_back({x + (width - c_Distance) / 2 - middle.x, y + (depth - c_Distance) / 2 - middle.y, 0});
      break;
    }
  }
  return shifts;
}

}  // namespace Geometry
