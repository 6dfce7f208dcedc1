#pragma once

#include "interaction/ViewMode.h"

#include <QPoint>
#include <cstdint>

class KvCameraObject;
class KvTrackBall;
struct SSpaceballMotion;

/// Navigation: the left button orbits the camera, the right button pans, and the wheel, the middle button or Shift with
/// the left one zoom. The 3D mouse does all three. Tools get the input first.
class KvVMAnalyzeScene : public KvViewMode {
 public:
  explicit KvVMAnalyzeScene(int /*viewDimensions*/ = 1) {}

  // The handlers, which a derived class may bind to other input; points are pixels of the picture

  virtual int BeginRotateCamera(QPoint point);
  virtual int ContinueRotateCamera(QPoint point);
  virtual int EndRotateCamera(QPoint point);
  virtual int BeginDollyCamera(QPoint point);
  virtual int ContinueDollyCamera(QPoint point);
  virtual int EndDollyCamera(QPoint point);
  virtual int BeginTranslateCamera(QPoint point);
  virtual int ContinueTranslateCamera(QPoint point);
  virtual int EndTranslateCamera(QPoint point);
  virtual int OnMouseWheelDollyCamera(uint32_t flags, int delta, QPoint point);
  virtual int BeginSpaceballMotionEvent(const SSpaceballMotion& motion);
  virtual int ContinueSpaceballMotionEvent(const SSpaceballMotion& motion);

 protected:
  void registerEventHandlers() override;
  int getPriority() const override { return c_afterTools; }

 private:
  static constexpr int c_afterTools = -100;

  using TrackBallStep = void (KvTrackBall::*)(QPoint);
  int begin(TrackBallStep step, QPoint point);
  int drag(QPoint point);
  int end(TrackBallStep step, QPoint point);
};
