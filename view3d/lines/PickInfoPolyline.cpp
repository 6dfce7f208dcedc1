#include "view3d/lines/PickInfoPolyline.h"

#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/PolylineObject.h"

const CbRTTI KvPickInfoPolyline::RTTI{
    "KvPickInfoPolyline", {&KvPickInfo::RTTI}, nullptr, CloneObject<KvPickInfoPolyline>};

KvPolylineObject* KvPickInfoPolyline::GetPolylineObject() const {
  return dynamic_cast<KvPolylineObject*>(GetSceneObject());
}

KvHermiteSplineObject* KvPickInfoPolyline::GetHermiteSplineObject() const {
  return dynamic_cast<KvHermiteSplineObject*>(GetSceneObject());
}

void KvPickInfoPolyline::Reset() { *this = {}; }
