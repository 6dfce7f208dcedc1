#pragma once

#include "view3d/render/Effect.h"

class KvTexture2DObject;

namespace Graphics {
class CTexture2D;
}

/// Unlit colours, for backgrounds and other flat decorations. It draws nothing until a technique is chosen.
class KvEffectSimple : public KvEffect {
 public:
  enum class ETechnique : uint32_t {
    None = 0,
    PositionColor = 1,             ///< vertices in the object's space
    PositionClipColor = 2,         ///< vertices in clip space, four floats each
    PositionClipColorTexture = 3,  ///< the same times the texture
    PositionClipDepthTexture = 4,  ///< writes the texture's red as depth
    PositionMaterial = 5,          ///< vertices in the object's space, in the diffuse colour of a KvPropertyPhong
  };

  static const CbRTTI RTTI;

  KvEffectSimple();
  /// For an object that keeps the effect itself: draws its attribute 0 in all states.
  KvEffectSimple(KvSceneObject& owner, ETechnique technique);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetTechnique(ETechnique technique) { technique_ = technique; }
  /// Borrowed; it is initialised when that is pending. A texture given by SetTexture goes before it.
  void SetTextureObject(KvTexture2DObject* texture);
  void SetTexture(std::shared_ptr<Graphics::CTexture2D> texture) { texture_ = std::move(texture); }

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  ETechnique technique_ = ETechnique::None;
  KvObservablePointerWeak<KvTexture2DObject> textureObject_;
  std::shared_ptr<Graphics::CTexture2D> texture_;
};
