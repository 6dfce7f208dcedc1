#pragma once

#include "foundation/math/Matrix4.h"

/// A rotation as x, y, z, w with the Hamilton product.
///
/// Its matrix is the textbook matrix for column vectors, used unchanged with row vectors: v M(q) = q* v q and
/// M(a b) = M(a) M(b), so a product applies its left factor first. `KvQuaternion(axis, angle)` therefore turns like
/// `CbMatrix4Rf::CreateRotation(axis, -angle)`.
class KvQuaternion {
 public:
  float x = 0, y = 0, z = 0, w = 1;

  static const KvQuaternion ONE;

  constexpr KvQuaternion() = default;
  constexpr KvQuaternion(float px, float py, float pz, float pw) : x(px), y(py), z(pz), w(pw) {}
  KvQuaternion(const CbVector3f& axis, float angle);  // the axis needs no unit length
  explicit KvQuaternion(const CbMatrix4Rf& rotation);

  KvQuaternion operator*(const KvQuaternion& b) const;
  KvQuaternion operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
  KvQuaternion operator+(const KvQuaternion& b) const { return {x + b.x, y + b.y, z + b.z, w + b.w}; }
  KvQuaternion operator-(const KvQuaternion& b) const { return {x - b.x, y - b.y, z - b.z, w - b.w}; }
  KvQuaternion operator-() const { return {-x, -y, -z, -w}; }
  bool operator==(const KvQuaternion&) const = default;

  float Dot(const KvQuaternion& b) const { return x * b.x + y * b.y + z * b.z + w * b.w; }
  float Norm() const { return Dot(*this); }  // the squared length
  void Normalize();                          // one without length becomes ONE
  KvQuaternion GetConjugate() const { return {-x, -y, -z, w}; }
  CbMatrix4Rf GetMatrix() const;
  /// The same turn about the image of the axis.
  KvQuaternion TransformAxis(const CbMatrix4Rf& matrix) const {
    const CbVector3f v = matrix.TransformDirection({x, y, z});
    return {v.x, v.y, v.z, w};
  }
  CbVector3f Rotate(const CbVector3f& v) const;  // v M(q)

  /// From a at t = 0 to b at t = 1 on the shorter way.
  static KvQuaternion Slerp(const KvQuaternion& a, const KvQuaternion& b, float t);
};

inline constexpr KvQuaternion KvQuaternion::ONE{};
