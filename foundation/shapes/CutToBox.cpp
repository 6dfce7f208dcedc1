#include <algorithm>
#include <unordered_map>

#include "foundation/base/Hash.h"
#include "foundation/shapes/AreaTriangulation.h"
#include "foundation/shapes/DerivedMesh.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {
namespace {

/// Cuts off one side of a plane across an axis and closes the cut.
///
/// What lies in the plane counts as cut off, so the cap replaces it and no sheet without thickness is left behind.
class CPlaneCutter {
 public:
  /// Keeps what is smaller than the limit, or what is larger when `side` is -1.
  CPlaneCutter(const CTriangulation& mesh, int axis, float limit, int side)
      : mesh_(mesh), axis_(axis), limit_(limit), side_(side), newIndices_(mesh.GetVertexCount(), c_none) {}

  CTriangulation Run() {
    for (uint32_t t = 0; t < mesh_.GetTriangleCount(); ++t) cutTriangle(t);
    closeCut();
    return DeriveMesh(mesh_, std::move(positions_), std::move(triangles_), vertexOrigins_, triangleOrigins_);
  }

 private:
  struct SPositionHash {
    size_t operator()(const std::array<float, 2>& p) const {
      return std::hash<float>()(p[0]) * 31 + std::hash<float>()(p[1]);
    }
  };

  /// How far the vertex stands out over the plane.
  double getExcess(uint32_t vertex) const { return side_ * (double(mesh_.GetPositions()[vertex][axis_]) - limit_); }

  void cutTriangle(uint32_t t) {
    const auto& triangle = mesh_.GetTriangles()[t];
    uint32_t polygon[4];
    int count = 0;
    uint32_t exit = c_none, entry = c_none;
    const auto add = [&](uint32_t vertex) {
      if (count == 0 || (polygon[count - 1] != vertex && polygon[0] != vertex)) polygon[count++] = vertex;
    };
    for (int k = 0; k < 3; ++k) {
      const uint32_t a = triangle[k], b = triangle[(k + 1) % 3];
      const bool keepsA = getExcess(a) < 0, keepsB = getExcess(b) < 0;
      if (keepsA) add(keepVertex(a));
      if (keepsA && !keepsB) add(exit = cutEdge(a, b));
      if (!keepsA && keepsB) add(entry = cutEdge(b, a));
    }
    if (exit != entry) rim_.push_back({entry, exit});
    for (int k = 2; k < count; ++k) {
      triangles_.push_back({polygon[0], polygon[k - 1], polygon[k]});
      triangleOrigins_.push_back(t);
    }
  }

  uint32_t addVertex(const CbVector3f& position, const SVertexOrigin& origin) {
    positions_.push_back(position);
    vertexOrigins_.push_back(origin);
    return uint32_t(positions_.size() - 1);
  }
  uint32_t keepVertex(uint32_t vertex) {
    uint32_t& index = newIndices_[vertex];
    if (index == c_none) index = addVertex(mesh_.GetPositions()[vertex], {vertex, vertex, 0});
    return index;
  }
  /// The point where the way from a kept vertex to another one leaves. Equal points are one.
  uint32_t cutEdge(uint32_t kept, uint32_t other) {
    const double inside = -getExcess(kept), outside = getExcess(other);
    const float t = float(inside / (inside + outside));
    const CbVector3f &a = mesh_.GetPositions()[kept], &b = mesh_.GetPositions()[other];
    CbVector3f position = outside == 0 ? b : a + (b - a) * t;
    position[axis_] = limit_;
    const auto [place, isNew] = cutPoints_.try_emplace({position[(axis_ + 1) % 3], position[(axis_ + 2) % 3]}, 0);
    if (isNew) place->second = addVertex(position, {kept, other, t});
    return place->second;
  }

  void closeCut() {
    const int u = side_ > 0 ? (axis_ + 1) % 3 : (axis_ + 2) % 3, v = 3 - axis_ - u;
    std::vector<CbVector2f> points;  // of the cut alone: their numbers follow those of the rim
    std::unordered_map<uint32_t, uint32_t> numbers;
    std::vector<uint32_t> vertices;
    for (auto& edge : rim_)
      for (uint32_t& vertex : edge) {
        const auto [place, isNew] = numbers.try_emplace(vertex, uint32_t(vertices.size()));
        if (isNew) {
          vertices.push_back(vertex);
          points.push_back({positions_[vertex][u], positions_[vertex][v]});
        }
        vertex = place->second;
      }
    for (const auto& [a, b, c] : TriangulateArea(points, std::move(rim_))) {
      triangles_.push_back({vertices[a], vertices[b], vertices[c]});
      triangleOrigins_.push_back(c_none);
    }
  }

  const CTriangulation& mesh_;
  const int axis_;
  const float limit_;
  const int side_;
  std::vector<uint32_t> newIndices_;
  std::unordered_map<std::array<float, 2>, uint32_t, SPositionHash> cutPoints_;
  std::vector<std::array<uint32_t, 2>> rim_;
  std::vector<CbVector3f> positions_;
  std::vector<CTriangulation::Triangle> triangles_;
  std::vector<SVertexOrigin> vertexOrigins_;
  std::vector<uint32_t> triangleOrigins_;
};

}  // namespace

void CutToBox(CTriangulation& mesh, const KvBoundingBox3D& box) {
  for (int axis = 0; axis < 3; ++axis)
    for (int side : {1, -1}) {
      const float limit = side > 0 ? box.GetMax()[axis] : box.GetMin()[axis];
      const auto positions = mesh.GetPositions();
      const bool standsOut = std::any_of(positions.begin(), positions.end(),
                                         [&](const CbVector3f& p) { return side * (p[axis] - limit) > 0; });
      if (standsOut) mesh = CPlaneCutter(mesh, axis, limit, side).Run();
    }
}

}  // namespace Geometry
