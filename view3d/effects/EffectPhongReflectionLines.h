#pragma once

#include "view3d/effects/EffectPhong.h"

/// Phong with the mirror image of a grid of black lines, whose kinks show where a surface is not smooth. The surface is
/// always opaque.
class KvEffectPhongReflectionLines : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongReflectionLines();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t Init(Graphics::CDevice& device) override;
};
