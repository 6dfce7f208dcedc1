#pragma once

#include <array>
#include <limits>
#include <ranges>
#include <vector>

#include "foundation/shapes/BoundingSphere.h"

namespace Geometry {

enum class EBoundingSphereMethod {
  Ritter,            // quick approximation from a random start
  EPOS,              // exact for the extreme points along seven directions, then grown: nearly the smallest
  Centroid,          // around the mean of the points
  WelzlMoveToFront,  // the smallest sphere
  Welzl              // the smallest sphere by the plain recursion: slower
};

/// A sphere in double precision that grows until it holds all points.
struct SGrowingSphere {
  double x = 0, y = 0, z = 0, radius = -1;

  double GetSquaredDistance(const CbVector3f& p) const {
    return (p.x - x) * (p.x - x) + (p.y - y) * (p.y - y) + (p.z - z) * (p.z - z);
  }
  void Extend(const CbVector3f& p) {
    const double square = GetSquaredDistance(p);
    if (!(square > radius * radius)) return;
    const double distance = std::sqrt(square), grown = (radius + distance) / 2, way = (distance - grown) / distance;
    x += (p.x - x) * way;
    y += (p.y - y) * way;
    z += (p.z - z) * way;
    radius = grown;
  }
};

/// The extreme points along seven fixed directions; the first one of equals. Points that are not numbers are skipped.
class CExtremePoints {
 public:
  void Add(const CbVector3f& p) {
    if (std::isnan(p.x + p.y + p.z)) return;
    const float projections[7] = {p.x, p.y, p.z, p.x + p.y + p.z, p.x + p.y - p.z, p.x - p.y + p.z, p.x - p.y - p.z};
    for (int i = 0; i < 7; ++i) {
      if (projections[i] > max_[i].value) max_[i] = {projections[i], p};
      if (projections[i] < min_[i].value) min_[i] = {projections[i], p};
    }
  }
  std::vector<CbVector3f> Get() const;

 private:
  static constexpr float c_infinite = std::numeric_limits<float>::infinity();
  struct SMax {
    float value = -c_infinite;
    CbVector3f point;
  };
  struct SMin {
    float value = c_infinite;
    CbVector3f point;
  };
  std::array<SMax, 7> max_;
  std::array<SMin, 7> min_;
};

/// The smallest sphere around a few points, exact but for rounding. Reorders them.
SGrowingSphere ComputeSmallestSphere(std::vector<CbVector3f>& points);

/// All methods but EPOS need the points in an array of their own.
SGrowingSphere ComputeSphereByMethod(std::vector<CbVector3f> points, EBoundingSphereMethod method);

/// A sphere around all points of a range of `CbVector3f`: an array, the positions of a mesh, a view. Points in a line,
/// in a plane or all in one place work. Not valid without points, and when it would not be finite.
template <std::ranges::forward_range Points>
KvBoundingSphere ComputeBoundingSphere(Points&& points, EBoundingSphereMethod method = EBoundingSphereMethod::EPOS) {
  SGrowingSphere sphere;
  if (method == EBoundingSphereMethod::EPOS) {
    CExtremePoints extremes;
    for (const CbVector3f& point : points) extremes.Add(point);
    std::vector<CbVector3f> few = extremes.Get();
    sphere = ComputeSmallestSphere(few);
  } else {
    sphere = ComputeSphereByMethod({std::ranges::begin(points), std::ranges::end(points)}, method);
  }
  if (!(sphere.radius >= 0)) return {};
  for (const CbVector3f& point : points) sphere.Extend(point);

  // The centre moves when it is rounded to floats: far from the origin by more than the tolerance of `IsInside`.
  const CbVector3f center{float(sphere.x), float(sphere.y), float(sphere.z)};
  sphere = {center.x, center.y, center.z, 0};
  double square = 0;
  for (const CbVector3f& point : points) square = std::max(square, sphere.GetSquaredDistance(point));
  const float radius = float(std::sqrt(square));
  return IsFinite(center) && IsFinite(radius) ? KvBoundingSphere(center, radius) : KvBoundingSphere();
}

}  // namespace Geometry
