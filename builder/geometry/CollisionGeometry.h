#pragma once

#include "builder/geometry/BuildVolume.h"

/// Coarse meshes for the collision simulation.
namespace Geometry {

/// A standing model with its supports, swollen by half the minimum distance: where two of these touch, the models keep
/// it. `pose` stands the model on its layer, and the result stands there.
CTriangulation MakeCollisionGeometry(const CTriangulation& model, const CTriangulation& supports,
                                     const CbMatrix4Rf& pose, float minimumDistance);

/// The triangles of such a mesh that others can run into from the side. Those inside a hollow shell would pull back
/// what the outer ones push away, and two shells that overlap would never part.
std::vector<uint32_t> FindOuterTriangles(const CTriangulation&);

/// Walls around the build area, which models cannot leave: as far off as these are swollen.
CTriangulation MakeWalls(const SBuildVolume&, float minimumDistance);

}  // namespace Geometry
