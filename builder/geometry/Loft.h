#pragma once

#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The closed solid through a row of rings with equally many points, each ring running around the way ahead like the
/// hands of a clock seen from the start, in numbers: from x to y when the way is +z. Its ends are stars about the
/// middle of their rings.
CTriangulation MakeLoft(std::span<const std::vector<CbVector3f>> rings);

}  // namespace Geometry
