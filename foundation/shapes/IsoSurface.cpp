#include "foundation/shapes/IsoSurface.h"

#include <algorithm>
#include <cmath>

namespace Geometry {
namespace {

// Marching cubes. Corner c of a cube lies at x = bit 0, y = bit 1, z = bit 2 of c; edge e runs along axis e / 4 from
// one of the four corners where that axis is 0.
constexpr std::array<std::array<uint8_t, 2>, 12> c_edges = {
    {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3}, {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}}};
// Counter-clockwise seen from outside the cube.
constexpr std::array<std::array<uint8_t, 4>, 6> c_faces = {
    {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}}};

using Case = std::vector<std::array<uint8_t, 3>>;  // triangles of edges

int FindEdge(int a, int b) {
  for (int e = 0; e < 12; ++e)
    if ((c_edges[e][0] == a && c_edges[e][1] == b) || (c_edges[e][0] == b && c_edges[e][1] == a)) return e;
  return -1;
}
bool ShareFace(int e, int f) {
  return std::ranges::any_of(c_faces, [&](const auto& face) {
    const auto has = [&](int edge) {
      return std::ranges::count(face, c_edges[edge][0]) && std::ranges::count(face, c_edges[edge][1]);
    };
    return has(e) && has(f);
  });
}

/// How the surface runs through a cube whose corners with a set bit are inside.
///
/// On every face each run of inside corners is cut off by a line of its own. That depends on the face alone, so the
/// neighbouring cube has the same lines and the surface closes. The lines around a cube form loops.
Case MakeCase(int inside) {
  std::array<int, 12> next;
  next.fill(-1);
  for (const auto& face : c_faces)
    for (int k = 0; k < 4; ++k) {
      if (inside >> face[k] & 1 || !(inside >> face[(k + 1) % 4] & 1)) continue;  // a run begins behind corner k
      int last = k + 1;
      while (inside >> face[(last + 1) % 4] & 1) ++last;
      next[FindEdge(face[k], face[(k + 1) % 4])] = FindEdge(face[last % 4], face[(last + 1) % 4]);
    }
  Case triangles;
  for (int start = 0; start < 12; ++start) {
    std::vector<uint8_t> loop;
    for (int e = start; next[e] >= 0;) {
      loop.push_back(uint8_t(e));
      e = std::exchange(next[e], -1);
    }
    if (loop.empty()) continue;
    // A diagonal within a face might meet one of the neighbour's.
    for (size_t turn = 0; turn < loop.size(); ++turn) {
      bool isFree = true;
      for (size_t k = 2; k + 1 < loop.size(); ++k) isFree = isFree && !ShareFace(loop[0], loop[k]);
      if (isFree) break;
      std::ranges::rotate(loop, loop.begin() + 1);
    }
    for (size_t k = 2; k < loop.size(); ++k) triangles.push_back({loop[0], loop[k - 1], loop[k]});
  }
  return triangles;
}

}  // namespace

CTriangulation MakeIsoSurface(const SGrid& grid) {
  static const std::array<Case, 256> cases = [] {
    std::array<Case, 256> made;
    for (int i = 0; i < 256; ++i) made[i] = MakeCase(i);
    return made;
  }();
  std::vector<CbVector3f> positions;
  std::vector<CTriangulation::Triangle> triangles;
  // The vertices on the edges that begin in this layer of nodes and in the next one, by axis.
  const size_t layer = size_t(grid.size[0]) * grid.size[1];
  std::vector<std::array<uint32_t, 3>> vertices(2 * layer, {c_none, c_none, c_none});
  const auto [width, height, depth] = grid.size;
  for (uint32_t z = 0; z + 1 < depth; ++z) {
    for (uint32_t y = 0; y + 1 < height; ++y)
      for (uint32_t x = 0; x + 1 < width; ++x) {
        const size_t first = grid.Index(x, y, z);
        const auto corner = [&](int c) { return first + (c & 1) + (c & 2 ? width : 0) + (c & 4 ? layer : 0); };
        int inside = 0;
        for (int c = 0; c < 8; ++c) inside |= (grid.values[corner(c)] < 0) << c;
        if (inside == 0 || inside == 255) continue;
        const auto vertexOn = [&](int edge) {
          const auto [a, b] = c_edges[edge];
          uint32_t& vertex = vertices[corner(a) - z * layer][edge / 4];
          if (vertex != c_none) return vertex;
          const float from = grid.values[corner(a)], to = grid.values[corner(b)];
          CbVector3f place{float(x + (a & 1)), float(y + (a >> 1 & 1)), float(z + (a >> 2))};
          place[edge / 4] += std::clamp(from / (from - to), 0.05f, 0.95f);  // no triangle becomes a needle
          vertex = uint32_t(positions.size());
          positions.push_back(grid.origin + place * grid.step);
          return vertex;
        };
        for (const auto& [a, b, c] : cases[inside]) triangles.push_back({vertexOn(a), vertexOn(b), vertexOn(c)});
      }
    std::copy(vertices.begin() + layer, vertices.end(), vertices.begin());
    std::fill(vertices.begin() + layer, vertices.end(), std::array{c_none, c_none, c_none});
  }
  return CTriangulation(std::move(positions), std::move(triangles));
}

}  // namespace Geometry
