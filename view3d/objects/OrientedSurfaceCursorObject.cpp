#include "view3d/objects/OrientedSurfaceCursorObject.h"

const CbRTTI KvOrientedSurfaceCursorObject::RTTI{
    "KvOrientedSurfaceCursorObject", {&KvPrimitiveObject::RTTI}, CreateObject<KvOrientedSurfaceCursorObject>};

void KvOrientedSurfaceCursorObject::SetOrientation(const CbVector3f& direction) {
  constexpr float c_nearlyUpright = 0.1f;
  CbVector3f side = Cross(direction, {0, 0, 1});
  if (side.Length() < c_nearlyUpright) side = Cross(direction, {1, 0, 0});
  side = side.GetNormalized();
  SetRotation(CbMatrix4Rf::CreateFromRows(side, Cross(direction, side), direction));
}
