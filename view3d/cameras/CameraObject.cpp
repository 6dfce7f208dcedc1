#include "view3d/cameras/CameraObject.h"

#include <algorithm>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvCameraObject::RTTI{"KvCameraObject", {&KvSceneObject::RTTI}, CreateObject<KvCameraObject>};

KvCameraObject::KvCameraObject() { init(); }

KvCameraObject::KvCameraObject(KvCamera::EProjectionMode projection, KvCamera::EViewMode view, bool positiveUp)
    : camera_(projection, view, positiveUp) {
  init();
}

void KvCameraObject::init() {
  SetName("camera object");
  // A drag writes into the transformation, but what moves is the camera.
  Unobserve(GetTransformation(), EMessage::Changed);
}

float KvCameraObject::LimitVisibleRadius(float radius) const {
  constexpr float c_nearest = 1.0f / 500, c_farthest = 50;  // of the scene's radius
  if (!GetSceneGraph()) return radius;
  const KvBoundingSphere scene = GetSceneGraph()->GetSceneObjects().ComputeVisibleBoundingSphere();
  if (!scene.IsValid() || scene.GetRadius() == 0) return radius;
  KvBoundingSphere visible;
  camera_.ComputeVisibleBoundingSphere(visible);
  return std::clamp(radius, std::min(visible.GetRadius(), c_nearest * scene.GetRadius()),
                    std::max(visible.GetRadius(), c_farthest * scene.GetRadius()));
}

// Drawing

void KvCameraObject::Restore(Graphics::CDevice& device) const {
  device.SetTransform(Graphics::ETransform::Projection, camera_.GetProjMatrix());
  device.SetTransform(Graphics::ETransform::View, camera_.GetViewMatrix());
}

int32_t KvCameraObject::Draw(Graphics::CDevice& device, bool /*transparentPass*/) {
  Restore(device);
  return 0;
}

void KvCameraObject::ComputeBoundingSphere() { invalidateBoundingBox(); }

// Dragging

void KvCameraObject::BeginDragging(KvTrackBall& trackBall) {
  if (beingDragged_) EndDragging(trackBall);
  beingDragged_ = true;
  KvBoundingSphere visible;
  camera_.ComputeVisibleBoundingSphere(visible);
  setBoundingSphere(visible);
  SetScaling(visible.GetRadius());
  SetTranslation(visible.GetCenter());
  SetRotation({});
  startEye_ = camera_.GetEyePt();
  startLookAt_ = camera_.GetLookAt();
  startUp_ = camera_.GetUpVec();
  trackBall.SetSceneObject(*this);
}

void KvCameraObject::ContinueDragging(KvTrackBall& trackBall) {
  const CbMatrix4Rf rotation = GetRotation();
  const CbVector3f pivot = GetRotationPivot();
  KvCamera camera = camera_;
  camera.SetViewParams(rotation.TransformPoint(startEye_), rotation.TransformPoint(startLookAt_),
                       rotation.TransformPoint(startUp_));
  camera.TranslateAbs(rotation.TransformPoint(GetTranslation() - pivot) + pivot);
  camera.LookAt({camera.GetLookAt(), GetScaling().y}, 0);
  camera_ = camera;
  trackBall.UpdateCamera(camera_);
}

void KvCameraObject::EndDragging(KvTrackBall& trackBall) {
  if (!beingDragged_) return;
  beingDragged_ = false;
  trackBall.UpdateCamera(camera_);
}

// Stored form

void KvCameraObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  camera_.Serialize(stream);
}

void KvCameraObject::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());
  camera_.Serialize(stream);
  SetRotationPivot(camera_.GetLookAt());  // which is not stored; a turn about the origin would swing the model away
  startEye_ = camera_.GetEyePt();
  startLookAt_ = camera_.GetLookAt();
  startUp_ = camera_.GetUpVec();
  camera_.NotifyObservers(EMessage::Moved);
  NotifyObservers(EMessage::Moved);
}
