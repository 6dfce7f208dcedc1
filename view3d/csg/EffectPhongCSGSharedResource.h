#pragma once

#include <array>
#include <memory>
#include <set>
#include <vector>

#include "foundation/graphics/Codes.h"
#include "view3d/render/Effect.h"
#include "view3d/render/QuadObject.h"

class KvEffectPhongCSG;

namespace Graphics {
class CDepthStencil;
class CRenderTarget;
class CTexture2D;
}  // namespace Graphics

/// The techniques and off-screen targets that all CSG effects of a scene draw with. Internal to the library.
class KvEffectPhongCSGSharedResource : public KvEffect {
 public:
  /// Each comes with render states of its own.
  enum class ETechnique {
    AdaptFilterDepthTexture,
    AdaptStencilBufferIncrAndDecr,
    AdaptStencilBufferIncrAndDecrTransparency,
    DepthTexture,
    DepthTextureComplexityTransparency,
    HandleOpenComplexity1,
    HandleOpenComplexity2,
    HandleOpenWriteZProjected,
    HandleOpenWriteZProjectedTransparency,
    HandleOpenWriteZProjectedTransparencyAssertInFront,
    OffscreenCompositing,
    TransparencyAdaptMultiCSGDepthTex,
    TransparencyFirstPeel,
    TransparencyPeelLayer,
    WriteZNoKill,
    WriteZNoKillTransparency,
    WriteZProjected,
    WriteZProjectedTransparency,
    WriteZProjectedTransparencyAssertInFront,
    WriteZProjectedTransparencyFirstPass,
    WriteZProjectedTransparencyFirstPassAssertInFront,
    WriteZWithKill,
    WriteZWithKillTransparency,
  };
  /// What a technique's states leave open. Each reads only those that it needs.
  struct SParameters {
    Graphics::ECullMode cullMode = Graphics::ECullMode::None;
    uint32_t stencilReference = 0;
    Graphics::EComparisonFunction depthFunction = Graphics::EComparisonFunction::Greater;
    bool frontFacesIncrement = false;  ///< and back faces decrement; else the other way round
  };
  /// What a technique reads at the fragment's pixel.
  struct STextures {
    std::shared_ptr<Graphics::CTexture2D> clip, depth, compositing;
  };

  using Target = std::shared_ptr<Graphics::CRenderTarget>;
  struct STargets {
    std::array<Target, 2> layers;  ///< clip-space depths of a layer and of the one before it, in turns
    Target productDepth, compositing;
    std::shared_ptr<Graphics::CDepthStencil> depthStencil;
  };
  static constexpr uint32_t c_peelTextureCount = 8;
  /// For translucent products.
  struct SPeelTargets {
    std::array<Target, c_peelTextureCount> layers;  ///< the depth of each layer where it bounds a product, else 1
    Target filter;                                  ///< the depth up to which a pixel has been dealt with
    Target multiProduct;                            ///< the nearest surface of the products prepared so far
  };

  static const CbRTTI RTTI;

  KvEffectPhongCSGSharedResource();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The effects that hold this resource.
  std::set<KvEffectPhongCSG*>& GetUsers() { return users_; }

  /// Loads the programs and fits the targets to the viewport. False when it cannot draw.
  bool Prepare(Graphics::CDevice& device);
  const STargets& GetTargets() const { return targets_; }
  /// The peel targets exist from the first BeginTransparency on. The first effect that begins in a picture clears them.
  void BeginTransparency(Graphics::CDevice& device, const KvEffectPhongCSG& effect);
  void EndTransparency(const KvEffectPhongCSG& effect) { begun_.erase(&effect); }
  const SPeelTargets& GetPeelTargets() const { return peelTargets_; }

  /// Chooses the technique of the next draws and sets its states.
  void ApplyTechnique(Graphics::CDevice& device, ETechnique technique, const SParameters& parameters,
                      const STextures& textures);
  void DrawAttribute(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute, KvShaderProperty* property);
  void DrawQuad(Graphics::CDevice& device);

  int32_t Release() override;

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  std::set<KvEffectPhongCSG*> users_;
  std::set<const KvEffectPhongCSG*> begun_;
  uint32_t width_ = 0, height_ = 0;  // of all targets
  STargets targets_;
  SPeelTargets peelTargets_;
  KvQuadObject quad_;
};
