#pragma once

#include <span>
#include <vector>

#include "foundation/math/Pi.h"
#include "foundation/math/Vector.h"

/// The first half of SurfaceFromPoints: what the points of a scan tell about the surface around them.
namespace Geometry {

/// A point of the scan as a small disc.
struct SDisc {
  CbVector3f centre, normal;
  float radius;  // to its neighbours
  float area;
  float flatness;  // of its neighbourhood, from 0 to 1: how far an estimated normal can be trusted
};

/// Discs that face outwards, for the points that are of use. Normals are estimated where the span is empty. Throws
/// CbException when fewer than four different points are left.
std::vector<SDisc> MakeDiscs(std::span<const CbVector3f> points, std::span<const CbVector3f> normals);

/// How far apart most of them are.
float GetUsualSpacing(std::span<const SDisc> discs);

/// How much of the view all around is filled by the back of a disc; that of a whole body is 1 inside it and 0 outside.
/// The normal is as long as the disc is large. `softness`, a squared length, keeps near ones from filling more than
/// all.
inline float GetShareOfView(const CbVector3f& normal, const CbVector3f& offset, float softness) {
  const float square = offset.SquaredLength() + softness;
  return Dot(normal, offset) / (4 * c_pi * square * std::sqrt(square));
}

}  // namespace Geometry
