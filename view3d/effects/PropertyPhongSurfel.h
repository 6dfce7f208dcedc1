#pragma once

#include "view3d/render/ShaderProperty.h"

/// Colours of surfels; their back is black. The shift factor is not stored.
class KvPropertyPhongSurfel : public KvPropertyPhong {
 public:
  static const CbRTTI RTTI;

  KvPropertyPhongSurfel() { SetColorDiffuseBackFace(KvColorRGBA::c_BLACK); }

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Lifts each disc along its normal by that part of its radius, off a surface that it would flicker with.
  void SetShiftFactor(float factor) { shiftFactor_ = factor; }
  float GetShiftFactor() const { return shiftFactor_; }

 private:
  float shiftFactor_ = 0;
};
