#pragma once

#include "view3d/messages/SceneObjectMessageWrapper.h"

/// Stands for the polyline object over a node, on another thread.
class KvPolylineObjectMessageWrapper : public KvSceneObjectMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvSceneObjectMessageWrapper::KvSceneObjectMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// As KvGroupObjectMessageWrapper::Create; false also when the node holds no polyline.
  bool Create(const KvNodePtr& father) const;
};
