#include "view3d/tools/Spaceball.h"

#include <algorithm>

#include "view3d/cameras/CameraObject.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

/// For one unit of the device: radians, or parts of the radius of what is moved.
constexpr float c_step = 0.00005f;
constexpr float c_smallestSquaredRotation = 1e-4f;

float userScalingFactor = 1;

KvCameraObject& GetCameraObject(KvD3DScene& scene) {
  KvCameraObject* camera = scene.GetSceneGraph().GetActiveCameraObject();
  if (!camera) throw CbException("The 3D mouse needs an active camera.");
  return *camera;
}

/// Its rows are the camera's right, up and viewing direction in the world.
CbMatrix4Rf GetCameraAxes(const KvCamera& camera) {
  return camera.GetViewMatrix().GetTransposed().GetNormalizedRotation();
}

CbVector3f GetPan(const KvCamera& camera, const CbVector3f& translation) {
  return GetCameraAxes(camera).TransformDirection({translation.x, translation.y, 0});
}

float Scale(const KvTrackBall& trackBall, float scaling, float change) {
  scaling *= std::max(1 + change, KvTrackBall::c_smallestScalingFactor);
  if (!trackBall.IsScalingConstraintsUsed()) return scaling;
  const KvTrackBall::KvScalingConstraint& limits = trackBall.GetScalingConstraint();
  return scaling < limits.GetMinScaling() ? limits.GetMinScaling() : std::min(scaling, limits.GetMaxScaling());
}

/// The rotation in the world about a vector in the camera's axes, whose length is the angle.
CbMatrix4Rf GetTurn(const KvCamera& camera, const KvTrackBall& trackBall, const CbVector3f& rotation) {
  const CbMatrix4Rf axes = GetCameraAxes(camera);
  const CbVector3f turn = axes.GetDeterminant() == 0 ? rotation : axes.TransformDirection(rotation);
  const auto& constraints = trackBall.GetRotationConstraints();
  const CbVector3f axis = (constraints.empty() ? turn : constraints.front().GetAxis()).GetNormalized();
  return CbMatrix4Rf::CreateRotation(axis, Dot(turn, axis));
}

}  // namespace

void KvSpaceball::SetUserScalingFactor(float factor) {
  if (factor > 0) userScalingFactor = factor;
}

float KvSpaceball::GetUserScalingFactor() { return userScalingFactor; }

void KvSpaceball::OnSpaceballMotion(const CbVector3f& translation, const CbVector3f& rotation) {
  KvCameraObject& object = GetCameraObject(*scene_);
  const KvCamera& camera = object.GetCamera();
  KvTrackBall& trackBall = scene_->GetSceneGraph().GetTrackBall();
  trackBall.SetCurrentCamera(camera);
  object.BeginDragging(trackBall);  // its transformation now stands for the visible sphere
  const float radius = object.GetScaling().y, step = userScalingFactor * c_step;

  // The camera moves against the device, so that the scene follows it.
  if (translation_) object.SetTranslation(object.GetTranslation() - GetPan(camera, translation) * (step * radius));
  if (scaling_) object.SetScaling(object.LimitVisibleRadius(Scale(trackBall, radius, translation.z * step)));
  if (rotation_ && rotation.SquaredLength() > c_smallestSquaredRotation) {
    object.SetRotation(GetTurn(camera, trackBall, rotation * step));
  }
  object.ContinueDragging(trackBall);
  object.EndDragging(trackBall);
}

void KvSpaceball::OnSpaceballMotion(KvSceneObject& object, const CbVector3f& translation, const CbVector3f& rotation) {
  const KvCamera& camera = GetCameraObject(*scene_).GetCamera();
  KvTrackBall& trackBall = scene_->GetSceneGraph().GetTrackBall();
  trackBall.SetCurrentCamera(camera);
  const KvBoundingSphere sphere = object.GetBoundingSphere();
  if (!sphere.IsValid()) return;
  object.BeginDragging(trackBall);

  if (translation_) {
    object.SetTranslation(object.GetTranslation() + GetPan(camera, translation) * (c_step * sphere.GetRadius()));
  }
  if (scaling_) object.SetScaling(Scale(trackBall, object.GetScaling().y, translation.z * c_step));
  if (rotation_ && rotation.SquaredLength() > c_smallestSquaredRotation) {
    const CbMatrix4Rf pose = object.GetLocalXform();
    const CbVector3f center = pose.TransformPoint(sphere.GetCenter());
    object.SetTransformation(KvTransformation(pose * CbMatrix4Rf::CreateTranslation(-center) *
                                              GetTurn(camera, trackBall, rotation * -c_step) *
                                              CbMatrix4Rf::CreateTranslation(center)));
  }
  object.EndDragging(trackBall);
}
