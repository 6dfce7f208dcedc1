#pragma once

#include <array>
#include <vector>

#include "view3d/passes/EffectTransparencyDepthPeeling.h"

namespace Graphics {
class CDepthStencil;
class CRenderTarget;
}  // namespace Graphics

/// Depth peeling that draws each layer twice, for its depths and for its colours, and lays all layers over the picture
/// from the back.
///
/// FirstLayer and NextLayer bind a depth buffer and no colour target: a fragment takes part by not being discarded.
/// Colors follows each of them and draws what lies at exactly those depths.
class KvEffectTransparencyDepthPeelingSRT : public KvEffectTransparencyDepthPeeling {
 public:
  static const CbRTTI RTTI;

  KvEffectTransparencyDepthPeelingSRT();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  std::string_view GetTechniqueSuffix() const override;
  void EnableRenderStates(Graphics::CDevice& device) override;
  bool RequestLayerStencil() override;

 protected:
  void bindResources(Graphics::CDevice& device, Graphics::CEffect& effect) override;
  void finishSurfaces(Graphics::CDevice& device, KvSceneObject& object) override;
  void createTargets(Graphics::CDevice& device, uint32_t width, uint32_t height) override;
  void releaseTargets() override;

 private:
  void peel(Graphics::CDevice& device, KvSceneObject& object);

  std::vector<std::shared_ptr<Graphics::CRenderTarget>> colors_;    // one a layer
  std::array<std::shared_ptr<Graphics::CDepthStencil>, 2> depths_;  // used in turns
  bool hasLayerStencil_ = false;                                    // it doubles the size of the depth buffers
};
