#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "foundation/base/MessageHandlerBase.h"
#include "foundation/base/Observable.h"
#include "foundation/shapes/BoundingBox3DOriented.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/offscreen/TextureDepthObject.h"

/// Keeps the orthographic camera of a depth texture framed on what of its depth objects lies over a receiver. The
/// directions are axes of a coordinate system that moves with the receiver. It frames again after each change of its
/// settings and of the objects, which are all borrowed and forgotten when they are destroyed.
///
/// It belongs to the scene's thread and never waits for a data lock. With a message handler it tries a busy lock again
/// later; without one the camera stays until the next change.
class KvDistanceManager : public KvObserver, public KvObservable {
 public:
  enum class EDirection : uint32_t {
    ApproximalLow = 0,   ///< along the second axis, from the helper's box to the low end of the depth objects
    ApproximalHigh = 1,  ///< the same to their high end
    Down = 2,            ///< through the depth objects against the third axis
    Up = 3,              ///< the same along it
  };

  KvDistanceManager() = default;
  /// The copy has the same settings, but does not follow the changes of the objects.
  KvDistanceManager(const KvDistanceManager& other) : KvObserver(), KvObservable(), state_(other.state_) {}
  KvDistanceManager& operator=(const KvDistanceManager&) = delete;

  KvTextureDepthObject* GetDepthTexture() const { return state_.texture.Get(); }
  void SetDepthTexture(KvTextureDepthObject* texture);
  /// These two throw KvExceptionNotInvertible when the receiver's matrix is singular.
  void SetReceiver(KvSceneObject* receiver);
  void SetReceiverCoordinateSystem(const CbMatrix4Rf& system);  ///< in the world, as the receiver stands now
  /// Without it the coordinate system stands still and all of the depth objects is framed.
  void SetUseReceiver(bool use);
  void SetDirection(EDirection direction);

  /// Approximal views start 60 mm behind the spline's box. False when it is the helper already.
  bool SetApproximalModeHelper(KvHermiteSplineObject& helper);
  /// They start in the middle of the receiver, as at first.
  void SetApproximalModeReceiver();

  /// Where the objects count as standing, here and for the texture; see KvTextureDepthObject.
  void UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms);
  void UpdateVisualTransformsFull() { setPlacement(nullptr, true); }
  void ResetVisualTransforms() { setPlacement(nullptr, false); }

  void SetMessageHandler(const KvMessageHandlerBase* handler);

  void Update(KvObservable& sender, EMessage message, void* data) override;

 protected:
  /// False when the camera was left alone.
  bool adjustCamera();
  virtual void onAdjustedCamera() {}
  /// Computes the boxes that need a data lock. False when one is busy.
  bool cacheBoundingBoxes();
  /// Extends the empty boxes of the depth objects and the receiver, and makes that of the helper from the receiver's
  /// when no spline gives it. False when a needed box is empty.
  bool computeBoundingBoxes(KvBoundingBox3DOriented& objects, KvBoundingBox3DOriented& receiver,
                            KvBoundingBox3DOriented& helper) const;

 private:
  struct SState {
    KvObservablePointerWeak<KvTextureDepthObject> texture;
    KvObservablePointerWeak<KvSceneObject> receiver;
    KvObservablePointerWeak<KvHermiteSplineObject> helper;
    std::shared_ptr<const KvVisualTransforms> transforms;
    bool isFull = false;
    EDirection direction = EDirection::Up;
    CbMatrix4Rf system, systemInReceiver;
    bool usesReceiver = true;
    bool usesHelper = false;
    KvBoundingBox3DOriented helperBox;
    std::optional<CMailbox> mailbox;
  };

  bool isApproximal() const { return state_.direction < EDirection::Down; }
  CbMatrix4Rf getLocalToWorld(const KvSceneObject& object, const KvSceneObject* other = nullptr) const;
  void bindSystemToReceiver();
  void setPlacement(std::shared_ptr<const KvVisualTransforms> transforms, bool full);
  void handPlacementToTexture();
  /// Replaces the object and observes its changes and moves.
  template <class T>
  void follow(KvObservablePointerWeak<T>& member, T* object);
  bool placeCamera(const KvBoundingBox3DOriented& objects, const KvBoundingBox3D& receiver);
  void triggerBoundingBoxCaching();
  void retry();

  SState state_;
  std::atomic<bool> isPosted_ = false;
  const std::shared_ptr<KvDistanceManager*> self_ = std::make_shared<KvDistanceManager*>(this);  // held weakly by posts
};
