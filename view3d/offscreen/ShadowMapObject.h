#pragma once

#include <memory>

#include "view3d/offscreen/EffectShadowMap.h"
#include "view3d/textures/Texture3DObject.h"

class KvOffscreenPass;

namespace Graphics {
class CDepthStencil;
class CRenderTarget;
class CTexture2D;
}  // namespace Graphics

/// The depths of a light's occluders as the light sees them, made anew each time it is drawn. To be appended as a view
/// item before whatever shows the shadows, and linked with its light object in both directions.
///
/// A directional light sees all of its occluders, any other light a right angle. Visible attributes of visible objects
/// cast shadows, however transparent they are; what has no extent in the world, such as a wide line, casts none.
class KvShadowMapObjectBase : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  static constexpr uint32_t c_defaultSize = 512;

  KvShadowMapObjectBase() : KvShadowMapObjectBase(c_defaultSize, c_defaultSize) {}
  KvShadowMapObjectBase(uint32_t width, uint32_t height);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  void SetLightObject(KvLightObject* light) { light_ = light; }  ///< borrowed
  const KvLight* GetLight() const { return light_ ? &light_->GetLight() : nullptr; }

  /// Null until Init and after Release.
  virtual std::shared_ptr<Graphics::CTexture2D> GetShadowMapTexture() const;
  /// With which the map was last drawn.
  const CbMatrix4Rf& GetLightViewMatrix() const { return lightView_; }
  const CbMatrix4Rf& GetLightProjectionMatrix() const { return lightProjection_; }
  CbMatrix4Rf GetLightViewProjectionMatrix() const { return lightView_ * lightProjection_; }

  /// 1 when the device has no room for the map; the scene is drawn without shadows then.
  int32_t Init(Graphics::CDevice& device) override;
  /// Throws KvExceptionNotInvertible when the light object is squashed flat.
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;

 protected:
  virtual void createTargets(Graphics::CDevice&) {}  ///< those beside the depth buffer
  virtual Graphics::CRenderTarget* getColorTarget() const { return nullptr; }
  /// Set to its technique that generates the map.
  virtual KvEffectShadowMapBase& getGenerationEffect() { return effect_; }
  /// With the map bound and cleared, and the light among the generation effect's shadow lights.
  virtual void renderShadowMap(Graphics::CDevice& device, KvOffscreenPass& pass);
  virtual void renderGroupObject(Graphics::CDevice& device, KvOffscreenPass& pass, KvGroupObject& group);
  virtual void renderSceneObject(Graphics::CDevice& device, KvOffscreenPass& pass, KvSceneObject& object);
  KvCamera computeCamera(const Graphics::CDevice& device) const;

 private:
  void renderAll(Graphics::CDevice& device, KvOffscreenPass& pass, const KvSceneObjectList& objects);
  CbMatrix4Rf getSceneView(const Graphics::CDevice& device) const;
  CbVector3f getLightDirection(const Graphics::CDevice& device) const;

  uint32_t width_, height_;
  KvObservablePointerWeak<KvLightObject> light_;
  KvEffectShadowMapClassic effect_;
  std::shared_ptr<Graphics::CDepthStencil> depths_;
  CbMatrix4Rf lightView_, lightProjection_;
};

/// For KvEffectShadowMapClassic.
class KvShadowMapObjectClassic : public KvShadowMapObjectBase {
 public:
  static const CbRTTI RTTI;

  using KvShadowMapObjectBase::KvShadowMapObjectBase;

  const CbRTTI& GetRTTI() const override { return RTTI; }
};

/// For KvEffectShadowMapPCF: the same map, and the places at which that samples it.
class KvShadowMapObjectPCF : public KvShadowMapObjectClassic {
 public:
  static const CbRTTI RTTI;

  KvShadowMapObjectPCF() : KvShadowMapObjectPCF(c_defaultSize, c_defaultSize) {}
  KvShadowMapObjectPCF(uint32_t width, uint32_t height);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The pattern repeats after that many pixels. Each pixel has that many rings of that many samples.
  static constexpr uint32_t GetJitterSize() { return 128; }
  static constexpr uint32_t GetJitterSamples() { return 8; }
  /// Each texel holds two points of the unit disc, as red and green and as blue and alpha; 0 stands for -1. The slices
  /// go around the outermost ring first.
  KvTexture3DObject& GetJitterTextureObject() { return jitter_; }

 private:
  KvTexture3DObject jitter_;
};

/// For KvEffectShadowMapVariance: the map holds depths and their squares, blurred.
class KvShadowMapObjectVariance : public KvShadowMapObjectBase {
 public:
  static const CbRTTI RTTI;

  KvShadowMapObjectVariance() : KvShadowMapObjectVariance(c_defaultSize, c_defaultSize) {}
  KvShadowMapObjectVariance(uint32_t width, uint32_t height);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// During the second pass of the blur: the result of the first.
  std::shared_ptr<Graphics::CTexture2D> GetShadowMapTexture() const override;
  int32_t Release() override;

 protected:
  void createTargets(Graphics::CDevice& device) override;
  Graphics::CRenderTarget* getColorTarget() const override { return moments_.get(); }
  KvEffectShadowMapBase& getGenerationEffect() override;
  void renderShadowMap(Graphics::CDevice& device, KvOffscreenPass& pass) override;
  void blurBuffer(Graphics::CDevice& device);

 private:
  KvEffectShadowMapVariance varianceEffect_;
  std::shared_ptr<Graphics::CRenderTarget> moments_, halfBlurred_;
  bool isBlurring_ = false;
};
