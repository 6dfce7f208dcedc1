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
  /// The tree of the scene objects, for debugging. Never call it while holding the data lock of an object in the scene:
  /// the scene's thread waits for that lock, the caller for the scene's thread, and both for ever.
  std::string Dump() const;
};
