#pragma once

#include "view3d/effects/EffectPhong.h"

class KvTexture2DObject;
class KvTexture3DProjectedObject;

/// Phong times the colour and alpha of a picture, with the texture object's filter, wrap mode and border colour. It
/// lies where the vertices' texture coordinates 0 say; a KvTexture2DProjectedObject is thrown onto the mesh in the
/// mesh's own space instead. Without a texture nothing is drawn.
class KvEffectPhongTexture2D : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongTexture2D() : KvEffectPhongTexture2D("effect phong texture 2d", EEffectResource::Texture2D) {}

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed.
  void SetTexture2D(KvTexture2DObject* texture);
  KvTexture2DObject* GetTexture2D() const { return texture_.Get(); }

 protected:
  KvEffectPhongTexture2D(const QString& name, EEffectResource resource);

  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  KvObservablePointerWeak<KvTexture2DObject> texture_;
};

/// Phong times the colour of the voxel at each point in the world, with the texture object's wrap mode and border
/// colour. The surface is always opaque. Without a texture it is plain Phong.
class KvEffectPhongTexture3D : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongTexture3D();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed.
  void SetTexture3D(KvTexture3DProjectedObject* texture);
  KvTexture3DProjectedObject* GetTexture3D() const { return texture_.Get(); }

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  KvObservablePointerWeak<KvTexture3DProjectedObject> texture_;
};
