#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The triangles of a standing piece in a tree of boxes, for exact distances between two pieces.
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
  struct SNearest {
    float distance;           // 0 when the surfaces cross
    CbVector3f point, other;  // on this surface and on the other one, both as seen from here
    uint32_t triangle, otherTriangle;
  };
  /// Nothing when the surfaces are at least `limit` apart. What was nearest before, in a similar place, saves time.
  std::optional<SNearest> FindNearest(const CSurfaceTree& other, const SPlace&, float limit,
                                      const std::optional<SNearest>& before = {}) const;

 private:
  struct SNode {
    CbVector3f centre, half;
    uint32_t first, count;  // triangles of a leaf; count 0: children are at first and first + 1
  };
  using Corners = std::array<CbVector3f, 3>;
  Corners GetCorners(uint32_t triangle, const SPlace&) const;
  void Compare(const CSurfaceTree& other, const SPlace&, uint32_t triangle, uint32_t otherTriangle, bool mayCross,
               SNearest& best) const;
  void Build(uint32_t node, uint32_t first, uint32_t count);

  std::vector<CbVector3f> positions_;
  std::vector<CTriangulation::Triangle> triangles_;  // in the order of the leaves
  struct SBall {
    CbVector3f centre;
    float radius;
  };
  std::vector<SBall> balls_;  // around each triangle
  std::vector<SNode> nodes_;
};

}  // namespace Geometry
