#pragma once

#include "view3d/render/EffectTransparency.h"

namespace Graphics {
class CRenderTarget;
}

/// Lays the average colour of a pixel's transparent surfaces, weighted by their opacities, over the picture. The
/// objects are drawn only once and any number of surfaces count, but which of them is in front cannot be seen.
class KvEffectTransparencyWeightedAverage : public KvEffectTransparency {
 public:
  static const CbRTTI RTTI;

  KvEffectTransparencyWeightedAverage();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::string_view GetTechniqueSuffix() const override { return "_TransparencyWeightedAverage"; }
  void EnableRenderStates(Graphics::CDevice& device) override;

 protected:
  void beginSurfaces(Graphics::CDevice& device) override;
  void finishSurfaces(Graphics::CDevice& device, KvSceneObject& object) override;
  void createTargets(Graphics::CDevice& device, uint32_t width, uint32_t height) override;
  void releaseTargets() override;

 private:
  std::shared_ptr<Graphics::CRenderTarget> sums_;  // of the premultiplied colours and of the opacities
  std::shared_ptr<Graphics::CRenderTarget> counts_;
};
