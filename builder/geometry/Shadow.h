#pragma once

#include "foundation/shapes/Field2D.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {

/// What a standing mesh covers when seen from above, to a tenth of a millimetre.
class CShadow {
 public:
  CShadow() = default;
  CShadow(const CTriangulation&, const CbMatrix4Rf& pose);

  /// How far the shadow is from the rim of a disc: 0 when it reaches into it, and at most the limit.
  float GetGap(CbVector2f middle, float radius, float limit) const;

 private:
  CbVector2f origin_;
  float cell_ = 1;
  KvField2D<char> field_;
};

}  // namespace Geometry
