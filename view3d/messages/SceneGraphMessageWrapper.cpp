#include "view3d/messages/SceneGraphMessageWrapper.h"

#include <sstream>

#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvSceneGraphMessageWrapper::RTTI{"KvSceneGraphMessageWrapper", {&KvSceneMessageWrapper::RTTI}};

bool KvSceneGraphMessageWrapper::Exists(const KvNodePtr& node) const {
  return send([&](KvD3DScene& scene) { return scene.GetSceneGraph().Exists(node); });
}

std::string KvSceneGraphMessageWrapper::Dump() const {
  std::ostringstream text;
  send([&](KvD3DScene& scene) { scene.GetSceneGraph().GetSceneObjects().Dump(text, 0); });
  return text.str();
}
