#include "view3d/objects/PickMeshTriangles.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <optional>

const CbRTTI KvMpPickMeshTriangles::RTTI{"KvMpPickMeshTriangles", {&KvMpAlgorithm::RTTI}};

namespace {

CbVector3f GetPosition(const KvMpPickMeshTriangles::SMeshBuffer& mesh, uint32_t vertex) {
  CbVector3f position;
  std::memcpy(&position, static_cast<const std::byte*>(mesh.vertexData) + vertex * mesh.vertexStride, sizeof position);
  return position;
}

// An upright plane through the ray: one byte per vertex tells its side. Only triangles with corners on both sides can
// be hit, and these are few. It is as precise as the test of the triangles, or it would hide some that are hit.
std::vector<uint8_t> FindSides(const KvMpPickMeshTriangles::SMeshBuffer& mesh, const KvRay& ray) {
  const bool upright = ray.direction.x == 0;
  const double a = upright ? 1 : ray.direction.y;
  const double b = upright ? 0 : -ray.direction.x;
  const double c = a * ray.origin.x + b * ray.origin.y;
  std::vector<uint8_t> sides(mesh.vertexCount);
  for (uint32_t i = 0; i < mesh.vertexCount; ++i) {
    const CbVector3f p = GetPosition(mesh, i);
    sides[i] = std::signbit(a * p.x + b * p.y - c);
  }
  return sides;
}

// Watertight: on which side of an edge the ray passes is computed from that edge alone, so both of its triangles agree.
// A ray that slipped between them would leave a CSG product with a wrong count for the rest of its way.
std::optional<KvRayTriangleHit> IntersectWatertight(const KvRay& ray, const std::array<CbVector3f, 3>& corners) {
  using Vector = std::array<double, 3>;
  const auto fromOrigin = [&](const CbVector3f& p) {
    return Vector{double(p.x) - ray.origin.x, double(p.y) - ray.origin.y, double(p.z) - ray.origin.z};
  };
  const auto along = [&](const Vector& v) {
    return v[0] * ray.direction.x + v[1] * ray.direction.y + v[2] * ray.direction.z;
  };
  const auto getSide = [&](const Vector& p, const Vector& q) {
    return along({p[1] * q[2] - p[2] * q[1], p[2] * q[0] - p[0] * q[2], p[0] * q[1] - p[1] * q[0]});
  };
  const Vector a = fromOrigin(corners[0]), b = fromOrigin(corners[1]), c = fromOrigin(corners[2]);
  const double sideA = getSide(b, c), sideB = getSide(c, a), sideC = getSide(a, b), sum = sideA + sideB + sideC;
  if (sum == 0) return {};
  const double w = sideA / sum, u = sideB / sum, v = sideC / sum;
  const double t = w * along(a) + u * along(b) + v * along(c);  // the direction has unit length
  if (!(w >= 0 && u >= 0 && v >= 0 && t >= 0)) return {};
  return KvRayTriangleHit{float(t), {float(u), float(v)}};
}

template <class TIndex>
void FindHits(const KvMpPickMeshTriangles::SMeshBuffer& mesh, const KvRay& ray,
              KvMpPickMeshTriangles::SIntersectData& data) {
  const std::vector<uint8_t> sides = FindSides(mesh, ray);
  const auto* corner = static_cast<const TIndex*>(mesh.indexData);
  for (uint32_t i = 0; i < mesh.triangleCount; ++i, corner += 3) {
    const int sum = sides[corner[0]] + sides[corner[1]] + sides[corner[2]];
    if (sum == 0 || sum == 3) continue;
    const auto hit = IntersectWatertight(
        ray, {GetPosition(mesh, corner[0]), GetPosition(mesh, corner[1]), GetPosition(mesh, corner[2])});
    if (!hit) continue;
    if (data.nearest < 0 || hit->t < data.hits[static_cast<size_t>(data.nearest)].distance) {
      data.nearest = static_cast<int32_t>(data.hits.size());
    }
    data.hits.push_back({i, hit->coordinates.u, hit->coordinates.v, hit->t});
  }
}

}  // namespace

void KvMpPickMeshTriangles::Compute(const SMeshBuffer& mesh, const KvRay& ray, SIntersectData& data) {
  data = {};
  if (!mesh.vertexData || !mesh.indexData || mesh.vertexCount == 0) return;
  if (mesh.indices32) {
    FindHits<uint32_t>(mesh, ray.GetNormalized(), data);
  } else {
    FindHits<uint16_t>(mesh, ray.GetNormalized(), data);
  }
}

void KvMpPickMeshTriangles::SetInput(const SMeshBuffer& mesh, const KvRay& ray, SIntersectData& data) {
  mesh_ = mesh;
  ray_ = ray;
  data_ = &data;
}

bool KvMpPickMeshTriangles::checkPreConditions() const {
  return mesh_.vertexData && mesh_.vertexStride >= sizeof(CbVector3f) && mesh_.vertexCount > 0 && mesh_.indexData &&
         mesh_.triangleCount > 0;
}
