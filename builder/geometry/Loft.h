#pragma once

#include <span>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// The closed solid through a row of rings with equally many points. When the row runs along +z, each ring must turn
/// from +x towards +y. Both ends are closed by a triangle fan around the middle of their ring.
CTriangulation MakeLoft(std::span<const std::vector<CbVector3f>> rings);

}  // namespace Geometry
