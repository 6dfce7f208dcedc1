#pragma once

#include <optional>

#include "foundation/math/Matrix4.h"

/// A half line.
struct KvRay {
  CbVector3f origin;
  CbVector3f direction;

  CbVector3f GetCoordinates(float t) const { return origin + direction * t; }
  /// Does not normalise: the same t gives the transformed point.
  [[nodiscard]] KvRay Transform(const CbMatrix4Rf& matrix) const {
    return {matrix.TransformPoint(origin), matrix.TransformDirection(direction)};
  }
  [[nodiscard]] KvRay GetNormalized() const { return {origin, direction.GetNormalized()}; }
};

/// A place in a triangle: (1 - u - v) p0 + u p1 + v p2.
struct KvBarycentricCoordinates {
  float u = 0, v = 0;

  /// Also for normals and anything else that the corners carry.
  CbVector3f ToCartesian(const CbVector3f& p0, const CbVector3f& p1, const CbVector3f& p2) const {
    return p0 * (1 - u - v) + p1 * u + p2 * v;
  }
};

struct KvRayTriangleHit {
  float t = 0;  // place on the ray
  KvBarycentricCoordinates coordinates;
};

/// Both faces of the triangle count, hits behind the origin do not.
std::optional<KvRayTriangleHit> Intersect(const KvRay& ray, const CbVector3f& p0, const CbVector3f& p1,
                                          const CbVector3f& p2);

/// The place in a triangle that is nearest to a point.
KvBarycentricCoordinates FindNearestOnTriangle(const CbVector3f& p, const CbVector3f& a, const CbVector3f& b,
                                               const CbVector3f& c);
