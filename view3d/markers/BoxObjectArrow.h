#pragma once

#include "view3d/markers/BoxObject.h"
#include "view3d/objects/GlyphObject.h"

/// A box with a flat arrow in the middle of each side. The arrows are the glyphs of one object; their attribute is the
/// number of their side.
class KvBoxObjectArrow : public KvBoxObject {
 public:
  static const CbRTTI RTTI;

  KvBoxObjectArrow() { setUpArrows(); }
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetArrowVisible(ESide side, bool visible);
  /// The length of the arrows. The box itself is not scaled.
  void SetScaling(float factor) override { arrowScaling_ = factor; }

  int32_t BeginDraw(Graphics::CDevice& device) override;

 protected:
  void onMembersRead() override { setUpArrows(); }

 private:
  void setUpArrows();

  KvObservablePointerWeak<KvGlyphObject> arrows_;
  float arrowScaling_ = 1;
};
