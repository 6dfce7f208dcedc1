#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/math/Quaternion.h"
#include "foundation/math/Vector.h"

class KvBoundingSphere;
class KvCamera;
class KvSceneObject;
class QPoint;

/// Turns a drag over a ball of radius 1 into a rotation.
///
/// Works in trackball space, the space of the camera: x to the right, y up, z away from the viewer, so the visible half
/// of the ball has negative z. The drag may be bound to one of several axes; the one nearest to where it began is
/// taken.
class KvTrackballRotationBasic {
 public:
  enum class EMode : uint32_t {
    Sphere = 0,  ///< the grabbed point of the ball follows, twice as far
    Tilt = 1,    ///< about an axis on the screen, across the drag
    SlowTilt = 2,
    Universal = 3  ///< tilts inside the ball, rolls around it outside
  };
  static constexpr uint32_t c_noAxis = 0xFFFFFFFF;

  explicit KvTrackballRotationBasic(EMode mode) : mode_(mode) {}

  EMode GetMode() const { return mode_; }
  void SetMode(EMode mode) { mode_ = mode; }
  /// From the beginning of the drag until now.
  const KvQuaternion& GetRotation() const { return rotation_; }

  void AddConstraintAxis(const CbVector3f& axis);
  void ResetConstraints() { axes_.clear(); }
  bool IsRotationConstrained() const { return !axes_.empty(); }
  /// Whether a drag now turns about one of the axes only.
  bool IsRotationConstraintsUsed() const;
  uint32_t GetAxisIndex() const { return axisIndex_; }
  void ResetAxisIndex() { axisIndex_ = c_noAxis; }
  /// An axis is taken when |point . axis| is below; negative: always the first one.
  void SetRotationConstraintSelectionThreshold(float threshold) { selectionThreshold_ = threshold; }
  float GetLinearRotationFactor() const { return linearRotationFactor_; }
  void SetLinearRotationFactor(float factor) { linearRotationFactor_ = factor; }

  static CbVector3f ProjectOntoUnitSphere(const CbVector2f& position);
  /// Both throw CbException for positions that are not finite.
  void SetFirstPosition(const CbVector2f& position);
  void SetPosition(const CbVector2f& position);
  /// Where the drag began and where it is, on the ball.
  std::array<CbVector3f, 2> GetPointsOnSphere() const;

 private:
  void findNearestConstraintAxis(const CbVector2f& position);
  const CbVector3f& getSelectedAxis() const;
  void updateRotationSphereMode();
  void updateRotationTiltMode();
  void updateRotationUniversalTrackball();
  void universalTrackballUnconstrainedRotation();
  void universalTrackballConstrainedRotation();

  EMode mode_;
  CbVector2f firstPosition_;
  CbVector2f previousPosition_;
  CbVector2f currentPosition_;
  KvQuaternion rotation_;
  std::vector<CbVector3f> axes_;
  uint32_t axisIndex_ = c_noAxis;
  float selectionThreshold_ = 2;
  float linearRotationFactor_ = 1;
};

/// The ball has a centre and a radius. Positions count in halves of the shorter window side, from the window's centre.
class KvTrackballRotationScaled : public KvTrackballRotationBasic {
 public:
  using KvTrackballRotationBasic::KvTrackballRotationBasic;

  void SetCenter(const CbVector2f& center) { center_ = center; }
  const CbVector2f& GetCenter() const { return center_; }
  void SetRadius(float radius);  ///< clamped to the limits
  void SetSizeLimits(float minimum, float maximum);
  float GetRadius() const { return radius_; }
  float GetMinRadius() const { return minRadius_; }
  float GetMaxRadius() const { return maxRadius_; }
  float GetEffectiveRadius() const;

  CbVector3f ProjectOntoUnitSphere(const CbVector2f& position) const;
  void SetFirstPosition(const CbVector2f& position);
  void SetPosition(const CbVector2f& position);

 private:
  CbVector2f getNormalized(const CbVector2f& position) const { return (position - center_) / GetEffectiveRadius(); }

  CbVector2f center_;
  float radius_ = 1;
  float minRadius_ = 0.05f;
  float maxRadius_ = 1;
};

/// Takes window pixels and directions of the world. Whatever needs the camera throws CbException without one.
class KvTrackballRotationWithCamera : public KvTrackballRotationScaled {
 public:
  using KvTrackballRotationScaled::KvTrackballRotationScaled;

  /// The camera is borrowed and forgotten when it is destroyed.
  void SetCamera(const KvCamera& camera);
  const KvCamera* GetCamera() const { return camera_.Get(); }

  using KvTrackballRotationScaled::SetCenter;
  void SetCenter(const QPoint& pixel);
  void SetCenter(const CbVector3f& worldPoint);
  void SetCenterToCameraLookAt();
  /// Encloses the sphere, with a tenth to spare, as far as the size limits allow.
  void SetCenterAndRadius(const KvBoundingSphere& sphere);
  void SetMaxRadiusAccordingToFocusRegion();
  void AddConstraintAxis(const CbVector3f& worldAxis);

  CbVector3f ProjectOntoUnitSphere(const QPoint& pixel) const;
  void SetFirstPosition(const QPoint& pixel);
  void SetPosition(const QPoint& pixel);
  KvQuaternion GetRotation() const;  ///< about an axis of the world

  /// A pixel as a position: the shorter window side goes from -1 to 1.
  CbVector2f screenToTrackball(const CbVector2f& pixel) const;
  CbVector2f screenToTrackball(const QPoint& pixel) const;

 protected:
  const KvCamera& getCamera() const;
  CbVector2f globalToTrackball(const CbVector3f& worldPoint) const;
  CbMatrix4Rf getGlobalToTrackballRotation() const;

 private:
  KvObservablePointerWeak<const KvCamera> camera_;
};

/// The ball sits on a scene object and looks through the camera of the object's scene. Whatever needs the object throws
/// CbException without one.
class KvTrackballRotationWithSceneObject : public KvTrackballRotationWithCamera {
 public:
  enum class EConstraintAxisReference { Object = 0, Parent = 1, World = 2 };

  using KvTrackballRotationWithCamera::KvTrackballRotationWithCamera;

  /// The object is borrowed and forgotten when it is destroyed.
  void SetSceneObject(KvSceneObject& object);
  KvSceneObject* GetSceneObject() const { return object_.Get(); }
  void ScaleTrackballWithSceneObject(bool scale) { scaleWithObject_ = scale; }
  void AddConstraintAxis(const CbVector3f& axis, EConstraintAxisReference reference);
  void SetFirstPosition(const QPoint& pixel);
  KvQuaternion GetRotation() const;  ///< about an axis of the object's father

 private:
  KvSceneObject& getSceneObject() const;
  void setCamera();

  KvObservablePointerWeak<KvSceneObject> object_;
  bool scaleWithObject_ = false;
};
