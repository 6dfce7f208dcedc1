#pragma once

#include <QPoint>
#include <QString>
#include <optional>

#include "view3d/cameras/Camera.h"
#include "view3d/markers/MarkerGroup.h"
#include "view3d/markers/MarkerLine.h"
#include "view3d/markers/PixelFrame.h"
#include "view3d/markers/TextWriter.h"

/// Shows the distance of two points of the world in front of the scene: a cross at each, a line between them, and
/// behind the end a text with the length and its parts along x, y and z. In perspective the line is cut at the near
/// plane, and an end before that has neither cross nor text.
class KvMeasuringTapeObject : public KvMarkerGroup {
 public:
  static const CbRTTI RTTI;

  KvMeasuringTapeObject();
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const CbVector3f& GetStartPosition() const { return start_; }
  void SetStartPosition(const CbVector3f& position) { start_ = position; }
  const CbVector3f& GetEndPosition() const { return end_; }
  void SetEndPosition(const CbVector3f& position) { end_ = position; }
  QPoint GetStartDeviceCoordinates(const KvCamera& camera) const;
  QPoint GetEndDeviceCoordinates(const KvCamera& camera) const;

  /// Half the width of a cross, in pixels.
  float GetCursorRadius() const { return cursorRadius_; }
  void SetCursorRadius(float radius) { cursorRadius_ = radius; }
  /// The numbers of the text are multiplied by it.
  void SetUnitFactor(float factor) { unitFactor_ = factor; }
  /// For printf, with four floating-point conversions; any other gives the default.
  void SetTextFormatting(const QString& format) { format_ = format; }
  QString GetText() const;

  /// Both return whether that was a change.
  bool HighLightStart(bool on);
  bool HighLightEnd(bool on);
  bool IsStartCursorHighlighted() const;
  bool IsEndCursorHighlighted() const;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t BeginDraw(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t EndDraw(Graphics::CDevice& device) override;
  int32_t Release() override;

 protected:
  void onMembersRead() override;

 private:
  void assertLinesCreated();
  void placeLines(Graphics::CDevice& device, const KvCamera& camera);

  CbVector3f start_, end_;
  float cursorRadius_ = 5, unitFactor_ = 1;
  QString format_;
  KvObservablePointerWeak<KvMarkerLine> startCursor_, endCursor_, line_;
  std::optional<CTextWriter> writer_;
  std::optional<CPixelFrame> frame_;
  CbVector2f shownStart_, shownEnd_;  // in the frame's pixels
  bool showsEnd_ = false;
};
