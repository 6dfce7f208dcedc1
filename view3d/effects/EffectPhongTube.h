#pragma once

#include "view3d/effects/DepthMultipliers.h"
#include "view3d/effects/EffectPhong.h"

/// Phong of a tube that is drawn thicker or thinner than its mesh. Back faces have the colour of the front.
class KvEffectPhongTube : public KvEffectPhong, public KvDepthMultipliers {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongTube();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The radius that the mesh has.
  void SetLineWidth(float width) { lineWidth_ = width; }
  float GetLineWidth() const { return lineWidth_; }
  /// It is drawn with that many times its radius.
  void SetLineWidthMultiplier(float multiplier) { lineWidthMultiplier_ = multiplier; }
  float GetLineWidthMultiplier() const { return lineWidthMultiplier_; }

  bool MovesVertices() const override { return true; }

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  float lineWidth_ = 0, lineWidthMultiplier_ = 0;
};
