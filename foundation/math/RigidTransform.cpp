#include "foundation/math/RigidTransform.h"

#include <cmath>

bool IsRigidTransform(const CbMatrix4Rf& matrix, float tolerance) {
  const auto isNear = [&](float value, float wanted) { return std::abs(value - wanted) <= tolerance; };
  for (int i = 0; i < 3; ++i) {
    if (!isNear(matrix.m[i][3], 0)) return false;
    for (int j = 0; j <= i; ++j) {
      if (!isNear(Dot(matrix.GetRow(i), matrix.GetRow(j)), i == j ? 1 : 0)) return false;
    }
  }
  return isNear(matrix.m[3][3], 1) && Dot(Cross(matrix.GetRow(0), matrix.GetRow(1)), matrix.GetRow(2)) > 0;
}
