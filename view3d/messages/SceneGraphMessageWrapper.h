#pragma once

#include <string>

#include "foundation/base/Node.h"
#include "view3d/messages/SceneMessageWrapper.h"

/// Questions to a scene's graph, from another thread.
class KvSceneGraphMessageWrapper : public KvSceneMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvSceneMessageWrapper::KvSceneMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  bool Exists(const KvNodePtr& node) const;  ///< among the scene objects or the view items
  std::string Dump() const;                  ///< the tree of the scene objects, for debugging
};
