#pragma once

#include "builder/geometry/BuildVolume.h"

/// Coarse meshes for the collision simulation.
namespace Geometry {

/// A model with its supports, offset outwards by half the minimum distance: when two of these touch, the models are
/// that distance apart. `pose` puts the model on its layer; the result is in the layer's coordinates.
CTriangulation MakeCollisionGeometry(const CTriangulation& model, const CTriangulation& supports,
                                     const CbMatrix4Rf& pose, float minimumDistance);

/// The triangles of such a mesh that can be hit from the side. The inner faces of a hollow shell are left out: their
/// contacts push the opposite way, and two overlapping shells would never separate.
std::vector<uint32_t> FindOuterTriangles(const CTriangulation&);

/// Walls around the build area, moved outwards by the same offset as the models.
CTriangulation MakeWalls(const SBuildVolume&, float minimumDistance);

/// The horizontal shift that brings an outline, moved by `motion`, back onto the build area; none when it is there.
/// The walls alone cannot ensure that: they meet the coarse mesh, and give a little under pressure.
CbVector3f FindWayOntoArea(const SBuildVolume&, std::span<const CbVector2f> outline, const CbMatrix4Rf& motion);

}  // namespace Geometry
