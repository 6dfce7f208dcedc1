#pragma once

#include <memory>

#include "view3d/effects/EffectPhongSurfel.h"
#include "view3d/render/QuadObject.h"

namespace Graphics {
class CRenderTarget;
}

/// Draws surfels as splats: where they overlap on one surface, their colours blend by a weight that falls from their
/// centres. A splat is the ellipse of its tangent axes, or without those its disc. It shows its own colour if it has
/// one.
///
/// Draws nothing in orthographic views. Transparent splats are blended once, outside the transparency renderer's
/// passes.
class KvEffectPhongSplat : public KvEffectPhongSurfel {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongSplat();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t Release() override;
  using KvEffectPhongSurfel::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  bool requiresVertexColoring(const KvShaderProperty* property, const KvSceneObject& object) const override;
  KvColorRGBA getBackColor(const KvShaderProperty* property) const override;

 private:
  void accumulate(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute);
  void normalize(Graphics::CDevice& device);

  std::shared_ptr<Graphics::CRenderTarget> accumulation_;  // sums of colour x weight, and of the weights
  KvQuadObject quad_;
};
