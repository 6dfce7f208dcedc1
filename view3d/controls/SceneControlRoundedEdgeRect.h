#pragma once

#include <cstdint>

#include "view3d/controls/SceneControlStatic.h"

/// A text on a panel with round corners, in the control's colour. It follows the size of its text.
///
/// The panel is the background texture, whose texels the control writes anew with each change of its size. So it needs
/// a texture of its own, given before that change.
class KvSceneControlRoundedEdgeRect : public KvSceneControlStatic {
 public:
  static const CbRTTI RTTI;

  KvSceneControlRoundedEdgeRect();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Counts from the next change of the size on, and at most as half of the shorter side.
  void SetCornerRadius(uint32_t pixels) { radius_ = pixels; }

 protected:
  void onResize() override;

 private:
  uint32_t radius_ = 7;
};
