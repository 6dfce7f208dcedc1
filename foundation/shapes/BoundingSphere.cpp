#include "foundation/shapes/BoundingSphere.h"

void KvBoundingSphere::Extend(const KvBoundingSphere& other) {
  if (!other.IsValid()) return;
  const CbVector3f between = other.center_ - center_;
  const float distance = between.Length();
  if (IsValid() && distance + other.radius_ <= radius_) return;
  if (!IsValid() || distance + radius_ <= other.radius_) {
    *this = other;
    return;
  }
  const float radius = (radius_ + distance + other.radius_) / 2;
  center_ += between * ((radius - radius_) / distance);
  radius_ = radius;
}

KvBoundingSphere KvBoundingSphere::Transform(const CbMatrix4Rf& matrix) const {
  if (!IsValid()) return {};
  const float scale = std::max({matrix.GetRow(0).Length(), matrix.GetRow(1).Length(), matrix.GetRow(2).Length()});
  return {matrix.TransformPoint(center_), radius_ * scale};
}
