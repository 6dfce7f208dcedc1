#pragma once

#include <QString>

#include "foundation/base/Color.h"
#include "view3d/markers/ScreenLinesObject.h"

/// A scale bar at a fixed place of the picture: it shows how long a length of the world appears at the camera's look-at
/// point. Segments that would end beyond 240 pixels are left out, and the texts with them.
class KvRulerObject : public KvScreenLinesObject {
 public:
  static const CbRTTI RTTI;

  KvRulerObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetWidth(float length) { width_ = length; }  ///< of one segment, in the world
  void SetRepeat(uint32_t segments);
  void SetHeight(uint32_t pixels) { height_ = pixels; }  ///< of the ticks
  void SetOrigin(uint32_t fromLeft, uint32_t fromBottom);
  void SetColor(KvColorRGBA color) { color_ = color; }
  void SetZ(float depth) { depth_ = depth; }
  /// Whether "0" stands under the start of the bar, and the right text under its end.
  void SetShowText(bool show) { showText_ = show; }
  void SetRightText(const QString& text) { rightText_ = text; }

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  static constexpr uint32_t c_defaultOrigin = 35;

  void layOutLines(const CbVector2f& start, float step);

  uint32_t height_ = 20, repeat_ = 1, originX_ = c_defaultOrigin, originY_ = c_defaultOrigin;
  float width_ = 1, depth_ = 0;
  KvColorRGBA color_ = KvColorRGBA::c_YELLOW;
  bool showText_ = false;
  QString rightText_ = "1 mm";
};
