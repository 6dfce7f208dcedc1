#include "view3d/tools/RigidBodySimulationManager.h"

#include <QScopeGuard>
#include <algorithm>
#include <utility>

#include "foundation/shapes/MeshAlgorithms.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/scenegraph/GroupObject.h"

using Manager = KvRigidBodySimulationManager;

namespace {

constexpr uint32_t c_mostTriangles = 2000;  // of a body: more make each step slow

struct SMass {
  KvRigidBodyMassProperties properties;
  CbVector3f centre;
};

/// That of the solid; that of its box when turning is constrained or the mesh is no sound solid. What is flat cannot be
/// moved.
SMass ComputeMass(const Geometry::CTriangulation& mesh, Manager::ERotationConstraint constraint) {
  const KvBoundingBox3D box = Geometry::ComputeBoundingBox(mesh);
  const float volume = box.GetVolume();
  if (volume == 0) return {};

  const bool isFree = constraint == Manager::ERotationConstraint::None;
  if (const auto solid = isFree ? Geometry::ComputeMassProperties(mesh) : std::nullopt;
      solid && solid->volume <= volume && box.IsInside(solid->centre)) {
    return {{1 / solid->volume, GetInverse(solid->inertia)}, solid->centre};
  }
  SMass mass{{.inverseMass = 1 / volume}, box.GetCenter()};
  const CbVector3f squares = box.GetSize() * box.GetSize();
  for (int axis = 0; axis < 3; ++axis) {
    if (!isFree && static_cast<int>(constraint) != axis + 1) continue;
    mass.properties.inverseInertia[size_t(axis)][axis] =
        12 / ((squares[(axis + 1) % 3] + squares[(axis + 2) % 3]) * volume);
  }
  return mass;
}

Geometry::CTriangulation MakeCollisionMesh(const Geometry::CTriangulation& source,
                                           const Geometry::CTriangleRegion* region) {
  std::vector<Geometry::CTriangulation::Triangle> triangles;
  for (uint32_t triangle = 0; triangle < source.GetTriangleCount(); ++triangle) {
    if (!region || region->IsInside(triangle)) triangles.push_back(source.GetTriangles()[triangle]);
  }
  Geometry::CTriangulation mesh({source.GetPositions().begin(), source.GetPositions().end()}, std::move(triangles));
  mesh.RemoveUnusedVertices();
  if (mesh.GetTriangleCount() > c_mostTriangles) Geometry::Simplify(mesh, c_mostTriangles);
  return mesh;
}

KvRigidBodyState GetPose(const KvSceneObject& object, const CbVector3f& centre) {
  CbMatrix4Rf rotation = object.GetRotation();
  CbVector3f scaling = object.GetScaling();
  if (rotation.GetDeterminant() < 0) {  // a quaternion cannot mirror
    rotation.SetRow(0, -rotation.GetRow(0));
    scaling.x = -scaling.x;
  }
  return {KvQuaternion(rotation), object.GetLocalXform().TransformPoint(centre), scaling};
}

}  // namespace

// Looking up

const Manager::SObjectData* Manager::find(const KvSceneObject& object) const {
  const auto found = objects_.find(&object);
  return found == objects_.end() ? nullptr : &found->second;
}

Manager::SObjectData* Manager::find(const KvSceneObject& object) {
  return const_cast<SObjectData*>(std::as_const(*this).find(object));
}

Manager::SObjectData* Manager::find(const Body& body) {
  const auto found = std::ranges::find_if(objects_, [&](const auto& entry) { return entry.second.body == body; });
  return !body || found == objects_.end() ? nullptr : &found->second;
}

Manager::SJointData* Manager::find(const KvRigidBodyJoint& joint) {
  const auto found = std::ranges::find_if(joints_, [&](const SJointData& data) { return data.joint.get() == &joint; });
  return found == joints_.end() ? nullptr : &*found;
}

const Manager::SObjectData* Manager::findNearest(const KvSceneObject& object) const {
  const SObjectData* const data = find(object);
  return data || !object.GetFather() ? data : findNearest(*object.GetFather());
}

Manager::Body Manager::getOwnBody(const KvSceneObject& object) const {
  const SObjectData* const data = find(object);
  return data ? data->body : nullptr;
}

Manager::Body Manager::GetBody(const KvSceneObject& object) const {
  const SObjectData* const data = findNearest(object);
  return data ? data->body : nullptr;
}

CbMatrix4Rf Manager::GetTransformation(const KvSceneObject& object) const {
  const SObjectData* const data = findNearest(object);
  return data ? data->object->GetLocalXform() : CbMatrix4Rf{{{0}}};
}

// Objects

void Manager::AddSimulatedObject(KvSceneObject& object, RegionPtr region) {
  if (!objects_.try_emplace(&object, SObjectData{.object = &object, .region = std::move(region)}).second) return;
  Observe(object, EMessage::Destroyed);
  Observe(object, EMessage::Visibility);
  Observe(object.GetTransformation(), EMessage::Changed);
}

void Manager::AddTriangulationObject(KvTriangulationObject& object, RegionPtr region) {
  AddSimulatedObject(object, std::move(region));
  SetGeometryObject(object, object);
}

void Manager::SetGeometryObject(KvSceneObject& object, KvTriangulationObject& geometry) {
  SObjectData* const data = find(object);
  if (!data) return;
  unobserveIfUnused(std::exchange(data->geometryObject, &geometry));
  Observe(geometry, EMessage::Destroyed);
  Observe(geometry, EMessage::Changed);
  updateGeometry(*data);
  updateSimulationObject(*data);
}

void Manager::RemoveSimulatedObject(KvSceneObject& object) {
  SObjectData* const data = find(object);
  if (!data) return;
  KvSceneObject* const geometry = std::exchange(data->geometryObject, nullptr);
  updateSimulationObject(*data);  // takes the body out, and with it the joints
  std::erase_if(joints_, [&](const SJointData& joint) { return joint.first == &object || joint.second == &object; });
  objects_.erase(&object);
  Unobserve(object.GetTransformation());
  unobserveIfUnused(&object);
  unobserveIfUnused(geometry);
}

void Manager::unobserveIfUnused(KvSceneObject* object) {
  if (!object || IsSimulated(*object)) return;
  if (std::ranges::none_of(objects_, [&](const auto& entry) { return entry.second.geometryObject == object; })) {
    Unobserve(*object);
  }
}

bool Manager::IsEnabled(const KvSceneObject& object) const { return IsSimulated(object) && find(object)->isEnabled; }

void Manager::SetEnabled(KvSceneObject& object, bool isEnabled) {
  if (SObjectData* const data = find(object)) {
    data->isEnabled = isEnabled;
    updateSimulationObject(*data);
  }
}

bool Manager::IsObservingVisibility(const KvSceneObject& object) const {
  return IsSimulated(object) && find(object)->observesVisibility;
}

void Manager::SetObserveVisibility(KvSceneObject& object, bool observe) {
  if (SObjectData* const data = find(object)) {
    data->observesVisibility = observe;
    updateSimulationObject(*data);
  }
}

float Manager::GetInverseDensity(const KvSceneObject& object) const {
  return IsSimulated(object) ? find(object)->inverseDensity : 0;
}

void Manager::SetInverseDensity(KvSceneObject& object, float inverseDensity) {
  if (SObjectData* const data = find(object)) {
    data->inverseDensity = inverseDensity;
    updateGeometry(*data);
  }
}

void Manager::SetRotationConstraint(KvSceneObject& object, ERotationConstraint constraint) {
  SObjectData* const data = find(object);
  if (data && std::exchange(data->rotationConstraint, constraint) != constraint) updateGeometry(*data);
}

void Manager::SetOrientationConstraint(KvSceneObject& object, const CbVector3f& direction, float strength) {
  const std::scoped_lock lock(simulationMutex_);
  simulation_->SetOrientationConstraint(getOwnBody(object), direction, strength);
}

void Manager::SetPositionConstraint(KvSceneObject& object, const CbVector3f& point, float strength) {
  const std::scoped_lock lock(simulationMutex_);
  simulation_->SetPositionConstraint(getOwnBody(object), point, strength);
}

void Manager::SetPlaneConstraint(KvSceneObject& object, const KvPlane& plane) {
  const std::scoped_lock lock(simulationMutex_);
  simulation_->SetPlaneConstraint(getOwnBody(object), plane);
}

void Manager::SetAttractionEnabled(KvSceneObject& object, bool isEnabled) {
  const std::scoped_lock lock(simulationMutex_);
  simulation_->SetAttraction(getOwnBody(object), isEnabled);
}

void Manager::EnableCollisions(const KvSceneObject* a, const KvSceneObject* b, bool isEnabled) {
  if (!a || !b) return;
  const std::scoped_lock lock(simulationMutex_);
  simulation_->EnableCollisions(getOwnBody(*a), getOwnBody(*b), isEnabled);
}

// From the scene to the simulation

void Manager::Update(KvObservable& sender, EMessage message, void*) {
  KvSceneObject* destroyed = nullptr;
  for (auto& [key, data] : objects_) {
    const bool isObject = &sender == data.object, isGeometry = &sender == data.geometryObject;
    if (message == EMessage::Visibility && isObject) {
      updateSimulationObject(data);
    } else if (message == EMessage::Changed && &sender == &data.object->GetTransformation()) {
      updateBody(data, false);
    } else if (message == EMessage::Changed && isGeometry) {
      updateGeometry(data);
    } else if (message == EMessage::Destroyed) {
      if (isObject) destroyed = data.object;
      if (isGeometry) {
        data.geometryObject = nullptr;
        updateSimulationObject(data);
      }
    }
  }
  if (destroyed) RemoveSimulatedObject(*destroyed);
}

void Manager::updateSimulationObject(SObjectData& data) {
  const bool qualifies =
      data.isEnabled && data.geometryObject && (!data.observesVisibility || data.object->IsVisible());
  if (qualifies == (data.body != nullptr)) return;
  if (qualifies) readGeometry(data);

  const std::scoped_lock lock(simulationMutex_);
  if (qualifies) {
    data.body = simulation_->NewBody();
    updateBody(data, true);
  } else {
    simulation_->RemoveBody(std::exchange(data.body, nullptr));
  }
  for (SJointData& joint : joints_) {
    if (joint.first == data.object || joint.second == data.object) updateJoint(joint);
  }
}

void Manager::readGeometry(SObjectData& data) {
  data.geometryObject->GetBoundingSphere();  // for this, an object that makes its mesh late makes it now
  const auto source = RequireAccess(data.geometryObject->GetScopedAccessRead());
  const SMass mass = data.inverseDensity == 0 ? SMass() : ComputeMass(*source, data.rotationConstraint);
  data.massProperties = mass.properties;
  data.centre = mass.centre;
  if (data.meshRevision == source->GetRevision() && !data.region) return;  // a region has no revision
  data.mesh = std::make_shared<Geometry::CTriangulation>(MakeCollisionMesh(*source, data.region.get()));
  data.meshRevision = source->GetRevision();
}

void Manager::updateGeometry(SObjectData& data) {
  if (!data.body) return;
  readGeometry(data);
  updateBody(data, true);
}

// Shape and pose go together: the pose is that of the centre, and the simulation wants the centre scaled.
void Manager::updateBody(SObjectData& data, bool isShapeNew) {
  if (!data.body) return;
  const KvRigidBodyState pose = GetPose(*data.object, data.centre);
  const std::scoped_lock lock(simulationMutex_);
  if (isShapeNew || pose.scaling != simulation_->GetState(data.body).scaling) {
    simulation_->SetMassProperties(data.body, data.massProperties);
    simulation_->SetGeometry(data.body, {.mesh = data.mesh, .centre = data.centre * pose.scaling});
    const std::scoped_lock pickLock(pickMutex_);
    if (pick_.body.lock() == data.body) pick_.isChanged = true;
  }
  simulation_->SetState(data.body, pose);
}

// From the simulation to the scene

void Manager::UpdateTransformationFromSimulation(const Body& body, const CbMatrix4Rf& matrix) {
  if (SObjectData* const data = find(body)) updateTransformationFromSimulation(*data, matrix);
}

void Manager::updateTransformationFromSimulation(SObjectData& data, const CbMatrix4Rf& matrix) {
  KvTransformation& transformation = data.object->GetTransformation();
  Unobserve(transformation);
  const auto observe = qScopeGuard([&] { Observe(transformation, EMessage::Changed); });
  transformation = KvTransformation(matrix);
}

void Manager::UpdateObjectState(const Body& body, bool first, bool second) {
  if (SObjectData* const data = find(body)) updateObjectState(*data, first, second);
}

// Joints

void Manager::AddJoint(std::shared_ptr<KvRigidBodyJoint> joint, const KvSceneObject& first,
                       const KvSceneObject& second) {
  if (!joint || find(*joint) || !IsSimulated(first) || !IsSimulated(second)) return;
  joints_.push_back({.joint = std::move(joint), .first = &first, .second = &second});
  updateJoint(joints_.back());
}

void Manager::RemoveJoint(const KvRigidBodyJoint& joint) {
  SetJointEnabled(joint, false);
  if (const SJointData* const data = find(joint)) joints_.erase(joints_.begin() + (data - joints_.data()));
}

void Manager::SetJointEnabled(const KvRigidBodyJoint& joint, bool isEnabled) {
  if (SJointData* const data = find(joint)) {
    data->isEnabled = isEnabled;
    updateJoint(*data);
  }
}

void Manager::SetJointCollisionDetectionEnabled(const KvRigidBodyJoint& joint, bool isEnabled) {
  if (SJointData* const data = find(joint)) {
    data->detectsCollisions = isEnabled;
    updateJoint(*data);
  }
}

void Manager::updateJoint(SJointData& data) {
  const Body first = getOwnBody(*data.first), second = getOwnBody(*data.second);
  const bool isActive = data.isEnabled && first && second;
  const std::scoped_lock lock(simulationMutex_);
  if (isActive && !data.isInSimulation) {
    data.joint->SetBody1(first);
    data.joint->SetBody2(second);
    simulation_->AddJoint(data.joint);
  } else if (!isActive && data.isInSimulation) {
    simulation_->RemoveJoint(data.joint);
  }
  data.isInSimulation = isActive;
  simulation_->EnableCollisions(first, second, data.detectsCollisions || !isActive);
}

// Dragging and stepping

void Manager::SetPickedBody(const KvSceneObject* object, const CbVector3f& point, bool isTranslationOnly) {
  const Body body = object ? GetBody(*object) : nullptr;
  const CbVector3f ownPoint = body ? GetTransformation(*object).GetInverse().TransformPoint(point) : CbVector3f{};
  const std::scoped_lock lock(pickMutex_);
  pick_.body = body;
  if (!body) pick_.position.reset();
  pick_.point = ownPoint;
  pick_.isTranslationOnly = isTranslationOnly;
  pick_.isChanged = true;
}

void Manager::SetPickPosition(CbVector3f position, CbVector3f direction) {
  const std::scoped_lock lock(pickMutex_);
  pick_.position = position;
  pick_.direction = direction;
  pick_.isChanged = true;
}

bool Manager::IsAnyBodyPicked() const {
  const std::scoped_lock lock(pickMutex_);
  return !pick_.body.expired();
}

bool Manager::Simulate(float seconds) {
  const std::scoped_lock lock(simulationMutex_);
  if (const std::scoped_lock pickLock(pickMutex_); std::exchange(pick_.isChanged, false)) {
    const Body body = pick_.position ? pick_.body.lock() : nullptr;
    simulation_->SetPickedBody(
        body, pick_.point * simulation_->GetState(body).scaling - simulation_->GetGeometry(body).centre);
    if (body) simulation_->SetPick(*pick_.position, pick_.direction, pick_.isTranslationOnly);
  }
  simulation_->EnableCollisionDetection(detectsCollisions_);
  return simulation_->Simulate(seconds);
}

void Manager::WakeUp() const {
  const std::scoped_lock lock(simulationMutex_);
  simulation_->WakeUp();
}
