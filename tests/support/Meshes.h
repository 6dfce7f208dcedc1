#pragma once

#include <algorithm>
#include <cmath>
#include <map>

#include "foundation/math/Pi.h"
#include "foundation/shapes/MeshAlgorithms.h"

/// Small solids for tests, and what must always hold for them.
namespace TestMeshes {

inline Geometry::CTriangulation MakeBox(const CbVector3f& min, const CbVector3f& max) {
  std::vector<CbVector3f> positions;
  for (int i = 0; i < 8; ++i)
    positions.push_back({i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z});
  return {positions,
          {{0, 2, 1},
           {1, 2, 3},
           {4, 5, 6},
           {5, 7, 6},
           {0, 1, 4},
           {1, 5, 4},
           {2, 6, 3},
           {3, 6, 7},
           {0, 4, 2},
           {2, 4, 6},
           {1, 3, 5},
           {3, 7, 5}}};
}

/// Squares of size 1 in z = 0 from the origin on, facing +z. Vertex x + y (count + 1) lies at (x, y).
inline Geometry::CTriangulation MakeGrid(uint32_t count) {
  Geometry::CTriangulation grid;
  for (uint32_t y = 0; y <= count; ++y)
    for (uint32_t x = 0; x <= count; ++x) {
      const uint32_t vertex = grid.AddVertex({float(x), float(y), 0}), below = vertex - count - 1;
      if (x == 0 || y == 0) continue;
      grid.AddTriangle(below - 1, below, vertex);
      grid.AddTriangle(below - 1, vertex, vertex - 1);
    }
  return grid;
}

inline CbVector3f GetCentroid(const Geometry::CTriangulation& mesh, uint32_t triangle) {
  const auto [a, b, c] = mesh.GetTriangles()[triangle];
  return (mesh.GetPositions()[a] + mesh.GetPositions()[b] + mesh.GetPositions()[c]) / 3;
}

/// A torus about z around the origin; `wide` steps around the axis, `thin` around the tube.
inline Geometry::CTriangulation MakeRing(float radius, float tube, uint32_t wide = 48, uint32_t thin = 24) {
  std::vector<CbVector3f> positions;
  std::vector<Geometry::CTriangulation::Triangle> triangles;
  for (uint32_t i = 0; i < wide; ++i)
    for (uint32_t k = 0; k < thin; ++k) {
      const float a = 2 * c_pi * i / wide, b = 2 * c_pi * k / thin;
      const float r = radius + tube * std::cos(b);
      positions.push_back({r * std::cos(a), r * std::sin(a), tube * std::sin(b)});
      const uint32_t i1 = (i + 1) % wide * thin, i0 = i * thin, k1 = (k + 1) % thin;
      triangles.push_back({i0 + k, i1 + k, i1 + k1});
      triangles.push_back({i0 + k, i1 + k1, i0 + k1});
    }
  return {positions, triangles};
}

/// A ball around the origin with the poles on the z axis.
inline Geometry::CTriangulation MakeBall(float radius, uint32_t steps = 24) {
  std::vector<CbVector3f> positions{{0, 0, -radius}, {0, 0, radius}};
  std::vector<Geometry::CTriangulation::Triangle> triangles;
  const uint32_t around = 2 * steps;
  for (uint32_t i = 1; i < steps; ++i)
    for (uint32_t k = 0; k < around; ++k) {
      const float a = c_pi * i / steps, b = 2 * c_pi * k / around;
      positions.push_back(
          {radius * std::sin(a) * std::cos(b), radius * std::sin(a) * std::sin(b), -radius * std::cos(a)});
      const uint32_t row = 2 + (i - 1) * around, next = (k + 1) % around;
      if (i == 1) triangles.push_back({0, row + next, row + k});
      if (i == steps - 1) triangles.push_back({1, row + k, row + next});
      if (i == 1) continue;
      triangles.push_back({row - around + k, row - around + next, row + next});
      triangles.push_back({row - around + k, row + next, row + k});
    }
  return {positions, triangles};
}

/// 0 when it is not positive.
inline float GetVolume(const Geometry::CTriangulation& mesh) {
  const auto properties = Geometry::ComputeMassProperties(mesh);
  return properties ? properties->volume : 0;
}

/// Folds and sheets on top of each other add to it, but not to the volume.
inline double GetSurfaceArea(const Geometry::CTriangulation& mesh) {
  const auto at = mesh.GetPositions();
  double sum = 0;
  for (const auto& [a, b, c] : mesh.GetTriangles()) sum += Cross(at[b] - at[a], at[c] - at[a]).Length() / 2;
  return sum;
}

/// Edges without a partner in the opposite direction, by position as in a file: 0 for a closed mesh.
inline int CountDisconnectedEdges(const Geometry::CTriangulation& mesh) {
  using Point = std::array<float, 3>;
  const auto at = [&](uint32_t vertex) {
    const CbVector3f& p = mesh.GetPositions()[vertex];
    return Point{p.x + 0.0f, p.y + 0.0f, p.z + 0.0f};
  };
  std::map<std::pair<Point, Point>, int> balance;
  for (const auto& t : mesh.GetTriangles())
    for (int k = 0; k < 3; ++k) {
      const Point a = at(t[k]), b = at(t[(k + 1) % 3]);
      if (a < b) {
        ++balance[{a, b}];
      } else {
        --balance[{b, a}];
      }
    }
  int count = 0;
  for (const auto& [edge, sum] : balance) count += edge.first == edge.second ? 0 : std::abs(sum);
  return count;
}

}  // namespace TestMeshes
