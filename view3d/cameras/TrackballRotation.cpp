#include "view3d/cameras/TrackballRotation.h"

#include <QPoint>
#include <algorithm>
#include <cmath>

#include "foundation/base/Exception.h"
#include "foundation/graphics/Device.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingSphere.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr float c_halfPi = c_pi / 2;

constexpr float c_negligible = 1e-10f;

// How much of a drag becomes rotation, in the order of the modes.
struct SFactors {
  float roll, tilt, rim;
};
constexpr std::array<SFactors, 4> c_factors{{{.roll = 0.5f, .tilt = 1, .rim = 1},
                                             {.roll = 0, .tilt = 1, .rim = 1},
                                             {.roll = 0, .tilt = 0.2f, .rim = 0.2f},
                                             {.roll = 0.5f, .tilt = 1, .rim = 1}}};

const SFactors& GetFactors(KvTrackballRotationBasic::EMode mode) {
  return c_factors[std::min<size_t>(static_cast<size_t>(mode), c_factors.size() - 1)];
}

// Tilts the ball towards the position, by half a turn for a position on the rim.
KvQuaternion CreateTilt(const CbVector2f& position) {
  const float length = position.Length();
  if (length <= c_negligible) return KvQuaternion::ONE;
  const float sine = std::sin(length * c_halfPi) / length;
  return {-position.y * sine, position.x * sine, 0, std::cos(length * c_halfPi)};
}

// The angle about the viewing axis from one position to the other.
float GetSweptAngle(const CbVector2f& from, const CbVector2f& to) {
  return std::atan2(-Cross(from, to), Dot(from, to));
}

// The nearest point on the great circle perpendicular to the axis.
CbVector3f ConstrainToAxis(const CbVector3f& axis, CbVector3f point) {
  for (int i = 0; i < 2; ++i) point = (point - Dot(point, axis) * axis).GetNormalized();  // twice for accuracy
  if (point != CbVector3f{}) return point;  // else the point lies on the axis
  const CbVector3f any = axis.GetPerpendicular();
  return any.z > 0 ? -any : any;
}

}  // namespace

// Ball of radius 1

void KvTrackballRotationBasic::AddConstraintAxis(const CbVector3f& axis) { axes_.push_back(axis.GetNormalized()); }

bool KvTrackballRotationBasic::IsRotationConstraintsUsed() const {
  return axisIndex_ < axes_.size() && (mode_ == EMode::Sphere || mode_ >= EMode::Universal);
}

const CbVector3f& KvTrackballRotationBasic::getSelectedAxis() const {
  if (axisIndex_ >= axes_.size()) throw CbException("The trackball has no such axis.");
  return axes_[axisIndex_];
}

CbVector3f KvTrackballRotationBasic::ProjectOntoUnitSphere(const CbVector2f& position) {
  const float square = position.SquaredLength();
  if (square > 1) {
    const CbVector2f rim = position / std::sqrt(square);
    return {rim.x, rim.y, 0};
  }
  return {position.x, position.y, -std::sqrt(1 - square)};
}

std::array<CbVector3f, 2> KvTrackballRotationBasic::GetPointsOnSphere() const {
  std::array points{ProjectOntoUnitSphere(firstPosition_), ProjectOntoUnitSphere(currentPosition_)};
  if (mode_ == EMode::Sphere && !axes_.empty() && axisIndex_ != c_noAxis) {
    for (CbVector3f& point : points) point = ConstrainToAxis(getSelectedAxis(), point);
  }
  return points;
}

void KvTrackballRotationBasic::SetFirstPosition(const CbVector2f& position) {
  if (!IsFinite(position)) throw CbException("The trackball was grabbed nowhere.");
  firstPosition_ = previousPosition_ = currentPosition_ = position;
  rotation_ = KvQuaternion::ONE;
  findNearestConstraintAxis(position);
}

void KvTrackballRotationBasic::findNearestConstraintAxis(const CbVector2f& position) {
  const CbVector3f point = ProjectOntoUnitSphere(position);
  float nearest = selectionThreshold_;
  axisIndex_ = nearest >= 0 || axes_.empty() ? c_noAxis : 0;
  for (uint32_t i = 0; i < axes_.size(); ++i) {
    const float distance = std::abs(Dot(point, axes_[i]));
    if (distance >= nearest) continue;
    nearest = distance;
    axisIndex_ = i;
  }
}

void KvTrackballRotationBasic::SetPosition(const CbVector2f& position) {
  if (!IsFinite(position)) throw CbException("The trackball was moved to nowhere.");
  previousPosition_ = currentPosition_;
  currentPosition_ = position;
  switch (mode_) {
    case EMode::Sphere:
      return updateRotationSphereMode();
    case EMode::Tilt:
    case EMode::SlowTilt:
      return updateRotationTiltMode();
    default:
      return updateRotationUniversalTrackball();
  }
}

void KvTrackballRotationBasic::updateRotationSphereMode() {
  const auto [from, to] = GetPointsOnSphere();
  const CbVector3f cross = Cross(to, from);
  const float dot = Dot(from, to);
  rotation_ = {cross.x, cross.y, cross.z, dot};
  if (!IsRotationConstraintsUsed()) return;
  const CbVector3f& axis = getSelectedAxis();
  const float angle = std::atan2(cross.Length(), dot);
  rotation_ = KvQuaternion(axis, Dot(cross, axis) < 0 ? -angle : angle);
}

void KvTrackballRotationBasic::updateRotationTiltMode() {
  rotation_ = CreateTilt((currentPosition_ - firstPosition_) * GetFactors(mode_).tilt);
}

void KvTrackballRotationBasic::updateRotationUniversalTrackball() {
  if (IsRotationConstraintsUsed()) {
    universalTrackballConstrainedRotation();
  } else {
    universalTrackballUnconstrainedRotation();
  }
  rotation_.Normalize();
}

void KvTrackballRotationBasic::universalTrackballUnconstrainedRotation() {
  const CbVector2f& from = previousPosition_;
  const CbVector2f& to = currentPosition_;
  const SFactors& factors = GetFactors(mode_);
  if (from.Length() <= 1 && to.Length() <= 1) {
    KvQuaternion step = CreateTilt(-from) * CreateTilt(to);
    step.x *= factors.tilt;
    step.y *= factors.tilt;
    step.z *= factors.roll;
    step.w = std::sqrt(std::max(0.0f, 1 - step.x * step.x - step.y * step.y - step.z * step.z));
    rotation_ = rotation_ * step;
    return;
  }
  const float length = from.Length();
  if (length > c_negligible) {
    const float angle = (to.Length() - length) * c_halfPi * factors.rim;
    rotation_ =
        rotation_ * KvQuaternion(-from.y * std::sin(angle), from.x * std::sin(angle), 0, length * std::cos(angle));
  }
  const float roll = GetSweptAngle(from, to) * factors.roll;
  rotation_ = rotation_ * KvQuaternion(0, 0, std::sin(roll), std::cos(roll));
}

void KvTrackballRotationBasic::universalTrackballConstrainedRotation() {
  const CbVector3f& axis = getSelectedAxis();
  const CbVector2f& from = previousPosition_;
  const CbVector2f& to = currentPosition_;
  // An axis on the screen is turned by moves across it, one along the line of sight by the angle swept around the
  // centre, those in between by a mixture.
  const float swept = std::abs(axis.z) < c_negligible ? 0 : GetSweptAngle(from, to) * (axis.z > 0 ? 0.5f : -0.5f);
  const float elevation = std::atan2(axis.z, std::hypot(axis.x, axis.y));
  const float cosine = std::cos(std::clamp(2 * elevation, -c_halfPi, c_halfPi));
  float linear = cosine * cosine;
  constexpr float c_largeSweep = 20 * c_pi / 180;  // only a drag past the centre sweeps this much
  constexpr float c_smallestLinearShare = 0.1f;
  if (linear > c_smallestLinearShare && std::abs(swept) > c_largeSweep) linear = 1;
  linear *= linearRotationFactor_;
  const float across = (to.x - from.x) * axis.y - (to.y - from.y) * axis.x;
  const float angle = (1 - std::abs(linear)) * swept + across * linear;
  const CbVector3f v = axis * std::sin(angle);
  rotation_ = rotation_ * KvQuaternion(v.x, v.y, v.z, std::cos(angle));
}

// Ball of any size

void KvTrackballRotationScaled::SetRadius(float radius) {
  radius_ = std::min(std::max(radius, minRadius_), maxRadius_);
}

void KvTrackballRotationScaled::SetSizeLimits(float minimum, float maximum) {
  minRadius_ = minimum;
  maxRadius_ = maximum;
  SetRadius(radius_);
}

float KvTrackballRotationScaled::GetEffectiveRadius() const {
  const EMode mode = GetMode();
  const bool fixed =
      mode == EMode::Tilt || mode == EMode::SlowTilt || (mode != EMode::Sphere && IsRotationConstrained());
  return fixed ? 1 : radius_;
}

CbVector3f KvTrackballRotationScaled::ProjectOntoUnitSphere(const CbVector2f& position) const {
  return KvTrackballRotationBasic::ProjectOntoUnitSphere(getNormalized(position));
}

void KvTrackballRotationScaled::SetFirstPosition(const CbVector2f& position) {
  KvTrackballRotationBasic::SetFirstPosition(getNormalized(position));
}

void KvTrackballRotationScaled::SetPosition(const CbVector2f& position) {
  KvTrackballRotationBasic::SetPosition(getNormalized(position));
}

// Ball in a window

void KvTrackballRotationWithCamera::SetCamera(const KvCamera& camera) { camera_ = &camera; }

const KvCamera& KvTrackballRotationWithCamera::getCamera() const {
  if (!camera_) throw CbException("The trackball has no camera.");
  return *camera_;
}

CbVector2f KvTrackballRotationWithCamera::screenToTrackball(const CbVector2f& pixel) const {
  const float width = getCamera().GetWidth();
  const float height = getCamera().GetHeight();
  return {(pixel.x / width - 0.5f) * 2 * std::max(width / height, 1.0f),
          (pixel.y / height - 0.5f) * -2 * std::max(height / width, 1.0f)};
}

CbVector2f KvTrackballRotationWithCamera::screenToTrackball(const QPoint& pixel) const {
  return screenToTrackball(CbVector2f{static_cast<float>(pixel.x()), static_cast<float>(pixel.y())});
}

CbVector2f KvTrackballRotationWithCamera::globalToTrackball(const CbVector3f& worldPoint) const {
  CbVector3f device;
  getCamera().GetDeviceCoordinates(worldPoint, device);
  return screenToTrackball(CbVector2f{device.x, device.y});
}

CbMatrix4Rf KvTrackballRotationWithCamera::getGlobalToTrackballRotation() const {
  return getCamera().GetViewMatrix().GetNormalizedRotation();
}

void KvTrackballRotationWithCamera::SetCenter(const QPoint& pixel) { SetCenter(screenToTrackball(pixel)); }

void KvTrackballRotationWithCamera::SetCenter(const CbVector3f& worldPoint) {
  SetCenter(globalToTrackball(worldPoint));
}

void KvTrackballRotationWithCamera::SetCenterToCameraLookAt() { SetCenter(getCamera().GetLookAt()); }

void KvTrackballRotationWithCamera::SetCenterAndRadius(const KvBoundingSphere& sphere) {
  SetCenter(sphere.GetCenter());
  const float distance = (getCamera().GetEyePt() - sphere.GetCenter()).Length();
  const float fov = getCamera().GetFOV();
  constexpr float c_margin = 1.1f;
  const float size = (std::cos(fov) + 1) * sphere.GetRadius() * c_margin;
  const float window = distance * std::sin(fov);
  SetRadius(size < GetMaxRadius() * window ? size / window : GetMaxRadius());
}

void KvTrackballRotationWithCamera::SetMaxRadiusAccordingToFocusRegion() {
  const KvCamera& camera = getCamera();
  float part = 1;
  if (camera.IsValidFocusRegion()) {
    const KvRect& region = camera.GetFocusRegion();
    part = std::min(static_cast<float>(region.GetHeight()) / camera.GetHeight(),
                    static_cast<float>(region.GetWidth()) / camera.GetWidth());
  }
  SetSizeLimits(GetMinRadius(), std::max(part, GetMinRadius()));
}

void KvTrackballRotationWithCamera::AddConstraintAxis(const CbVector3f& worldAxis) {
  KvTrackballRotationScaled::AddConstraintAxis(getGlobalToTrackballRotation().TransformDirection(worldAxis));
}

CbVector3f KvTrackballRotationWithCamera::ProjectOntoUnitSphere(const QPoint& pixel) const {
  return KvTrackballRotationScaled::ProjectOntoUnitSphere(screenToTrackball(pixel));
}

void KvTrackballRotationWithCamera::SetFirstPosition(const QPoint& pixel) {
  KvTrackballRotationScaled::SetFirstPosition(screenToTrackball(pixel));
}

void KvTrackballRotationWithCamera::SetPosition(const QPoint& pixel) {
  KvTrackballRotationScaled::SetPosition(screenToTrackball(pixel));
}

KvQuaternion KvTrackballRotationWithCamera::GetRotation() const {
  return KvTrackballRotationScaled::GetRotation().TransformAxis(getGlobalToTrackballRotation().GetTransposed());
}

// Ball on a scene object

KvSceneObject& KvTrackballRotationWithSceneObject::getSceneObject() const {
  if (!object_) throw CbException("The trackball has no scene object.");
  return *object_;
}

void KvTrackballRotationWithSceneObject::setCamera() {
  const KvSceneGraph* graph = getSceneObject().GetSceneGraph();
  const KvCamera* camera = graph ? graph->GetActiveCamera() : nullptr;
  if (camera) SetCamera(*camera);
}

void KvTrackballRotationWithSceneObject::SetSceneObject(KvSceneObject& object) {
  object_ = &object;
  setCamera();
}

void KvTrackballRotationWithSceneObject::AddConstraintAxis(const CbVector3f& axis, EConstraintAxisReference reference) {
  const KvSceneObject& object = getSceneObject();
  const KvSceneObject* father = object.GetFather();
  switch (reference) {
    case EConstraintAxisReference::Object:
      return KvTrackballRotationWithCamera::AddConstraintAxis(object.GetWorldXform().TransformDirection(axis));
    case EConstraintAxisReference::Parent:
      return KvTrackballRotationWithCamera::AddConstraintAxis(father ? father->GetWorldXform().TransformDirection(axis)
                                                                     : axis);
    case EConstraintAxisReference::World:
      return KvTrackballRotationWithCamera::AddConstraintAxis(axis);
  }
  throw CbException("An axis of the trackball has no such reference.");
}

void KvTrackballRotationWithSceneObject::SetFirstPosition(const QPoint& pixel) {
  KvSceneObject& object = getSceneObject();
  setCamera();
  const CbMatrix4Rf toWorld = object.GetWorldXform();
  const CbVector3f center = toWorld.TransformPoint(object.GetRotationPivot());
  SetCenter(center);
  if (scaleWithObject_) {
    const KvBoundingSphere sphere = object.GetBoundingSphere().Transform(toWorld);
    if (sphere.IsValid()) {
      SetCenterAndRadius({center, sphere.GetRadius() + (center - sphere.GetCenter()).Length()});
    } else {
      SetRadius(1);
    }
  }
  KvTrackballRotationWithCamera::SetFirstPosition(pixel);
}

KvQuaternion KvTrackballRotationWithSceneObject::GetRotation() const {
  const KvQuaternion rotation = KvTrackballRotationWithCamera::GetRotation();
  const KvSceneObject* father = getSceneObject().GetFather();
  return father ? rotation.TransformAxis(father->GetWorldRotation().GetTransposed()) : rotation;
}
