#pragma once

#include "view3d/render/Effect.h"
#include "view3d/textures/Texture2DObject.h"

class KvSceneControlPieTimer;

/// Draws the disc of a KvSceneControlPieTimer, blended over all else: one colour up to an angle, another behind it.
class KvEffectPieTimer : public KvEffect {
 public:
  static const CbRTTI RTTI;

  KvEffectPieTimer();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetAngle(float degrees) { angle_ = degrees; }  ///< clockwise from the top
  void SetColorBefore(KvColorRGBA color) { before_ = color; }
  void SetColorAfter(KvColorRGBA color) { after_ = color; }
  /// Multiplies the colours and gives the outline in place of the disc. Null, or its destruction, removes it.
  void SetTexture(KvTexture2DObject* texture) { texture_ = texture; }

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneControlPieTimer& control);

 private:
  float angle_ = 0;
  KvColorRGBA before_ = KvColorRGBA::c_WHITE, after_ = KvColorRGBA::c_WHITE;
  KvObservablePointerWeak<KvTexture2DObject> texture_;
};
