#pragma once

#include "foundation/base/Color.h"
#include "view3d/effects/EffectPhong.h"

/// Draws each point of an ISurfelSource as a disc across its normal, lit as a whole. Other objects draw nothing.
///
/// Discs without normals face the viewer and are not lit. They take their own colours when the property's diffuse or
/// emissive source asks for that, else the property's emissive colour or, when that is black, its diffuse one.
class KvEffectPhongSurfel : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongSurfel() : KvEffectPhongSurfel("effect phong surfel") {}
  explicit KvEffectPhongSurfel(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  bool MovesVertices() const override { return true; }

 protected:
  KvEffectPhongSurfel(const QString& name, const SFamily& family) : KvEffectPhong(name, family) {}

  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  bool requiresVertexColoring(const KvShaderProperty* property, const KvSceneObject& object) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
  /// The colour of discs that are seen from behind. Here: black unless the property is a KvPropertyPhongSurfel.
  virtual KvColorRGBA getBackColor(const KvShaderProperty* property) const;
};
