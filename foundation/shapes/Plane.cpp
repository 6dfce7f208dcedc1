#include "foundation/shapes/Plane.h"

#include "foundation/shapes/Ray.h"

KvPlane KvPlane::Transform(const CbMatrix4Rf& matrix) const {
  // x·P = 0 with P = (n, -d) becomes (x M)·(M⁻¹ P) = 0.
  const CbMatrix4Rf inverse = matrix.GetInverse();
  const CbVector4f p = inverse.GetTransposed().Transform({normal_.x, normal_.y, normal_.z, -d_});
  const float length = p.GetXYZ().Length();
  if (!(length > 0)) throw KvExceptionNotInvertible("The plane has no image.");
  return {p.GetXYZ(), -p.w / length};
}

bool KvPlane::Intersect(const KvRay& ray, CbVector3f& point) const {
  const float slope = Dot(normal_, ray.direction);
  const float t = -GetDistance(ray.origin) / slope;
  if (slope == 0 || !(t >= 0) || !std::isfinite(t)) return false;
  point = ray.GetCoordinates(t);
  return true;
}
