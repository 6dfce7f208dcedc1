#pragma once

#include <array>
#include <memory>
#include <vector>

#include "view3d/effects/EffectPhong.h"

class KvColorMapTextureObject;
class KvTextureDepthObject;
class KvVisualTransforms;

/// Phong times a colour for the distance to other surfaces, which up to two depth textures hold. The distance runs
/// along the depth camera's view, which must be orthographic, and is positive in front of the other surface; of two the
/// smaller counts. Where there is no other surface, and without a colour map, it is plain Phong.
///
/// All textures are borrowed, and forgotten when they are destroyed. Drawing brings them up to date.
class KvEffectPhongDistance : public KvEffectPhong {
 public:
  static const CbRTTI RTTI;

  KvEffectPhongDistance();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Slot 0 or 1; others are ignored.
  void SetDepthTexture(uint32_t slot, KvTextureDepthObject* texture);
  KvTextureDepthObject* GetDepthTexture(uint32_t slot) const;
  void SetColorMapTexture(KvColorMapTextureObject* texture);
  KvColorMapTextureObject* GetColorMapTexture() const { return colorMap_.Get(); }

  /// Where the drawn object is taken to be for measuring: by these transforms, untransformed, or where it really is.
  void UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms);
  void UpdateVisualTransformsFull();
  void ResetVisualTransforms() { UpdateVisualTransforms(nullptr); }

  using KvEffectPhong::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  std::string getTechniqueName(const KvSceneObject& object, const KvShaderProperty* property) const override;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  /// Those that can be drawn with.
  std::vector<KvTextureDepthObject*> getPresentDepthTextures() const;

  std::array<KvObservablePointerWeak<KvTextureDepthObject>, 2> depthTextures_;
  KvObservablePointerWeak<KvColorMapTextureObject> colorMap_;
  std::shared_ptr<const KvVisualTransforms> visualTransforms_;
  bool isFull_ = false;
};
