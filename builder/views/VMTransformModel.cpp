#include "builder/views/VMTransformModel.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/shapes/Ray.h"
#include "view3d/objects/TrackBallObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace EventManager;
using ERenderMode = KvTrackBallObject::ERenderMode;

namespace {

constexpr CbVector3f c_up{0, 0, 1};
constexpr float c_ballEnlargement = std::numbers::sqrt2_v<float>;
constexpr float c_alwaysNearestRing = 5;  // a threshold above any distance on the unit ball
constexpr float c_unmovedTolerance = 1e-4f;
/// The product of the sines by which the view and the mouse's ray lean from the vertical: each by 30 degrees.
constexpr float c_leastLevelness = 0.25f;

/// Where the ray meets the plane. Nothing at a flat angle, at which a pixel would stand for an endless way.
std::optional<CbVector3f> IntersectSteeply(const KvRay& ray, const KvPlane& plane) {
  constexpr float c_smallestSine = 0.1f;
  CbVector3f point;
  if (std::abs(Dot(ray.direction, plane.GetNormal())) < c_smallestSine || !plane.Intersect(ray, point)) return {};
  return point;
}

}  // namespace

CVMTransformModel::CVMTransformModel(KvViewModeManager& manager) : CVMPlatformTool(manager) {
  trackBall_.EnablePeekAxis(true);
  for (const CbVector3f axis : {CbVector3f{1, 0, 0}, CbVector3f{0, 1, 0}, CbVector3f{0, 0, 1}}) {
    trackBall_.AddRotationConstraint(KvTrackBall::KvRotationConstraint(axis));
  }
  trackBall_.SetRotationConstraintSelectionThreshold(c_alwaysNearestRing);
}

void CVMTransformModel::registerEventHandlers() {
  KvViewModeManager& manager = *getViewModeManager();
  const auto bind = [&](SClick click, EMotion motion) {
    manager.RegisterEventHandler(
        KvMouseButtonRegistration{.mode = *this,
                                  .click = click,
                                  .press = [this, motion](QPoint point) { return begin(motion, point); },
                                  .move = [this](QPoint point) { return drag(point); },
                                  .release = [this](QPoint point) { return end(point); }});
  };
  bind(ClickLeft, EMotion::Rotation);
  bind(ClickRight, EMotion::Horizontal);
  bind(ClickRight + Shift, EMotion::Vertical);
  manager.RegisterEventHandler(
      KvMouseMoveRegistration{.mode = *this, .move = [this](QPoint point) { return hover(point); }});
}

int CVMTransformModel::onInit() {
  if (!CVMPlatformTool::onInit()) return 0;
  addMarkerGroup("vm_transform_model");
  trackBall_.SetCurrentCamera(getCamera());
  getScene().GetSceneGraph().GetTrackBallObject().AddTrackBall(trackBall_, ERenderMode::Hidden);
  return 1;
}

int CVMTransformModel::onExit(int result) {
  attach({});
  getScene().GetSceneGraph().GetTrackBallObject().RemoveTrackBall(trackBall_);
  return CVMPlatformTool::onExit(result);
}

// The rings

void CVMTransformModel::updateMarkers() {
  // Attaching anew would make the trackball forget the axis of a running drag.
  if (!drag_) attach(getScene().IsOnlySelection(lastGrabbed_) ? lastGrabbed_ : getScene().GetSelectedModelId());
  fitTrackBall();
}

void CVMTransformModel::attach(const QUuid& model) {
  model_ = model;
  object_ = getScene().FindObject(model, EObjectKind::Model);
  if (!object_) return;
  trackBall_.SetSceneObject(*object_);
  const KvBoundingSphere& sphere = object_->GetBoundingSphere();
  trackBall_.SetSceneObjectBoundingSphere({sphere.GetCenter(), sphere.GetRadius() * c_ballEnlargement});
}

/// Model or camera may have moved.
void CVMTransformModel::fitTrackBall() {
  KvTrackBallObject& drawing = getScene().GetSceneGraph().GetTrackBallObject();
  drawing.SetRenderMode(trackBall_, object_ ? ERenderMode::MainAxes : ERenderMode::Hidden);
  if (!object_) return;
  trackBall_.UpdateObject(*object_);
  trackBall_.UpdateTrackballSize();
}

int CVMTransformModel::hover(QPoint point) {
  updateMarkers();
  if (!object_) return 0;
  const uint32_t highlighted = trackBall_.GetPeekAxisIndex();
  trackBall_.OnMouseMove(point);
  if (trackBall_.GetPeekAxisIndex() != highlighted) getScene().InitiateRendering();
  return 0;
}

// Dragging

/// Within the rings their model is taken. Elsewhere the model under the point is selected and taken.
bool CVMTransformModel::grabModel(QPoint point) {
  updateMarkers();
  if (!object_ || trackBall_.GetTrackBallCenterDistance(point) > trackBall_.GetRadius()) {
    const std::optional<SModelHit> hit = pickModel(point);
    selectOnly(hit ? hit->model : QUuid());
    if (!hit) return false;
    attach(hit->model);
    fitTrackBall();
    trackBall_.OnMouseMove(point);  // the highlighted ring was one of another model
  }
  lastGrabbed_ = model_;
  return true;
}

int CVMTransformModel::begin(EMotion motion, QPoint point) {
  if (!grabModel(point)) return 0;
  getScene().HoldModel(model_);
  drag_ = SDrag{motion, object_->GetTransformation()};
  if (motion == EMotion::Rotation) {
    trackBall_.OnBeginRotation(point);
  } else {
    beginTranslation(point);
  }
  getScene().InitiateRendering();
  return 1;
}

void CVMTransformModel::beginTranslation(QPoint point) {
  const bool isVertical = drag_->motion == EMotion::Vertical;
  const CbVector3f upInModel = object_->GetRotation().GetTransposed().TransformDirection(c_up);
  trackBall_.UseTranslationConstraints(true);
  trackBall_.AddTranslationConstraint(isVertical ? KvTrackBall::KvTranslationConstraint(upInModel)
                                                 : KvTrackBall::KvTranslationConstraint(KvPlane(upInModel, 0.0f)));
  trackBall_.OnBeginTranslation(point);

  const KvRay ray = getPickRay(point);
  const std::optional<SModelHit> hit = pickModel(point);
  const bool isOnModel = hit && hit->model == model_;
  const CbVector3f held = isOnModel ? ray.GetCoordinates(hit->info->GetDistance()) : object_->GetTranslation();
  // The upright plane faces the camera, not the ray, so that moving sideways lifts nothing.
  const CbVector3f view = getCamera().GetViewDir(), levelView{view.x, view.y, 0};
  if (isVertical && Dot(ray.direction, levelView) < c_leastLevelness) {
    drag_->lift = {.startY = point.y(), .heightPerPixel = getCamera().GetPixelSize(held)};
    return;
  }
  const KvPlane plane(isVertical ? levelView : c_up, held);
  if (const auto grabbed = IntersectSteeply(ray, plane)) drag_->slide = {plane, *grabbed};
}

int CVMTransformModel::drag(QPoint point) {
  if (!object_) return 1;  // the model was removed meanwhile
  if (const std::optional<SLift>& lift = drag_->lift) {
    const float height = static_cast<float>(lift->startY - point.y()) * lift->heightPerPixel;
    object_->SetTranslation(drag_->start.GetTranslation() + height * c_up);
  } else if (!drag_->slide) {
    trackBall_.OnMouseMove(point);
  } else if (const auto target = IntersectSteeply(getPickRay(point), drag_->slide->plane)) {
    CbVector3f move = *target - drag_->slide->grabbed;
    if (drag_->motion == EMotion::Vertical) move = {0, 0, move.z};
    object_->SetTranslation(drag_->start.GetTranslation() + move);
  }
  fitTrackBall();
  getScene().InitiateRendering();
  return 1;
}

int CVMTransformModel::end(QPoint point) {
  const std::optional<SDrag> drag = std::exchange(drag_, {});
  if (!drag) return 0;
  if (drag->motion == EMotion::Rotation) {
    trackBall_.OnEndRotation(point);
  } else {
    trackBall_.OnEndTranslation(point);
  }
  trackBall_.UseTranslationConstraints(false);
  trackBall_.RemoveTranslationConstraints();
  getScene().HoldModel({});
  if (object_ && !object_->GetTransformation().IsEqualTol(drag->start, c_unmovedTolerance)) store(*drag);
  // The scene hears nothing of an action that changes nothing, as with an offset that is at its limit.
  afterActions([this, model = model_] { getScene().PlaceModelFromState(model); });
  return 1;
}

void CVMTransformModel::store(const SDrag& drag) const {
  using EOperation = CSetModelsTransformationAction::EOperation;
  CSetModelsTransformationAction::SEntry entry{model_, EOperation::SetOrientation, object_->GetTransformation()};
  if (drag.motion == EMotion::Horizontal) entry.operation = EOperation::SetTranslation;
  if (drag.motion == EMotion::Vertical) {
    entry.operation = EOperation::AddVerticalOffset;
    entry.value = object_->GetTranslation().z - drag.start.GetTranslation().z;
  }
  State().Dispatch(CSetModelsTransformationAction{getScene().GetPlatformId(), {entry}});
}
