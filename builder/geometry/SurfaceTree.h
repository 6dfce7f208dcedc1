#pragma once

#include <array>
#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The triangles of a standing piece in a bounding volume hierarchy, for exact distances between two pieces.
class CSurfaceTree {
 public:
  CSurfaceTree(std::vector<CbVector3f> positions, std::vector<CTriangulation::Triangle> triangles);

  /// Where another piece stands as seen from this one: turned about the vertical axis, then moved.
  struct SPlace {
    float cosine = 1, sine = 0, x = 0, y = 0;
    CbVector3f Apply(const CbVector3f& p) const {
      return {cosine * p.x - sine * p.y + x, sine * p.x + cosine * p.y + y, p.z};
    }
  };
  /// A triangle of this piece and one of the other.
  using Pair = std::array<uint32_t, 2>;
  struct SNearest {
    float distance;           // 0 when the two cross
    CbVector3f point, other;  // on this surface and on the other one, both as seen from here
    Pair pair;
  };
  std::span<const CbVector3f> GetPositions() const { return positions_; }
  const CTriangulation::Triangle& GetTriangle(uint32_t triangle) const { return triangles_[triangle]; }

  /// All pairs of triangles that are closer than `limit`, the nearest first.
  std::vector<SNearest> FindClose(const CSurfaceTree& other, const SPlace&, float limit) const;
  /// The distance of the two surfaces, or `limit` when that is smaller.
  float FindDistance(const CSurfaceTree& other, const SPlace&, float limit) const;
  SNearest Measure(const CSurfaceTree& other, const SPlace&, const Pair&) const;

 private:
  struct SNode {
    CbVector3f centre, half;
    uint32_t first, count;  // triangles of a leaf; count 0: children are at first and first + 1
  };
  struct SBall {
    CbVector3f centre;
    float radius;
  };
  using Corners = std::array<CbVector3f, 3>;
  void build(uint32_t node, uint32_t first, uint32_t count);
  /// Calls visit(nearest) for the pairs that are closer than the limit, which the visitor may lower.
  template <class Visit>
  void visitClose(const CSurfaceTree& other, const SPlace&, const float& limit, Visit&&) const;
  Corners getCorners(uint32_t triangle, const SPlace&) const;

  std::vector<CbVector3f> positions_;
  std::vector<CTriangulation::Triangle> triangles_;  // in the order of the leaves
  std::vector<SBall> balls_;                         // around each triangle
  std::vector<SNode> nodes_;
};

}  // namespace Geometry
