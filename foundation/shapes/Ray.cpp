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

KvBarycentricCoordinates FindNearestOnTriangle(const CbVector3f& p, const CbVector3f& a, const CbVector3f& b,
                                               const CbVector3f& c) {
  const CbVector3f ab = b - a, ac = c - a, ap = p - a, bp = p - b, cp = p - c;
  const float abp = Dot(ab, ap), acp = Dot(ac, ap), abq = Dot(ab, bp), acq = Dot(ac, bp), abr = Dot(ab, cp),
              acr = Dot(ac, cp);
  if (abp <= 0 && acp <= 0) return {0, 0};
  if (abq >= 0 && acq <= abq) return {1, 0};
  if (acr >= 0 && abr <= acr) return {0, 1};
  const float overC = abp * acq - abq * acp, overB = abr * acp - abp * acr, overA = abq * acr - abr * acq;
  if (overC <= 0 && abp >= 0 && abq <= 0) return {abp == abq ? 0 : abp / (abp - abq), 0};
  if (overB <= 0 && acp >= 0 && acr <= 0) return {0, acp == acr ? 0 : acp / (acp - acr)};
  const float alongB = acq - abq, alongC = abr - acr;
  if (overA <= 0 && alongB >= 0 && alongC >= 0) {
    const float t = alongB + alongC == 0 ? 0 : alongB / (alongB + alongC);
    return {1 - t, t};
  }
  const float sum = overA + overB + overC;
  return sum == 0 ? KvBarycentricCoordinates{} : KvBarycentricCoordinates{overB / sum, overC / sum};
}
