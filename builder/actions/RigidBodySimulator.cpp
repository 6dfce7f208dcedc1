#include "builder/actions/RigidBodySimulator.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <iterator>
#include <mutex>
#include <optional>
#include <thread>

#include "builder/actions/AuxiliaryDataActions.h"
#include "builder/actions/Describe.h"
#include "builder/actions/ModelActions.h"
#include "builder/geometry/CollisionGeometry.h"
#include "builder/geometry/PlatformSolids.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Failures.h"
#include "foundation/physics/RigidBodySimulation.h"

using Geometry::CTriangulation;

namespace {

using Mesh = std::shared_ptr<const CTriangulation>;

constexpr std::chrono::milliseconds c_step(10);

bool IsEqual(const CbMatrix4Rf& a, const CbMatrix4Rf& b, float tolerance) {
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column)
      if (!(std::abs(a.m[row][column] - b.m[row][column]) <= tolerance)) return false;
  return true;
}

/// A model as the simulation needs it. Meshes are shared with the state and never change.
struct SModel {
  QUuid id;
  Mesh mesh, supports;
  CbMatrix4Rf initial;  // stands it upright at its height
  CbMatrix4Rf motion;   // from there to its place
  bool hasMoved;        // by others than the simulation
  bool mayTurn;
  bool isOnLayer;
};

/// What the platform looks like, taken on the user-interface thread.
struct SPicture {
  uint64_t number = 0;
  std::vector<SModel> models;
  QUuid layer;
  std::array<Mesh, 3> obstacles;  // label, reference block, column shafts
  Geometry::SBuildVolume volume;
  float distance = 0;
  bool detectsCollisions = false;
  CSimulation::SPickInformation pick;
  CbVector3f grabbed;  // of the picked model, as it stood at first
};

/// What the simulation has to tell.
struct SResult {
  struct SModelResult {
    QUuid id;
    CbMatrix4Rf motion;
    bool isColliding;
    Mesh geometry;
  };
  uint64_t picture = 0;
  std::vector<SModelResult> models;
  QUuid layer;
  std::array<Mesh, 3> obstacles;
  Mesh walls;
  CSimulation::SStatus status;
};

}  // namespace

class CRigidBodySimulator::CWorker {
 public:
  CWorker() : thread_([this] { runGuarded(); }) {}
  ~CWorker() {
    {
      const std::lock_guard lock(mutex_);
      mustStop_ = true;
    }
    news_.notify_all();
    thread_.join();
  }

  void Show(SPicture picture) {
    {
      const std::lock_guard lock(mutex_);
      // A model that had moved in a picture nobody has seen yet has still moved.
      if (picture_)
        for (const SModel& old : picture_->models)
          for (SModel& model : picture.models) model.hasMoved |= model.id == old.id && old.hasMoved;
      picture_ = std::move(picture);
      isBusy_ = true;
    }
    news_.notify_all();
  }
  /// Throws what has ended the thread.
  std::optional<SResult> TakeResult() {
    const std::lock_guard lock(mutex_);
    if (failure_) std::rethrow_exception(failure_);
    return std::exchange(result_, std::nullopt);
  }
  bool IsBusy() const { return isBusy_; }

 private:
  struct SBody {
    KvRigidBodySimulation::Body body;
    Mesh source, supports;
    CbMatrix4Rf initial;
    float distance = 0;
    Mesh geometry;
    CbVector3f centre;
    std::vector<CbVector2f> outline;  // of the real model and of its supports, seen from above
    bool isKeptInside = false;
  };

  void runGuarded();
  void run();
  void adopt(SPicture);
  void updateGeometry(SBody&, const SModel&);
  void placeObstacles();
  void place(const SBody&, const CbMatrix4Rf& motion);
  CbMatrix4Rf getMotion(const SBody&) const;
  void keepOnArea();
  bool isPulledOntoArea(const SBody&) const;
  void pick();
  void publish();

  std::mutex mutex_;  // for the next six
  std::condition_variable news_;
  std::optional<SPicture> picture_;
  std::optional<SResult> result_;
  std::exception_ptr failure_;
  bool mustStop_ = false;
  std::atomic<bool> isBusy_ = true;

  // The thread's own.
  KvRigidBodySimulation simulation_;
  SPicture shown_;
  std::map<QUuid, SBody> bodies_;
  std::array<SBody, 3> obstacles_;
  SBody walls_;
  Geometry::SBuildVolume wallsOf_;
  QUuid picked_;

  std::thread thread_;  // last: it uses the others
};

/// An exception that left the thread would end the program, and all open documents with it.
void CRigidBodySimulator::CWorker::runGuarded() try { run(); } catch (...) {
  const std::lock_guard lock(mutex_);
  failure_ = std::current_exception();
}

void CRigidBodySimulator::CWorker::run() {
  std::unique_lock lock(mutex_);
  while (!mustStop_) {
    if (picture_) {
      SPicture picture = *std::exchange(picture_, std::nullopt);
      lock.unlock();
      adopt(std::move(picture));
    } else if (simulation_.IsSleeping()) {
      isBusy_ = false;
      news_.wait(lock, [this] { return mustStop_ || picture_; });
      continue;
    } else {
      lock.unlock();
    }
    const auto start = std::chrono::steady_clock::now();
    simulation_.Simulate(std::chrono::duration<float>(c_step).count());
    if (shown_.detectsCollisions) keepOnArea();
    publish();
    lock.lock();
    news_.wait_until(lock, start + c_step, [this] { return mustStop_ || picture_; });
  }
}

/// Makes the bodies follow the platform. Only what has changed is touched, so that a sleeping simulation sleeps on.
void CRigidBodySimulator::CWorker::adopt(SPicture picture) {
  const bool isOtherPick = picture.pick.model != shown_.pick.model;
  const bool isOtherLine =
      picture.pick.position != shown_.pick.position || picture.pick.direction != shown_.pick.direction;
  shown_ = std::move(picture);
  simulation_.EnableCollisionDetection(shown_.detectsCollisions);
  std::erase_if(bodies_, [&](const auto& entry) {
    const bool isGone =
        std::ranges::none_of(shown_.models, [&](const SModel& model) { return model.id == entry.first; });
    if (isGone) simulation_.RemoveBody(entry.second.body);
    return isGone;
  });
  placeObstacles();
  for (const SModel& model : shown_.models) {
    {
      const std::lock_guard lock(mutex_);
      if (mustStop_) return;
    }
    SBody& body = bodies_[model.id];
    const bool isNew = !body.body;
    const CbMatrix4Rf before = isNew ? model.motion : getMotion(body);
    if (isNew) body.body = simulation_.NewBody();
    const bool isOther = body.source != model.mesh || body.supports != model.supports ||
                         body.initial != model.initial || body.distance != shown_.distance;
    if (isOther) updateGeometry(body, model);
    if (isNew || isOther || model.hasMoved) place(body, model.hasMoved ? model.motion : before);
    // Beside the platform, and on the way there, the walls are open. Not for one that others press into them.
    const bool isPulledOff = model.id == shown_.pick.model && !isPulledOntoArea(body);
    body.isKeptInside = !isPulledOff && (model.isOnLayer || (body.isKeptInside && !model.hasMoved));
    simulation_.EnableCollisions(body.body, walls_.body, body.isKeptInside);
    for (const SBody& obstacle : obstacles_) simulation_.EnableCollisions(body.body, obstacle.body, model.isOnLayer);
  }
  if (isOtherPick) pick();
  if (isOtherLine && !shown_.pick.model.isNull())
    simulation_.SetPick(shown_.pick.position, shown_.pick.direction, shown_.pick.translationOnly);
}

void CRigidBodySimulator::CWorker::updateGeometry(SBody& body, const SModel& model) {
  body.source = model.mesh;
  body.supports = model.supports;
  body.initial = model.initial;
  body.distance = shown_.distance;
  body.outline = Geometry::ComputeOutline(model.mesh->GetPositions(), model.initial);
  std::ranges::copy(Geometry::ComputeOutline(model.supports->GetPositions(), model.initial),
                    std::back_inserter(body.outline));
  body.geometry = std::make_shared<const CTriangulation>(
      Geometry::MakeCollisionGeometry(*model.mesh, *model.supports, model.initial, shown_.distance));
  const auto properties = Geometry::ComputeMassProperties(*body.geometry);
  body.centre = properties ? properties->centre : Geometry::ComputeBoundingBox(*body.geometry).GetCenter();
  simulation_.SetGeometry(body.body, {body.geometry, body.centre, Geometry::FindOuterTriangles(*body.geometry)});
  KvRigidBodyMassProperties mass;
  if (properties) {
    mass.inverseMass = 1 / properties->volume;
    if (model.mayTurn)
      mass.inverseInertia[2].z = 1 / properties->inertia[2].z;  // upright: only about the vertical axis
  }
  simulation_.SetMassProperties(body.body, mass);
}

void CRigidBodySimulator::CWorker::placeObstacles() {
  const auto set = [&](SBody& obstacle, Mesh source, Mesh geometry) {
    obstacle.source = std::move(source);
    if (obstacle.body) simulation_.RemoveBody(obstacle.body);
    obstacle.body = nullptr;
    obstacle.geometry = std::move(geometry);
    if (!obstacle.geometry || obstacle.geometry->IsEmpty()) return;
    obstacle.body = simulation_.NewBody();
    simulation_.SetGeometry(obstacle.body, {obstacle.geometry, {}, {}});
  };
  for (size_t i = 0; i < obstacles_.size(); ++i)
    if (obstacles_[i].source != shown_.obstacles[i]) set(obstacles_[i], shown_.obstacles[i], shown_.obstacles[i]);
  if (walls_.body && wallsOf_ == shown_.volume && walls_.distance == shown_.distance) return;
  wallsOf_ = shown_.volume;
  walls_.distance = shown_.distance;
  set(walls_, nullptr, std::make_shared<const CTriangulation>(Geometry::MakeWalls(shown_.volume, shown_.distance)));
}

void CRigidBodySimulator::CWorker::place(const SBody& body, const CbMatrix4Rf& motion) {
  const CbVector3f position = motion.TransformPoint(body.centre);
  simulation_.SetState(body.body, {KvQuaternion(motion), position});
  simulation_.SetPlaneConstraint(body.body, {{0, 0, 1}, position});
}

CbMatrix4Rf CRigidBodySimulator::CWorker::getMotion(const SBody& body) const {
  const KvRigidBodyState state = simulation_.GetState(body.body);
  const CbMatrix4Rf rotation = state.orientation.GetMatrix();
  return rotation * CbMatrix4Rf::CreateTranslation(state.position - rotation.TransformDirection(body.centre));
}

/// A model that is pressed over the edge by a hair would lose its layer.
void CRigidBodySimulator::CWorker::keepOnArea() {
  for (const auto& [id, body] : bodies_)
    if (body.isKeptInside)
      simulation_.Shift(body.body, Geometry::FindWayOntoArea(shown_.volume, body.outline, getMotion(body)));
}

/// Whether the mouse points into the build area, at the height where it holds the picked model.
bool CRigidBodySimulator::CWorker::isPulledOntoArea(const SBody& picked) const {
  constexpr float c_flat = 0.1f;  // slope of a line of sight that hardly moves a model towards or away from the eye
  const CbVector3f held = getMotion(picked).TransformPoint(shown_.grabbed), &position = shown_.pick.position;
  const CbVector3f direction = shown_.pick.direction.GetNormalized();
  const bool isFlat = std::abs(direction.z) < c_flat;  // as from the front: it may never come to that height
  const float distance = isFlat ? Dot(held - position, direction) : (held.z - position.z) / direction.z;
  const CbVector3f place = position + direction * distance;
  return shown_.volume.IsAboveArea(place.x, place.y);
}

void CRigidBodySimulator::CWorker::pick() {
  const auto found = bodies_.find(shown_.pick.model);
  if (found == bodies_.end()) return simulation_.SetPickedBody(nullptr, {});
  simulation_.SetPickedBody(found->second.body, shown_.grabbed - found->second.centre);
}

void CRigidBodySimulator::CWorker::publish() {
  SResult result{.picture = shown_.number, .layer = shown_.layer, .walls = walls_.geometry};
  for (const SModel& model : shown_.models) {
    const auto found = bodies_.find(model.id);
    if (found == bodies_.end() || !found->second.geometry) continue;
    const SBody& body = found->second;
    result.models.push_back({model.id, getMotion(body), simulation_.IsColliding(body.body), body.geometry});
  }
  for (size_t i = 0; i < obstacles_.size(); ++i) result.obstacles[i] = obstacles_[i].geometry;
  result.status = {simulation_.IsSleeping(), shown_.detectsCollisions};
  const std::lock_guard lock(mutex_);
  result_ = std::move(result);
}

CRigidBodySimulator::CRigidBodySimulator() = default;
CRigidBodySimulator::~CRigidBodySimulator() { Stop(); }

void CRigidBodySimulator::AttachPlatform(const QUuid& id) {
  platform_ = id;
  known_.clear();
  subscription_ = State().Subscribe(
      [id](const CVNBState& state) {
        const CPlatform* platform = state.FindPlatform(id);
        return platform ? ReactiveState::Combine(platform->Models, platform->Layers, platform->WorkingLayerUUID,
                                                 platform->Printer.Properties, platform->Simulation.PickInformation,
                                                 platform->GUI.Settings)
                        : CStateHash();
      },
      [this, id](const CVNBState& state) {
        if (const CPlatform* platform = state.FindPlatform(id)) mirror(*platform);
      });
}

bool CRigidBodySimulator::Start() {
  if (!worker_) worker_ = std::make_unique<CWorker>();
  hasFailed_ = false;
  known_.clear();
  if (const CPlatform* platform = State()->FindPlatform(platform_)) mirror(*platform);
  return true;
}

void CRigidBodySimulator::Stop() {
  worker_.reset();
  subscription_.End();
}

void CRigidBodySimulator::mirror(const CPlatform& platform) {
  constexpr float c_tolerance = 1e-3f;
  const CLayer* layer = platform.GetWorkingLayer();
  if (hasFailed_ && picked_ != platform.Simulation.PickInformation->model) return void(Start());
  if (!worker_ || !layer) return;
  SPicture picture{.number = ++picture_,
                   .layer = layer->UUID,
                   .obstacles = {layer->LabelTriangulation.Share(), layer->ReferenceBlockTriangulation.Share()},
                   .volume = platform.Printer.GetBuildVolume(),
                   .distance = layer->Properties->Get(VNB::LayerProperties::Nesting::MinimumDistance),
                   .detectsCollisions = platform.GUI.Settings->Get(VNB::GUISettings::Tools::Mode) ==
                                        VNB::GUISettings::Tools::ModeOptions::Simulate,
                   .pick = platform.Simulation.PickInformation};
  if (!layer->Properties->Get(VNB::LayerProperties::Label::BlockNesting)) picture.obstacles[0] = nullptr;
  if (const CLayer* next = platform.GetNextLayer(*layer))
    picture.obstacles[2] = next->ColumnShaftsTriangulation.Share();

  std::map<QUuid, SKnown> known;
  for (const CModel& model : platform.Models) {
    const bool isOnLayer = model.LayerUUID == layer->UUID;
    if (!isOnLayer && model.LayerUUID != platform.TemporaryLayer.UUID) continue;
    const CbMatrix4Rf initial = model.InitialTransformation->GetMatrix();
    const CbMatrix4Rf motion = initial.GetInverse() * model.Transformation->GetMatrix();
    const auto before = known_.find(model.UUID);
    const bool hasMoved = before == known_.end() || !IsEqual(before->second.motion, motion, c_tolerance);
    known[model.UUID] = {motion, hasMoved ? picture_ : before->second.movedIn};
    namespace Keys = VNB::ModelProperties::Orientation;
    picture.models.push_back({model.UUID, model.Triangulation.Share(), model.SupportsTriangulation.Share(), initial,
                              motion, hasMoved, model.Properties->Get(Keys::Strategy) != Keys::StrategyOptions::None,
                              isOnLayer});
  }
  known_ = std::move(known);
  // The mouse moves on before the thread looks.
  if (picked_ != picture.pick.model) {
    picked_ = picture.pick.model;
    if (const auto found = known_.find(picked_); found != known_.end())
      grabbed_ = found->second.motion.GetInverse().TransformPoint(picture.pick.position);
  }
  picture.grabbed = grabbed_;
  worker_->Show(std::move(picture));
}

bool CRigidBodySimulator::Synchronize() {
  if (!worker_) return false;
  const bool isBusy = worker_->IsBusy();  // before the result: the last one is never missed
  std::optional<SResult> result;
  try {
    result = worker_->TakeResult();
  } catch (const std::exception& failure) {
    worker_.reset();
    hasFailed_ = true;
    ShowError(Explain("The collision simulation has stopped. It starts again when a model is grabbed.", failure));
    return false;
  }
  const CPlatform* platform = State()->FindPlatform(platform_);
  if (!result || !platform) return isBusy;

  constexpr float c_tolerance = 1e-4f;
  CSynchronizeSimulatedModelsAction action{platform_, {}};
  std::set<QUuid> colliding;
  bool hasMoved = false, hasNewGeometry = false;
  const auto keep = [&](auto& cache, const auto& geometry) {
    hasNewGeometry |= std::exchange(cache, geometry) != geometry;
  };
  for (const auto& [id, motion, isColliding, geometry] : result->models) {
    const CModel* model = platform->FindModel(id);
    const auto known = known_.find(id);
    // A model that an action has moved since this result was computed stays where it is.
    if (!model || known == known_.end() || known->second.movedIn > result->picture) continue;
    keep(model->GetCollisionGeometryCache(), geometry);
    const bool isMoving = !IsEqual(known->second.motion, motion, c_tolerance);
    if (isColliding) colliding.insert(id);
    if (!isMoving && !isColliding) continue;
    hasMoved |= isMoving;
    known->second.motion = motion;
    action.entries.push_back({id, KvTransformation(motion), isColliding});
  }
  if (const CLayer* layer = platform->FindLayer(result->layer))
    keep(layer->GetCollisionGeometryCache(), result->obstacles);
  keep(platform->GetCollisionGeometryCache(), result->walls);
  if (hasNewGeometry) State().Dispatch(MakeRefreshAuxiliaryDataAction(platform_));  // the caches have no hash

  const CSimulation::SStatus& status = platform->Simulation.Status;
  if (status.sleeping != result->status.sleeping || status.collisionDetection != result->status.collisionDetection)
    State().Dispatch(CUpdateSimulationStatusAction{platform_, result->status});
  if (hasMoved || colliding != platform->Simulation.CollisionInformation) State().Dispatch(std::move(action));
  return isBusy;
}
