#include "builder/geometry/Loft.h"

#include <numeric>

namespace Geometry {

CTriangulation MakeLoft(std::span<const std::vector<CbVector3f>> rings) {
  const uint32_t count = uint32_t(rings.front().size()), last = uint32_t(rings.size() - 1) * count;
  std::vector<CbVector3f> positions;
  std::vector<CTriangulation::Triangle> triangles;
  for (const auto& ring : rings) positions.insert(positions.end(), ring.begin(), ring.end());
  for (const auto* end : {&rings.front(), &rings.back()})
    positions.push_back(std::accumulate(end->begin(), end->end(), CbVector3f{}) / float(count));
  const uint32_t start = last + count, finish = start + 1;
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t next = (i + 1) % count;
    triangles.push_back({start, next, i});
    triangles.push_back({finish, last + i, last + next});
    for (uint32_t ring = 0; ring < last; ring += count) {
      triangles.push_back({ring + i, ring + next, ring + count + next});
      triangles.push_back({ring + i, ring + count + next, ring + count + i});
    }
  }
  return {std::move(positions), std::move(triangles)};
}

}  // namespace Geometry
