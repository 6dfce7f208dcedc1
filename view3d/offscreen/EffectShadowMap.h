#pragma once

#include <vector>

#include "view3d/render/Effect.h"
#include "view3d/render/QuadObject.h"
#include "view3d/scenegraph/LightObject.h"

/// As the shader of a surface, draws the shadows that fall on it and nothing else: black, blended over the picture by
/// the intensity of its KvShadowMapPropertyBase, once for each shadow light that has a shadow map. Back faces get none,
/// and no depth is written. What lies outside a map is lit.
///
/// The shadow-map objects also use these effects to make their maps.
class KvEffectShadowMapBase : public KvEffect {
 public:
  static const CbRTTI RTTI;

  using KvEffect::KvEffect;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The lights are borrowed, and forgotten when they are destroyed.
  void AddShadowLight(KvLightObject& light);
  void RemoveShadowLight(KvLightObject& light);

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  /// Chooses the technique, and sets the textures and render states, for that map. False when there is nothing to draw.
  virtual bool beginLight(Graphics::CDevice& device, KvShadowMapObjectBase& map) = 0;
  virtual void setShadowConstants(Graphics::CDevice& device, const KvShadowMapObjectBase& map, float intensity) = 0;
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) final;

  /// Of the lights that have one with a texture.
  std::vector<KvShadowMapObjectBase*> getShadowMaps() const;
  /// All that beginLight does for a technique that draws shadows.
  bool beginShadows(Graphics::CDevice& device, const KvShadowMapObjectBase& map, std::string_view technique);
  CbVector3f getEye() const;

 private:
  std::vector<KvObservablePointerWeak<KvLightObject>> lights_;
  const KvShadowMapObjectBase* currentMap_ = nullptr;  // while drawing
};

/// Hard shadows: a point is in shadow when the map holds a smaller depth than its own.
class KvEffectShadowMapClassic : public KvEffectShadowMapBase {
 public:
  enum class ETechnique : uint32_t { Generate = 0, Draw = 1 };

  static const CbRTTI RTTI;

  KvEffectShadowMapClassic();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetTechniqueToUse(ETechnique technique) { technique_ = technique; }

 protected:
  bool beginLight(Graphics::CDevice& device, KvShadowMapObjectBase& map) override;
  void setShadowConstants(Graphics::CDevice& device, const KvShadowMapObjectBase& map, float intensity) override;

 private:
  ETechnique technique_ = ETechnique::Draw;
};

/// Soft shadows by percentage-closer filtering: the share of jittered samples around a point that are in shadow. Only
/// lights with a KvShadowMapObjectPCF count.
class KvEffectShadowMapPCF : public KvEffectShadowMapBase {
 public:
  static const CbRTTI RTTI;

  KvEffectShadowMapPCF();

  const CbRTTI& GetRTTI() const override { return RTTI; }

 protected:
  bool beginLight(Graphics::CDevice& device, KvShadowMapObjectBase& map) override;
  void setShadowConstants(Graphics::CDevice& device, const KvShadowMapObjectBase& map, float intensity) override;
};

/// Soft shadows from a blurred map of depths and their squares. Needs a KvShadowMapObjectVariance.
class KvEffectShadowMapVariance : public KvEffectShadowMapBase {
 public:
  /// Filter takes no object. It blurs the map into the bound target: along x for attribute 0, along y for 1.
  enum class ETechnique : uint32_t { Generate = 0, Filter = 1, Draw = 2 };

  static const CbRTTI RTTI;

  KvEffectShadowMapVariance();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetTechniqueToUse(ETechnique technique) { technique_ = technique; }

  using KvEffectShadowMapBase::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 protected:
  bool beginLight(Graphics::CDevice& device, KvShadowMapObjectBase& map) override;
  void setShadowConstants(Graphics::CDevice& device, const KvShadowMapObjectBase& map, float intensity) override;

 private:
  void filter(Graphics::CDevice& device, const KvShadowMapObjectBase& map, bool isVertical);

  KvQuadObject quad_;
  ETechnique technique_ = ETechnique::Draw;
};
