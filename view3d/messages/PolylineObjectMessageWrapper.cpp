#include "view3d/messages/PolylineObjectMessageWrapper.h"

#include "view3d/lines/PolylineObject.h"

const CbRTTI KvPolylineObjectMessageWrapper::RTTI{"KvPolylineObjectMessageWrapper",
                                                  {&KvSceneObjectMessageWrapper::RTTI}};

bool KvPolylineObjectMessageWrapper::Create(const KvNodePtr& father) const {
  return createOver<KvPolylineObject, KvPolyline3D>(father);
}
