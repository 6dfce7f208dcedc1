#pragma once

#include "foundation/graphics/VertexDeclaration.h"
#include "view3d/effects/EffectPhongTexture.h"

/// The settings of the effects that darken a mesh by the ambient occlusion of its vertices. A mesh without that
/// element is not darkened, and objects that are no mesh are not drawn.
class KvEffectPhongAmbientOcclusionBase {
 public:
  /// Where the vertices hold it: 0 in the open.
  static constexpr Graphics::CVertexElement c_occlusion{Graphics::VertexUsage::TexCoord, 1,
                                                        Graphics::VertexFormat::Float1};

  static const CbRTTI RTTI;

  virtual const CbRTTI& GetRTTI() const { return RTTI; }

  /// Occlusion x factor begins to darken at the threshold and is black from 1 on.
  void SetAmbientOcclusionFactor(float factor) { constants_.factor = factor; }
  void SetAmbientOcclusionMinThreshold(float threshold) { constants_.minThreshold = threshold; }

 protected:
  struct SConstants {  // block cbAmbientOcclusion
    float factor = 2.5f, minThreshold = 0.1f;
    float pad[6] = {};
  };

  ~KvEffectPhongAmbientOcclusionBase() = default;

  const SConstants& getOcclusionConstants() const { return constants_; }
  /// Of the family, for that object. Empty when it is no mesh.
  static std::string nameTechnique(const std::string& family, const KvSceneObject& object,
                                   const std::string& vertexColorSuffix);

 private:
  SConstants constants_;
};

/// Phong, darkened by ambient occlusion.
class KvEffectPhongAmbientOcclusion : public KvEffectPhongAmbientOcclusionBase, public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongAmbientOcclusion();

  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
};

/// Phong with a picture at the vertices' texture coordinates 0, darkened by ambient occlusion.
class KvEffectPhongAmbientOcclusionTexture2D : public KvEffectPhongAmbientOcclusionBase, public KvEffectPhongTexture2D {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongAmbientOcclusionTexture2D();

  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
};
