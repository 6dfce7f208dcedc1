#pragma once

#include <QWidget>

#include "builder/actions/RigidBodySimulator.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/views/Platform3DScene.h"

class CVNBDocument;

/// The tab of one platform document: the platform in 3D, with its collision simulation.
class CChildView : public QWidget {
 public:
  explicit CChildView(CVNBDocument& document);

  CVNBDocument& GetDocument() const { return document_; }
  CPlatform3DScene& GetScene() { return scene_; }
  /// The document's name, whose it is, and "*" while it has unsaved changes.
  QString GetTitle() const;

  /// Simulation first, then the picture.
  ReactiveMFC::EIdle OnIdle(bool hasSpaceballFocus);
  void SetCameraPreset(ECameraPreset preset) { scene_.ApplyCameraPreset(preset); }
  /// The 3D mouse is in use, or the mouse holds something.
  bool IsInputDeviceInteracting() const { return scene_.IsInputDeviceInteracting(); }

 private:
  CVNBDocument& document_;
  CPlatform3DScene scene_;
  CRigidBodySimulator simulator_;
};
