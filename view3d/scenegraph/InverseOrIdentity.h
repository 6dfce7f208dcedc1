#pragma once

#include "foundation/base/Exception.h"
#include "foundation/math/Matrix4.h"

/// The inverse, or the identity for a matrix that has none, such as that of an object squashed flat.
inline CbMatrix4Rf GetInverseOrIdentity(const CbMatrix4Rf& matrix) {
  try {
    return matrix.GetInverse();
  } catch (const KvExceptionNotInvertible&) {
    return CbMatrix4Rf::IDENTITY;
  }
}
