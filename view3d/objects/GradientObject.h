#pragma once

#include <memory>

#include "foundation/base/Color.h"
#include "view3d/scenegraph/SceneObject.h"

class KvEffectSimple;
class KvQuadObject;

/// Fills the picture behind everything else, with a colour in each corner. To be appended as the first view item.
class KvGradientObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvGradientObject();
  ~KvGradientObject() override;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetColorTop(KvColorRGBA color);
  void SetColorBottom(KvColorRGBA color);
  void SetColors(KvColorRGBA bottomLeft, KvColorRGBA bottomRight, KvColorRGBA topLeft, KvColorRGBA topRight);
  void GetColors(KvColorRGBA& bottomLeft, KvColorRGBA& bottomRight, KvColorRGBA& topLeft, KvColorRGBA& topRight) const;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  using KvSceneObject::DrawGeometry;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  KvColorRGBA bottomLeft_, bottomRight_, topLeft_, topRight_;
  std::unique_ptr<KvEffectSimple> effect_;
  std::unique_ptr<KvQuadObject> quad_;
};
