#include "foundation/physics/RigidBodySimulation.h"

#include <BulletCollision/Gimpact/btGImpactCollisionAlgorithm.h>
#include <BulletCollision/Gimpact/btGImpactShape.h>
#include <btBulletDynamicsCommon.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "foundation/shapes/Triangulation.h"

namespace {

constexpr float c_margin = 0.05f;          // of every shape, in millimetres
constexpr float c_collisionDepth = 0.05f;  // deeper contacts count as collisions
constexpr float c_longestStep = 0.01f;     // seconds
constexpr float c_smallestWay = 1e-4f;     // millimetres: bodies that nobody touched keep their exact pose
constexpr float c_restSpeed = 0.2f;        // of any point of a body, millimetres a second
constexpr float c_restTime = 0.2f;         // seconds below that speed until the simulation sleeps
constexpr float c_longestUnrest = 10;      // seconds until it gives up
constexpr float c_fastestPull = 300;       // millimetres a second: faster bodies would jump through others
constexpr float c_springRate = 10;         // a second, at strength 1
constexpr float c_speedLeft = 0.1f;        // after a second, of the bodies that a spring moves
// Without momentum a push has to pass through a whole row of bodies within one step, and so has the relief after it.
constexpr int c_solverIterations = 100;
constexpr float c_recovery = 0.5f;       // share of an overlap that one step takes away
constexpr float c_pickedMassFactor = 4;  // or a crowd would hold the picked body far behind the mouse

/// Draws something towards a target, as fast as is possible without swinging beyond it.
struct SSpring {
  btVector3 GetSpeedChange(const btVector3& way, const btVector3& speed, float seconds) const {
    constexpr float c_stiffest = 0.5f;  // a step: a stiffer spring would overshoot
    const float rate = std::min(strength * c_springRate, c_stiffest / seconds);
    return rate > 0 ? (way * rate * rate - speed * 2 * rate) * seconds : btVector3(0, 0, 0);
  }

  CbVector3f target;
  float strength = 0;
};

btVector3 ToBullet(const CbVector3f& v) { return {v.x, v.y, v.z}; }
CbVector3f FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }

// Bullet turns column vectors.
btMatrix3x3 ToBullet(const KvQuaternion& q) {
  const CbMatrix4Rf matrix = q.GetMatrix();
  const auto& m = matrix.m;
  return {m[0][0], m[1][0], m[2][0], m[0][1], m[1][1], m[2][1], m[0][2], m[1][2], m[2][2]};
}
KvQuaternion FromBullet(const btMatrix3x3& r) {
  return KvQuaternion(
      CbMatrix4Rf::CreateFromRows(FromBullet(r.getColumn(0)), FromBullet(r.getColumn(1)), FromBullet(r.getColumn(2))));
}

}  // namespace

class KvRigidBody {
 public:
  explicit KvRigidBody(const void* simulation) : owner(simulation) {}

  bool IsMovable() const { return properties.inverseMass > 0 || principalInverseInertia.length2() > 0; }
  btMatrix3x3 GetBasis() const { return ToBullet(state.orientation) * principalAxes; }
  CbVector3f GetPoint(const CbVector3f& relative) const { return state.position + state.orientation.Rotate(relative); }
  void ScaleMass(float factor) {
    if (properties.inverseMass <= 0) return;
    body->setMassProps(factor / properties.inverseMass, {0, 0, 0});
    body->setInvInertiaDiagLocal(principalInverseInertia / factor);
    body->updateInertiaTensor();
  }

  const void* owner;  // null after its removal
  KvRigidBodyGeometry geometry;
  KvRigidBodyMassProperties properties;
  KvRigidBodyState state;
  std::optional<std::pair<KvPlane, float>> constraint;  // with the distance of the centre
  SSpring orientationSpring, positionSpring, attraction;
  std::atomic<bool> isColliding = false;

  // Bullet knows inertia only along the axes of a body: its frame is turned into them.
  btMatrix3x3 principalAxes = btMatrix3x3::getIdentity();
  btVector3 principalInverseInertia{0, 0, 0};

  float radius = 0;                 // around the centre
  std::vector<btVector3> vertices;  // scaled, relative to the centre, along the principal axes
  std::vector<int> indices;
  std::unique_ptr<btTriangleIndexVertexArray> mesh;
  std::unique_ptr<btGImpactMeshShape> shape;
  std::unique_ptr<btRigidBody> body;
  bool isStale = true;  // geometry, mass or scaling changed since the shape was made
};

/// Leaves out pairs that may pass through each other.
class CPairDispatcher : public btCollisionDispatcher {
 public:
  using btCollisionDispatcher::btCollisionDispatcher;

  bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override {
    return isAllowed(a, b) && btCollisionDispatcher::needsCollision(a, b);
  }
  bool needsResponse(const btCollisionObject* a, const btCollisionObject* b) override {
    return isAllowed(a, b) && btCollisionDispatcher::needsResponse(a, b);
  }

  static KvRigidBody* GetBody(const btCollisionObject* object) {
    return static_cast<KvRigidBody*>(object->getUserPointer());
  }
  static std::pair<const KvRigidBody*, const KvRigidBody*> MakePair(const KvRigidBody* a, const KvRigidBody* b) {
    return std::less<>()(a, b) ? std::pair(a, b) : std::pair(b, a);
  }

  bool isEnabled = true;
  std::set<std::pair<const KvRigidBody*, const KvRigidBody*>> disabledPairs;

 private:
  bool isAllowed(const btCollisionObject* a, const btCollisionObject* b) const {
    return isEnabled && !disabledPairs.contains(MakePair(GetBody(a), GetBody(b)));
  }
};

struct KvRigidBodySimulation::SWorld {
  SWorld() {
    btGImpactCollisionAlgorithm::registerAlgorithm(&dispatcher);
    world.setGravity({0, 0, 0});
    btContactSolverInfo& solving = world.getSolverInfo();
    solving.m_numIterations = c_solverIterations;
    solving.m_erp2 = c_recovery;
    solving.m_splitImpulse = false;  // it hardly turns bodies, so that wedged ones would take seconds to come free
  }

  struct SJoint {
    bool Holds(const KvRigidBody& body) const { return bodies[0].get() == &body || bodies[1].get() == &body; }

    std::shared_ptr<KvRigidBodyJoint> handle;
    std::array<Body, 2> bodies;
    std::array<CbVector3f, 2> pivots;                     // in each body's scaled mesh, whose centre may move
    std::unique_ptr<btPoint2PointConstraint> constraint;  // lives no longer than Bullet's two bodies
  };

  void Link(SJoint& joint);
  void Unlink(SJoint& joint);
  void Refresh(KvRigidBody& body);
  void Remove(KvRigidBody& body);
  void Step(float seconds);
  bool ReadBack(float seconds, bool& hasMoved);
  void ApplyConstraint(KvRigidBody& body);

  btDefaultCollisionConfiguration configuration;
  CPairDispatcher dispatcher{&configuration};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};

  std::vector<Body> bodies;
  std::vector<SJoint> joints;
  bool isAnyColliding = false;
  float restTime = 0, unrestTime = 0;

  Body picked;
  CbVector3f pickedPoint;
  CbVector3f pickPosition, pickDirection;
  bool isTranslationOnly = false;

 private:
  void dropBulletBody(KvRigidBody& body);
  void brake(float seconds);
  void applySprings(KvRigidBody& body, float seconds);
  void pull(float seconds);
  void holdAtPlanes();
  void findCollisions();
};

void KvRigidBodySimulation::SWorld::Link(SJoint& joint) {
  const auto& [a, b] = joint.bodies;
  if (joint.constraint || !a->body || !b->body || !(a->IsMovable() || b->IsMovable())) return;
  joint.constraint = std::make_unique<btPoint2PointConstraint>(
      *a->body, *b->body, ToBullet(joint.pivots[0] - a->geometry.centre) * a->principalAxes,
      ToBullet(joint.pivots[1] - b->geometry.centre) * b->principalAxes);
  world.addConstraint(joint.constraint.get());
}

void KvRigidBodySimulation::SWorld::Unlink(SJoint& joint) {
  if (joint.constraint) world.removeConstraint(joint.constraint.get());
  joint.constraint.reset();
}

void KvRigidBodySimulation::SWorld::dropBulletBody(KvRigidBody& body) {
  for (SJoint& joint : joints) {
    if (joint.Holds(body)) Unlink(joint);
  }
  if (body.body) world.removeRigidBody(body.body.get());
  body.body.reset();
}

// Makes Bullet's body anew from what the callers set.
void KvRigidBodySimulation::SWorld::Refresh(KvRigidBody& body) {
  body.isStale = false;
  dropBulletBody(body);
  body.shape.reset();
  if (!body.geometry.mesh) return;

  const CbMatrix3Cf& inertia = body.properties.inverseInertia;
  btMatrix3x3 tensor(inertia[0].x, inertia[0].y, inertia[0].z, inertia[1].x, inertia[1].y, inertia[1].z, inertia[2].x,
                     inertia[2].y, inertia[2].z);
  body.principalAxes.setIdentity();
  tensor.diagonalize(body.principalAxes, 1e-6f, 20);
  body.principalInverseInertia = {tensor[0][0], tensor[1][1], tensor[2][2]};

  body.vertices.clear();
  body.radius = 0;
  for (const CbVector3f& position : body.geometry.mesh->GetPositions()) {
    body.vertices.push_back(ToBullet(position * body.state.scaling - body.geometry.centre) * body.principalAxes);
    body.radius = std::max(body.radius, body.vertices.back().length());
  }
  body.indices.clear();
  const auto add = [&](const std::array<uint32_t, 3>& triangle) {
    for (uint32_t vertex : triangle) body.indices.push_back(int(vertex));
  };
  const auto triangles = body.geometry.mesh->GetTriangles();
  if (body.geometry.triangles.empty()) {
    std::for_each(triangles.begin(), triangles.end(), add);
  } else {
    for (uint32_t index : body.geometry.triangles) {
      if (index < triangles.size()) add(triangles[index]);
    }
  }
  if (body.indices.empty()) return;

  body.mesh = std::make_unique<btTriangleIndexVertexArray>(int(body.indices.size() / 3), body.indices.data(),
                                                           int(3 * sizeof(int)), int(body.vertices.size()),
                                                           &body.vertices[0][0], int(sizeof(btVector3)));
  body.shape = std::make_unique<btGImpactMeshShape>(body.mesh.get());
  body.shape->setMargin(c_margin);
  body.shape->updateBound();

  const float mass = body.properties.inverseMass > 0 ? 1 / body.properties.inverseMass : 0;
  btRigidBody::btRigidBodyConstructionInfo info(mass, nullptr, body.shape.get());
  info.m_startWorldTransform = btTransform(body.GetBasis(), ToBullet(body.state.position));
  info.m_friction = info.m_restitution = 0;
  body.body = std::make_unique<btRigidBody>(info);
  body.body->setInvInertiaDiagLocal(body.principalInverseInertia);
  body.body->updateInertiaTensor();
  body.body->setUserPointer(&body);
  body.body->setActivationState(DISABLE_DEACTIVATION);
  ApplyConstraint(body);
  world.addRigidBody(body.body.get());
}

// Along an axis the solver itself leaves the body where it is; other planes are left to the correction after each step.
void KvRigidBodySimulation::SWorld::ApplyConstraint(KvRigidBody& body) {
  btVector3 factor(1, 1, 1);
  if (body.constraint) {
    body.constraint->second = body.constraint->first.GetDistance(body.state.position);
    const CbVector3f& normal = body.constraint->first.GetNormal();
    for (int i = 0; i < 3; ++i) factor[i] = std::abs(normal[i]) > 0.999999f ? 0.0f : 1.0f;
  }
  if (body.body) body.body->setLinearFactor(factor);
}

void KvRigidBodySimulation::SWorld::Remove(KvRigidBody& body) {
  dropBulletBody(body);
  std::erase_if(joints, [&](const SJoint& joint) { return joint.Holds(body); });
  body.owner = nullptr;
  body.isColliding = false;
  std::erase_if(dispatcher.disabledPairs,
                [&](const auto& pair) { return pair.first == &body || pair.second == &body; });
  if (picked.get() == &body) picked.reset();
}

// No momentum is carried into the next step: a body moves only while it is pushed or pulled. But a spring gathers
// speed over many steps, and would hardly move a load that stood still before each. So the bodies that it pulls,
// pushes or drags by joints, which Bullet calls an island, are only damped.
void KvRigidBodySimulation::SWorld::brake(float seconds) {
  std::set<int> sprungIslands;
  for (const Body& body : bodies) {
    if (!body->body || !body->IsMovable()) continue;
    const bool isDrawn = body->positionSpring.strength > 0 || body->attraction.strength > 0;
    const bool swingsOthers = body->orientationSpring.strength > 0 &&
                              std::ranges::any_of(joints, [&](const SJoint& joint) { return joint.Holds(*body); });
    if (isDrawn || swingsOthers) sprungIslands.insert(body->body->getIslandTag());
  }
  const float damped = std::pow(c_speedLeft, seconds);
  for (const Body& body : bodies) {
    if (!body->body) continue;
    btRigidBody& braked = *body->body;
    const float kept = sprungIslands.contains(braked.getIslandTag()) ? damped : 0;
    braked.setLinearVelocity(braked.getLinearVelocity() * kept);
    if (body->orientationSpring.strength <= 0) braked.setAngularVelocity(braked.getAngularVelocity() * kept);
  }
}

void KvRigidBodySimulation::SWorld::applySprings(KvRigidBody& body, float seconds) {
  if (!body.body || body.properties.inverseMass <= 0) return;
  btRigidBody& moved = *body.body;
  for (const SSpring& spring : {body.positionSpring, body.attraction}) {
    if (spring.strength <= 0) continue;
    const btVector3 way = ToBullet(spring.target - body.state.position), speed = moved.getLinearVelocity();
    const btVector3 wanted = speed + spring.GetSpeedChange(way, speed, seconds) * moved.getLinearFactor();
    moved.setLinearVelocity(wanted * (c_fastestPull / std::max(wanted.length(), c_fastestPull)));
  }
  if (body.orientationSpring.strength <= 0) return;

  const CbVector3f axis = body.state.orientation.Rotate({0, 0, 1}), &target = body.orientationSpring.target;
  const CbVector3f across = Cross(axis, target);
  const CbVector3f about = across.GetNormalized() == CbVector3f{} ? axis.GetPerpendicular() : across.GetNormalized();
  const btVector3 way = ToBullet(about * std::atan2(across.Length(), Dot(axis, target)));
  const btMatrix3x3 basis = body.GetBasis();
  btVector3 change = body.orientationSpring.GetSpeedChange(way, moved.getAngularVelocity(), seconds) * basis;
  for (int i = 0; i < 3; ++i) {
    if (body.principalInverseInertia[i] <= 0) change[i] = 0;  // it may not turn about that axis
  }
  moved.setAngularVelocity(moved.getAngularVelocity() + basis * change);
}

// Gives the picked body the speed that brings its point onto the line.
void KvRigidBodySimulation::SWorld::pull(float seconds) {
  for (const Body& other : bodies) {
    if (!other->body) continue;
    const bool isTurning = other != picked || !isTranslationOnly;
    other->body->setAngularFactor(isTurning ? 1.0f : 0.0f);
    other->ScaleMass(other == picked ? c_pickedMassFactor : 1);
  }
  if (!picked || !picked->body || !picked->IsMovable()) return;
  btRigidBody& body = *picked->body;
  const CbVector3f direction = pickDirection.GetNormalized();
  const CbVector3f arm = picked->state.orientation.Rotate(pickedPoint), point = picked->state.position + arm;
  const CbVector3f offset = pickPosition - point;
  CbVector3f way = offset - direction * Dot(offset, direction);
  const float length = way.Length(), longest = c_fastestPull * seconds;
  if (length > longest) way *= longest / length;
  constexpr float c_roundingError = 0.002f;  // of the line's place: a body that is only held must not creep
  if (length < c_roundingError) way = {};

  if (isTranslationOnly) {
    body.setLinearVelocity(ToBullet(way / seconds));
    body.setAngularVelocity({0, 0, 0});
    return;
  }
  // An impulse at the point itself also turns the body, as a hand would.
  const btVector3 difference = ToBullet(way / seconds) - body.getVelocityInLocalPoint(ToBullet(arm));
  btMatrix3x3 response = btMatrix3x3::getIdentity().scaled({body.getInvMass(), body.getInvMass(), body.getInvMass()});
  btMatrix3x3 cross;
  cross.setValue(0, -arm.z, arm.y, arm.z, 0, -arm.x, -arm.y, arm.x, 0);
  response -= cross * body.getInvInertiaTensorWorld() * cross;
  if (std::abs(response.determinant()) > 0) body.applyImpulse(response.inverse() * difference, ToBullet(arm));
}

void KvRigidBodySimulation::SWorld::holdAtPlanes() {
  for (const Body& body : bodies) {
    if (!body->constraint || !body->body) continue;
    const auto& [plane, distance] = *body->constraint;
    btTransform transform = body->body->getWorldTransform();
    const CbVector3f position = FromBullet(transform.getOrigin());
    transform.setOrigin(ToBullet(position + plane.GetNormal() * (distance - plane.GetDistance(position))));
    body->body->setWorldTransform(transform);
    body->body->setLinearVelocity(ToBullet(plane.ProjectDirection(FromBullet(body->body->getLinearVelocity()))));
  }
}

void KvRigidBodySimulation::SWorld::findCollisions() {
  std::set<const KvRigidBody*> colliding;
  for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
    if (!dispatcher.needsResponse(manifold.getBody0(), manifold.getBody1())) continue;
    for (int k = 0; k < manifold.getNumContacts(); ++k) {
      if (manifold.getContactPoint(k).getDistance() >= -(2 * c_margin + c_collisionDepth)) continue;
      colliding.insert(CPairDispatcher::GetBody(manifold.getBody0()));
      colliding.insert(CPairDispatcher::GetBody(manifold.getBody1()));
      break;
    }
  }
  for (const Body& body : bodies) body->isColliding = colliding.contains(body.get());
  isAnyColliding = !colliding.empty();
}

void KvRigidBodySimulation::SWorld::Step(float seconds) {
  brake(seconds);
  for (const Body& body : bodies) applySprings(*body, seconds);
  pull(seconds);
  world.stepSimulation(seconds, 0);
  holdAtPlanes();
  findCollisions();
}

// Takes over the new poses. True while anything is faster than rest.
bool KvRigidBodySimulation::SWorld::ReadBack(float seconds, bool& hasMoved) {
  bool isMoving = false;
  for (const Body& body : bodies) {
    if (!body->body || !body->IsMovable()) continue;
    const btTransform& transform = body->body->getWorldTransform();
    const CbVector3f position = FromBullet(transform.getOrigin());
    const KvQuaternion orientation = FromBullet(transform.getBasis() * body->principalAxes.transpose());
    const KvQuaternion turn = orientation * body->state.orientation.GetConjugate();
    const float sine = CbVector3f{turn.x, turn.y, turn.z}.Length();  // of half the angle
    const float way = (position - body->state.position).Length() + 2 * sine * body->radius;
    if (way <= c_smallestWay) continue;
    body->state.position = position;
    body->state.orientation = orientation;
    hasMoved = true;
    isMoving = isMoving || way > c_restSpeed * seconds;
  }
  return isMoving;
}

KvRigidBodySimulation::KvRigidBodySimulation() : world_(std::make_unique<SWorld>()) {}

KvRigidBodySimulation::~KvRigidBodySimulation() {
  for (const Body& body : world_->bodies) world_->Remove(*body);
}

KvRigidBodySimulation::Body KvRigidBodySimulation::NewBody() {
  world_->bodies.push_back(std::make_shared<KvRigidBody>(this));
  WakeUp();
  return world_->bodies.back();
}

void KvRigidBodySimulation::RemoveBody(const Body& body) {
  if (!isMine(body)) return;
  world_->Remove(*body);
  std::erase(world_->bodies, body);
  WakeUp();
}

const std::vector<KvRigidBodySimulation::Body>& KvRigidBodySimulation::GetBodies() const { return world_->bodies; }

void KvRigidBodySimulation::SetGeometry(const Body& body, KvRigidBodyGeometry geometry) {
  if (!isMine(body)) return;
  body->geometry = std::move(geometry);
  body->isStale = true;
  WakeUp();
}

void KvRigidBodySimulation::SetMassProperties(const Body& body, const KvRigidBodyMassProperties& properties) {
  if (!isMine(body)) return;
  body->properties = properties;
  body->isStale = true;
  WakeUp();
}

void KvRigidBodySimulation::SetState(const Body& body, const KvRigidBodyState& state) {
  if (!isMine(body)) return;
  body->isStale = body->isStale || state.scaling != body->state.scaling;
  body->state = state;
  if (body->body) {
    body->body->setWorldTransform(btTransform(body->GetBasis(), ToBullet(state.position)));
    body->body->setLinearVelocity({0, 0, 0});
    body->body->setAngularVelocity({0, 0, 0});
  }
  world_->ApplyConstraint(*body);
  WakeUp();
}

void KvRigidBodySimulation::Shift(const Body& body, const CbVector3f& way) {
  if (!isMine(body)) return;
  body->state.position += way;
  if (body->body) body->body->translate(ToBullet(way));
}

KvRigidBodyState KvRigidBodySimulation::GetState(const Body& body) const {
  return body ? body->state : KvRigidBodyState();
}

CbMatrix4Rf KvRigidBodySimulation::GetMatrix(const Body& body) const {
  if (!body) return {};
  return CbMatrix4Rf::CreateScaling(body->state.scaling) * body->state.orientation.GetMatrix() *
         CbMatrix4Rf::CreateTranslation(body->GetPoint(-body->geometry.centre));
}

const KvRigidBodyGeometry& KvRigidBodySimulation::GetGeometry(const Body& body) const {
  static const KvRigidBodyGeometry c_none;
  return body ? body->geometry : c_none;
}

void KvRigidBodySimulation::SetPlaneConstraint(const Body& body, const KvPlane& plane) {
  if (!isMine(body)) return;
  body->constraint.emplace(plane, 0.0f);
  world_->ApplyConstraint(*body);
  WakeUp();
}

void KvRigidBodySimulation::SetOrientationConstraint(const Body& body, const CbVector3f& direction, float strength) {
  if (!isMine(body)) return;
  body->orientationSpring = {direction.GetNormalized(), strength};
  WakeUp();
}

void KvRigidBodySimulation::SetPositionConstraint(const Body& body, const CbVector3f& point, float strength) {
  if (!isMine(body)) return;
  body->positionSpring = {point, strength};
  WakeUp();
}

void KvRigidBodySimulation::SetAttraction(const Body& body, bool isAttracted) {
  if (!isMine(body)) return;
  body->attraction.strength = isAttracted ? 1 : 0;
  WakeUp();
}

void KvRigidBodySimulation::AddJoint(const std::shared_ptr<KvRigidBodyJoint>& joint) {
  if (!joint || std::ranges::count(world_->joints, joint, &SWorld::SJoint::handle) > 0) return;
  const Body a = joint->GetBody1(), b = joint->GetBody2();
  if (!isMine(a) || !isMine(b) || a == b) return;
  const CbVector3f middle = (a->state.position + b->state.position) / 2;
  const auto getPivot = [&](const KvRigidBody& body) {
    return body.state.orientation.GetConjugate().Rotate(middle - body.state.position) + body.geometry.centre;
  };
  world_->joints.push_back({.handle = joint, .bodies = {a, b}, .pivots = {getPivot(*a), getPivot(*b)}});
  WakeUp();
}

void KvRigidBodySimulation::RemoveJoint(const std::shared_ptr<KvRigidBodyJoint>& joint) {
  const auto found = std::ranges::find(world_->joints, joint, &SWorld::SJoint::handle);
  if (found == world_->joints.end()) return;
  world_->Unlink(*found);
  world_->joints.erase(found);
  WakeUp();
}

void KvRigidBodySimulation::EnableCollisions(const Body& a, const Body& b, bool isEnabled) {
  if (!isMine(a) || !isMine(b)) return;
  const auto pair = CPairDispatcher::MakePair(a.get(), b.get());
  if (isEnabled ? world_->dispatcher.disabledPairs.erase(pair) > 0
                : world_->dispatcher.disabledPairs.insert(pair).second) {
    WakeUp();
  }
}

void KvRigidBodySimulation::EnableCollisionDetection(bool isEnabled) {
  if (std::exchange(world_->dispatcher.isEnabled, isEnabled) != isEnabled) WakeUp();
}

void KvRigidBodySimulation::SetPickedBody(const Body& body, const CbVector3f& point) {
  world_->picked = isMine(body) ? body : nullptr;
  world_->pickedPoint = point;
  WakeUp();
}

void KvRigidBodySimulation::SetPick(const CbVector3f& position, const CbVector3f& direction, bool translationOnly) {
  world_->pickPosition = position;
  world_->pickDirection = direction;
  world_->isTranslationOnly = translationOnly;
  if (world_->picked) WakeUp();
}

bool KvRigidBodySimulation::Simulate(float seconds) {
  if (isSleeping_ || !(seconds > 0)) return false;
  for (const Body& body : world_->bodies) {
    if (body->isStale) world_->Refresh(*body);
  }
  for (SWorld::SJoint& joint : world_->joints) world_->Link(joint);
  const int steps = std::max(1, int(std::ceil(seconds / c_longestStep - 1e-3f)));
  const float step = seconds / float(steps);
  bool hasMoved = false;
  for (int i = 0; i < steps && !isSleeping_; ++i) {
    world_->Step(step);
    world_->restTime = world_->ReadBack(step, hasMoved) ? 0 : world_->restTime + step;
    world_->unrestTime += step;
    const bool isResting = world_->restTime >= c_restTime;
    isTimeout_ = isTimeoutEnabled_ && !isResting && world_->unrestTime >= c_longestUnrest;
    isSleeping_ = isResting || isTimeout_;
  }
  isAnyColliding_ = world_->isAnyColliding;
  return hasMoved;
}

void KvRigidBodySimulation::WakeUp() {
  world_->restTime = world_->unrestTime = 0;
  isSleeping_ = isTimeout_ = false;
}

bool KvRigidBodySimulation::IsColliding(const Body& body) const { return body && body->isColliding; }

bool KvRigidBodySimulation::isMine(const Body& body) const { return body && body->owner == this; }
