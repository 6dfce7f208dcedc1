#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/shapes/Ray.h"

namespace Geometry {

class CTriangulation;

/// Answers where a mesh is hit or nearest. Keeps what it needs of the mesh, never changes, and serves all threads.
///
/// Triangles without area may be missed by rays.
class CSpatialIndex {
 public:
  struct SHit : KvRayTriangleHit {
    uint32_t triangle;
  };
  struct SNearest {
    uint32_t triangle;
    KvBarycentricCoordinates coordinates;
    CbVector3f position;
    float distance;
  };
  static constexpr float c_unlimited = std::numeric_limits<float>::infinity();

  explicit CSpatialIndex(const CTriangulation&);
  CSpatialIndex(CSpatialIndex&&) noexcept;
  CSpatialIndex& operator=(CSpatialIndex&&) noexcept;
  ~CSpatialIndex();

  /// Nothing when the mesh is empty or farther away than the limit.
  std::optional<SNearest> FindNearest(CbVector3f point, float maxDistance = c_unlimited) const;
  /// Both faces count, hits behind the origin or beyond the limit don't.
  std::optional<SHit> FindFirstHit(const KvRay&, float maxT = c_unlimited) const;
  /// Sorted by t. A ray through an edge may report both of its triangles.
  std::vector<SHit> FindAllHits(const KvRay&, float maxT = c_unlimited) const;

 private:
  struct SImplementation;
  std::unique_ptr<const SImplementation> implementation_;
};

}  // namespace Geometry
