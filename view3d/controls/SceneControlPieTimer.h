#pragma once

#include "view3d/controls/EffectPieTimer.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/render/QuadObject.h"

/// Shows progress as a disc that fills clockwise, centred on a point of the world wherever the camera sees that. Its
/// position is the disc's centre and follows with each frame. It shows no text, and nothing without an active camera or
/// while its point lies behind the eye or nearer than the near plane.
class KvSceneControlPieTimer : public KvSceneControlStatic {
 public:
  static constexpr int c_diameter = 64;

  static const CbRTTI RTTI;

  KvSceneControlPieTimer();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetPercentage(float percentage);                                      ///< 100 at first
  void SetColorBefore(KvColorRGBA color) { effect_.SetColorBefore(color); }  ///< of the part that is done
  void SetColorAfter(KvColorRGBA color) { effect_.SetColorAfter(color); }
  const CbVector3f& GetPositionWorld() const { return positionWorld_; }
  void SetPositionWorld(const CbVector3f& position) { positionWorld_ = position; }
  KvTexture2DObject* GetTextureObject() const { return texture_.Get(); }
  void SetTextureObject(KvTexture2DObject* texture) { texture_ = texture; }  ///< see KvEffectPieTimer::SetTexture

  KvSceneControl* IsOverControl(const QPoint& point) override;

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  virtual void DrawGeometry(Graphics::CDevice& device);  ///< for the effect: the square around the disc

 private:
  KvEffectPieTimer effect_;
  KvQuadObject quad_;
  CbVector3f positionWorld_;
  KvObservablePointerWeak<KvTexture2DObject> texture_;
};
