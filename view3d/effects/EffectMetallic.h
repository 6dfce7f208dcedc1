#pragma once

#include "view3d/effects/EffectLit.h"

/// Surfaces that look like brushed metal. The colours and the highlight come from a KvPropertyMetallic; with any other
/// property they are its defaults. Vertex colours are not used.
class KvEffectMetallic : public KvEffectLit {
 public:
  static const CbRTTI RTTI;

  KvEffectMetallic() : KvEffectMetallic("effect metallic") {}
  explicit KvEffectMetallic(const QString& name) : KvEffectLit(name, EEffectResource::Metallic) {}

  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  std::string getTechniqueName(const KvSceneObject&, const KvShaderProperty*) const override { return "Metallic"; }
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
};
