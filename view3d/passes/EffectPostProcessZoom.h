#pragma once

#include "foundation/base/Rect.h"
#include "view3d/passes/EffectPostProcess.h"

/// Draws one rectangle of the picture into another, enlarged or reduced with a bilinear filter. Both count in pixels of
/// the viewport.
class KvEffectPostProcessZoom : public KvEffectPostProcess {
 public:
  static const CbRTTI RTTI;

  KvEffectPostProcessZoom();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  const KvRect& GetSourceRect() const { return source_; }
  void SetSourceRect(const KvRect& rectangle) { source_ = rectangle; }
  const KvRect& GetTargetRect() const { return target_; }
  void SetTargetRect(const KvRect& rectangle) { target_ = rectangle; }
  /// Whether the picture's own alpha lets the target rectangle show through.
  bool GetAlphaBlend() const { return alphaBlend_; }
  void SetAlphaBlend(bool blend) { alphaBlend_ = blend; }

  int32_t PostProcess(Graphics::CDevice& device, Graphics::CRenderTarget& target) override;

 private:
  KvRect source_, target_;
  bool alphaBlend_ = false;
};
