#pragma once

#include <string>

#include "view3d/render/Effect.h"

/// Lit surfaces: up to 8 directional lights from the object's groups, nearest group first, and a highlight of the
/// first. The colours come from a KvPropertyPhong; with any other property they are its defaults.
class KvEffectPhong : public KvEffect {
 public:
  static const CbRTTI RTTI;

  KvEffectPhong() : KvEffectPhong("effect phong") {}
  explicit KvEffectPhong(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;
  virtual void setLightSources(Graphics::CDevice& device, KvSceneObject& object);
  /// Appends what the scene's transparency renderer wants to the technique's name, and gives the effect what that
  /// reads. False when the object is not to be drawn in the pass in progress.
  virtual bool setTransparencyConstants(Graphics::CDevice& device, const KvShaderProperty* property,
                                        std::string& technique);

 private:
  static void hideBackFaces(Graphics::CDevice& device, KvSceneObject& object, const KvShaderProperty* property);
};
