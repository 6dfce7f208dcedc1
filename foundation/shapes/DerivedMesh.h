#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// Where a vertex comes from: on the way from a to b.
struct SVertexOrigin {
  uint32_t a, b;
  float t;
};

/// A mesh made from another one, with that one's attributes: those of vertices interpolated, those of triangles copied.
/// A triangle without origin (c_none) gets the initial values.
CTriangulation DeriveMesh(const CTriangulation& source, std::vector<CbVector3f> positions,
                          std::vector<CTriangulation::Triangle> triangles, std::span<const SVertexOrigin> vertexOrigins,
                          std::span<const uint32_t> triangleOrigins);

}  // namespace Geometry
