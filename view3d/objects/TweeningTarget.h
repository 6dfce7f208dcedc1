#pragma once

#include "foundation/shapes/Triangulation.h"

class KvTriangulationObject;

/// The second set of vertices that a triangulation carries for KvEffectPhongTweening.
namespace Geometry::Attributes {
inline const CAttributeId<CbVector3f> PositionInterpolated{EDomain::Vertex, "positionInterpolated", {}, false};
inline const CAttributeId<CbVector3f> NormalInterpolated{EDomain::Vertex, "normalInterpolated", {}, false, true};
inline const CAttributeId<KvColorRGBA> ColorInterpolated{EDomain::Vertex, "colorInterpolated", KvColorRGBA::c_WHITE,
                                                         false};
}  // namespace Geometry::Attributes

/// From its next frame on the object's drawn vertices carry the positions and normals of that set, too.
void UseTweeningTarget(KvTriangulationObject& object);
