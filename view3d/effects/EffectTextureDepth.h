#pragma once

#include "foundation/graphics/Codes.h"
#include "view3d/render/Effect.h"

/// Draws an object's depth, from 0 at the near plane to 1 at the far one, as its red. It culls by its own mode,
/// whatever the object's render states say, and knows no clip planes.
class KvEffectTextureDepth : public KvEffect {
 public:
  static const CbRTTI RTTI;

  KvEffectTextureDepth();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  Graphics::ECullMode GetCullMode() const { return cullMode_; }
  void SetCullMode(Graphics::ECullMode mode) { cullMode_ = mode; }

  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, KvShaderProperty* property) override;

  /// The cull mode is not stored: after reading, back faces are culled.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                          KvShaderProperty* property) override;

 private:
  bool begin(Graphics::CDevice& device);

  Graphics::ECullMode cullMode_ = Graphics::ECullMode::Back;
};
