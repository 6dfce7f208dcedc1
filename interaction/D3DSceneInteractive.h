#pragma once

#include <memory>

#include "interaction/ViewModeManager.h"
#include "view3d/render/D3DScene.h"

class KvSceneControl;

/// A 3D scene that reacts to the mouse: pickable overlay controls come first, then the active view modes.
///
///     KvD3DSceneInteractive scene(std::make_unique<IMessageDisplayer>(), "Preview");
///     KvSceneWidget widget(scene, parent);        // creates the scene and shows it
///     KvVMAnalyzeScene navigation;
///     scene.GetViewModeManager().Register(navigation);
///     scene.GetViewModeManager().Start(navigation);
///
/// It needs no window: tests call its input operations. Derived classes call Destroy in their destructor.
class KvD3DSceneInteractive : public KvD3DScene {
 public:
  KvD3DSceneInteractive(std::unique_ptr<IMessageDisplayer> displayer, const QString& name);
  ~KvD3DSceneInteractive() override { Destroy(); }

  KvViewModeManager& GetViewModeManager() { return viewModes_; }

  /// Reads the 3D mouse. Non-zero: it is deflected, so call again soon.
  virtual int OnIdle(int count);
  /// The same, then draws a picture when something has changed.
  int OnIdleRender(int count);
  /// The 3D mouse is in use, or a view mode drags with the mouse.
  bool IsInputDeviceInteracting() const { return spaceballMoves_ || viewModes_.IsDragging(); }
  static bool IsSpaceballAvailable(bool open);  ///< with `open` it is looked for anew
  bool spaceballEnabled = true;
  /// There is one device for all scenes: a program with several gives the focus to one at a time.
  bool hasSpaceballFocus = true;

  /// Pixels of the picture per unit of the window system; texts are scaled by it. Set it before the size.
  float pixelRatio = 1;

  // Input, from whatever shows the scene. Points are pixels of the picture; true when something used it

  bool OnMousePress(EventManager::SClick click, QPoint point);
  bool OnMouseMove(QPoint point, Qt::MouseButtons pressed);
  bool OnMouseRelease(Qt::MouseButton button, QPoint point);
  bool OnMouseWheel(uint32_t flags, int delta, QPoint point);
  void OnMouseLeave();
  /// Focus or mouse went elsewhere, or the scene was hidden: a drag ends now.
  void OnCaptureLost();

 protected:
  // Overrides call these first, and last.
  void onCreate() override {}
  void onDestroy() override { OnCaptureLost(); }

 private:
  KvSceneControl* findControl(QPoint point);
  void hover(KvSceneControl* control);
  void releaseControl(QPoint point);

  KvViewModeManager viewModes_;
  KvObservablePointerWeak<KvSceneControl> hovered_, pressed_;
  Qt::MouseButton pressedButton_ = Qt::NoButton;
  std::optional<QPoint> mouse_;  ///< while it is over the scene
  bool spaceballMoves_ = false;
};
