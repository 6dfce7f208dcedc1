#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/math/Vectors.h"

class KvRay;

namespace Geometry {

class CTriangulation;

/// Answers where a mesh is hit or nearest. Keeps what it needs of the mesh, never changes, and serves all threads.
///
/// A place on a triangle is (1 - u - v) p0 + u p1 + v p2. Triangles without area are never found.
class CSpatialIndex {
 public:
  struct SHit {
    uint32_t triangle;
    float t;  // along the ray, in lengths of its direction
    float u, v;
  };
  struct SNearest {
    uint32_t triangle;
    float distance;
    float u, v;
    CbVector3f position;
  };
  static constexpr float c_Unlimited = std::numeric_limits<float>::infinity();

  explicit CSpatialIndex(const CTriangulation&);
  CSpatialIndex(CSpatialIndex&&) noexcept;
  CSpatialIndex& operator=(CSpatialIndex&&) noexcept;
  ~CSpatialIndex();

  /// Nothing when the mesh is empty or farther away than the limit.
  std::optional<SNearest> FindNearest(CbVector3f point, float maxDistance = c_Unlimited) const;
  /// Both faces count, hits behind the origin or beyond the limit don't.
  std::optional<SHit> FindFirstHit(const KvRay&, float maxT = c_Unlimited) const;
  /// Sorted by t. A ray through an edge may report both of its triangles.
  std::vector<SHit> FindAllHits(const KvRay&, float maxT = c_Unlimited) const;

 private:
  struct SImplementation;
  std::unique_ptr<const SImplementation> implementation_;
};

}  // namespace Geometry
