#pragma once

#include <span>
#include <vector>

#include "foundation/math/Vector.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {

struct SCoarseMesh {
  std::vector<CbVector3f> positions;
  std::vector<CTriangulation::Triangle> triangles;
  std::vector<uint32_t> members, firstMember;  // the original triangles around each vertex, and where they begin
};

/// Vertex clustering: keeps the outermost vertex in each cube of a grid. It is fast, but may fold triangles and be off
/// by a tenth of a cube. A closed mesh stays closed.
SCoarseMesh Coarsen(std::span<const CbVector3f> positions, std::span<const CTriangulation::Triangle>, float cell);

}  // namespace Geometry
