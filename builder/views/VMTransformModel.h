#pragma once

#include "builder/views/VMPlatformTool.h"
#include "foundation/math/Transformation.h"
#include "foundation/shapes/Plane.h"
#include "view3d/cameras/TrackBall.h"

/// Turns and moves one model with a trackball: the left button turns it about the axis of the nearest ring, the right
/// one moves it over the platform, Shift with the right one changes its vertical offset.
///
/// During a drag only the model's scene object moves; the release stores the result in one action. The rings are drawn
/// around the one selected model, or around the one that was grabbed last among linked ones.
class CVMTransformModel : public CVMPlatformTool {
 public:
  explicit CVMTransformModel(KvViewModeManager& manager);
  ~CVMTransformModel() override { unregister(); }

 protected:
  void registerEventHandlers() override;
  int onInit() override;
  int onExit(int result) override;
  void updateMarkers() override;

 private:
  enum class EMotion { Rotation, Horizontal, Vertical };
  /// Keeps the grabbed point under the mouse, which the trackball does only for moves parallel to the screen.
  struct SSlide {
    KvPlane plane;  ///< through the grabbed point; it contains the directions in which the model may move
    CbVector3f grabbed;
  };
  /// Seen from above or below, no point can stay under the mouse: moving that up raises the model.
  struct SLift {
    int startY;
    float heightPerPixel;
  };
  struct SDrag {
    EMotion motion;
    KvTransformation start;
    std::optional<SSlide> slide = {};  ///< none for rotations, and where the plane is seen edge-on
    std::optional<SLift> lift = {};
  };

  void attach(const QUuid& model);
  void fitTrackBall();
  bool grabModel(QPoint point);
  int begin(EMotion motion, QPoint point);
  void beginTranslation(QPoint point);
  int drag(QPoint point);
  int end(QPoint point);
  void store(const SDrag& drag) const;
  int hover(QPoint point);

  KvTrackBall trackBall_;
  QUuid model_;  ///< that the trackball is attached to
  KvObservablePointerWeak<KvSceneObject> object_;
  QUuid lastGrabbed_;
  std::optional<SDrag> drag_;
};
