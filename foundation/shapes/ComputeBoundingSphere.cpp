#include "foundation/shapes/ComputeBoundingSphere.h"

#include <algorithm>
#include <random>
#include <utility>

#include "foundation/math/Vector3d.h"

namespace Geometry {
namespace {

/// Up to four points that lie on the surface of a sphere.
struct SSupport {
  std::array<CbVector3f, 4> points;
  int count = 0;

  SSupport With(const CbVector3f& point) const {
    SSupport result = *this;
    if (std::find(points.begin(), points.begin() + count, point) == points.begin() + count) {
      result.points[size_t(result.count++)] = point;
    }
    return result;
  }
  SGrowingSphere GetSphere() const;

 private:
  SGrowingSphere getSphereAround(const CbVector3d& center) const {
    SGrowingSphere sphere{center.x, center.y, center.z, 0};
    double square = 0;
    for (int i = 0; i < count; ++i) square = std::max(square, sphere.GetSquaredDistance(points[size_t(i)]));
    sphere.radius = std::sqrt(square);
    return sphere;
  }
  SGrowingSphere getSmallestOfSubsets() const;
};

SGrowingSphere SSupport::GetSphere() const {
  // Below this, the sine of the angles between the points is nothing but rounding.
  constexpr double c_flat = 1e-7;
  if (count == 0) return {};
  const CbVector3d a = CbVector3d(points[0]);
  if (count == 1) return getSphereAround(a);
  const CbVector3d b = CbVector3d(points[1]) - a;
  if (count == 2) return getSphereAround(a + b * 0.5);

  const CbVector3d c = CbVector3d(points[2]) - a;
  const double bb = Dot(b, b), cc = Dot(c, c);
  const CbVector3d normal = Cross(b, c);
  if (count == 3) {
    const double square = Dot(normal, normal);
    if (!(square > c_flat * c_flat * bb * cc)) return getSmallestOfSubsets();
    return getSphereAround(a + (Cross(normal, b) * cc + Cross(c, normal) * bb) * (0.5 / square));
  }
  const CbVector3d d = CbVector3d(points[3]) - a;
  const double dd = Dot(d, d), determinant = Dot(normal, d);
  if (!(std::abs(determinant) > c_flat * std::sqrt(bb) * std::sqrt(cc) * std::sqrt(dd))) return getSmallestOfSubsets();
  return getSphereAround(a + (normal * dd + Cross(d, b) * cc + Cross(c, d) * bb) * (0.5 / determinant));
}

// Points in a line or a plane have no common sphere, but one of them is always held by that of the others.
SGrowingSphere SSupport::getSmallestOfSubsets() const {
  SGrowingSphere smallest{0, 0, 0, std::numeric_limits<double>::infinity()};
  for (int left = 0; left < count; ++left) {
    SSupport others;
    for (int i = 0; i < count; ++i) {
      if (i != left) others.points[size_t(others.count++)] = points[size_t(i)];
    }
    SGrowingSphere sphere = others.GetSphere();
    sphere.Extend(points[size_t(left)]);
    if (sphere.radius < smallest.radius) smallest = sphere;
  }
  return smallest;
}

// With exact comparison the corners of a plain box count as outside of their own sphere, and the search runs wild.
bool IsInside(const SGrowingSphere& sphere, const CbVector3f& point) {
  return sphere.radius >= 0 && sphere.GetSquaredDistance(point) <= sphere.radius * sphere.radius * 1.00001;
}

// The smallest sphere around the first points that has the support on its surface. Points that changed the result move
// to the front, where they decide early the next time.
SGrowingSphere MoveToFront(std::vector<CbVector3f>& points, const SSupport& support, size_t count) {
  SGrowingSphere sphere = support.GetSphere();
  if (support.count == 4) return sphere;
  for (size_t i = 0; i < count; ++i) {
    const CbVector3f point = points[i];
    if (IsInside(sphere, point)) continue;
    sphere = MoveToFront(points, support.With(point), i);
    std::rotate(points.begin(), points.begin() + std::ptrdiff_t(i), points.begin() + std::ptrdiff_t(i) + 1);
  }
  return sphere;
}

// The same without moving points, on a stack of its own: it gets as deep as there are points.
SGrowingSphere Recurse(const std::vector<CbVector3f>& points) {
  struct SFrame {
    SSupport support;
    size_t index;
    enum { Enter, WithoutPoint, WithPoint } state = Enter;
  };
  SGrowingSphere sphere;
  std::vector<SFrame> stack{{{}, 0}};
  while (!stack.empty()) {
    SFrame& frame = stack.back();
    if (frame.state == SFrame::Enter) {
      if (frame.index == points.size() || frame.support.count == 4) {
        sphere = frame.support.GetSphere();
        stack.pop_back();
      } else {
        frame.state = SFrame::WithoutPoint;
        const SFrame next{frame.support, frame.index + 1};
        stack.push_back(next);
      }
    } else if (frame.state == SFrame::WithoutPoint && !IsInside(sphere, points[frame.index])) {
      frame.state = SFrame::WithPoint;
      const SFrame next{frame.support.With(points[frame.index]), frame.index + 1};
      stack.push_back(next);
    } else {
      stack.pop_back();
    }
  }
  return sphere;
}

const CbVector3f& FindFarthest(const std::vector<CbVector3f>& points, const CbVector3f& from) {
  const SGrowingSphere center{from.x, from.y, from.z, 0};
  return *std::max_element(points.begin(), points.end(), [&](const CbVector3f& a, const CbVector3f& b) {
    return center.GetSquaredDistance(a) < center.GetSquaredDistance(b);
  });
}

SGrowingSphere ComputeCentroidSphere(const std::vector<CbVector3f>& points) {
  CbVector3d sum;
  for (const CbVector3f& point : points) sum = sum + CbVector3d(point);
  const CbVector3d center = sum * (1.0 / double(points.size()));
  SGrowingSphere sphere{center.x, center.y, center.z, 0};
  sphere.radius =
      std::sqrt(sphere.GetSquaredDistance(FindFarthest(points, {float(center.x), float(center.y), float(center.z)})));
  return sphere;
}

}  // namespace

std::vector<CbVector3f> CExtremePoints::Get() const {
  std::vector<CbVector3f> points;
  for (size_t i = 0; i < max_.size(); ++i) {
    if (max_[i].value > -c_infinite) points.push_back(max_[i].point);
    if (min_[i].value < c_infinite) points.push_back(min_[i].point);
  }
  return points;
}

SGrowingSphere ComputeSmallestSphere(std::vector<CbVector3f>& points) { return MoveToFront(points, {}, points.size()); }

SGrowingSphere ComputeSphereByMethod(std::vector<CbVector3f> points, EBoundingSphereMethod method) {
  if (points.empty()) return {};
  std::mt19937 random;
  const auto shuffle = [&] {
    for (size_t i = 0; i < points.size(); i += 2) std::swap(points[i], points[random() % points.size()]);
  };
  switch (method) {
    case EBoundingSphereMethod::Ritter: {
      const CbVector3f& y = FindFarthest(points, points[random() % points.size()]);
      return SSupport{{y, FindFarthest(points, y)}, 2}.GetSphere();
    }
    case EBoundingSphereMethod::Centroid:
      return ComputeCentroidSphere(points);
    case EBoundingSphereMethod::WelzlMoveToFront:
      shuffle();
      return ComputeSmallestSphere(points);
    case EBoundingSphereMethod::Welzl:
      shuffle();
      return Recurse(points);
    case EBoundingSphereMethod::EPOS:
      break;  // needs no copy of the points
  }
  return {};
}

}  // namespace Geometry
