#pragma once

#include <string_view>

#include "view3d/render/Effect.h"

/// Draws the transparent pass of a whole scene and lays it over the picture. The scene graph's transparency manager has
/// at most one.
///
/// While it runs, the effects of transparent objects add its suffix to their technique, then call BindTo and
/// EnableRenderStates. Effects that have no such techniques draw only while IsPlainPass is true.
class KvEffectTransparency : public KvEffect {
 public:
  using KvEffect::KvEffect;

  /// Of the pass in progress.
  virtual std::string_view GetTechniqueSuffix() const = 0;
  virtual bool IsDrawing() const = 0;
  virtual bool IsPlainPass() const = 0;
  /// Gives the other effect the blocks and textures that its technique with the suffix reads.
  virtual void BindTo(Graphics::CDevice& device, Graphics::CEffect& effect) = 0;
  virtual void EnableRenderStates(Graphics::CDevice& device) = 0;
};
