#pragma once

#include "foundation/math/Matrix4.h"

struct KvRay;

/// The points x with n·x = d, with a normal n of unit length.
class KvPlane {
 public:
  KvPlane() = default;  // z = 0
  KvPlane(const CbVector3f& normal, float d) : normal_(normal.GetNormalized()), d_(d) {}
  KvPlane(const CbVector3f& normal, const CbVector3f& point) : KvPlane(normal, 0) { d_ = Dot(normal_, point); }
  /// Through three points, with the normal along (b - a) x (c - a).
  KvPlane(const CbVector3f& a, const CbVector3f& b, const CbVector3f& c) : KvPlane(Cross(b - a, c - a), a) {}

  const CbVector3f& GetNormal() const { return normal_; }
  float GetD() const { return d_; }
  bool operator==(const KvPlane&) const = default;

  float GetDistance(const CbVector3f& point) const { return Dot(normal_, point) - d_; }  // positive along the normal
  CbVector3f ProjectOrigin() const { return normal_ * d_; }
  CbVector3f ProjectPosition(const CbVector3f& point) const { return point - normal_ * GetDistance(point); }
  CbVector3f ProjectDirection(const CbVector3f& v) const { return v - normal_ * Dot(normal_, v); }

  /// The plane through the transformed points. Throws KvExceptionNotInvertible.
  [[nodiscard]] KvPlane Transform(const CbMatrix4Rf& matrix) const;
  /// False when the ray runs along the plane or away from it; then the point stays.
  bool Intersect(const KvRay& ray, CbVector3f& point) const;

 private:
  CbVector3f normal_{0, 0, 1};
  float d_ = 0;
};
