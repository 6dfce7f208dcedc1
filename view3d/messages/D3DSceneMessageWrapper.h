#pragma once

#include <QPoint>
#include <QString>

#include "foundation/base/Node.h"
#include "foundation/graphics/Codes.h"
#include "view3d/cameras/Camera.h"
#include "view3d/messages/SceneMessageWrapper.h"

/// A scene's frames, camera and picks, from another thread. Without an active camera those for the camera do nothing.
class KvD3DSceneMessageWrapper : public KvSceneMessageWrapper {
 public:
  static const CbRTTI RTTI;

  using KvSceneMessageWrapper::KvSceneMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void InitiateRendering() const;
  void Render() const;
  void SaveScreenshot(const QString& path, Graphics::EImageFileFormat format) const;  ///< as KvD3DScene::SaveScreenshot

  void InvalidateFocusRegion() const;
  /// The camera goes on showing what it shows.
  void SetCameraMode(KvCamera::EProjectionMode projection) const;
  /// Frames the sphere and turns about its centre from now on; border is the part of the picture that stays free.
  /// These two ask for no frame.
  void LookAt(const KvBoundingSphere& sphere, float border) const;
  void LookAt(const KvBoundingSphere& sphere, const CbVector3f& direction, const CbVector3f& up, float border) const;
  void LookAt(const KvNodePtr& node, float border) const;  ///< at the node's object, and asks for a frame

  /// The nearest point under the pixel, in the world, and the node of its object, which may be null. Without a hit
  /// both stay as they are.
  bool Pick(const QPoint& pixel, CbVector3f& point, KvNodePtr& node) const;
};
