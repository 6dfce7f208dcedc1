#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "foundation/shapes/AreaTriangulation.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/RimEdges.h"

namespace Geometry {
namespace {

using Edge = std::array<uint32_t, 2>;
using Rim = std::vector<uint32_t>;
using Triangle = CTriangulation::Triangle;

/// The best triangulation takes time by the third power of the rim's length; longer rims are flattened instead.
constexpr size_t c_longestExactRim = 150;

/// Closed lines in which no vertex comes twice.
std::vector<Rim> TraceRims(std::vector<Edge> edges) {
  std::sort(edges.begin(), edges.end());
  std::vector<bool> used(edges.size());
  const auto takeFrom = [&](uint32_t vertex) -> uint32_t {
    for (size_t i = std::lower_bound(edges.begin(), edges.end(), Edge{vertex, 0}) - edges.begin();
         i < edges.size() && edges[i][0] == vertex; ++i)
      if (!used[i]) {
        used[i] = true;
        return edges[i][1];
      }
    return c_none;
  };
  std::vector<Rim> rims;
  std::unordered_map<uint32_t, size_t> places;  // of the vertices on the way so far
  for (const Edge& edge : edges) {
    Rim way;
    places.clear();
    for (uint32_t at = edge[0]; at != c_none; at = takeFrom(at)) {
      const auto [place, isNew] = places.try_emplace(at, way.size());
      if (!isNew) {
        const size_t start = place->second;
        if (way.size() - start > 2) rims.emplace_back(way.begin() + start, way.end());
        for (size_t i = start + 1; i < way.size(); ++i) places.erase(way[i]);
        way.resize(start);
      }
      way.push_back(at);
    }
  }
  return rims;
}

class CHoleFiller {
 public:
  CHoleFiller(const CTriangulation& mesh, const CAdjacency& adjacency) : mesh_(mesh), adjacency_(adjacency) {}

  float GetLength(const Rim& rim) const {
    double length = 0;
    for (size_t i = 0; i < rim.size(); ++i) length += (at(rim[i]) - at(rim[(i + 1) % rim.size()])).Length();
    return float(length);
  }
  std::vector<Triangle> Fill(const Rim& rim) const {
    return rim.size() <= c_longestExactRim ? fillWithLeastArea(rim) : fillFlattened(rim);
  }

 private:
  const CbVector3f& at(uint32_t vertex) const { return mesh_.GetPositions()[vertex]; }

  /// The smallest surface between the stretches of the rim, from short ones to the whole.
  std::vector<Triangle> fillWithLeastArea(const Rim& rim) const {
    const size_t n = rim.size();
    std::vector<double> area(n * n, 0);
    std::vector<uint32_t> middle(n * n, 0);
    const std::vector<bool> isTaken = findExistingEdges(rim);
    for (size_t length = 2; length < n; ++length)
      for (size_t i = 0, k = length; k < n; ++i, ++k) {
        double best = std::numeric_limits<double>::infinity();
        for (size_t j = i + 1; j < k; ++j) {
          const double sum =
              area[i * n + j] + area[j * n + k] + Cross(at(rim[j]) - at(rim[i]), at(rim[k]) - at(rim[i])).Length();
          if (sum < best) best = sum, middle[i * n + k] = uint32_t(j);
        }
        // A second sheet on an existing edge would only be the last resort.
        area[i * n + k] = best + (isTaken[i * n + k] ? 1e12 : 0);
      }
    std::vector<Triangle> triangles;
    std::vector<std::array<size_t, 2>> open{{0, n - 1}};
    while (!open.empty()) {
      const auto [i, k] = open.back();
      open.pop_back();
      if (k - i < 2) continue;
      const size_t j = middle[i * n + k];
      triangles.push_back({rim[i], rim[j], rim[k]});
      open.push_back({i, j});
      open.push_back({j, k});
    }
    return triangles;
  }

  /// For pairs of rim places i < k that are no neighbours: whether the mesh has an edge between them.
  std::vector<bool> findExistingEdges(const Rim& rim) const {
    const size_t n = rim.size();
    std::unordered_map<uint32_t, size_t> places;
    for (size_t i = 0; i < n; ++i) places[rim[i]] = i;
    std::vector<bool> result(n * n);
    for (size_t i = 0; i < n; ++i)
      for (uint32_t t : adjacency_.GetTriangles(rim[i]))
        for (uint32_t vertex : mesh_.GetTriangles()[t])
          if (const auto other = places.find(vertex); other != places.end() && other->second > i + 1)
            result[i * n + other->second] = i != 0 || other->second != n - 1;
    return result;
  }

  std::vector<Triangle> fillFlattened(const Rim& rim) const {
    CbVector3f normal{};
    for (size_t i = 1; i + 1 < rim.size(); ++i) normal += Cross(at(rim[i]) - at(rim[0]), at(rim[i + 1]) - at(rim[0]));
    const CbVector3f x = normal.GetPerpendicular(), y = Cross(normal, x).GetNormalized();
    std::vector<CbVector2f> points;
    std::vector<Edge> edges;
    for (uint32_t i = 0; i < rim.size(); ++i) {
      const CbVector3f offset = at(rim[i]) - at(rim[0]);
      points.push_back({Dot(offset, x), Dot(offset, y)});
      edges.push_back({i, uint32_t((i + 1) % rim.size())});
    }
    std::vector<Triangle> triangles = TriangulateArea(points, std::move(edges));
    for (Triangle& triangle : triangles)
      for (uint32_t& vertex : triangle) vertex = rim[vertex];
    return triangles;
  }

  const CTriangulation& mesh_;
  const CAdjacency& adjacency_;
};

}  // namespace

std::vector<Edge> FindRimEdges(const CTriangulation& mesh, const CAdjacency& adjacency) {
  std::vector<Edge> rims;
  const auto triangles = mesh.GetTriangles();
  for (uint32_t t = 0; t < triangles.size(); ++t)
    for (int k = 0; k < 3; ++k)
      if (adjacency.GetNeighbours(t)[k] == c_none) rims.push_back({triangles[t][(k + 1) % 3], triangles[t][k]});
  // Edges of several triangles come in both directions and need none.
  std::vector<Edge> sorted = rims;
  std::sort(sorted.begin(), sorted.end());
  const auto count = [&](uint32_t a, uint32_t b) {
    const auto [first, last] = std::equal_range(sorted.begin(), sorted.end(), Edge{a, b});
    return last - first;
  };
  std::vector<Edge> result;
  for (size_t i = 0; i < sorted.size(); ++i) {
    const auto [a, b] = sorted[i];
    const bool isFirst = i == 0 || sorted[i - 1] != sorted[i];
    if (isFirst && a != b)
      for (auto missing = count(a, b) - count(b, a); missing > 0; --missing) result.push_back(sorted[i]);
  }
  return result;
}

void FillHoles(CTriangulation& mesh, float longestRim) {
  const CAdjacency adjacency(mesh);
  const CHoleFiller filler(mesh, adjacency);
  std::vector<Triangle> fillings;
  for (const Rim& rim : TraceRims(FindRimEdges(mesh, adjacency)))
    if (filler.GetLength(rim) <= longestRim)
      for (const Triangle& triangle : filler.Fill(rim)) fillings.push_back(triangle);
  for (const auto& [a, b, c] : fillings) mesh.AddTriangle(a, b, c);
}

}  // namespace Geometry
