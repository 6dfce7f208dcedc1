#pragma once

#include "foundation/math/Vector.h"

/// The axes of a surface at a point: its normal, and the directions in which the texture coordinates u and v grow.
struct KvTangentBasis {
  CbVector3f normal{0, 0, 1}, tangent{1, 0, 0}, bitangent{0, 1, 0};

  /// Makes them unit vectors at right angles. The normal keeps its direction and the bitangent its side; a tangent
  /// without a part across the normal becomes any that fits.
  void Orthonormalize();
  /// Negative for a mirrored texture.
  float GetDeterminant() const { return Dot(normal, Cross(tangent, bitangent)); }
};
