#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/math/Quaternion.h"
#include "foundation/shapes/Plane.h"

namespace Geometry {
class CTriangulation;
}

/// A body of one simulation; only a handle to callers.
class KvRigidBody;

/// Density is 1: the mass is the volume. Default: immovable. A single entry in the inertia allows turning about that
/// axis alone.
struct KvRigidBodyMassProperties {
  float inverseMass = 0;
  CbMatrix3Cf inverseInertia{};
};

struct KvRigidBodyGeometry {
  std::shared_ptr<const Geometry::CTriangulation> mesh;  // about 2,000 triangles
  CbVector3f centre;
  std::vector<uint32_t> triangles;  // empty: all
};

struct KvRigidBodyState {
  KvQuaternion orientation;
  CbVector3f position;  // of the centre: translation of the object + its centre turned by the orientation
  CbVector3f scaling{1, 1, 1};
};

/// A ball joint. It lies at the middle between the centres of its bodies, as they stand when it is added.
class KvRigidBodyJoint {
 public:
  void SetBody1(const std::shared_ptr<KvRigidBody>& body) { body1_ = body; }
  void SetBody2(const std::shared_ptr<KvRigidBody>& body) { body2_ = body; }
  std::shared_ptr<KvRigidBody> GetBody1() const { return body1_.lock(); }
  std::shared_ptr<KvRigidBody> GetBody2() const { return body2_.lock(); }

 private:
  std::weak_ptr<KvRigidBody> body1_, body2_;
};

/// Pushes overlapping bodies apart until they rest. There is no gravity, no friction, no bounce and no momentum: as in
/// honey, a body that is pushed gives way by about the push, and one that is let go stays. Only what a spring moves
/// keeps its speed.
///
/// Changes and steps run under a lock of the caller's; only the queries at the end need none.
class KvRigidBodySimulation {
 public:
  using Body = std::shared_ptr<KvRigidBody>;

  KvRigidBodySimulation();
  ~KvRigidBodySimulation();
  KvRigidBodySimulation(const KvRigidBodySimulation&) = delete;
  KvRigidBodySimulation& operator=(const KvRigidBodySimulation&) = delete;

  // An empty body is ignored everywhere; one of another simulation or a removed one, too.
  Body NewBody();
  void RemoveBody(const Body& body);  // and its joints
  const std::vector<Body>& GetBodies() const;
  void SetGeometry(const Body& body, KvRigidBodyGeometry geometry);
  void SetMassProperties(const Body& body, const KvRigidBodyMassProperties& properties);
  void SetState(const Body& body, const KvRigidBodyState& state);
  /// Corrects a place between two steps. Unlike `SetState` it is no change that wakes the simulation or puts off its
  /// giving up.
  void Shift(const Body& body, const CbVector3f& way);
  KvRigidBodyState GetState(const Body& body) const;
  CbMatrix4Rf GetMatrix(const Body& body) const;  // takes its mesh to where it is now
  const KvRigidBodyGeometry& GetGeometry(const Body& body) const;

  /// The centre stays at its present distance from the plane.
  void SetPlaneConstraint(const Body& body, const KvPlane& plane);
  /// Damped springs that pull the body's z axis towards a direction, its centre towards a point, and its centre towards
  /// the origin. Strength 1 takes about half a second, 2 half of that; 0 ends the pull.
  void SetOrientationConstraint(const Body& body, const CbVector3f& direction, float strength);
  void SetPositionConstraint(const Body& body, const CbVector3f& point, float strength);
  void SetAttraction(const Body& body, bool isAttracted);
  /// A joint is ignored unless it has two bodies of this simulation, and when it was added before.
  void AddJoint(const std::shared_ptr<KvRigidBodyJoint>& joint);
  void RemoveJoint(const std::shared_ptr<KvRigidBodyJoint>& joint);
  void EnableCollisions(const Body& a, const Body& b, bool isEnabled);  // between these two
  void EnableCollisionDetection(bool isEnabled);                        // off: all pass through each other

  /// Pulls a body so that its point, relative to the centre of its geometry, lies on the line of `SetPick`.
  /// Null lets go.
  void SetPickedBody(const Body& body, const CbVector3f& point);
  void SetPick(const CbVector3f& position, const CbVector3f& direction, bool translationOnly);

  /// True when something moved. After 10 s without rest the simulation gives up and sleeps, until `WakeUp` or a change.
  bool Simulate(float seconds);
  void WakeUp();
  void EnableTimeout(bool isEnabled) { isTimeoutEnabled_ = isEnabled; }  // off: it never gives up

  bool IsSleeping() const { return isSleeping_; }
  bool IsTimeout() const { return isTimeout_; }  // sleeps because it gave up
  bool IsTimeoutEnabled() const { return isTimeoutEnabled_; }
  bool IsAnyObjectColliding() const { return isAnyColliding_; }
  bool IsColliding(const Body& body) const;  // another one enters it by more than 0.05 mm

 private:
  bool isMine(const Body& body) const;

  struct SWorld;
  std::unique_ptr<SWorld> world_;
  std::atomic<bool> isSleeping_ = false, isTimeout_ = false, isTimeoutEnabled_ = true, isAnyColliding_ = false;
};
