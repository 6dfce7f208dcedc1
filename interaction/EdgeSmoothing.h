#pragma once

#include <QTimer>
#include <chrono>

#include "foundation/base/Observable.h"
#include "foundation/base/Signal.h"

class KvD3DSceneInteractive;
class KvSceneObject;

/// Anti-aliases the pictures of a scene without slowing down its motions: when the view has come to rest, the last
/// picture is drawn once more, smoothed. Only where that adds less than a fifth to a picture's time are all smoothed.
class KvEdgeSmoothing : private KvObserver {
 public:
  /// The scene must outlive it.
  explicit KvEdgeSmoothing(KvD3DSceneInteractive& scene);

  /// Adds the post process to the scene graph, which owns it: call it from the scene's onCreate.
  void Create();

 private:
  using Clock = std::chrono::steady_clock;

  void Update(KvObservable& sender, EMessage message, void* data) override;
  void onEndOfFrame();
  void onRest();

  KvD3DSceneInteractive& scene_;
  KvObservablePointerWeak<KvSceneObject> effect_;
  CConnection endOfFrame_;
  QTimer restTimer_;
  Clock::time_point frameStart_;
  /// The fastest plain picture of the last motion, and how many it had: a single one may include uploads of meshes.
  Clock::duration plainTime_{};
  int plainCount_ = 0;
  bool isMoving_ = false;
};
