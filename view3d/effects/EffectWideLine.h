#pragma once

#include <map>

#include "view3d/render/Effect.h"

/// Lines that keep their width on the screen, with round ends. Draws the meshes of KvLineObjectWideLineRenderer.
class KvEffectWideLine : public KvEffect {
 public:
  static const CbRTTI RTTI;

  KvEffectWideLine() : KvEffectWideLine("effect wide line") {}
  explicit KvEffectWideLine(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Half the width, in pixels.
  void SetLineRadius(float radius) { radius_ = radius; }
  float GetLineRadius() const { return radius_; }
  /// Below 1 an attribute moves towards the viewer, above 1 away.
  void SetDepthMultiplier(uint32_t attribute, float multiplier) { depthMultipliers_[attribute] = multiplier; }
  void ClearDepthMultipliers() { depthMultipliers_.clear(); }

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  float radius_ = 0.5f;
  std::map<uint32_t, float> depthMultipliers_;
};
