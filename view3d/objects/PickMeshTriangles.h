#pragma once

#include <cstdint>
#include <vector>

#include "foundation/base/Algorithm.h"
#include "foundation/shapes/Ray.h"

/// Intersects a ray with triangles as they stand in vertex and index buffers.
class KvMpPickMeshTriangles : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  struct SMeshBuffer {
    const void* vertexData = nullptr;  ///< position of the first vertex: three floats
    uint64_t vertexStride = 0;         ///< bytes from one position to the next
    uint32_t vertexCount = 0;
    const void* indexData = nullptr;  ///< three per triangle, all below the vertex count
    uint32_t triangleCount = 0;
    bool indices32 = true;  ///< else 16 bits each
  };
  struct SIntersectHit {
    uint32_t triangle;
    float u, v;      ///< p = (1 - u - v) p0 + u p1 + v p2
    float distance;  ///< from the origin of the ray
  };
  struct SIntersectData {
    std::vector<SIntersectHit> hits;  ///< by rising triangle
    int32_t nearest = -1;             ///< index in the hits; the first one among equals
  };

  /// Both faces count, hits behind the origin don't. A buffer without vertices or triangles has no hits.
  static void Compute(const SMeshBuffer& mesh, const KvRay& ray, SIntersectData& data);

  /// The same as an object. The buffers and the output must outlive the computation.
  void SetInput(const SMeshBuffer& mesh, const KvRay& ray, SIntersectData& data);
  using KvMpAlgorithm::Compute;

 protected:
  bool checkPreConditions() const override;
  void compute() override { Compute(mesh_, ray_, *data_); }

 private:
  SMeshBuffer mesh_;
  KvRay ray_;
  SIntersectData* data_ = nullptr;
};
