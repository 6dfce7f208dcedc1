#pragma once

#include "foundation/base/Observable.h"

class CPlatform;
class KvD3DSceneInteractive;
class KvSceneControlGroup;
class KvSceneControlStatic;

/// The figures of a platform, as lines of text in front of its scene.
class CPlatform3DOverlay {
 public:
  explicit CPlatform3DOverlay(KvD3DSceneInteractive& scene) : scene_(scene) {}

  /// Adds the lines to the scene graph, which owns them. Without them the other operations do nothing.
  void CreateInfoOverlay();
  /// For the scene's present size and pixel ratio.
  void PlaceInfoOverlay();
  void UpdateInfoOverlay(const CPlatform& platform);

 private:
  KvSceneControlStatic* findText(const char* name) const;

  KvD3DSceneInteractive& scene_;
  KvObservablePointerWeak<KvSceneControlGroup> texts_;
};
