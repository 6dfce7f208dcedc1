#pragma once

#include "view3d/effects/DepthMultipliers.h"
#include "view3d/render/Effect.h"

/// Lines that keep their width on the screen, with round ends. Draws the meshes of KvLineObjectWideLineRenderer.
class KvEffectWideLine : public KvEffect, public KvDepthMultipliers {
 public:
  static const CbRTTI RTTI;

  KvEffectWideLine() : KvEffectWideLine("effect wide line") {}
  explicit KvEffectWideLine(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Half the width, in pixels.
  void SetLineRadius(float radius) { radius_ = radius; }
  float GetLineRadius() const { return radius_; }

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  float radius_ = 0.5f;
};
