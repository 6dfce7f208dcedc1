#include <algorithm>
#include <cmath>
#include <numeric>

#include <optional>
#include "foundation/shapes/DerivedMesh.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/RimEdges.h"
#include "foundation/shapes/SpatialIndex.h"

namespace Geometry {
namespace {

using Triangle = CTriangulation::Triangle;

/// Along no axis and no diagonal, so that it is square to no face that designers like.
const CbVector3f c_skew = CbVector3f{0.5377f, 0.3184f, 0.7807f}.GetNormalized();

/// Gives the mesh other corners for its triangles, which keep their attributes.
void ReplaceTriangles(CTriangulation& mesh, std::vector<Triangle> triangles) {
  std::vector<SVertexOrigin> vertexOrigins;
  for (uint32_t i = 0; i < mesh.GetVertexCount(); ++i) vertexOrigins.push_back({i, i, 0});
  std::vector<uint32_t> triangleOrigins(triangles.size());
  std::iota(triangleOrigins.begin(), triangleOrigins.end(), 0);
  mesh = DeriveMesh(mesh, {mesh.GetPositions().begin(), mesh.GetPositions().end()}, std::move(triangles), vertexOrigins,
                    triangleOrigins);
}

void FlipSome(CTriangulation& mesh, const std::vector<bool>& flip) {
  if (std::ranges::find(flip, true) == flip.end()) return;
  std::vector<Triangle> triangles(mesh.GetTriangles().begin(), mesh.GetTriangles().end());
  for (size_t t = 0; t < triangles.size(); ++t)
    if (flip[t]) std::swap(triangles[t][1], triangles[t][2]);
  ReplaceTriangles(mesh, std::move(triangles));
}

/// For each vertex the one that takes its place. A sweep along one direction finds the close ones.
std::vector<uint32_t> FindWeldTargets(const CTriangulation& mesh, float tolerance) {
  const auto positions = mesh.GetPositions();
  std::vector<std::pair<double, uint32_t>> open;  // place along the sweep, vertex
  for (const auto& edge : FindRimEdges(mesh, CAdjacency(mesh))) {
    const CbVector3f& p = positions[edge[0]];
    open.emplace_back(double(p.x) * c_skew.x + double(p.y) * c_skew.y + double(p.z) * c_skew.z, edge[0]);
  }
  std::ranges::sort(open);

  std::vector<uint32_t> targets(positions.size());
  std::iota(targets.begin(), targets.end(), 0);
  std::vector<std::pair<double, uint32_t>> kept;
  for (const auto& [place, vertex] : open) {
    for (auto other = kept.rbegin(); other != kept.rend() && place - other->first <= tolerance; ++other)
      if ((positions[other->second] - positions[vertex]).Length() <= tolerance) targets[vertex] = other->second;
    if (targets[vertex] == vertex) kept.emplace_back(place, vertex);
  }
  return targets;
}

struct SNeighbour {
  uint32_t triangle;
  bool isWoundAlike;
};

/// The triangle across the edge from a to b, however it is wound. Nothing unless there is exactly one.
std::optional<SNeighbour> FindNeighbour(const CTriangulation& mesh, const CAdjacency& adjacency, uint32_t self,
                                        uint32_t a, uint32_t b) {
  const auto atA = adjacency.GetTriangles(a), atB = adjacency.GetTriangles(b);
  std::optional<SNeighbour> found;
  for (uint32_t other : atA.size() < atB.size() ? atA : atB) {
    const Triangle& corners = mesh.GetTriangles()[other];
    for (size_t k = 0; k < 3 && other != self; ++k) {
      const uint32_t from = corners[k], to = corners[(k + 1) % 3];
      if (std::minmax(from, to) != std::minmax(a, b)) continue;
      if (found) return std::nullopt;
      found = {other, from == b};
    }
  }
  return found;
}

/// Connected triangles of a closed mesh.
struct SShell {
  CTriangulation mesh;
  double volume = 0;
  KvBoundingBox3D box;
  std::optional<CSpatialIndex> index;  // made when it is first asked for

  /// Judged by a sample of the other's vertices: from inside, the first face that a ray meets is a back face.
  bool Encloses(const SShell& other) {
    constexpr size_t c_samples = 64;
    if (!box.IsInside(other.box.GetMin()) || !box.IsInside(other.box.GetMax())) return false;
    if (!index) index.emplace(mesh);
    const auto points = other.mesh.GetPositions(), positions = mesh.GetPositions();
    for (size_t i = 0; i < points.size(); i += points.size() / c_samples + 1) {
      const auto hit = index->FindFirstHit({points[i], c_skew});
      if (!hit) return false;
      const auto& [a, b, c] = mesh.GetTriangles()[hit->triangle];
      if (Dot(Cross(positions[b] - positions[a], positions[c] - positions[a]), c_skew) * volume < 0) return false;
    }
    return true;
  }
};

std::vector<SShell> SplitIntoShells(const CTriangulation& mesh, std::span<const uint32_t> components) {
  std::vector<SShell> shells(std::ranges::max(components) + 1);
  std::vector<uint32_t> renumbered(mesh.GetVertexCount(), c_none);
  for (size_t t = 0; t < components.size(); ++t) {
    CTriangulation& shell = shells[components[t]].mesh;
    const auto& [a, b, c] = mesh.GetTriangles()[t];
    for (uint32_t vertex : {a, b, c})
      if (renumbered[vertex] == c_none) renumbered[vertex] = shell.AddVertex(mesh.GetPositions()[vertex]);
    shell.AddTriangle(renumbered[a], renumbered[b], renumbered[c]);
  }
  for (SShell& shell : shells) {
    shell.volume = ComputeSignedVolume(shell.mesh);
    shell.box = ComputeBoundingBox(shell.mesh);
  }
  return shells;
}

}  // namespace

void WeldOpenEdges(CTriangulation& mesh, float tolerance) {
  const std::vector<uint32_t> targets = FindWeldTargets(mesh, tolerance);
  std::vector<Triangle> triangles;
  std::vector<bool> isCollapsed;
  for (const auto& [a, b, c] : mesh.GetTriangles()) {
    triangles.push_back({targets[a], targets[b], targets[c]});
    isCollapsed.push_back(targets[a] == targets[b] || targets[b] == targets[c] || targets[c] == targets[a]);
  }
  ReplaceTriangles(mesh, std::move(triangles));
  mesh.RemoveTriangles(isCollapsed);
  mesh.RemoveUnusedVertices();
}

void MakeWindingConsistent(CTriangulation& mesh) {
  const CAdjacency adjacency(mesh);
  std::vector<bool> isReached(mesh.GetTriangleCount()), flip(mesh.GetTriangleCount());
  std::vector<uint32_t> surface;
  for (uint32_t start = 0; start < mesh.GetTriangleCount(); ++start) {
    if (isReached[start]) continue;
    isReached[start] = true;
    surface.assign(1, start);
    for (size_t i = 0; i < surface.size(); ++i) {
      const uint32_t t = surface[i];
      const Triangle& corners = mesh.GetTriangles()[t];
      for (size_t k = 0; k < 3; ++k) {
        const auto neighbour = FindNeighbour(mesh, adjacency, t, corners[k], corners[(k + 1) % 3]);
        if (!neighbour || isReached[neighbour->triangle]) continue;
        isReached[neighbour->triangle] = true;
        flip[neighbour->triangle] = flip[t] == neighbour->isWoundAlike;
        surface.push_back(neighbour->triangle);
      }
    }
    const auto flipped = std::ranges::count_if(surface, [&](uint32_t t) { return bool(flip[t]); });
    if (2 * size_t(flipped) > surface.size())
      for (uint32_t t : surface) flip[t].flip();
  }
  FlipSome(mesh, flip);
}

void TurnShellsOutwards(CTriangulation& mesh) {
  const std::vector<uint32_t> components = FindComponents(mesh);
  if (std::ranges::none_of(ComputeSignedVolumes(mesh, components), [](double volume) { return volume < 0; })) return;

  std::vector<SShell> shells = SplitIntoShells(mesh, components);
  std::vector<size_t> largestFirst(shells.size()), outermost;
  std::iota(largestFirst.begin(), largestFirst.end(), 0);
  std::ranges::stable_sort(largestFirst, std::greater(), [&](size_t i) { return std::abs(shells[i].volume); });
  std::vector<bool> isInsideOut(shells.size());
  for (size_t i : largestFirst) {
    const auto around =
        std::ranges::find_if(outermost, [&](size_t other) { return shells[other].Encloses(shells[i]); });
    isInsideOut[i] = shells[around == outermost.end() ? i : *around].volume < 0;
    if (around == outermost.end() && shells[i].volume != 0) outermost.push_back(i);
  }
  std::vector<bool> flip;
  for (uint32_t component : components) flip.push_back(isInsideOut[component]);
  FlipSome(mesh, flip);
}

}  // namespace Geometry
