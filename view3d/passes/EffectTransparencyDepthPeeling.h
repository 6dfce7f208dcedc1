#pragma once

#include "foundation/graphics/Codes.h"
#include "view3d/render/EffectTransparency.h"

namespace Graphics {
class CTexture2D;
}

/// Peels the transparent surfaces into layers, the nearest first, so any objects may stand within each other. What lies
/// behind the last layer is not shown. The scene's depths stay as they are; its stencil is used up.
///
/// An effect with peeling techniques of its own calls Join in the pass Complexity and acts on GetCurrentRenderPass. It
/// may bind other targets in between as long as it binds the old ones again.
class KvEffectTransparencyDepthPeeling : public KvEffectTransparency {
 public:
  enum class ERenderingPass : uint32_t {
    None = 0,        ///< also during the plain pass
    Complexity = 1,  ///< the scene's stencil counts the transparent surfaces in front of the opaque ones
    FirstLayer = 2,  ///< the nearest surfaces
    NextLayer = 3,   ///< the nearest ones behind the layer before
    Colors = 4,      ///< the colours of the layer just peeled
    Compositing = 5,
  };

  static constexpr uint32_t c_mostPasses = 64;

  using KvEffectTransparency::KvEffectTransparency;

  /// The number of layers; more than c_mostPasses count as that many.
  uint32_t GetMaxPassesCount() const { return maxPassesCount_; }
  void SetMaxPassesCount(uint32_t count);
  ERenderingPass GetCurrentRenderPass() const { return pass_; }
  /// In the pass NextLayer: the depths of the layer before as red, 1 where it is empty.
  const std::shared_ptr<Graphics::CTexture2D>& GetPreviousDepthTexture() const { return previousDepths_; }
  /// The depths of the opaque surfaces, for the same pass; null without a depth target.
  const std::shared_ptr<Graphics::CTexture2D>& GetSceneDepthTexture() const { return sceneDepths_; }

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void beginFrame(Graphics::CDevice& device) override;
  void endSurfaces() override;

  /// Draws the objects in that pass.
  void drawPass(Graphics::CDevice& device, KvSceneObject& object, ERenderingPass pass,
                std::shared_ptr<Graphics::CTexture2D> previousDepths = nullptr);
  /// In the pass NextLayer, gives the effect the layer before under these names, and the scene's depths.
  void bindPreviousLayer(Graphics::CDevice& device, Graphics::CEffect& effect, std::string_view block,
                         std::string_view texture);
  /// Draws the texture over the pixels that have more surfaces than `layer`, with the blend state that is set.
  void drawLayer(Graphics::CDevice& device, ERenderingPass pass, std::string_view technique,
                 std::shared_ptr<Graphics::CTexture2D> colors, uint32_t layer);
  static void enableCountingStates(Graphics::CDevice& device);
  /// No blending, this depth test, and the stencil test that the device has.
  static void enableLayerStates(Graphics::CDevice& device, Graphics::EComparisonFunction depthTest, bool depthWrite);

 private:
  std::shared_ptr<Graphics::CTexture2D> previousDepths_, sceneDepths_;
  uint32_t maxPassesCount_ = 4;
  ERenderingPass pass_ = ERenderingPass::None;
};
