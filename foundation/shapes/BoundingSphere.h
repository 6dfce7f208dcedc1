#pragma once

#include "foundation/math/Matrix4.h"

/// A sphere around something. Radius -1: not valid, contains nothing.
class KvBoundingSphere {
 public:
  KvBoundingSphere() = default;
  KvBoundingSphere(const CbVector3f& center, float radius) : center_(center), radius_(radius) {}

  bool IsValid() const { return radius_ >= 0; }
  void Invalidate() { *this = {}; }
  bool operator==(const KvBoundingSphere&) const = default;

  const CbVector3f& GetCenter() const { return center_; }
  float GetRadius() const { return radius_; }

  /// Allows 1e-5 of the squared radius: the corners of a box never lie exactly on its smallest sphere.
  bool IsInside(const CbVector3f& point) const {
    return IsValid() && (point - center_).SquaredLength() <= radius_ * radius_ * 1.00001f;
  }
  /// Becomes the smallest sphere around itself and the point, or the other sphere.
  void Extend(const CbVector3f& point) { Extend(KvBoundingSphere(point, 0)); }
  void Extend(const KvBoundingSphere& other);
  /// The radius grows with the longest image of an axis.
  [[nodiscard]] KvBoundingSphere Transform(const CbMatrix4Rf& matrix) const;

 private:
  CbVector3f center_;
  float radius_ = -1;
};

using KvSphere = KvBoundingSphere;
