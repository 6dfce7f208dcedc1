#pragma once

#include "view3d/objects/PrimitiveObject.h"

/// A primitive whose axis points in a given direction, such as the normal of the surface under the mouse.
class KvOrientedSurfaceCursorObject : public KvPrimitiveObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvOrientedSurfaceCursorObject() = default;
  explicit KvOrientedSurfaceCursorObject(EPrimitiveType type) : KvPrimitiveObject(type) {}

  /// Turns +z into the direction. One that is not of length 1 stretches the cursor.
  void SetOrientation(const CbVector3f& direction);
};
