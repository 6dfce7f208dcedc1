#pragma once

#include "foundation/graphics/VertexDeclaration.h"
#include "view3d/effects/EffectPhong.h"

/// Draws a mesh between its own shape and a target shape that its vertices carry along. Bounds and picks stay those of
/// its own shape. Draws nothing without a KvPropertyPhong.
class KvEffectPhongTweening : public KvEffectPhong {
 public:
  /// Where the vertices hold the target. Its colour is optional.
  static constexpr Graphics::CVertexElement c_targetPosition{Graphics::VertexUsage::TexCoord, 5,
                                                             Graphics::VertexFormat::Float3};
  static constexpr Graphics::CVertexElement c_targetNormal{Graphics::VertexUsage::TexCoord, 6,
                                                           Graphics::VertexFormat::Float3};
  static constexpr Graphics::CVertexElement c_targetColor{Graphics::VertexUsage::TexCoord, 7,
                                                          Graphics::VertexFormat::Color};

  static const CbRTTI RTTI;

  KvEffectPhongTweening();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// 0 is the mesh's own shape, 1 the target; other values are clamped.
  void SetTweeningFactor(float factor);
  float GetTweeningFactor() const { return factor_; }

  bool MovesVertices() const override { return true; }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  float factor_ = 0;
};
