#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/physics/RigidBodySimulation.h"
#include "foundation/shapes/RegionTriangulation.h"

class KvSceneObject;
class KvTriangulationObject;

/// Gives scene objects bodies in a simulation, and passes on each change of their pose, shape, visibility and lifetime.
/// An object has a body while it is enabled, has a geometry object, and is visible if that counts. Poses are local
/// matrices, so the objects should stand in one group. Objects that it does not know are ignored.
///
/// Simulate may run on a worker while the scene's thread calls all the rest. Poses do not flow back by themselves: a
/// derived class does that on the scene's thread.
///
///     const std::scoped_lock lock(GetCriticalSectionSimulation());
///     for (const Body& body : GetSimulation().GetBodies())
///       UpdateTransformationFromSimulation(body, GetSimulation().GetMatrix(body));
///
/// Locks are taken in this order: a triangulation's, the simulation's, the pick's.
class KvRigidBodySimulationManager : public KvObserver {
 public:
  using Body = KvRigidBodySimulation::Body;
  using RegionPtr = std::shared_ptr<const Geometry::CTriangleRegion>;

  /// About which axis of its geometry a body may turn; with any other value it does not turn at all.
  enum class ERotationConstraint : uint32_t { None = 0, AboutX = 1, AboutY = 2, AboutZ = 3, NoRotation = 4 };

  KvRigidBodySimulationManager() = default;
  KvRigidBodySimulationManager(const KvRigidBodySimulationManager&) = delete;
  KvRigidBodySimulationManager& operator=(const KvRigidBodySimulationManager&) = delete;

  // Objects. What makes a body throws CbException when the geometry object has no triangulation

  /// With a region only these triangles collide. Adding an object twice changes nothing.
  void AddSimulatedObject(KvSceneObject& object, RegionPtr region = nullptr);
  /// The object is its own geometry object.
  void AddTriangulationObject(KvTriangulationObject& object, RegionPtr region = nullptr);
  /// Its triangulation, in the coordinates of the simulated object, gives shape and mass.
  void SetGeometryObject(KvSceneObject& object, KvTriangulationObject& geometry);
  void RemoveSimulatedObject(KvSceneObject& object);  ///< and its joints
  bool IsSimulated(const KvSceneObject& object) const { return objects_.contains(&object); }

  bool IsEnabled(const KvSceneObject& object) const;
  void SetEnabled(KvSceneObject& object, bool isEnabled);
  bool IsObservingVisibility(const KvSceneObject& object) const;
  void SetObserveVisibility(KvSceneObject& object, bool observe);
  /// 0 makes the body immovable; with any other value its density is 1.
  float GetInverseDensity(const KvSceneObject& object) const;
  void SetInverseDensity(KvSceneObject& object, float inverseDensity);
  void SetRotationConstraint(KvSceneObject& object, ERotationConstraint constraint);

  /// These go to the present body, see KvRigidBodySimulation. A body that is made anew starts without them.
  void SetOrientationConstraint(KvSceneObject& object, const CbVector3f& direction, float strength);
  void SetPositionConstraint(KvSceneObject& object, const CbVector3f& point, float strength);
  void SetPlaneConstraint(KvSceneObject& object, const KvPlane& plane);
  void SetAttractionEnabled(KvSceneObject& object, bool isEnabled);
  void EnableCollisions(const KvSceneObject* a, const KvSceneObject* b, bool isEnabled);

  /// Of the nearest simulated one among the object and its fathers. Without one: no body, and a matrix of zeros.
  Body GetBody(const KvSceneObject& object) const;
  CbMatrix4Rf GetTransformation(const KvSceneObject& object) const;

  // Joints: one acts while it is enabled and both objects have bodies, which then do not collide unless that is asked
  // for

  void AddJoint(std::shared_ptr<KvRigidBodyJoint> joint, const KvSceneObject& first, const KvSceneObject& second);
  void RemoveJoint(const KvRigidBodyJoint& joint);
  void SetJointEnabled(const KvRigidBodyJoint& joint, bool isEnabled);
  void SetJointCollisionDetectionEnabled(const KvRigidBodyJoint& joint, bool isEnabled);

  // Dragging, in the coordinates of the objects' group

  /// Takes hold of the object's body at that point; null lets go. Throws KvExceptionNotInvertible.
  void SetPickedBody(const KvSceneObject* object, const CbVector3f& point, bool isTranslationOnly);
  /// The line to which that point is pulled. Letting go forgets it, and without one nothing is pulled.
  void SetPickPosition(CbVector3f position, CbVector3f direction);
  bool IsAnyBodyPicked() const;

  // Simulation

  bool Simulate(float seconds);                                                      ///< true when something moved
  void EnableCollisionDetection(bool isEnabled) { detectsCollisions_ = isEnabled; }  ///< off at first
  bool IsCollisionDetectionEnabled() const { return detectsCollisions_; }
  void WakeUp() const;
  bool IsAnyObjectColliding() const { return simulation_->IsAnyObjectColliding(); }

  void Update(KvObservable& sender, EMessage message, void* data) override;

 protected:
  struct SObjectData {
    Body body;
    float inverseDensity = 1;
    KvSceneObject* object = nullptr;
    KvTriangulationObject* geometryObject = nullptr;
    bool isEnabled = true;
    bool observesVisibility = true;
    ERotationConstraint rotationConstraint = ERotationConstraint::None;
    RegionPtr region;

    // What the geometry object gave when it was last asked.
    KvRigidBodyMassProperties massProperties;
    CbVector3f centre;                                     ///< not scaled
    std::shared_ptr<const Geometry::CTriangulation> mesh;  ///< a simplified copy, for the stepping thread
    uint64_t meshRevision = 0;                             ///< of the original
  };

  KvRigidBodySimulation& GetSimulation() const { return *simulation_; }
  std::recursive_mutex& GetCriticalSectionSimulation() const { return simulationMutex_; }
  bool IsSimulationSleeping() const { return simulation_->IsSleeping(); }
  bool IsSimulationTimeout() const { return simulation_->IsTimeout(); }
  bool IsSimulationTimeoutEnabled() const { return simulation_->IsTimeoutEnabled(); }
  /// Gives the body's object that local matrix, without passing the change on to the simulation.
  void UpdateTransformationFromSimulation(const Body& body, const CbMatrix4Rf& matrix);
  /// Hands two flags, whose meaning is the derived class's, to updateObjectState.
  void UpdateObjectState(const Body& body, bool first, bool second);

 private:
  struct SJointData {
    std::shared_ptr<KvRigidBodyJoint> joint;
    const KvSceneObject *first, *second;
    bool isEnabled = true;
    bool isInSimulation = false;
    bool detectsCollisions = false;
  };
  struct SPick {
    bool isChanged = false;
    std::weak_ptr<KvRigidBody> body;
    CbVector3f point;  // in the object's own coordinates
    std::optional<CbVector3f> position;
    CbVector3f direction;
    bool isTranslationOnly = false;
  };

  virtual void updateObjectState(SObjectData&, bool, bool) {}
  virtual void updateTransformationFromSimulation(SObjectData& data, const CbMatrix4Rf& matrix);

  SObjectData* find(const KvSceneObject& object);
  const SObjectData* find(const KvSceneObject& object) const;
  SObjectData* find(const Body& body);
  SJointData* find(const KvRigidBodyJoint& joint);
  const SObjectData* findNearest(const KvSceneObject& object) const;
  Body getOwnBody(const KvSceneObject& object) const;
  void unobserveIfUnused(KvSceneObject* object);

  void updateSimulationObject(SObjectData& data);
  void readGeometry(SObjectData& data);
  void updateGeometry(SObjectData& data);
  void updateBody(SObjectData& data, bool isShapeNew);
  void updateJoint(SJointData& data);

  std::map<const KvSceneObject*, SObjectData> objects_;
  std::vector<SJointData> joints_;
  mutable std::mutex pickMutex_;
  SPick pick_;
  std::atomic<bool> detectsCollisions_ = false;
  mutable std::recursive_mutex simulationMutex_;
  const std::unique_ptr<KvRigidBodySimulation> simulation_ = std::make_unique<KvRigidBodySimulation>();
};
