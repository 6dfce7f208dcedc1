#include "foundation/shapes/RegionTriangulation.h"

#include <functional>
#include <limits>
#include <map>
#include <queue>
#include <utility>

namespace Geometry {
namespace {

/// From the vertex where an edge of the border starts to the one where it ends.
std::multimap<uint32_t, uint32_t> FindBorderEdges(const CTriangulation& mesh, const CAdjacency& adjacency,
                                                  const CTriangleRegion& region) {
  region.CheckFits(mesh);
  std::multimap<uint32_t, uint32_t> edges;
  for (const uint32_t triangle : region.GetElements()) {
    const CTriangulation::Triangle& corners = mesh.GetTriangles()[triangle];
    for (size_t k = 0; k < 3; ++k) {
      if (!region.IsInside(adjacency.GetNeighbours(triangle)[k])) edges.emplace(corners[k], corners[(k + 1) % 3]);
    }
  }
  return edges;
}

}  // namespace

KvPolylineTriangulationList FindBorderVertexLines(const std::shared_ptr<const CTriangulation>& mesh) {
  return FindBorderVertexLines(mesh, CTriangleRegion(*mesh, [](uint32_t) { return true; }));
}

KvPolylineTriangulationList FindBorderVertexLines(const std::shared_ptr<const CTriangulation>& mesh,
                                                  const CTriangleRegion& region) {
  // As many border edges leave each vertex as reach it, so every walk comes back to its start.
  std::multimap<uint32_t, uint32_t> edges = FindBorderEdges(*mesh, CAdjacency(*mesh), region);
  KvPolylineTriangulationList lines;
  while (!edges.empty()) {
    KvPolylineTriangulation& line = lines.emplace_back(mesh);
    line.SetClosed();
    const uint32_t start = edges.begin()->first;
    for (auto edge = edges.begin(); edge != edges.end();) {
      const auto [from, to] = *edge;
      edges.erase(edge);
      line.AppendTriangulationVertex(from);
      edge = to == start ? edges.end() : edges.find(to);
    }
  }
  return lines;
}

void ReverseDirections(KvPolylineTriangulationList& lines) {
  for (KvPolylineTriangulation& line : lines) line.GetVertices().reverse();
}

// Dijkstra's search from all vertices of the border at once.
std::vector<float> ComputeBorderDistances(const CTriangulation& mesh, const CTriangleRegion& region, float limit) {
  const CAdjacency adjacency(mesh);
  std::vector<float> distances(mesh.GetVertexCount(), std::numeric_limits<float>::infinity());
  using Entry = std::pair<float, uint32_t>;
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> front;
  const auto reach = [&](uint32_t vertex, float distance) {
    if (distance <= limit && distance < distances[vertex]) front.emplace(distances[vertex] = distance, vertex);
  };
  for (const auto& [from, to] : FindBorderEdges(mesh, adjacency, region)) reach(from, 0);

  const std::span<const CbVector3f> positions = mesh.GetPositions();
  while (!front.empty()) {
    const auto [distance, vertex] = front.top();
    front.pop();
    if (distance > distances[vertex]) continue;
    for (const uint32_t triangle : adjacency.GetTriangles(vertex)) {
      if (!region.IsInside(triangle)) continue;
      for (const uint32_t other : mesh.GetTriangles()[triangle]) {
        reach(other, distance + (positions[other] - positions[vertex]).Length());
      }
    }
  }
  return distances;
}

}  // namespace Geometry
