#pragma once

#include "view3d/render/QuadObject.h"

/// A quad that is built anew for every frame, from the active camera and its rotation pivot. Transformations of the
/// object and its groups scale it, but do not turn it. Without a camera nothing is drawn; one without a direction makes
/// drawing throw KvExceptionNotInvertible.
class KvBillboardBaseObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvBillboardBaseObject();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The derived classes say what it means.
  void SetPosition(const CbVector3f& position) { position_ = position; }
  const CbVector3f& GetPosition() const { return position_; }

  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  using KvSceneObject::DrawGeometry;

 protected:
  /// The camera's pivot and axes, in the world.
  struct SFrame {
    CbVector3f pivot, right, up, forward;
    CbMatrix4Rf toWorld;  ///< from the object's space
  };
  /// In the world, too. The corners are the centre plus or minus both half edges. Texture coordinates grow along these.
  struct SQuad {
    CbVector3f centre, halfU, halfV, normal;
  };

  virtual SQuad getQuad(const SFrame&) const { return {}; }

 private:
  KvQuadObject quad_;
  CbVector3f position_;
};

/// The floor on which KvShadowMapManager draws shadows: a square, level for the camera but tilted a little towards it.
/// The position's z is its height above the pivot.
class KvBillboardShadowObject : public KvBillboardBaseObject {
 public:
  static const CbRTTI RTTI;

  KvBillboardShadowObject() { SetName("Billboard_Shadow"); }

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Half the side of the square; the object's transformation stays as it is.
  void SetScaling(float halfSide) override { halfSide_ = halfSide; }
  float GetHalfSide() const { return halfSide_; }

 protected:
  SQuad getQuad(const SFrame& camera) const override;

 private:
  float halfSide_ = 1;
};

/// A rectangle that faces the camera, with the texture coordinates (0, 0) at its top left; its material brings the
/// texture. The position is its centre's offset from the pivot: to the right, downwards and away from the camera.
class KvBillboardTexturedObject : public KvBillboardBaseObject {
 public:
  static const CbRTTI RTTI;

  KvBillboardTexturedObject() { SetName("Billboard_Textured"); }

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetScaling(const CbVector2f& halfSides) { halfSides_ = halfSides; }  ///< half its width and height
  using KvBillboardBaseObject::SetScaling;
  /// Whether the position is the centre itself, in the object's coordinates.
  void SetUsePositionAsOrigin(bool use) { usePositionAsOrigin_ = use; }

 protected:
  SQuad getQuad(const SFrame& camera) const override;

 private:
  CbVector2f halfSides_{1, 1};
  bool usePositionAsOrigin_ = false;
};
