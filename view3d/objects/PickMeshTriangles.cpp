#include "view3d/objects/PickMeshTriangles.h"

#include <cmath>
#include <cstddef>
#include <cstring>

const CbRTTI KvMpPickMeshTriangles::RTTI{"KvMpPickMeshTriangles", {&KvMpAlgorithm::RTTI}};

namespace {

CbVector3f GetPosition(const KvMpPickMeshTriangles::SMeshBuffer& mesh, uint32_t vertex) {
  CbVector3f position;
  std::memcpy(&position, static_cast<const std::byte*>(mesh.vertexData) + vertex * mesh.vertexStride, sizeof position);
  return position;
}

// An upright plane through the ray: one byte per vertex tells its side. Only triangles with corners on both sides can
// be hit, and these are few.
std::vector<uint8_t> FindSides(const KvMpPickMeshTriangles::SMeshBuffer& mesh, const KvRay& ray) {
  const bool upright = ray.direction.x == 0;
  const float a = upright ? 1 : ray.direction.y;
  const float b = upright ? 0 : -ray.direction.x;
  const float c = upright ? ray.origin.x : ray.direction.y * ray.origin.x - ray.direction.x * ray.origin.y;
  std::vector<uint8_t> sides(mesh.vertexCount);
  for (uint32_t i = 0; i < mesh.vertexCount; ++i) {
    const CbVector3f p = GetPosition(mesh, i);
    sides[i] = std::signbit(a * p.x + b * p.y - c);
  }
  return sides;
}

template <class TIndex>
void FindHits(const KvMpPickMeshTriangles::SMeshBuffer& mesh, const KvRay& ray,
              KvMpPickMeshTriangles::SIntersectData& data) {
  const std::vector<uint8_t> sides = FindSides(mesh, ray);
  const auto* corner = static_cast<const TIndex*>(mesh.indexData);
  for (uint32_t i = 0; i < mesh.triangleCount; ++i, corner += 3) {
    const int sum = sides[corner[0]] + sides[corner[1]] + sides[corner[2]];
    if (sum == 0 || sum == 3) continue;
    const auto hit =
        Intersect(ray, GetPosition(mesh, corner[0]), GetPosition(mesh, corner[1]), GetPosition(mesh, corner[2]));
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
  mesh.indices32 ? FindHits<uint32_t>(mesh, ray.GetNormalized(), data)
                 : FindHits<uint16_t>(mesh, ray.GetNormalized(), data);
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
