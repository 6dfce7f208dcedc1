#pragma once

#include "builder/framework/StateHash.h"
#include "foundation/math/Vector.h"

namespace Geometry {
class CTriangulation;
}

/// By what an ear piece is known again, in whatever format and order its file holds it, and however it was repaired.
struct SModelShape {
  CbVector3f size;        ///< of the box
  float squareSide = 0;   ///< of a square that is as large as the surface
  CbVector3f centroid{};  ///< of the surface, from the middle of the box: a mirror image has another one

  static SModelShape Measure(const Geometry::CTriangulation&);
  bool IsSameAs(const SModelShape&) const;

  friend CStateHash HashValue(const SModelShape& shape) {
    return ReactiveState::Combine(shape.size, shape.squareSide, shape.centroid);
  }
};
