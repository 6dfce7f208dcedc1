#pragma once

#include <memory>
#include <string_view>

#include "view3d/render/Effect.h"

class KvQuadObject;

/// Draws the transparent pass of a whole scene and lays it over the picture. The scene graph's transparency manager has
/// at most one. All of them work in the same frame:
///
/// 1. The objects are drawn once. When no effect joins, nothing is transparent and step 2 is left out.
/// 2. The renderer draws them again as often as it needs, and composites the result over the picture.
/// 3. The plain pass draws them a last time, for effects that cannot take part, such as those of lines.
///
/// The effect of a transparent object does this while IsDrawing is true and IsPlainPass is not: it adds the suffix to
/// its technique, then calls BindTo and EnableRenderStates. An effect with techniques of its own for the passes calls
/// Join instead of BindTo. In the plain pass neither draws anything.
class KvEffectTransparency : public KvEffect {
 public:
  explicit KvEffectTransparency(const QString& name);
  ~KvEffectTransparency() override;

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) final;
  int32_t Release() override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;

  bool IsDrawing() const { return phase_ != EPhase::Idle; }
  bool IsPlainPass() const { return phase_ == EPhase::Plain; }
  /// Of the pass in progress.
  virtual std::string_view GetTechniqueSuffix() const = 0;
  /// Says that something transparent is about to be drawn. The first call of a frame may bind other targets.
  void Join(Graphics::CDevice& device);
  /// Joins, and gives the other effect the blocks, textures and buffers that its technique with the suffix reads.
  void BindTo(Graphics::CDevice& device, Graphics::CEffect& effect);
  virtual void EnableRenderStates(Graphics::CDevice& device) = 0;

  /// For effects that tell parts of a surface apart by the stencil. True in passes that draw the colours of a single
  /// layer, against that layer's depths and with a stencil that is free; EnableRenderStates keeps the stencil test
  /// then. To be asked in the first pass too: a renderer may provide the stencil only on demand.
  virtual bool RequestLayerStencil() { return false; }

 protected:
  /// Before the objects are first drawn; should cost next to nothing.
  virtual void beginFrame(Graphics::CDevice&) {}
  /// Before the first transparent surface. Targets that it binds last until all objects have been drawn.
  virtual void beginSurfaces(Graphics::CDevice&) {}
  virtual void bindResources(Graphics::CDevice&, Graphics::CEffect&) {}
  /// Step 2, with the scene's targets bound.
  virtual void finishSurfaces(Graphics::CDevice& device, KvSceneObject& object) = 0;
  /// Before the plain pass, and also after an exception.
  virtual void endSurfaces() {}

  /// Targets reach from the picture's origin to the far corner of the viewport, so a fragment finds its texel at its
  /// own window position.
  virtual void createTargets(Graphics::CDevice& device, uint32_t width, uint32_t height) = 0;
  virtual void releaseTargets() = 0;
  /// Calls createTargets unless those made last still fit.
  void prepareTargets(Graphics::CDevice& device);
  void discardTargets();
  /// Draws the technique over all of the viewport, with the blend and depth-stencil states that are set.
  void drawQuad(Graphics::CDevice& device, std::string_view technique);
  /// Lays a colour with plain alpha over the picture, whatever the depths are.
  static void enableCompositingStates(Graphics::CDevice& device);

 private:
  enum class EPhase { Idle, Surfaces, Plain };

  void drawSurfaces(Graphics::CDevice& device, KvSceneObject& object);

  std::unique_ptr<KvQuadObject> quad_;
  uint32_t width_ = 0, height_ = 0;  // of the targets; 0 without any
  EPhase phase_ = EPhase::Idle;
  bool isJoined_ = false;
};
