#include "view3d/render/SceneObjectPositioner.h"

#include "view3d/render/D3DScene.h"

void KvSceneObjectPositioner::SetScene(KvD3DScene* scene) {
  const auto keptAlive = scene_ ? scene_->RemovePositioner(*this) : nullptr;
  scene_ = scene;
}

void KvSceneObjectPositioner::ReleaseFromScene() { SetScene(nullptr); }
