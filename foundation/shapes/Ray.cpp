#include "foundation/shapes/Ray.h"

std::optional<KvRayTriangleHit> Intersect(const KvRay& ray, const CbVector3f& p0, const CbVector3f& p1,
                                          const CbVector3f& p2) {
  const CbVector3f edge1 = p1 - p0, edge2 = p2 - p0;
  const CbVector3f p = Cross(ray.direction, edge2);
  const float determinant = Dot(edge1, p);
  if (determinant == 0) return std::nullopt;

  const CbVector3f s = ray.origin - p0;
  const CbVector3f q = Cross(s, edge1);
  const float u = Dot(s, p) / determinant, v = Dot(ray.direction, q) / determinant, t = Dot(edge2, q) / determinant;
  // Written so that NaN from degenerate triangles is no hit.
  if (!(u >= 0 && v >= 0 && u + v <= 1 && t >= 0 && std::isfinite(t))) return std::nullopt;
  return KvRayTriangleHit{t, {u, v}};
}
