#include "foundation/shapes/BoundingBox3D.h"

#include "foundation/shapes/Plane.h"

CbVector3f KvBoundingBox3D::GetCorner(int index) const {
  const bool isMaxX = index % 4 == 1 || index % 4 == 2, isMaxY = index % 4 >= 2, isMaxZ = index >= 4;
  return {isMaxX ? max_.x : min_.x, isMaxY ? max_.y : min_.y, isMaxZ ? max_.z : min_.z};
}

bool KvBoundingBox3D::Intersects(const KvBoundingBox3D& other) const {
  if (!IsValid() || !other.IsValid()) return false;
  for (int i = 0; i < 3; ++i) {
    if (min_[i] > other.max_[i] || other.min_[i] > max_[i]) return false;
  }
  return true;
}

bool KvBoundingBox3D::Intersects(const KvPlane& plane) const {
  if (!IsValid()) return false;
  const CbVector3f half = GetSize() / 2;
  const CbVector3f& n = plane.GetNormal();
  const float reach = std::abs(n.x) * half.x + std::abs(n.y) * half.y + std::abs(n.z) * half.z;
  return std::abs(plane.GetDistance(GetCenter())) <= reach;
}

KvBoundingBox3D KvBoundingBox3D::Transform(const CbMatrix4Rf& matrix) const {
  KvBoundingBox3D result;
  if (!IsValid()) return result;
  for (int i = 0; i < 8; ++i) result.Extend(matrix.TransformPoint(GetCorner(i)));
  return result;
}

KvBoundingBox3D KvBoundingBox3D::Inflate(float factor) const {
  if (!IsValid()) return {};
  const CbVector3f center = GetCenter(), half = GetSize() * (factor / 2);
  return {center - half, center + half};
}

CbMatrix4Rf KvBoundingBox3D::GetGlyphTransformation() const {
  CbMatrix4Rf result = CbMatrix4Rf::CreateScaling(GetSize());
  if (IsValid()) result.SetRow(3, min_);
  return result;
}

KvBoundingBox3D KvBoundingBox3D::GetSubBox(int index) const {
  if (!IsValid()) return {};
  KvBoundingBox3D box = *this;
  for (int axis = 0; axis < 3; ++axis) (index >> axis & 1 ? box.min_ : box.max_)[axis] = GetCenter()[axis];
  return box;
}
