#include "view3d/objects/PickInfoTriangulation.h"

#include "view3d/objects/TriangulationObject.h"

const CbRTTI KvPickInfoTriangulation::RTTI{
    "KvPickInfoTriangulation", {&KvPickInfo::RTTI}, nullptr, CloneObject<KvPickInfoTriangulation>};

KvTriangulationObject* KvPickInfoTriangulation::GetTriangulationObject() const {
  return dynamic_cast<KvTriangulationObject*>(GetSceneObject());
}

void KvPickInfoTriangulation::Reset() { *this = {}; }
