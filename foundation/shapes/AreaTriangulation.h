#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/math/Vector.h"

namespace Geometry {

/// Cuts the area to the left of the directed edges into triangles, counter-clockwise like the outer borders.
///
/// The edges must form closed lines. Whatever their shape, every edge belongs to exactly one triangle and every other
/// side of a triangle to two in opposite directions: a cap made of them closes its solid. No vertex is added or left
/// out.
std::vector<std::array<uint32_t, 3>> TriangulateArea(std::span<const CbVector2f> points,
                                                     std::vector<std::array<uint32_t, 2>> edges);

}  // namespace Geometry
