#pragma once

#include <array>

#include "view3d/passes/EffectTransparencyDepthPeeling.h"

namespace Graphics {
class CDepthStencil;
class CRenderTarget;
}  // namespace Graphics

/// Depth peeling that draws the colours and depths of a layer at once, into two targets, and puts each layer under
/// those before it right away. It needs the same memory for any number of layers, and peels at least one.
class KvEffectTransparencyDepthPeelingMRT : public KvEffectTransparencyDepthPeeling {
 public:
  static const CbRTTI RTTI;

  KvEffectTransparencyDepthPeelingMRT();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::string_view GetTechniqueSuffix() const override;
  void EnableRenderStates(Graphics::CDevice& device) override;
  bool RequestLayerStencil() override { return isPeeling(); }

 protected:
  void bindResources(Graphics::CDevice& device, Graphics::CEffect& effect) override;
  void finishSurfaces(Graphics::CDevice& device, KvSceneObject& object) override;
  void createTargets(Graphics::CDevice& device, uint32_t width, uint32_t height) override;
  void releaseTargets() override;

 private:
  bool isPeeling() const;
  void peel(Graphics::CDevice& device, KvSceneObject& object);
  void bindLayer(Graphics::CDevice& device, Graphics::CRenderTarget& colors, uint32_t layer);

  std::shared_ptr<Graphics::CRenderTarget> accumulation_;  // colours so far; alpha is what they still let through
  std::shared_ptr<Graphics::CRenderTarget> colors_;
  std::array<std::shared_ptr<Graphics::CRenderTarget>, 2> depths_;  // used in turns
  std::shared_ptr<Graphics::CDepthStencil> depthStencil_;
};
