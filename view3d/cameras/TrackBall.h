#pragma once

#include <QPoint>
#include <limits>
#include <vector>

#include "foundation/math/Matrix4.h"
#include "foundation/shapes/BoundingSphere.h"
#include "view3d/cameras/TrackballRotation.h"
#include "view3d/scenegraph/SceneObject.h"

class KvPlane;

/// Lets the mouse rotate, move and scale a scene object, or the camera through its camera object.
///
///     trackBall.SetCurrentCamera(camera);
///     trackBall.SetSceneObject(object);      // KvSceneObject::BeginDragging does it
///     trackBall.OnBeginRotation(press);
///     trackBall.OnMouseMove(point);          // each changes the object's transformation and sends its message Moved
///     trackBall.OnEndRotation(release);
///
/// The projection mode is back at sphere mode after every drag. Camera and object are borrowed; once one of them is
/// destroyed, a running drag changes nothing any more, and none can begin before another one is set.
class KvTrackBall {
 public:
  enum class EDragMode : uint32_t { None = 0, Rotation = 1, Translation = 2, Scaling = 3, ScalingOffCenter = 4 };
  using EMode = KvTrackballRotationBasic::EMode;
  /// One event may not shrink an object, or what a camera shows, to nothing: it could never grow again.
  static constexpr float c_smallestScalingFactor = 0.1f;

  class KvRotationConstraint {
   public:
    KvRotationConstraint() = default;
    explicit KvRotationConstraint(const CbVector3f& axis) : axis_(axis) {}
    const CbVector3f& GetAxis() const { return axis_; }

   private:
    CbVector3f axis_;
  };

  /// Binds translations to a direction or a plane, both in the object's coordinates.
  class KvTranslationConstraint {
   public:
    KvTranslationConstraint() = default;
    explicit KvTranslationConstraint(const CbVector3f& direction);
    explicit KvTranslationConstraint(const KvPlane& plane);
    const CbMatrix4Rf& GetMatrix() const { return matrix_; }

   private:
    CbMatrix4Rf matrix_;
  };

  /// Limits of the scaling, and how strongly each axis takes part.
  class KvScalingConstraint {
   public:
    KvScalingConstraint() { Invalidate(); }
    KvScalingConstraint(float minimum, float maximum) : min_(minimum), max_(maximum), weights_{1, 1, 1} {}
    explicit KvScalingConstraint(const CbVector3f& weights) : min_(-c_unset), max_(c_unset), weights_(weights) {}

    void Invalidate() { *this = KvScalingConstraint(c_unset, -c_unset, {c_unset, c_unset, c_unset}); }
    bool IsValid() const;
    float GetMinScaling() const { return min_; }
    void SetMinScaling(float minimum) { min_ = minimum; }
    float GetMaxScaling() const { return max_; }
    void SetMaxScaling(float maximum) { max_ = maximum; }
    const CbVector3f& GetAxisWeights() const { return weights_; }
    void SetAxisWeights(const CbVector3f& weights) { weights_ = weights; }

   private:
    static constexpr float c_unset = std::numeric_limits<float>::max();
    KvScalingConstraint(float minimum, float maximum, const CbVector3f& weights)
        : min_(minimum), max_(maximum), weights_(weights) {}

    float min_, max_;
    CbVector3f weights_;
  };

  KvTrackBall() = default;
  KvTrackBall(const KvTrackBall&) = delete;
  KvTrackBall& operator=(const KvTrackBall&) = delete;

  void SetSceneObject(KvSceneObject& object);
  /// While the camera is dragged, the ball's centre lies over the pivot object, as long as that lives. This changes how
  /// the mouse is read, not the point about which the camera turns: that is the camera object's rotation pivot.
  void SetSceneObject(const KvCamera& camera, KvSceneObject* pivot);
  KvSceneObject* GetSceneObject() const { return object_.Get(); }
  /// False while a camera object is bound.
  bool IsSceneObjectBound() const { return objectBound_; }
  void SetCurrentCamera(const KvCamera& camera) { rotation_.SetCamera(camera); }
  const KvCamera* GetCurrentCamera() const { return rotation_.GetCamera(); }
  /// The same with the ball's centre at the point where a drag of the camera begins.
  void SetTrackballAtPickpointMode(bool on);
  void SetProjectionMode(EMode mode) { rotation_.SetMode(mode); }
  EMode GetProjectionMode() const { return rotation_.GetMode(); }
  void SetTrackBallSizeLimits(float minimum, float maximum) { rotation_.SetSizeLimits(minimum, maximum); }
  void SetLinearRotationFactor(float factor) { rotation_.SetLinearRotationFactor(factor); }
  void SetRotationConstraintSelectionThreshold(float threshold);
  /// Used instead of the object's own, until another object is bound.
  void SetSceneObjectBoundingSphere(const KvBoundingSphere& sphere);
  void SetCurrentLocalXform(const CbMatrix4Rf& matrix) { localXform_ = matrix; }

  /// At most three; ignored during a rotation.
  void AddRotationConstraint(const KvRotationConstraint& constraint);
  void RemoveRotationConstraints() { rotationConstraints_.clear(); }
  const std::vector<KvRotationConstraint>& GetRotationConstraints() const { return rotationConstraints_; }
  uint32_t GetNumRotationConstraints() const { return static_cast<uint32_t>(rotationConstraints_.size()); }
  bool IsRotationConstraintsUsed() const { return rotation_.IsRotationConstraintsUsed(); }
  uint32_t GetAxisIndex() const { return rotation_.GetAxisIndex(); }
  /// Shows before the press which axis a drag from under the mouse would take.
  void EnablePeekAxis(bool enable) { peekAxis_ = enable; }
  uint32_t GetPeekAxisIndex() const { return peekAxisIndex_; }

  /// At most one; ignored during a translation.
  void AddTranslationConstraint(const KvTranslationConstraint& constraint);
  void RemoveTranslationConstraints() { translationConstraints_.clear(); }
  const std::vector<KvTranslationConstraint>& GetTranslationConstraints() const { return translationConstraints_; }
  void UseTranslationConstraints(bool use) { useTranslationConstraints_ = use; }
  bool IsTranslationConstraintsUsed() const { return useTranslationConstraints_; }

  void SetScalingConstraint(const KvScalingConstraint& constraint) { scalingConstraint_ = constraint; }
  const KvScalingConstraint& GetScalingConstraint() const { return scalingConstraint_; }
  void UseScalingConstraints(bool use) { useScalingConstraints_ = use; }
  bool IsScalingConstraintsUsed() const { return useScalingConstraints_; }

  /// All points are window pixels. Beginning a drag without an object or a camera throws CbException.
  void OnBeginRotation(QPoint point);
  void OnBeginTranslation(QPoint point);
  void OnBeginScaling(QPoint point);
  void OnBeginScalingOffCenter(QPoint point, const CbVector3f& fixedPoint);
  void OnMouseMove(QPoint point);
  void OnEndRotation(QPoint point);
  void OnEndTranslation(QPoint point);
  void OnEndScaling(QPoint point);
  void OnEndScalingOffCenter(QPoint point);
  void RotateInScreenPlane(float angle);

  /// The bound object moved, or the bound camera.
  void UpdateObject(const KvSceneObject& object);
  void UpdateCamera(const KvCamera& camera);
  void UpdateTrackballSize();

  EDragMode GetDragMode() const { return dragMode_; }
  const CbVector2f& GetCenter() const { return rotation_.GetCenter(); }
  float GetRadius() const { return rotation_.GetRadius(); }
  /// Half the window in units of its shorter half.
  CbVector2f GetScale() const;
  /// From the ball's centre, in units of the shorter half of the window.
  float GetTrackBallCenterDistance(QPoint point) const;
  CbVector3f GetLocalBallPosition(QPoint point) const;
  std::array<CbVector3f, 2> GetPointsOnSphere() const { return rotation_.GetPointsOnSphere(); }
  /// From axes of the object into trackball space, as it was when the drag began.
  CbMatrix4Rf GetObjectToTrackballRotation() const;

 private:
  enum ECenterMode : uint32_t {
    Object = 0,
    CameraLookAt = 0x1000,
    CameraPivotObject = 0x1001,
    CameraPickPoint = 0x1002
  };

  bool isCameraMode() const { return centerMode_ & CameraLookAt; }
  const KvCamera& getCamera() const;
  KvSceneObject& getObject() const;

  CbVector3f localToGlobal(const CbVector3f& point) const;
  CbVector3f localToGlobalDerivative(const CbVector3f& direction) const;
  CbVector3f toParent(const CbVector3f& worldMove) const;
  KvBoundingSphere getObjectSphere() const;
  CbVector3f getDirectionFromCenterToEye() const;
  void setTrackballCenterToCameraPivot();
  void setCenterAndRadiusOfObject(float radiusWithoutSphere);

  void prepare(QPoint point);
  void begin(EDragMode mode, QPoint point);
  bool end(EDragMode mode);
  void addRotationAxes();
  void peekAxis(QPoint point);
  void doRotation(const KvQuaternion& rotation);
  void doTranslation(QPoint point);
  void doScaling(QPoint point);
  void doScalingOffCenter(QPoint point);
  CbVector3f getWorldMove(QPoint point, bool inverted) const;
  /// The mouse cannot move along an axis that points at the viewer: there its vertical move counts instead.
  CbVector3f constrain(const CbVector3f& worldMove, const CbMatrix4Rf& constraint, const CbVector3f& lineOfSight,
                       float pixelsAlongSight) const;

  KvObservablePointerWeak<KvSceneObject> object_, pivotObject_;
  uint32_t centerMode_ = CameraLookAt;
  bool atPickPoint_ = false;
  EDragMode dragMode_ = EDragMode::None;
  KvTrackballRotationWithCamera rotation_{EMode::Sphere};
  QPoint lastPoint_;
  CbMatrix4Rf startWorldRotation_;
  CbMatrix4Rf parentWorldXform_;
  CbMatrix4Rf parentWorldRotation_;
  CbMatrix4Rf startViewRotation_;
  CbMatrix4Rf localXform_;
  CbVector3f cameraPivot_;
  bool objectBound_ = true;
  bool useTranslationConstraints_ = false;
  bool useScalingConstraints_ = false;
  CbVector3f fixedPoint_;
  bool peekAxis_ = false;
  uint32_t peekAxisIndex_ = KvTrackballRotationBasic::c_noAxis;
  std::vector<KvRotationConstraint> rotationConstraints_;
  std::vector<KvTranslationConstraint> translationConstraints_;
  KvScalingConstraint scalingConstraint_{0, std::numeric_limits<float>::max()};
  bool hasGivenSphere_ = false;
  KvBoundingSphere givenSphere_;
};
