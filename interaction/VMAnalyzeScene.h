#pragma once

#include "interaction/ViewMode.h"

#include <QPoint>
#include <cstdint>

class KvCameraObject;
class KvTrackBall;

/// Navigation: the left button turns the camera about what one sees, the middle button, Shift with the left one and
/// the wheel bring it nearer, the right button shifts it. Tools are asked before it.
class KvVMAnalyzeScene : public KvViewMode {
 public:
  explicit KvVMAnalyzeScene(int /*viewDimensions*/ = 1) {}

  // Handlers for whoever binds other input; points are pixels of the picture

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

 protected:
  void registerEventHandlers() override;
  int getPriority() const override { return -100; }

 private:
  using TrackBallStep = void (KvTrackBall::*)(QPoint);
  int begin(TrackBallStep step, QPoint point);
  int drag(QPoint point);
  int end(TrackBallStep step, QPoint point);
};
