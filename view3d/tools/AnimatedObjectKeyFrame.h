#pragma once

#include <cstdint>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/math/Quaternion.h"
#include "foundation/shapes/Polyline3D.h"
#include "view3d/scenegraph/AnimatedObject.h"

class KvCamera;
class KvSceneObject;
class KvTransformation;

/// Moves something through key frames, each of which it meets at its time. Between two of them vectors follow a spline
/// through all keys, at an even speed, and rotations take the shorter way.
///
/// Its length is the sum of the key frames' durations. That of the last one counts only in an endless animation, where
/// it leads back to the first. With fewer than two key frames nothing moves. Changes of the key frames count from the
/// next time that it is added to a driver or starts over.
class KvAnimatedObjectKeyFrame : public KvAnimatedObject {
 public:
  enum class EContinuity : uint32_t { Smooth = 0, Corner = 1 };

  /// The values of one frame. What they mean is up to the derived class; all frames have equally many.
  struct KvTransformationContainer {
    std::vector<CbVector3f> vectors;
    std::vector<CbMatrix4Rf> matrices;  ///< rotations
  };

  class KvKeyFrame {
   public:
    static constexpr uint32_t c_defaultMilliSeconds = 1000;

    KvKeyFrame() = default;
    /// A duration of 0 becomes the default one.
    KvKeyFrame(KvTransformationContainer values, EContinuity continuity, uint32_t milliseconds);

    const KvTransformationContainer& GetTrafoContainer() const { return values_; }
    KvTransformationContainer& GetTrafoContainer() { return values_; }
    EContinuity GetContinuity() const { return continuity_; }
    uint32_t GetMilliSeconds() const { return milliseconds_; }                     ///< from here to the next key frame
    void SetMilliSeconds(uint32_t milliseconds) { milliseconds_ = milliseconds; }  ///< with 0 it is left out

   private:
    KvTransformationContainer values_;
    EContinuity continuity_ = EContinuity::Smooth;
    uint32_t milliseconds_ = c_defaultMilliSeconds;
  };
  using KvKeyFrameList = std::vector<KvKeyFrame>;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvKeyFrameList& GetKeyFrameList() { return keyFrames_; }
  void RemoveAllKeyFrames();
  /// Takes over the key frames as they are now.
  void ResetKeyFrames();
  void StopAnimation() { stopAnimation(); }  ///< without a final frame and without cleaning up

 protected:
  /// Shows the values.
  virtual void apply(const KvTransformationContainer& values) = 0;

  /// False, with nothing appended, for a duration of 0.
  bool appendKeyFrame(KvTransformationContainer values, EContinuity continuity, uint32_t milliseconds);
  KvTransformationContainer computeCurrentTransformation(float t) const;

  void continueAnimation(float t) override;
  void resetAnimation() override { ResetKeyFrames(); }
  void onInitAnimationObject(KvD3DScene& scene) override;

 private:
  struct SVectorTrack {
    KvPolyline3D path;
    std::vector<float> keys;  // how far along the path each key frame lies
  };

  static SVectorTrack makeVectorTrack(const KvKeyFrameList& frames, size_t index);

  KvKeyFrameList keyFrames_;
  // What is played
  std::vector<float> times_;  // of the key frames, from 0 to 1; empty when there is nothing to play
  std::vector<SVectorTrack> vectorTracks_;
  std::vector<std::vector<KvQuaternion>> rotationTracks_;
};

/// Moves the active camera of the scene. Near and far plane stay as they are.
class KvAnimatedObjectKeyFrameCamera : public KvAnimatedObjectKeyFrame {
 public:
  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Eye, look-at point and up vector; when the first key frame is orthographic, scaling, width and height too. False
  /// for a duration of 0.
  bool AppendKeyFrame(const KvCamera& camera, EContinuity continuity, uint32_t milliseconds);

 protected:
  void apply(const KvTransformationContainer& values) override;
  void onInitAnimationObject(KvD3DScene& scene) override;

 private:
  KvObservablePointerWeak<KvD3DScene> scene_;
  bool orthographic_ = false;
};

/// Moves, turns and scales one scene object.
class KvAnimatedObjectKeyFrameObject : public KvAnimatedObjectKeyFrame {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  void SetAnimationDest(KvSceneObject& object);  ///< without one, or after its destruction, nothing moves
  /// False for a duration of 0.
  bool AppendKeyFrame(const KvTransformation& transformation, EContinuity continuity, uint32_t milliseconds);

 protected:
  void apply(const KvTransformationContainer& values) override;

 private:
  KvObservablePointerWeak<KvSceneObject> destination_;
};
