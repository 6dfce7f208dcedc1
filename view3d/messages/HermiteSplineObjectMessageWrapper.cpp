#include "view3d/messages/HermiteSplineObjectMessageWrapper.h"

#include <utility>

#include "view3d/lines/HermiteSplineObject.h"

const CbRTTI KvHermiteSplineObjectMessageWrapper::RTTI{"KvHermiteSplineObjectMessageWrapper",
                                                       {&KvPolylineObjectMessageWrapper::RTTI}};

bool KvHermiteSplineObjectMessageWrapper::Create(const KvNodePtr& father) const {
  return createOver<KvHermiteSplineObject, KvHermiteSpline>(father);
}

bool KvHermiteSplineObjectMessageWrapper::RunLocking(FunctionT<KvHermiteSplineObject> function, bool wait) const {
  return runLocking(std::move(function), wait);
}
