#pragma once

#include "foundation/shapes/Field2D.h"

namespace Geometry {

/// For each cell the exact Euclidean distance to the nearest set cell, in cells; FLT_MAX when none is set. Takes linear
/// time.
KvField2D<float> ComputeFieldDistance(const KvField2D<bool>& mask);

}  // namespace Geometry
