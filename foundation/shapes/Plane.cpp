#include "foundation/shapes/Plane.h"

#include "foundation/shapes/Ray.h"
#include "foundation/shapes/Segment.h"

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

std::optional<KvLine> KvPlane::Intersect(const KvPlane& other) const {
  constexpr float c_parallel = 1e-12f;  // the squared sine of an angle that is only rounding
  const CbVector3f direction = Cross(normal_, other.normal_);
  const float square = direction.SquaredLength();
  if (!(square > c_parallel)) return {};
  return KvLine{Cross(other.normal_ * d_ - normal_ * other.d_, direction) / square, direction};
}

CbMatrix4Rf KvPlane::GetTransformationToXY() const {
  return CbMatrix4Rf::CreateRotationFromTo(normal_, {0, 0, 1}) * CbMatrix4Rf::CreateTranslation({0, 0, -d_});
}
