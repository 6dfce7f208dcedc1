#include "foundation/math/Quaternion.h"

KvQuaternion::KvQuaternion(const CbVector3f& axis, float angle) {
  const CbVector3f v = axis.GetNormalized() * std::sin(angle / 2);
  *this = {v.x, v.y, v.z, std::cos(angle / 2)};
}

KvQuaternion::KvQuaternion(const CbMatrix4Rf& rotation) {
  const auto& m = rotation.m;
  const float trace = m[0][0] + m[1][1] + m[2][2];
  if (trace > 0) {
    *this = {m[2][1] - m[1][2], m[0][2] - m[2][0], m[1][0] - m[0][1], trace + 1};
  } else if (m[0][0] >= m[1][1] && m[0][0] >= m[2][2]) {
    *this = {1 + m[0][0] - m[1][1] - m[2][2], m[0][1] + m[1][0], m[0][2] + m[2][0], m[2][1] - m[1][2]};
  } else if (m[1][1] >= m[2][2]) {
    *this = {m[0][1] + m[1][0], 1 + m[1][1] - m[0][0] - m[2][2], m[1][2] + m[2][1], m[0][2] - m[2][0]};
  } else {
    *this = {m[0][2] + m[2][0], m[1][2] + m[2][1], 1 + m[2][2] - m[0][0] - m[1][1], m[1][0] - m[0][1]};
  }
  Normalize();
}

KvQuaternion KvQuaternion::operator*(const KvQuaternion& b) const {
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y - x * b.z + y * b.w + z * b.x,
          w * b.z + x * b.y - y * b.x + z * b.w, w * b.w - x * b.x - y * b.y - z * b.z};
}

void KvQuaternion::Normalize() {
  const float square = Norm();
  *this = square > FLT_MIN ? *this * (1 / std::sqrt(square)) : ONE;
}

CbMatrix4Rf KvQuaternion::GetMatrix() const {
  return CbMatrix4Rf::CreateFromRows({1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y)},
                                     {2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x)},
                                     {2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y)});
}

CbVector3f KvQuaternion::Rotate(const CbVector3f& v) const { return GetMatrix().TransformDirection(v); }

KvQuaternion KvQuaternion::Slerp(const KvQuaternion& a, const KvQuaternion& b, float t) {
  const float dot = a.Dot(b);
  const KvQuaternion end = dot < 0 ? -b : b;
  const float cosine = std::min(std::abs(dot), 1.0f);
  const float angle = std::acos(cosine);
  KvQuaternion result = angle < 1e-3f ? a * (1 - t) + end * t  // the sine would cancel out
                                      : a * std::sin((1 - t) * angle) + end * std::sin(t * angle);
  result.Normalize();
  return result;
}
