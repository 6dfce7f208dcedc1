#pragma once

#include "foundation/math/Matrix4.h"

/// Whether the matrix only turns and shifts: it does not scale, shear, mirror or project. The tolerance holds for the
/// dot products of its axes.
bool IsRigidTransform(const CbMatrix4Rf& matrix, float tolerance = 1e-4f);
