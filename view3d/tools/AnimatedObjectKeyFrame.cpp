#include "view3d/tools/AnimatedObjectKeyFrame.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "foundation/shapes/HermiteSpline.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvAnimatedObjectKeyFrame::RTTI{"KvAnimatedObjectKeyFrame", {&KvAnimatedObject::RTTI}};
const CbRTTI KvAnimatedObjectKeyFrameCamera::RTTI{"KvAnimatedObjectKeyFrameCamera", {&KvAnimatedObjectKeyFrame::RTTI}};
const CbRTTI KvAnimatedObjectKeyFrameObject::RTTI{"KvAnimatedObjectKeyFrameObject", {&KvAnimatedObjectKeyFrame::RTTI}};

namespace {

// What the vectors of a frame mean
namespace Camera {
constexpr size_t c_eye = 0, c_lookAt = 1, c_up = 2, c_scalingWidthHeight = 3;
}
namespace Object {
constexpr size_t c_translation = 0, c_scaling = 1, c_rotationPivot = 2;
}

}  // namespace

KvAnimatedObjectKeyFrame::KvKeyFrame::KvKeyFrame(KvTransformationContainer values, EContinuity continuity,
                                                 uint32_t milliseconds)
    : values_(std::move(values)),
      continuity_(continuity),
      milliseconds_(milliseconds ? milliseconds : c_defaultMilliSeconds) {}

bool KvAnimatedObjectKeyFrame::appendKeyFrame(KvTransformationContainer values, EContinuity continuity,
                                              uint32_t milliseconds) {
  if (milliseconds == 0) return false;
  keyFrames_.emplace_back(std::move(values), continuity, milliseconds);
  return true;
}

void KvAnimatedObjectKeyFrame::RemoveAllKeyFrames() {
  keyFrames_.clear();
  ResetKeyFrames();
}

// Tracks

void KvAnimatedObjectKeyFrame::onInitAnimationObject(KvD3DScene&) {
  if (IsAnimationEnded()) ResetKeyFrames();
}

void KvAnimatedObjectKeyFrame::ResetKeyFrames() {
  times_.clear();
  vectorTracks_.clear();
  rotationTracks_.clear();
  KvKeyFrameList frames = keyFrames_;
  std::erase_if(frames, [](const KvKeyFrame& frame) { return frame.GetMilliSeconds() == 0; });
  if (frames.size() < 2) return;
  if (IsAnimationEndless()) frames.push_back(frames.front());

  const KvTransformationContainer& first = frames.front().GetTrafoContainer();
  for (size_t i = 0; i < first.vectors.size(); ++i) vectorTracks_.push_back(makeVectorTrack(frames, i));
  for (size_t i = 0; i < first.matrices.size(); ++i) {
    auto& track = rotationTracks_.emplace_back();
    for (const KvKeyFrame& frame : frames) track.emplace_back(frame.GetTrafoContainer().matrices.at(i));
  }

  uint64_t milliseconds = 0;
  for (const KvKeyFrame& frame : frames) {
    times_.push_back(static_cast<float>(milliseconds));
    milliseconds += frame.GetMilliSeconds();
  }
  SetAnimationLength(times_.back());
  for (float& time : times_) time /= GetAnimationLength();
}

KvAnimatedObjectKeyFrame::SVectorTrack KvAnimatedObjectKeyFrame::makeVectorTrack(const KvKeyFrameList& frames,
                                                                                 size_t index) {
  using ESplineContinuity = KvHermiteSplineVertex::EContinuity;
  KvHermiteSpline spline;
  float longestChord = 0;
  CbVector3f previous = frames.front().GetTrafoContainer().vectors.at(index);
  for (const KvKeyFrame& frame : frames) {
    const CbVector3f& key = frame.GetTrafoContainer().vectors.at(index);
    spline.AppendControlVertex(
        key, frame.GetContinuity() == EContinuity::Smooth ? ESplineContinuity::Smooth : ESplineContinuity::Corner);
    longestChord = std::max(longestChord, (key - std::exchange(previous, key)).Length());
  }
  constexpr float c_pieceOfLongestChord = 0.3f;
  spline.SetMaxSubdivisionLength(c_pieceOfLongestChord * longestChord);  // 0 is ignored

  const KvPolyline3D& path = spline.GetSubdivision();
  SVectorTrack track{.path = path};
  for (const KvHermiteSplineVertex& key : spline.GetControlVertices()) {
    track.keys.push_back(path.GetParametrization(*key.subdivisionVertex));
  }
  return track;
}

// Playing

KvAnimatedObjectKeyFrame::KvTransformationContainer KvAnimatedObjectKeyFrame::computeCurrentTransformation(
    float t) const {
  if (times_.empty()) return {};
  const auto next = static_cast<size_t>(std::upper_bound(times_.begin() + 1, times_.end() - 1, t) - times_.begin());
  const size_t key = next - 1;
  const float u = std::clamp((t - times_[key]) / (times_[next] - times_[key]), 0.0f, 1.0f);

  KvTransformationContainer values;
  for (const SVectorTrack& track : vectorTracks_) {
    values.vectors.push_back(track.path.GetPosition(std::lerp(track.keys[key], track.keys[next], u)));
  }
  for (const auto& track : rotationTracks_) {
    values.matrices.push_back(KvQuaternion::Slerp(track[key], track[next], u).GetMatrix());
  }
  return values;
}

void KvAnimatedObjectKeyFrame::continueAnimation(float t) {
  if (!times_.empty()) apply(computeCurrentTransformation(t));
}

// Camera

bool KvAnimatedObjectKeyFrameCamera::AppendKeyFrame(const KvCamera& camera, EContinuity continuity,
                                                    uint32_t milliseconds) {
  if (GetKeyFrameList().empty()) orthographic_ = camera.IsOrthographic();
  KvTransformationContainer values{.vectors = {camera.GetEyePt(), camera.GetLookAt(), camera.GetUpVec()}};
  if (orthographic_) values.vectors.push_back({camera.GetScaling(), camera.GetWidth(), camera.GetHeight()});
  return appendKeyFrame(std::move(values), continuity, milliseconds);
}

void KvAnimatedObjectKeyFrameCamera::onInitAnimationObject(KvD3DScene& scene) {
  scene_ = &scene;
  KvAnimatedObjectKeyFrame::onInitAnimationObject(scene);
}

void KvAnimatedObjectKeyFrameCamera::apply(const KvTransformationContainer& values) {
  KvCameraObject* const object = scene_ ? scene_->GetSceneGraph().GetActiveCameraObject() : nullptr;
  if (!object) return;
  KvCamera& camera = object->GetCamera();
  camera.SetViewParams(values.vectors[Camera::c_eye], values.vectors[Camera::c_lookAt], values.vectors[Camera::c_up]);
  if (values.vectors.size() <= Camera::c_scalingWidthHeight) return;
  const auto& [scaling, width, height] = values.vectors[Camera::c_scalingWidthHeight];
  camera.SetWidth(width);
  camera.SetHeight(height);
  camera.ScaleAbs(scaling);  // last, since a new size changes it
}

// Object

void KvAnimatedObjectKeyFrameObject::SetAnimationDest(KvSceneObject& object) { destination_ = &object; }

bool KvAnimatedObjectKeyFrameObject::AppendKeyFrame(const KvTransformation& transformation, EContinuity continuity,
                                                    uint32_t milliseconds) {
  // The scaling pivot has no track: the shift that it causes becomes part of the translation.
  const CbVector3f& pivot = transformation.GetScalingPivot();
  const CbVector3f shift = transformation.GetRotation().TransformDirection(pivot - pivot * transformation.GetScaling());
  return appendKeyFrame({.vectors = {transformation.GetTranslation() + shift, transformation.GetScaling(),
                                     transformation.GetRotationPivot()},
                         .matrices = {transformation.GetRotation()}},
                        continuity, milliseconds);
}

void KvAnimatedObjectKeyFrameObject::apply(const KvTransformationContainer& values) {
  if (!destination_) return;
  KvTransformation transformation;
  transformation.SetTranslation(values.vectors[Object::c_translation]);
  transformation.SetScaling(values.vectors[Object::c_scaling]);
  transformation.SetRotationPivot(values.vectors[Object::c_rotationPivot]);
  transformation.SetRotation(values.matrices.front());
  destination_->SetTransformation(transformation);
}
