#include "view3d/messages/SceneMessageWrapper.h"

const CbRTTI KvSceneMessageWrapper::RTTI{"KvSceneMessageWrapper"};
