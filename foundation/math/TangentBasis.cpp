#include "foundation/math/TangentBasis.h"

void KvTangentBasis::Orthonormalize() {
  normal = normal.GetNormalized();
  for (const CbVector3f& candidate : {tangent, CbVector3f{1, 0, 0}, CbVector3f{0, 1, 0}}) {
    tangent = (candidate - normal * Dot(normal, candidate)).GetNormalized();
    if (tangent != CbVector3f()) break;
  }
  const CbVector3f across = Cross(normal, tangent);
  bitangent = Dot(across, bitangent) < 0 ? -across : across;
}
