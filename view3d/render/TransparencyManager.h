#pragma once

#include <memory>

#include "foundation/base/Observable.h"

class KvEffectTransparency;
class KvSceneGraph;
class KvSceneObject;

namespace Graphics {
class CDevice;
}

/// Draws the transparent parts of a scene. It owns the effect that does so; the scene graph's view group holds it too.
class KvTransparencyManager : public KvObserver {
 public:
  /// None, like any unknown number, draws the objects a second time, in their own order, alpha blended.
  enum class ETransparencyRenderer : uint32_t {
    None = 0,
    WeightedAverage = 1,
    DepthPeelingMRT = 2,
    DepthPeelingSRT = 3,
    LinkedLists = 4,
  };

  explicit KvTransparencyManager(KvSceneGraph& sceneGraph,
                                 ETransparencyRenderer renderer = ETransparencyRenderer::DepthPeelingSRT);
  ~KvTransparencyManager() override;
  KvTransparencyManager(const KvTransparencyManager&) = delete;
  KvTransparencyManager& operator=(const KvTransparencyManager&) = delete;

  void SetTransparencyRenderer(ETransparencyRenderer renderer);
  ETransparencyRenderer GetTransparencyRenderer() const { return renderer_; }
  KvEffectTransparency* GetTransparencyEffect() const { return effect_; }

  /// For effects that shade objects into a target of their own and blend that themselves. Meanwhile lit effects write
  /// a transparent surface's colour and alpha as they are, in whatever pass.
  void SetBlendingDeferred(bool deferred) { isBlendingDeferred_ = deferred; }
  bool IsBlendingDeferred() const { return isBlendingDeferred_; }

  int32_t Draw(Graphics::CDevice& device, KvSceneObject& object);

  /// When the effect was destroyed from outside, the renderer is None.
  void Update(KvObservable& observable, EMessage message, void* data) override;

 protected:
  void update();

 private:
  /// Null for a renderer without one. Stands in tools/DefaultItems.cpp.
  static std::unique_ptr<KvEffectTransparency> makeEffect(ETransparencyRenderer renderer);
  void deleteEffect();

  KvSceneGraph& sceneGraph_;
  ETransparencyRenderer renderer_;
  KvEffectTransparency* effect_ = nullptr;
  bool isBlendingDeferred_ = false;
};
