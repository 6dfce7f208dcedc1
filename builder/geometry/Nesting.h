#pragma once

#include <optional>
#include <span>
#include <vector>

#include "builder/geometry/BuildVolume.h"

namespace Geometry {

/// A model with what carries it. Meshes are borrowed.
struct SNestingPiece {
  const CTriangulation* model = nullptr;
  const CTriangulation* supports = nullptr;  // may be missing; in the model's own coordinates
  CbMatrix4Rf pose;                          // stands the model upright at its height
  bool mayTurn = true;                       // about the vertical axis
};

struct SNestingOptions {
  float minimumDistance = 0.5f;  // in space, between the surfaces of any two pieces
  bool fromCentre = false;       // fills the plate from its middle instead of from a corner
};

/// Stands as many pieces as possible on the build area, none closer to another or to an obstacle than the minimum
/// distance. Obstacles (models that stay, labels, columns) are given with their final pose.
///
/// Returns for each piece what moves it from its pose to its place: a turn about the vertical axis and a horizontal
/// shift; nothing when it found no place. The same input gives the same result, whatever the number of threads.
std::vector<std::optional<CbMatrix4Rf>> NestPieces(std::span<const SNestingPiece> pieces,
                                                   std::span<const SNestingPiece> obstacles, const SBuildVolume&,
                                                   const SNestingOptions&);

/// Stands pieces in tidy rows to the right of the build area. They touch neither it, nor each other, nor the boxes of
/// what stands there already. Returns the horizontal shift of each piece, given by its box.
std::vector<CbVector3f> ArrangeNextToPlatform(std::span<const KvBoundingBox3D> pieces,
                                              std::span<const KvBoundingBox3D> standing, const SBuildVolume&);

}  // namespace Geometry
