#pragma once

#include <span>

#include "builder/geometry/BuildVolume.h"

namespace Geometry {

enum class EOriginPosition { Corner, Centre };

/// One mesh of a print job with its place on the whole platform.
struct SPrintPart {
  const CTriangulation* mesh = nullptr;
  CbMatrix4Rf placement;
  bool separate = false;  // belongs into the second file when there is one
};

/// All parts in one mesh, or in two when `separate` is given. Only positions and triangles are kept.
void CombinePrintGeometry(std::span<const SPrintPart>, CTriangulation& print, CTriangulation* separate);

/// Makes the printer's corner, or the middle of its build volume, the origin of the written file. The writer negates y
/// later, so that corner lies at y = depth here.
CbMatrix4Rf GetShiftToPrinterCoordinates(const SBuildVolume&, EOriginPosition);

}  // namespace Geometry
