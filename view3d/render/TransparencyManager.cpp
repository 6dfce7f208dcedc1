#include "view3d/render/TransparencyManager.h"

#include "view3d/render/EffectTransparency.h"
#include "view3d/scenegraph/SceneGraph.h"

KvTransparencyManager::KvTransparencyManager(KvSceneGraph& sceneGraph, ETransparencyRenderer renderer)
    : sceneGraph_(sceneGraph), renderer_(renderer) {
  update();
}

KvTransparencyManager::~KvTransparencyManager() { deleteEffect(); }

void KvTransparencyManager::SetTransparencyRenderer(ETransparencyRenderer renderer) {
  if (renderer == renderer_) return;
  renderer_ = renderer;
  update();
}

void KvTransparencyManager::update() {
  deleteEffect();
  std::unique_ptr<KvEffectTransparency> effect = makeEffect(renderer_);
  if (!effect) return;
  effect_ = &sceneGraph_.AppendViewItem(std::move(effect));
  Observe(*effect_, EMessage::Destroyed);
}

void KvTransparencyManager::deleteEffect() {
  if (!effect_) return;
  Unobserve(*effect_, EMessage::Destroyed);
  delete std::exchange(effect_, nullptr);  // the view group forgets it
}

int32_t KvTransparencyManager::Draw(Graphics::CDevice& device, KvSceneObject& object) {
  if (effect_) {
    effect_->DrawShader(device, &object, 0, nullptr);
    return 0;
  }
  object.DrawAll(device, true);
  return 0;
}

void KvTransparencyManager::Update(KvObservable& /*effect*/, EMessage message, void* /*data*/) {
  if (message != EMessage::Destroyed) return;
  effect_ = nullptr;
  renderer_ = ETransparencyRenderer::None;
}
