#pragma once

#include "view3d/render/ShaderProperty.h"

/// The property of a surface on which a shadow-map effect draws shadows.
class KvShadowMapPropertyBase : public KvPropertyPhong {
 public:
  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The opacity of a full shadow, from 0 to 1. It is not stored.
  float GetIntensity() const { return intensity_; }
  void SetIntensity(float intensity) { intensity_ = intensity; }

 private:
  float intensity_ = 1;
};

class KvShadowMapPropertyClassic : public KvShadowMapPropertyBase {};
class KvShadowMapPropertyPCF : public KvShadowMapPropertyBase {};
class KvShadowMapPropertyVariance : public KvShadowMapPropertyBase {};
