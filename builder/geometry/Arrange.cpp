#include <algorithm>

#include "builder/geometry/Nesting.h"

namespace Geometry {

std::vector<CbVector3f> ArrangeNextToPlatform(std::span<const KvBoundingBox3D> pieces,
                                              std::span<const KvBoundingBox3D> standing, const SBuildVolume& volume) {
  constexpr float c_distance = 3;  // mm
  float width = 1, depth = 1;
  for (const KvBoundingBox3D& piece : pieces) {
    width = std::max(width, piece.GetWidth() + c_distance);
    depth = std::max(depth, piece.GetHeight() + c_distance);
  }
  // A grid of equal cells, filled column by column, starting next to the platform.
  const int rows = std::max(1, int(volume.depth / depth));
  std::vector<CbVector3f> shifts;
  int place = 0;
  for (const KvBoundingBox3D& piece : pieces) {
    while (true) {
      const float x = volume.width + c_distance + float(place / rows) * width, y = float(place % rows) * depth;
      ++place;
      const bool isFree = std::ranges::none_of(standing, [&](const KvBoundingBox3D& other) {
        return other.IsValid() && other.GetMin().x < x + width && other.GetMax().x > x - c_distance &&
               other.GetMin().y < y + depth && other.GetMax().y > y - c_distance;
      });
      if (!isFree) continue;
      const CbVector3f middle = piece.GetCenter();
      shifts.push_back({x + (width - c_distance) / 2 - middle.x, y + (depth - c_distance) / 2 - middle.y, 0});
      break;
    }
  }
  return shifts;
}

}  // namespace Geometry
