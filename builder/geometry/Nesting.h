#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "builder/geometry/BuildVolume.h"

namespace Geometry {

/// A model with its supports. The meshes are borrowed.
struct SNestingPiece {
  const CTriangulation* model = nullptr;
  const CTriangulation* supports = nullptr;  // may be missing; in the model's own coordinates
  CbMatrix4Rf pose;                          // stands the model upright at its height
  bool mayTurn = true;                       // about the vertical axis

  bool operator==(const SNestingPiece&) const = default;
};

struct SNestingOptions {
  float minimumDistance = 0.5f;  // in space, between the surfaces of any two pieces
  bool fromCentre = false;       // fills the plate from its middle instead of from a corner
  /// Told now and then how far the search is, from 0 to 1. False ends it, and no piece is placed.
  std::function<bool(double)> goOn = {};
};

/// Places as many pieces as possible on the build area, none closer to another or to an obstacle than the minimum
/// distance. Obstacles (models that stay, labels, columns) are given with their final pose.
///
/// Returns for each piece the motion from its pose to its place, a turn about the vertical axis and a horizontal
/// shift, or nothing when it does not fit. The same input gives the same result, whatever the number of threads.
std::vector<std::optional<CbMatrix4Rf>> NestPieces(std::span<const SNestingPiece> pieces,
                                                   std::span<const SNestingPiece> obstacles, const SBuildVolume&,
                                                   const SNestingOptions&);

/// Places pieces in rows to the right of the build area. They touch neither it, nor each other, nor the boxes of
/// what stands there already. Returns the horizontal shift of each piece, given by its box.
std::vector<CbVector3f> ArrangeNextToPlatform(std::span<const KvBoundingBox3D> pieces,
                                              std::span<const KvBoundingBox3D> standing, const SBuildVolume&);

}  // namespace Geometry
