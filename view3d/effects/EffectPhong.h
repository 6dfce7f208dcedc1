#pragma once

#include <string>

#include "view3d/effects/EffectLit.h"

/// Lit surfaces with a highlight of the first light. The colours come from a KvPropertyPhong; with any other property
/// they are its defaults.
///
/// A descendant passes its SFamily to the constructor and adds its own block in setEffectConstants. Its programs
/// include phong_vertex.glsl and phong_fragment.glsl.
class KvEffectPhong : public KvEffectLit {
 public:
  static const CbRTTI RTTI;

  KvEffectPhong() : KvEffectPhong("effect phong") {}
  explicit KvEffectPhong(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  /// The techniques of a descendant.
  struct SFamily {
    EEffectResource resource;
    const char* technique;        ///< what their names begin with
    bool hasVertexAlpha = false;  ///< there are "VCMultAlpha" techniques besides the "VC" ones
  };

  KvEffectPhong(const QString& name, const SFamily& family);

  /// Here: the family's name and the vertex colour suffix.
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  /// "VC", "VCMultAlpha" or nothing.
  std::string getVertexColorSuffix(const KvSceneObject& object, const KvShaderProperty* property) const;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  SFamily family_;
};
