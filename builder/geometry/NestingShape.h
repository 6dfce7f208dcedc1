#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "foundation/math/Pi.h"
#include "foundation/math/Vector.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// Where a piece stands: its middle, and its turn about the vertical axis.
struct SNestingPlace {
  float x = 0, y = 0, angle = 0;
};

/// A piece cut into horizontal sections, for finding out quickly by how much two pieces overlap and where to push them.
///
/// Each section holds points of its outline, and a signed distance field of the piece offset by the minimum distance.
/// Two pieces keep that distance when no point of the one has a positive depth in the field of the other. Hollows count
/// as filled.
class CNestingShape {
 public:
  /// Heights of the sections, the same for all pieces that are to be compared.
  struct SSections {
    float lowest;      // the ground, or the deepest point of the pieces that are sunk into it
    float highest;     // of all pieces
    float detail = 1;  // larger is coarser
    int GetCount() const { return GetIndexAbove(highest) + 1; }
    float GetHeight(int section) const;
    int GetIndexAbove(float height) const;  // the first section at or above it
    int GetNearest(float height) const;
  };
  /// Coarse outlines err by some tenths of a millimetre and take a fifth of the time.
  enum class EDetail { Coarse, Fine };
  struct SPoint {
    float x, y, radius;
    int section;
  };
  /// A piece of a section's outline.
  struct SSegment {
    CbVector2f from, to;
  };

  /// `positions` are those of the standing piece, the ground is z = 0. `outline` is its convex hull seen from above:
  /// the exact one, also when the mesh is a coarser one.
  CNestingShape(std::span<const CbVector3f> positions, std::span<const CTriangulation::Triangle>,
                std::span<const CbVector2f> outline, const SSections&, float minimumDistance);

  CbVector2f GetMiddle() const { return middle_; }  // of the box; all other coordinates are relative to it
  float GetRadius() const { return radius_; }
  float GetMinimumDistance() const { return minimumDistance_; }
  float GetArea() const { return area_; }  // of the largest section, offset by half the minimum distance
  /// How far the piece reaches in a direction of its own.
  float GetReach(float angle) const {
    const float step = angle * (c_directions / (2 * c_pi)) + 4 * c_directions + 0.5f;
    return reach_[size_t(step) % c_directions];
  }
  /// The same, interpolated, with its derivative by the angle.
  float GetReach(float angle, float& slope) const;

  /// Calls visit(point) for the outline points that reach at least that far in a direction.
  template <class Visit>
  void VisitPoints(EDetail detail, CbVector2f direction, float angle, float reach, Visit&& visit) const {
    const SOutlines& outlines = outlines_[size_t(detail)];
    const int middle = int(angle * (c_sectors / (2 * c_pi)) + 4 * c_sectors + 0.5f);
    for (int i = 0; i < 2 * c_lookAround; ++i) {
      const size_t sector = size_t((middle - c_lookAround + i) % c_sectors);
      const float radius = reach * c_secants[size_t(i < c_lookAround ? c_lookAround - 1 - i : i - c_lookAround)];
      const SPoint* end = outlines.points.data() + outlines.first[sector + 1];
      for (const SPoint* point = outlines.points.data() + outlines.first[sector]; point < end; ++point) {
        if (point->radius < radius) break;
        if (point->x * direction.x + point->y * direction.y >= reach) visit(*point);
      }
    }
  }

  /// The penetration depth of a point, with its gradient; 0 outside.
  float GetDepth(float x, float y, int section, CbVector2f& slope) const {
    const float u = (x - origin_.x) * inverseCell_, v = (y - origin_.y) * inverseCell_;
    // Compared as floats: a point far away does not fit into an int.
    if (!(u >= 0 && v >= 0 && u < float(width_ - 1) && v < float(height_ - 1) && section < sections_)) return 0;
    const int i = int(u), j = int(v);
    const float fu = u - float(i), fv = v - float(j);
    const float* f = &depth_[size_t((section * height_ + j) * width_ + i)];
    const float *g = f + width_, low = f[0] + (f[1] - f[0]) * fu, high = g[0] + (g[1] - g[0]) * fu;
    const float depth = low + (high - low) * fv;
    if (depth <= 0) return 0;
    slope = {((f[1] - f[0]) * (1 - fv) + (g[1] - g[0]) * fv) * inverseCell_, (high - low) * inverseCell_};
    return depth;
  }

 private:
  static constexpr int c_sectors = 32;
  static constexpr int c_lookAround = 6;  // sectors in which a neighbour can touch: 67 degrees
  // 1 / cos(i - 1/2 sectors): a point i sectors to the side needs that many times the radius for the same reach.
  static constexpr std::array<float, c_lookAround> c_secants{1, 1.004f, 1.044f, 1.133f, 1.293f, 1.576f};
  static constexpr int c_directions = 360;
  void pickPoints(const std::vector<std::vector<SSegment>>& outlines, EDetail, std::span<const SPoint> flatPoints);
  void makeField(int section, std::span<const SSegment>, std::span<const CbVector3f>,
                 std::span<const CTriangulation::Triangle>, float height);

  CbVector2f middle_, origin_;
  float minimumDistance_ = 0, radius_ = 0, area_ = 0, cell_ = 0, inverseCell_ = 0;
  int width_ = 0, height_ = 0, sections_ = 0;
  std::vector<float> depth_;  // section by section, row by row; negative outside
  struct SOutlines {
    std::vector<SPoint> points;  // by the direction in which they lie, the outermost first
    std::vector<int> first;      // of each sector, and the end
  };
  std::array<SOutlines, 2> outlines_;  // by detail
  std::vector<float> reach_;
};

}  // namespace Geometry
