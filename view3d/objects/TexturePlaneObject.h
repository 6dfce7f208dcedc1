#pragma once

#include "foundation/base/Rect.h"
#include "foundation/shapes/Field2D.h"
#include "view3d/effects/EffectPhongTexture.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/textures/Texture2DProjectedObject.h"

/// A rectangle in z = 0 that shows a field of values as greys, one cell on each unit square. It is white at first.
class KvTexturePlaneObject : public KvTriangulationObject {
 public:
  static const CbRTTI RTTI;

  /// x runs from left to right, y from top to bottom. An empty rectangle throws CbExceptionPreconditionViolation.
  explicit KvTexturePlaneObject(const KvRect& rectangle);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// From black for the smallest value to white for the largest; a constant field is white. Cells that hold the field's
  /// outside value get the texel 0. The values fill the rectangle row by row; too few of them throw
  /// CbExceptionPreconditionViolation.
  void SetTexture(const KvField2D<float>& field);

  /// Neither the texels nor their number are stored, so a scene with a texture plane cannot be written.
  void Serialize(CbStreamReadBinary& stream) override;
  using KvTriangulationObject::Serialize;

 private:
  void useOwnEffect();

  KvTexture2DProjectedObject texture_;
  KvEffectPhongTexture2D effect_;
};
