#pragma once

#include "view3d/render/EffectTransparency.h"

namespace Graphics {
class CDepthStencil;
class CTexture2D;
}  // namespace Graphics

/// Peels the transparent surfaces into layers, the nearest first, and lays these over the picture from the back. So any
/// objects may stand within each other. What lies behind the last layer is not shown.
class KvEffectTransparencyDepthPeelingSRT : public KvEffectTransparency {
 public:
  enum class ERenderingPass : uint32_t {
    None = 0,
    Complexity = 1,  ///< the stencil counts the transparent surfaces of each pixel
    FirstLayer = 2,  ///< depths of the nearest surfaces
    NextLayer = 3,   ///< depths of the nearest ones behind the layer before
    Colors = 4,      ///< of the surfaces at exactly these depths
    Compositing = 5,
    Plain = 6,  ///< what cannot be peeled, over all the rest
  };

  static const CbRTTI RTTI;

  KvEffectTransparencyDepthPeelingSRT();
  ~KvEffectTransparencyDepthPeelingSRT() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The number of layers.
  uint32_t GetMaxPassesCount() const { return maxPassesCount_; }
  void SetMaxPassesCount(uint32_t count);
  ERenderingPass GetCurrentRenderPass() const { return pass_; }
  /// Null but for NextLayer.
  std::shared_ptr<Graphics::CTexture2D> GetPreviousDepthTexture() const;

  int32_t Release() override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

  std::string_view GetTechniqueSuffix() const override;
  bool IsDrawing() const override { return pass_ != ERenderingPass::None; }
  bool IsPlainPass() const override { return pass_ == ERenderingPass::Plain; }
  void BindTo(Graphics::CDevice& device, Graphics::CEffect& effect) override;
  void EnableRenderStates(Graphics::CDevice& device) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  struct SLayers;

  void createLayers(Graphics::CDevice& device);
  void peel(Graphics::CDevice& device, KvSceneObject& object);
  void composite(Graphics::CDevice& device);

  std::unique_ptr<SLayers> layers_;  // each as large as the picture, so made only when something is transparent
  std::shared_ptr<Graphics::CDepthStencil> previousDepthLayer_;
  uint32_t maxPassesCount_ = 4;
  uint32_t currentLayer_ = 0;  // while compositing
  ERenderingPass pass_ = ERenderingPass::None;
  bool hasDrawn_ = false;  // some object was transparent
};
