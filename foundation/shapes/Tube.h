#pragma once

#include <cstdint>
#include <vector>

#include "foundation/math/Matrix4.h"
#include "foundation/shapes/Triangulation.h"

class KvPolyline3D;

/// Tubes around polylines; known as KvMpPolylineToTubeTriangulation.
namespace Geometry {

/// One rigid frame per vertex: row 0 points along the line, rows 1 and 2 span the cross section, row 3 is the vertex.
/// The frames turn as little as possible. A closed line spreads the rest over its length, so its seam has no twist.
std::vector<CbMatrix4Rf> ComputeTubeFrames(const KvPolyline3D& line);

/// The cosine and sine of evenly spaced angles around a cross section, from 0.
std::vector<CbVector2f> MakeUnitCircle(uint32_t segments);

/// A closed solid with `segments` vertices around; an open line gets flat ends, with normal sets that keep their edges
/// sharp. Empty for fewer than 2 vertices or 3 segments, and for a radius that is not positive.
CTriangulation MakeTube(const KvPolyline3D& line, float radius, uint32_t segments);

}  // namespace Geometry
