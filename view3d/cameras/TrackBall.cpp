#include "view3d/cameras/TrackBall.h"

#include <algorithm>
#include <cmath>

#include "foundation/base/Exception.h"
#include "foundation/shapes/Plane.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/GroupObject.h"

namespace {

/// Above this cosine an axis is too close to the line of sight for the mouse to move along it.
constexpr float c_alongSightCosine = 0.98f;
constexpr size_t c_mostRotationConstraints = 3;

CbMatrix4Rf CreateAxisMatrix(const CbVector3f& axis) { return CbMatrix4Rf::CreateFromRows(axis, {}, {}); }

CbVector3f Clamp(const CbVector3f& v, float minimum, float maximum) {
  const auto one = [&](float f) { return std::min(std::max(f, minimum), maximum); };
  return {one(v.x), one(v.y), one(v.z)};
}

float GetLargest(const CbVector3f& v) { return std::max({v.x, v.y, v.z}); }
float GetSmallest(const CbVector3f& v) { return std::min({v.x, v.y, v.z}); }

}  // namespace

// Constraints

KvTrackBall::KvTranslationConstraint::KvTranslationConstraint(const CbVector3f& direction)
    : matrix_(CreateAxisMatrix(direction.GetNormalized())) {}

KvTrackBall::KvTranslationConstraint::KvTranslationConstraint(const KvPlane& plane) {
  const CbVector3f p = plane.GetNormal().GetPerpendicular();
  const CbVector3f q = Cross(plane.GetNormal(), p).GetNormalized();
  matrix_ = CbMatrix4Rf::CreateFromRows(p.x * p + q.x * q, p.y * p + q.y * q, p.z * p + q.z * q);
  const CbVector3f origin = plane.ProjectOrigin();
  matrix_.SetRow(3, origin - matrix_.TransformDirection(origin));
}

bool KvTrackBall::KvScalingConstraint::IsValid() const {
  return min_ != c_unset && max_ != -c_unset && weights_ != CbVector3f{c_unset, c_unset, c_unset};
}

void KvTrackBall::AddRotationConstraint(const KvRotationConstraint& constraint) {
  if (dragMode_ == EDragMode::Rotation || rotationConstraints_.size() == c_mostRotationConstraints) return;
  rotationConstraints_.push_back(constraint);
  rotation_.ResetAxisIndex();
}

void KvTrackBall::AddTranslationConstraint(const KvTranslationConstraint& constraint) {
  if (dragMode_ == EDragMode::Translation || !translationConstraints_.empty()) return;
  translationConstraints_.push_back(constraint);
}

void KvTrackBall::SetRotationConstraintSelectionThreshold(float threshold) {
  rotation_.SetRotationConstraintSelectionThreshold(threshold);
}

// Binding

void KvTrackBall::SetSceneObject(KvSceneObject& object) {
  object_ = &object;
  hasGivenSphere_ = false;
  parentWorldRotation_ = parentWorldXform_ = localXform_ = {};
  objectBound_ = !object.IsKindOf(KvCameraObject::RTTI);
  if (objectBound_) {
    centerMode_ = Object;
    pivotObject_ = nullptr;
    if (const KvGroupObject* father = object.GetFather()) {
      parentWorldRotation_ = father->GetWorldRotation();
      parentWorldXform_ = father->GetWorldXform();
    }
    localXform_ = object.GetLocalXform();
  } else {
    cameraPivot_ = object.GetRotationPivot();
    if (centerMode_ == Object) centerMode_ = atPickPoint_ ? CameraPickPoint : CameraLookAt;
  }
  rotation_.ResetAxisIndex();
}

void KvTrackBall::SetSceneObject(const KvCamera& camera, KvSceneObject* pivot) {
  SetCurrentCamera(camera);
  centerMode_ = pivot ? CameraPivotObject : atPickPoint_ ? CameraPickPoint : CameraLookAt;
  pivotObject_ = pivot;
}

void KvTrackBall::SetTrackballAtPickpointMode(bool on) {
  atPickPoint_ = on;
  if (on && isCameraMode()) {
    centerMode_ = CameraPickPoint;
  } else if (!on && centerMode_ == CameraPickPoint) {
    centerMode_ = pivotObject_ ? CameraPivotObject : CameraLookAt;
  }
}

void KvTrackBall::SetSceneObjectBoundingSphere(const KvBoundingSphere& sphere) {
  givenSphere_ = sphere;
  hasGivenSphere_ = true;
}

const KvCamera& KvTrackBall::getCamera() const {
  if (!GetCurrentCamera()) throw CbException("The trackball has no camera.");
  return *GetCurrentCamera();
}

KvSceneObject& KvTrackBall::getObject() const {
  if (!object_) throw CbException("The trackball has no scene object.");
  return *object_;
}

// Centre and size

CbVector3f KvTrackBall::localToGlobal(const CbVector3f& point) const {
  return (localXform_ * parentWorldXform_).TransformPoint(point);
}

CbVector3f KvTrackBall::localToGlobalDerivative(const CbVector3f& direction) const {
  return (localXform_ * parentWorldXform_).TransformDirection(direction);
}

KvBoundingSphere KvTrackBall::getObjectSphere() const {
  return hasGivenSphere_ ? givenSphere_ : getObject().GetBoundingSphere();
}

void KvTrackBall::setTrackballCenterToCameraPivot() {
  if (centerMode_ == CameraLookAt && GetCurrentCamera() && GetProjectionMode() == EMode::Universal) {
    rotation_.SetCenter(localToGlobal(cameraPivot_));
  }
}

// The ball turns about the rotation pivot and encloses the whole object.
void KvTrackBall::setCenterAndRadiusOfObject(float radiusWithoutSphere) {
  const CbVector3f pivot = getObject().GetRotationPivot();
  const KvBoundingSphere sphere = getObjectSphere();
  if (sphere.IsValid()) {
    const KvBoundingSphere around(pivot, (pivot - sphere.GetCenter()).Length() + sphere.GetRadius());
    rotation_.SetCenterAndRadius(around.Transform(localXform_ * parentWorldXform_));
  } else {
    rotation_.SetCenter(localToGlobal(pivot));
    rotation_.SetRadius(radiusWithoutSphere);
  }
}

void KvTrackBall::prepare(QPoint point) {
  startViewRotation_ = getCamera().GetViewMatrix().GetNormalizedRotation();
  startWorldRotation_ = getObject().GetWorldRotation();
  if (centerMode_ == CameraPivotObject && !pivotObject_) centerMode_ = atPickPoint_ ? CameraPickPoint : CameraLookAt;
  switch (centerMode_) {
    case Object:
      return setCenterAndRadiusOfObject(0);
    case CameraLookAt:
      rotation_.SetCenterToCameraLookAt();
      setTrackballCenterToCameraPivot();
      rotation_.SetMaxRadiusAccordingToFocusRegion();
      break;
    case CameraPivotObject:
      rotation_.SetCenter(pivotObject_->GetWorldBoundingSphere().GetCenter());
      break;
    case CameraPickPoint:
      rotation_.SetCenter(point);
      break;
  }
  rotation_.SetRadius(1);
}

void KvTrackBall::UpdateObject(const KvSceneObject& object) {
  localXform_ = object.GetLocalXform();
  rotation_.SetCenter(localToGlobal(object.GetRotationPivot()));
}

void KvTrackBall::UpdateCamera(const KvCamera&) { setTrackballCenterToCameraPivot(); }

void KvTrackBall::UpdateTrackballSize() {
  startViewRotation_ = getCamera().GetViewMatrix().GetNormalizedRotation();
  if (isCameraMode()) {
    rotation_.SetCenterToCameraLookAt();
    rotation_.SetRadius(1);
  } else {
    setCenterAndRadiusOfObject(1);
  }
}

CbVector2f KvTrackBall::GetScale() const {
  const KvCamera* const camera = GetCurrentCamera();
  if (!camera) return {1, 1};
  return {std::max(camera->GetAspect(), 1.0f), std::max(1 / camera->GetAspect(), 1.0f)};
}

float KvTrackBall::GetTrackBallCenterDistance(QPoint point) const {
  return (rotation_.screenToTrackball(point) - GetCenter()).Length();
}

CbVector3f KvTrackBall::GetLocalBallPosition(QPoint point) const {
  return GetObjectToTrackballRotation().GetTransposed().TransformDirection(rotation_.ProjectOntoUnitSphere(point));
}

CbMatrix4Rf KvTrackBall::GetObjectToTrackballRotation() const {
  return localXform_.GetNormalizedRotation() * parentWorldRotation_ * startViewRotation_;
}

// Begin and end

void KvTrackBall::begin(EDragMode mode, QPoint point) {
  prepare(point);
  dragMode_ = mode;
  lastPoint_ = point;
}

void KvTrackBall::addRotationAxes() {
  rotation_.ResetConstraints();
  for (const KvRotationConstraint& constraint : rotationConstraints_) {
    rotation_.AddConstraintAxis(localToGlobalDerivative(constraint.GetAxis()));
  }
}

void KvTrackBall::OnBeginRotation(QPoint point) {
  begin(EDragMode::Rotation, point);
  addRotationAxes();
  rotation_.SetFirstPosition(point);
}

void KvTrackBall::OnBeginTranslation(QPoint point) { begin(EDragMode::Translation, point); }

void KvTrackBall::OnBeginScaling(QPoint point) { begin(EDragMode::Scaling, point); }

void KvTrackBall::OnBeginScalingOffCenter(QPoint point, const CbVector3f& fixedPoint) {
  begin(EDragMode::ScalingOffCenter, point);
  fixedPoint_ = fixedPoint;
}

bool KvTrackBall::end(EDragMode mode) {
  if (dragMode_ != mode) return false;
  dragMode_ = EDragMode::None;
  SetProjectionMode(EMode::Sphere);
  return true;
}

void KvTrackBall::OnEndRotation(QPoint) {
  if (end(EDragMode::Rotation)) rotation_.ResetConstraints();
}

void KvTrackBall::OnEndTranslation(QPoint) { end(EDragMode::Translation); }

void KvTrackBall::OnEndScaling(QPoint) { end(EDragMode::Scaling); }

void KvTrackBall::OnEndScalingOffCenter(QPoint) {
  if (end(EDragMode::ScalingOffCenter)) fixedPoint_ = {};
}

// Dragging

void KvTrackBall::OnMouseMove(QPoint point) {
  if (dragMode_ != EDragMode::None && !(object_ && GetCurrentCamera())) return;  // destroyed during the drag
  switch (dragMode_) {
    case EDragMode::None:
      return peekAxis(point);
    case EDragMode::Rotation:
      rotation_.SetPosition(point);
      doRotation(rotation_.GetRotation());
      break;
    case EDragMode::Translation:
      doTranslation(point);
      break;
    case EDragMode::Scaling:
      doScaling(point);
      break;
    case EDragMode::ScalingOffCenter:
      doScalingOffCenter(point);
      break;
  }
  lastPoint_ = point;
}

void KvTrackBall::peekAxis(QPoint point) {
  peekAxisIndex_ = KvTrackballRotationBasic::c_noAxis;
  if (!peekAxis_ || !GetCurrentCamera() || rotationConstraints_.empty() ||
      GetTrackBallCenterDistance(point) > GetRadius())
    return;
  addRotationAxes();
  rotation_.SetFirstPosition(point);
  peekAxisIndex_ = rotation_.GetAxisIndex();
  rotation_.ResetConstraints();
}

void KvTrackBall::RotateInScreenPlane(float angle) {
  prepare({0, 0});
  const KvQuaternion roll(0, 0, std::sin(angle / 2), std::cos(angle / 2));
  doRotation(roll.TransformAxis(startViewRotation_.GetTransposed()));
}

void KvTrackBall::doRotation(const KvQuaternion& rotation) {
  KvSceneObject& object = getObject();
  if (isCameraMode()) {
    // The camera has turned since the drag began; the axis belongs to the view at the beginning.
    const CbMatrix4Rf sinceStart =
        getCamera().GetViewMatrix().GetNormalizedRotation() * startViewRotation_.GetTransposed();
    object.SetRotation(rotation.GetConjugate().TransformAxis(sinceStart).GetMatrix());
  } else {
    object.SetRotation(startWorldRotation_ * rotation.GetMatrix() * parentWorldRotation_.GetTransposed());
  }
  object.NotifyObservers(EMessage::Moved);
}

// The move of the mouse, in the plane through the object's centre that faces the camera: so the grabbed point stays
// under the mouse.
CbVector3f KvTrackBall::getWorldMove(QPoint point, bool inverted) const {
  const CbVector3f center = localToGlobal(getObjectSphere().GetCenter());
  const CbVector3f move =
      getCamera().ConvertMouseToWorldCoords(point, center) - getCamera().ConvertMouseToWorldCoords(lastPoint_, center);
  return inverted ? -move : move;
}

// From world coordinates into those of the object's parent.
CbVector3f KvTrackBall::toParent(const CbVector3f& worldMove) const {
  return parentWorldXform_.GetInverse().TransformDirection(worldMove);
}

CbVector3f KvTrackBall::getDirectionFromCenterToEye() const {
  return (getCamera().GetEyePt() - localToGlobal(getObjectSphere().GetCenter())).GetNormalized();
}

CbVector3f KvTrackBall::constrain(const CbVector3f& worldMove, const CbMatrix4Rf& constraint,
                                  const CbVector3f& lineOfSight, float pixelsAlongSight) const {
  const CbMatrix4Rf axes = constraint * getObject().GetWorldXform().GetNormalizedRotation();
  CbVector3f move = axes.GetTransposed().TransformDirection(worldMove);
  const bool isDirection = move.y == 0 && move.z == 0;
  if (isDirection && std::abs(Dot(lineOfSight, axes.GetRow(0))) > c_alongSightCosine) move.x = pixelsAlongSight;
  return axes.TransformDirection(move);
}

void KvTrackBall::doTranslation(QPoint point) {
  KvSceneObject& object = getObject();
  CbVector3f move = getWorldMove(point, isCameraMode());
  if (useTranslationConstraints_ && !translationConstraints_.empty()) {
    const CbVector3f viewDirection = getCamera().GetViewDir();
    const auto up = static_cast<float>(lastPoint_.y() - point.y());
    move = constrain(move, translationConstraints_.front().GetMatrix(), viewDirection, viewDirection.z <= 0 ? up : -up);
  }
  object.SetTranslation(object.GetTranslation() + toParent(move));
  object.NotifyObservers(EMessage::Moved);
}

void KvTrackBall::doScaling(QPoint point) {
  KvSceneObject& object = getObject();
  const auto up = static_cast<float>(lastPoint_.y() - point.y());
  const CbVector3f weights = useScalingConstraints_ ? scalingConstraint_.GetAxisWeights() : CbVector3f{1, 1, 1};
  float move = isCameraMode() ? -up : up;
  constexpr float c_weightTolerance = 0.001f;
  const bool isOneAxis =
      std::abs(std::abs(weights.x) + std::abs(weights.y) + std::abs(weights.z) - 1) < c_weightTolerance;
  if (useScalingConstraints_ && isOneAxis) {
    const CbVector3f axis = object.GetWorldXform().GetNormalizedRotation().TransformDirection(weights);
    const bool inverted = centerMode_ == CameraLookAt || centerMode_ == CameraPivotObject;
    move = std::abs(Dot(getDirectionFromCenterToEye(), axis)) > c_alongSightCosine
               ? up
               : Dot(getWorldMove(point, inverted), axis);
  }
  constexpr float c_doublingMove = 0.25f;  // of the window's height
  const float change = move / (c_doublingMove * getCamera().GetHeight());
  const auto factor = [&](float weight) { return std::max(change * weight + 1, c_smallestScalingFactor); };
  CbVector3f scaling = object.GetScaling() * CbVector3f{factor(weights.x), factor(weights.y), factor(weights.z)};
  if (useScalingConstraints_) {
    scaling = Clamp(scaling, scalingConstraint_.GetMinScaling(), scalingConstraint_.GetMaxScaling());
  }
  object.GetTransformation().SetScaling(scaling);
  object.NotifyObservers(EMessage::Moved);
}

void KvTrackBall::doScalingOffCenter(QPoint point) {
  KvSceneObject& object = getObject();
  CbVector3f move = getWorldMove(point, centerMode_ == CameraLookAt || centerMode_ == CameraPivotObject);
  if (useScalingConstraints_) {
    move = constrain(move, CreateAxisMatrix(scalingConstraint_.GetAxisWeights()), getDirectionFromCenterToEye(),
                     static_cast<float>(lastPoint_.y() - point.y()));
  }
  const CbVector3f localMove = object.GetRotation().GetInverse().TransformDirection(toParent(move));
  const CbVector3f weights = scalingConstraint_.GetAxisWeights();
  CbVector3f scaling = object.GetScaling();
  for (int i = 0; i < 3; ++i) {
    const float distance = scaling[i] * fixedPoint_[i];
    constexpr float c_smallestLever = 0.01f;
    float factor = std::abs(distance) > c_smallestLever ? (distance - localMove[i]) / distance : 1;
    if (useScalingConstraints_) factor = (factor - 1) * std::abs(weights[i]) + 1;
    scaling[i] *= std::max(factor, c_smallestScalingFactor);
  }
  if (useScalingConstraints_) {  // the limits keep the proportions
    const float smallest = GetSmallest(scaling);
    const float largest = GetLargest(scaling);
    if (scalingConstraint_.GetMinScaling() > smallest) scaling *= scalingConstraint_.GetMinScaling() / smallest;
    if (largest > scalingConstraint_.GetMaxScaling()) scaling *= scalingConstraint_.GetMaxScaling() / largest;
  }
  object.GetTransformation().SetScaling(scaling);
  object.NotifyObservers(EMessage::Moved);
}
