#pragma once

#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {

enum class EOrientationStrategy {
  Original,             // as designed; may be turned about the vertical axis later
  None,                 // as designed, never turned
  MinimumTorque,        // the centre of mass low, and above the middle of the supported area
  MinimumArea,          // the smallest shadow on the plate
  MinimumUndercut,      // the least surface that faces down
  Search,               // the best of all directions, see Orientation.cpp
  SearchMaximumTilt30,  // the best within 30 degrees of the designed direction
};

struct SOrientationOptions {
  EOrientationStrategy strategy = EOrientationStrategy::Original;
  float pillarThickness = 1.2f;  // at the baseplate: what a pillar covers there
};

/// The rotation that the strategy finds best for a mesh as designed. The same mesh gives the same rotation.
CbMatrix4Rf ComputeOrientation(const CTriangulation&, const SOrientationOptions&);

/// Unit vectors evenly spread over the sphere, or over its cap around +z. The first one is +z.
std::vector<CbVector3f> MakeDirections(int count, float maximumTilt);

}  // namespace Geometry
