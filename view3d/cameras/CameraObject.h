#pragma once

#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/SceneObject.h"

/// Puts a camera into the scene: drawing it makes the device look through it.
///
/// While it is dragged its transformation stands for the visible sphere: the translation is the look-at point, the
/// scaling the radius. What a trackball writes there becomes a move of the camera around the rotation pivot.
class KvCameraObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvCameraObject();
  KvCameraObject(KvCamera::EProjectionMode projection, KvCamera::EViewMode view, bool positiveUp = true);

  KvCamera& GetCamera() { return camera_; }
  const KvCamera& GetCamera() const { return camera_; }
  /// Keeps a zoom to that radius of the visible sphere in proportion to the scene. Without the limits the eye could end
  /// up in the look-at point, and no zoom would bring the scene back. A camera beyond them may only move towards them.
  float LimitVisibleRadius(float radius) const;
  /// Sets the device's view and projection.
  void Restore(Graphics::CDevice& device) const;

  int32_t BeginDraw(Graphics::CDevice&) override { return 0; }
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t EndDraw(Graphics::CDevice&) override { return 0; }
  void BeginDragging(KvTrackBall& trackBall) override;
  void ContinueDragging(KvTrackBall& trackBall) override;
  void EndDragging(KvTrackBall& trackBall) override;
  /// A camera has no extent: it never enlarges its group.
  void ComputeBoundingSphere() override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  void init();

  KvCamera camera_;
  CbVector3f startEye_{0, 0, 0};
  CbVector3f startLookAt_{0, 0, 0};
  CbVector3f startUp_{0, 0, 0};
};
