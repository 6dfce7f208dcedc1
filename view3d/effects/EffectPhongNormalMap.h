#pragma once

#include <array>

#include "view3d/effects/EffectPhong.h"

class KvTexture2DObject;
class KvTexture2DProjectedObject;

/// A surface lit from the camera, whatever the scene's lights are, with normals from up to two pictures that are
/// projected onto the mesh in its own space. A map counts where the surface's normal points along the map camera's
/// view, and by the tenth power of a confidence from 0 to 1: the vertices hold one for each map in texture
/// coordinates 0.
class KvEffectPhongNormalMap : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongNormalMap();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Slot 0 or 1; others are ignored. The texture is borrowed, and forgotten when it is destroyed.
  void SetNormalMapTexture(uint32_t slot, KvTexture2DProjectedObject* texture);
  KvTexture2DProjectedObject* GetTexture(uint32_t slot) const;
  /// Handed to the programs; the library's own do not read them.
  void SetConfidenceStart(float start) { confidenceStart_ = start; }
  void SetConfidencePower(float power) { confidencePower_ = power; }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  std::array<KvObservablePointerWeak<KvTexture2DProjectedObject>, 2> textures_;
  float confidenceStart_ = 0, confidencePower_ = 0;
};

/// Phong with normals from a picture at the vertices' texture coordinates 0. Its red, green and blue run along the
/// tangent (see KvMeshOperatorTangentBasis), the bitangent and the normal; (128, 128, 255) changes nothing. Without a
/// texture it is plain Phong.
class KvEffectPhongNormalMapTangentSpace : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongNormalMapTangentSpace();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed.
  void SetTextureNormalMap(KvTexture2DObject* texture);
  const KvTexture2DObject* GetTextureNormalMap() const { return texture_.Get(); }
  /// Multiplies the texture coordinates.
  void SetStretchFactor(const CbVector2f& factor) { stretchFactor_ = factor; }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  KvObservablePointerWeak<KvTexture2DObject> texture_;
  CbVector2f stretchFactor_{1, 1};
};
