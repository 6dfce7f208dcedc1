#pragma once

#include "view3d/messages/SceneObjectMessageWrapper.h"

/// Stands for the group over a node, on another thread.
class KvGroupObjectMessageWrapper : public KvSceneObjectMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvSceneObjectMessageWrapper::KvSceneObjectMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Makes one more group over the node, named like it and invisible until its members are there. It goes into the
  /// father's group, or without one into the top level group. False when the node has no manager.
  bool Create(const KvNodePtr& father) const;
};
