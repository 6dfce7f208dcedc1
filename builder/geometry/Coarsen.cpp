#include "builder/geometry/Coarsen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "foundation/shapes/BoundingBox3D.h"

namespace Geometry {

SCoarseMesh Coarsen(std::span<const CbVector3f> positions, std::span<const CTriangulation::Triangle> triangles,
                    float cell) {
  constexpr float c_mostCells = 200;  // along one side
  KvBoundingBox3D box;
  for (const CbVector3f& p : positions) box.Extend(p);
  const CbVector3f size = box.GetSize();
  cell = std::max(cell, std::max({size.x, size.y, size.z}) / c_mostCells);
  const size_t width = size_t(size.x / cell) + 1, height = size_t(size.y / cell) + 1, depth = size_t(size.z / cell) + 1;

  SCoarseMesh result;
  std::vector<CbVector3f> vertexNormals(positions.size());
  for (const auto& t : triangles) {
    const CbVector3f normal = Cross(positions[t[1]] - positions[t[0]], positions[t[2]] - positions[t[0]]);
    for (uint32_t corner : t) vertexNormals[corner] += normal;
  }

  // Two clusters per cube, told apart by their normals, so that the two sides of a thin wall are not merged.
  std::vector<std::array<uint32_t, 2>> cells(width * height * depth, {c_none, c_none});
  std::vector<uint32_t> group(positions.size());
  std::vector<CbVector3f> normals;
  for (size_t i = 0; i < positions.size(); ++i) {
    const CbVector3f p = (positions[i] - box.GetMin()) / cell;
    auto& sides = cells[(size_t(p.z) * height + size_t(p.y)) * width + size_t(p.x)];
    const bool isOther = sides[0] != c_none && Dot(normals[sides[0]], vertexNormals[i]) < 0;
    uint32_t& index = sides[isOther];
    if (index == c_none) {
      index = uint32_t(normals.size());
      normals.emplace_back();
    }
    group[i] = index;
    normals[index] += vertexNormals[i];
  }
  const uint32_t count = uint32_t(normals.size());

  std::vector<float> reach(count, -std::numeric_limits<float>::infinity());
  result.positions.resize(count);
  for (size_t i = 0; i < positions.size(); ++i) {
    const float r = Dot(positions[i], normals[group[i]]);
    if (r <= reach[group[i]]) continue;
    reach[group[i]] = r;
    result.positions[group[i]] = positions[i];
  }
  for (const auto& t : triangles) {
    const CTriangulation::Triangle merged{group[t[0]], group[t[1]], group[t[2]]};
    if (merged[0] != merged[1] && merged[1] != merged[2] && merged[2] != merged[0]) result.triangles.push_back(merged);
  }

  const auto visitMembers = [&](auto&& visit) {
    for (uint32_t i = 0; i < triangles.size(); ++i) {
      const uint32_t a = group[triangles[i][0]], b = group[triangles[i][1]], c = group[triangles[i][2]];
      visit(a, i);
      if (b != a) visit(b, i);
      if (c != a && c != b) visit(c, i);
    }
  };
  result.firstMember.resize(count + 1);
  visitMembers([&](uint32_t vertex, uint32_t) { ++result.firstMember[vertex + 1]; });
  for (uint32_t i = 0; i < count; ++i) result.firstMember[i + 1] += result.firstMember[i];
  std::vector<uint32_t> next = result.firstMember;
  result.members.resize(next.back());
  visitMembers([&](uint32_t vertex, uint32_t triangle) { result.members[next[vertex]++] = triangle; });
  return result;
}

}  // namespace Geometry
