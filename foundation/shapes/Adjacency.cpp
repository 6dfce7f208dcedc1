#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {
namespace {

/// The corner behind which a triangle runs from b to a, as 3 * triangle + corner: the other side of this triangle's
/// edge from a to b.
uint32_t FindOpposite(std::span<const CTriangulation::Triangle> triangles, std::span<const uint32_t> candidates,
                      uint32_t self, uint32_t a, uint32_t b) {
  uint32_t found = c_none;
  for (uint32_t other : candidates) {
    const auto& t = triangles[other];
    for (uint32_t k = 0; k < 3; ++k) {
      const uint32_t from = t[k], to = t[k == 2 ? 0 : k + 1];
      if (from == b && to == a) {
        if (found != c_none || other == self) return c_none;
        found = 3 * other + k;
      } else if (from == a && to == b && other != self) {
        return c_none;
      }
    }
  }
  return found;
}

}  // namespace

CAdjacency::CAdjacency(const CTriangulation& mesh)
    : neighbours_(mesh.GetTriangleCount(), {c_none, c_none, c_none}),
      first_(mesh.GetVertexCount() + 2),
      triangles_(3 * mesh.GetTriangleCount()) {
  // The triangles of all vertices in one list: counted two places further on, the starts end up in place.
  const auto triangles = mesh.GetTriangles();
  for (const auto& triangle : triangles)
    for (uint32_t vertex : triangle) ++first_[vertex + 2];
  for (size_t i = 2; i < first_.size(); ++i) first_[i] += first_[i - 1];
  for (uint32_t t = 0; t < triangles.size(); ++t)
    for (uint32_t vertex : triangles[t]) triangles_[first_[vertex + 1]++] = t;
  first_.pop_back();

  // Each edge is looked for once, from the triangle that runs towards the larger vertex.
  tbb::parallel_for(tbb::blocked_range<uint32_t>(0, mesh.GetTriangleCount(), 4096), [&](const auto& range) {
    for (uint32_t t = range.begin(); t < range.end(); ++t)
      for (int k = 0; k < 3; ++k) {
        const uint32_t a = triangles[t][k], b = triangles[t][(k + 1) % 3];
        if (a >= b) continue;
        const auto atA = GetTriangles(a), atB = GetTriangles(b);
        const uint32_t opposite = FindOpposite(triangles, atA.size() < atB.size() ? atA : atB, t, a, b);
        if (opposite == c_none) continue;
        neighbours_[t][k] = opposite / 3;
        neighbours_[opposite / 3][opposite % 3] = t;
      }
  });
}

}  // namespace Geometry
