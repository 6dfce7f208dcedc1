#include "foundation/math/Vector.h"

CbVector3f CbVector3f::GetPerpendicular() const {
  const float ax = std::abs(x), ay = std::abs(y), az = std::abs(z);
  if (ay > ax && az > ax) return CbVector3f{0, -z, y}.GetNormalized();
  if (ay <= ax && az > ay) return CbVector3f{z, 0, -x}.GetNormalized();
  return CbVector3f{-y, x, 0}.GetNormalized();
}
