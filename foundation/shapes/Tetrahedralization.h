#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/shapes/Triangulation.h"

/// A volume made of tetrahedra. Their corners may come in any order; side k lies opposite corner k.
struct KvTetrahedralization {
  std::vector<CbVector3f> vertices;
  std::vector<std::array<uint32_t, 4>> tetrahedra;
};

namespace Geometry {

/// Where the triangles and vertices of MakeFaces come from.
namespace Attributes {
inline const CAttributeId<uint32_t> ElementIndex{EDomain::Triangle, "elementIndex", c_none, true};
inline const CAttributeId<uint32_t> SideIndex{EDomain::Triangle, "sideIndex", c_none, true};
inline const CAttributeId<uint32_t> VertexIndex{EDomain::Vertex, "vertexIndex", c_none, true};
}  // namespace Attributes

/// The "triangleType" of a face between two tetrahedra, and of one on the surface.
inline constexpr int32_t c_innerFaceType = 0, c_outerFaceType = 1;

/// The sides of the tetrahedra, each facing out of its own; known as KvMpTetrahedralizationToTriangulation. An inner
/// face comes once, or with `bothSides` for each of its tetrahedra. Throws CbExceptionPreconditionViolation when a
/// tetrahedron names a vertex that is not there.
CTriangulation MakeFaces(const KvTetrahedralization& volume, bool bothSides);

}  // namespace Geometry
