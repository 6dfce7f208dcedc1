#pragma once

#include <optional>

#include "foundation/math/Matrix4.h"

struct KvLine;
struct KvRay;

/// A plane or a part of one: KvPlane, KvPlaneHalf or KvPlaneStrip.
class KvPlanarRegion {
 public:
  virtual ~KvPlanarRegion() = default;
  bool operator==(const KvPlanarRegion&) const = default;
};

/// The points x with n·x = d, with a normal n of unit length.
class KvPlane : public KvPlanarRegion {
 public:
  KvPlane() = default;  // z = 0
  KvPlane(const CbVector3f& normal, float d) : normal_(normal.GetNormalized()), d_(d) {}
  KvPlane(const CbVector3f& normal, const CbVector3f& point) : KvPlane(normal, 0) { d_ = Dot(normal_, point); }
  /// Through three points, with the normal along (b - a) x (c - a).
  KvPlane(const CbVector3f& a, const CbVector3f& b, const CbVector3f& c) : KvPlane(Cross(b - a, c - a), a) {}

  const CbVector3f& GetNormal() const { return normal_; }
  float GetD() const { return d_; }
  void UpdateNormal(const CbVector3f& normal) { normal_ = normal.GetNormalized(); }  // d stays
  void SetD(float d) { d_ = d; }
  bool operator==(const KvPlane&) const = default;

  float GetDistance(const CbVector3f& point) const { return Dot(normal_, point) - d_; }  // positive along the normal
  CbVector3f ProjectOrigin() const { return normal_ * d_; }
  CbVector3f ProjectPosition(const CbVector3f& point) const { return point - normal_ * GetDistance(point); }
  CbVector3f ProjectDirection(const CbVector3f& v) const { return v - normal_ * Dot(normal_, v); }

  /// The plane through the transformed points. Throws KvExceptionNotInvertible.
  [[nodiscard]] KvPlane Transform(const CbMatrix4Rf& matrix) const;
  /// False when the ray runs along the plane or away from it; then the point stays.
  bool Intersect(const KvRay& ray, CbVector3f& point) const;
  /// The common line, running along this normal x the other's. Nothing for parallel planes.
  std::optional<KvLine> Intersect(const KvPlane& other) const;
  /// The shortest turn and the shift that bring the plane to z = 0 and its normal to +z.
  CbMatrix4Rf GetTransformationToXY() const;

 private:
  CbVector3f normal_{0, 0, 1};
  float d_ = 0;
};

/// The part of a plane that lies on the positive side of another.
class KvPlaneHalf : public KvPlanarRegion {
 public:
  KvPlaneHalf(const KvPlane& plane, const KvPlane& bound) : plane_(plane), bound_(bound) {}

  const KvPlane& GetPlane() const { return plane_; }
  const KvPlane& GetBoundingPlane() const { return bound_; }
  /// Of length 1, from the edge straight into the half.
  CbVector3f GetDirection() const { return plane_.ProjectDirection(bound_.GetNormal()).GetNormalized(); }

 private:
  KvPlane plane_, bound_;
};

/// The part of a plane between two others, whichever way those face.
class KvPlaneStrip : public KvPlanarRegion {
 public:
  KvPlaneStrip(const KvPlane& plane, const KvPlane& first, const KvPlane& second)
      : plane_(plane), first_(first), second_(second) {}

  const KvPlane& GetPlane() const { return plane_; }
  const KvPlane& GetFirstBoundingPlane() const { return first_; }
  const KvPlane& GetSecondBoundingPlane() const { return second_; }

 private:
  KvPlane plane_, first_, second_;
};
