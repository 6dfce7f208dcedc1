#pragma once

#include <cstdint>

class KvD3DScene;

/// Places objects that depend on the size of a scene's picture. KvD3DScene::AddPositioner registers it with one scene
/// at a time, which then shares it.
class KvSceneObjectPositioner {
 public:
  virtual ~KvSceneObjectPositioner() = default;

  /// Called after the scene has been resized.
  virtual void Reposition(uint32_t width, uint32_t height) = 0;

  KvD3DScene* GetScene() const { return scene_; }  ///< null while it is not registered
  /// For the scene. The former one lets go of the positioner.
  void SetScene(KvD3DScene* scene);
  /// This destroys the positioner when the scene alone held it.
  void ReleaseFromScene();

 private:
  KvD3DScene* scene_ = nullptr;
};
