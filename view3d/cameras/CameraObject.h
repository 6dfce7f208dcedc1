#pragma once

#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/SceneObject.h"

/// Puts a camera into the scene: drawing it makes the device look through it.
///
/// While it is dragged it poses as an object at the look-at point, as large as what one sees, and turns the rotation,
/// translation and scaling that a trackball gives it into moves of the camera around the rotation pivot.
class KvCameraObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvCameraObject();
  KvCameraObject(KvCamera::EProjectionMode projection, KvCamera::EViewMode view, bool positiveUp = true);

  KvCamera& GetCamera() { return camera_; }
  const KvCamera& GetCamera() const { return camera_; }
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
