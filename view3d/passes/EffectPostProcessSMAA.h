#pragma once

#include "view3d/passes/EffectPostProcess.h"

namespace Graphics {
class CDepthStencil;
}

/// Smooths the stair steps of the finished picture by subpixel morphological anti-aliasing, in three passes:
///
/// 1. Find the edges between neighbouring pixels, and mark the pixels beside them in the scene's stencil.
/// 2. Follow each edge to both ends, redraw the line that it stands for, and look up what that cuts off the pixels.
/// 3. Blend each pixel with its neighbours by these areas.
///
///     graph.AppendPostProcess(std::make_unique<KvEffectPostProcessSMAA>());
class KvEffectPostProcessSMAA : public KvEffectPostProcess {
 public:
  /// What must differ between two pixels.
  enum class EEdgeDetection : uint32_t { Luma = 0, LumaAlpha = 1, Color = 2, ColorAlpha = 3, Depth = 4 };

  static const CbRTTI RTTI;

  KvEffectPostProcessSMAA();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The least difference that is an edge, of a range from 0 to 1; a tenth of it for depths.
  float GetThreshold() const { return c_threshold; }
  void SetEdgeDetection(EEdgeDetection detection) { edgeDetection_ = detection; }  ///< an unknown one finds no edges
  /// For pictures with a transparent background: colours count by their alpha, so that of the background tints no edge.
  void SetPremultipliedAlphaBorder(bool premultiplied) { isPremultiplied_ = premultiplied; }

  int32_t PostProcess(Graphics::CDevice& device, Graphics::CRenderTarget& target) override;
  int32_t Release() override;

 protected:
  void createResources(Graphics::CDevice& device) override;

 private:
  static constexpr float c_threshold = 0.05f;

  void loadTextureArea(Graphics::CDevice& device);
  void loadTextureSearch(Graphics::CDevice& device);
  bool chooseEdgeDetection(Graphics::CDevice& device, const Graphics::CDepthStencil* depthStencil);
  void edgesDetectionPass(Graphics::CDevice& device, Graphics::CDepthStencil* depthStencil);
  void blendingWeightsCalculationPass(Graphics::CDevice& device, Graphics::CDepthStencil* depthStencil);
  void neighborhoodBlendingPass(Graphics::CDevice& device, Graphics::CRenderTarget& target,
                                Graphics::CDepthStencil* depthStencil);

  std::shared_ptr<Graphics::CRenderTarget> edges_, weights_;
  std::shared_ptr<Graphics::CTexture2D> areas_, searchSteps_;
  std::shared_ptr<Graphics::CDepthStencil> depths_;  // a copy: the scene's own is bound for its stencil
  EEdgeDetection edgeDetection_ = EEdgeDetection::Luma;
  bool isPremultiplied_ = false;
};
