#pragma once

#include "view3d/messages/SceneObjectMessageWrapper.h"

/// Stands for the surfel collection object over a node, on another thread.
class KvSurfelCollectionObjectMessageWrapper : public KvSceneObjectMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvSceneObjectMessageWrapper::KvSceneObjectMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// As KvGroupObjectMessageWrapper::Create, with a surfel effect of its own; false also when the node holds no
  /// surfels.
  bool Create(const KvNodePtr& father) const;
};
