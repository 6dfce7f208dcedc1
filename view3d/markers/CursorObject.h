#pragma once

#include "view3d/objects/PrimitiveObject.h"

/// A ball that marks a position.
class KvCursorObject : public KvPrimitiveObject {
 public:
  static const CbRTTI RTTI;

  KvCursorObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Of its centre, in the father's coordinates.
  CbVector3f GetPosition() { return GetLocalXform().TransformPoint(GetBoundingSphere().GetCenter()); }
};
