#include "view3d/messages/GroupObjectMessageWrapper.h"

#include "view3d/scenegraph/GroupObject.h"

const CbRTTI KvGroupObjectMessageWrapper::RTTI{"KvGroupObjectMessageWrapper", {&KvSceneObjectMessageWrapper::RTTI}};

bool KvGroupObjectMessageWrapper::Create(const KvNodePtr& father) const {
  return create(father, [this](KvSceneGraph&) { return std::make_unique<KvGroupObject>(getNode()); });
}
