#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace Geometry {

class CAdjacency;
class CTriangulation;

/// The edges that lack a triangle on one side, in the direction in which that triangle would run along them.
/// Solids that touch along an edge have none there.
std::vector<std::array<uint32_t, 2>> FindRimEdges(const CTriangulation&, const CAdjacency&);

}  // namespace Geometry
