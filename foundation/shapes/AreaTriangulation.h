#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/math/Vector.h"

namespace Geometry {

/// The edges of closed lines over numbered points, directed so that the area lies to their left: a line inside another
/// is a hole in it, one inside the hole an island again. Lines may touch in points but must not cross.
std::vector<std::array<uint32_t, 2>> DirectBorders(std::span<const CbVector2f> points,
                                                   const std::vector<std::vector<uint32_t>>& lines);

/// Cuts the area to the left of the directed edges into triangles, counter-clockwise like the outer borders.
///
/// The edges must form closed lines. Whatever their shape, every edge belongs to exactly one triangle and every other
/// side of a triangle to two in opposite directions: a cap made of them closes its solid. No vertex is added or left
/// out.
std::vector<std::array<uint32_t, 3>> TriangulateArea(std::span<const CbVector2f> points,
                                                     std::vector<std::array<uint32_t, 2>> edges);

}  // namespace Geometry
