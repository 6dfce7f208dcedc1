#include "view3d/offscreen/DistanceManager.h"

#include <algorithm>
#include <utility>

#include "foundation/base/DataManager.h"
#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/VisualTransforms.h"

namespace {

constexpr float c_marginTexels = 8;  // around the receiver, both sides together
constexpr float c_helperOffset = 60;
constexpr float c_leastHalfExtent = 5.9604645e-5f;

/// False when the box has to be computed and its data is locked by another thread.
bool CacheBoundingBox(KvSceneObject& object) {
  const KvNodePtr node = object.GetDataNode();
  if (!node || !node->GetDataManager() || object.IsEmpty() || object.IsBoundingBoxComputed()) return true;
  const KvDataManager::Lock lock = node->GetDataManager()->TryLock();
  if (lock) object.ComputeBoundingBox();
  return lock != nullptr;
}

void InitiateRendering(const KvSceneGraph* graph) {
  const std::scoped_lock lock(SceneList().mutex);
  for (KvD3DScene* const scene : SceneList().scenes) {
    if (&scene->GetSceneGraph() == graph) scene->InitiateRendering();
  }
}

}  // namespace

// Settings

template <class T>
void KvDistanceManager::follow(KvObservablePointerWeak<T>& member, T* object) {
  if (member) Unobserve(*member);
  member = object;
  if (!object) return;
  Observe(*object, EMessage::Changed);
  Observe(*object, EMessage::Moved);
}

void KvDistanceManager::SetDepthTexture(KvTextureDepthObject* texture) {
  follow(state_.texture, texture);
  handPlacementToTexture();
  adjustCamera();
}

void KvDistanceManager::SetReceiver(KvSceneObject* receiver) {
  follow(state_.receiver, receiver);
  if (!receiver) return;
  state_.helperBox.Invalidate();  // the helper is placed by the receiver's visual transform
  bindSystemToReceiver();
  adjustCamera();
}

void KvDistanceManager::SetReceiverCoordinateSystem(const CbMatrix4Rf& system) {
  state_.system = system;
  if (state_.receiver) bindSystemToReceiver();
  adjustCamera();
}

void KvDistanceManager::bindSystemToReceiver() {
  state_.systemInReceiver = state_.system * getLocalToWorld(*state_.receiver).GetInverse();
}

void KvDistanceManager::SetUseReceiver(bool use) {
  state_.usesReceiver = use;
  adjustCamera();
}

void KvDistanceManager::SetDirection(EDirection direction) {
  state_.direction = direction;
  adjustCamera();
}

bool KvDistanceManager::SetApproximalModeHelper(KvHermiteSplineObject& helper) {
  if (state_.helper == &helper) return false;
  state_.usesHelper = true;
  follow(state_.helper, &helper);
  state_.helperBox.Invalidate();
  adjustCamera();
  return true;
}

void KvDistanceManager::SetApproximalModeReceiver() {
  if (!std::exchange(state_.usesHelper, false)) return;
  follow<KvHermiteSplineObject>(state_.helper, nullptr);
  state_.helperBox.Invalidate();
  adjustCamera();
}

void KvDistanceManager::UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms) {
  setPlacement(std::move(transforms), false);
}

void KvDistanceManager::setPlacement(std::shared_ptr<const KvVisualTransforms> transforms, bool full) {
  state_.transforms = std::move(transforms);
  state_.isFull = full;
  state_.helperBox.Invalidate();
  handPlacementToTexture();
  adjustCamera();
}

void KvDistanceManager::handPlacementToTexture() {
  if (!state_.texture) return;
  if (state_.isFull) {
    state_.texture->UpdateVisualTransformsFull();
  } else {
    state_.texture->UpdateVisualTransforms(state_.transforms);
  }
}

void KvDistanceManager::SetMessageHandler(const KvMessageHandlerBase* handler) {
  state_.mailbox = handler ? std::optional(handler->GetMailbox()) : std::nullopt;
  isPosted_ = false;  // the old handler may never run what was posted
}

void KvDistanceManager::Update(KvObservable& sender, EMessage, void*) {
  if (&sender == state_.helper.Get()) state_.helperBox.Invalidate();
  adjustCamera();
}

// Boxes

CbMatrix4Rf KvDistanceManager::getLocalToWorld(const KvSceneObject& object, const KvSceneObject* other) const {
  return KvVisualTransforms::ComputeCoordTransformLocalToWorld(object, state_.transforms.get(), state_.isFull, other);
}

bool KvDistanceManager::cacheBoundingBoxes() {
  if (state_.texture) {
    for (KvSceneObject* const object : state_.texture->GetDepthObjects()) {
      if (!CacheBoundingBox(*object)) return false;
    }
  }
  if (state_.receiver && !CacheBoundingBox(*state_.receiver)) return false;
  if (!isApproximal() || !state_.helper || state_.helperBox.IsValid()) return true;

  const auto spline = state_.helper->GetScopedAccessRead(KvDataAccess::ELockingMethod::TryOnce);
  if (!spline) return !state_.helper->GetData();  // where there is no spline, waiting does not help
  const CbMatrix4Rf world = getLocalToWorld(*state_.helper, state_.receiver.Get());
  const KvPolyline3D line = spline->CopySubdivision();
  for (const KvPolylineVertex& vertex : line.GetVertices())
    state_.helperBox.Extend(world.TransformPoint(vertex.position));
  return true;
}

bool KvDistanceManager::computeBoundingBoxes(KvBoundingBox3DOriented& objects, KvBoundingBox3DOriented& receiver,
                                             KvBoundingBox3DOriented& helper) const {
  for (const auto& [object, placement] : state_.texture->GetDepthData()) {
    objects.Extend(object->GetBoundingBox(), KvVisualTransforms::ComputeCoordTransformLocalToWorld(
                                                 *object, placement.visualTransforms, placement.full));
  }
  if (!objects.IsValid()) return false;
  if (state_.usesReceiver && state_.receiver) {
    receiver.Extend(state_.receiver->GetBoundingBox(), getLocalToWorld(*state_.receiver));
  }
  if (!receiver.IsValid()) receiver = objects;
  if (!isApproximal()) return true;

  if (!state_.usesHelper) {
    const CbVector3f centre = receiver.GetExtent().GetCenter(), size = receiver.GetExtent().GetSize();
    const CbVector3f half{std::max(size.x / 2, c_leastHalfExtent), c_leastHalfExtent, size.z};
    helper.SetExtent({centre - half, centre + half});
  }
  return helper.IsValid();
}

// Camera

bool KvDistanceManager::adjustCamera() {
  if (isPosted_ || !state_.texture || !state_.texture->HasDepthObjects()) return false;
  if (state_.usesReceiver && !state_.receiver) return false;
  if (isApproximal() && state_.usesHelper && !state_.helper) return false;

  KvBoundingBox3DOriented objects(state_.usesReceiver ? state_.systemInReceiver * getLocalToWorld(*state_.receiver)
                                                      : state_.system);
  KvBoundingBox3DOriented receiver = objects;
  if (state_.helperBox.GetAxes() != objects.GetAxes()) state_.helperBox = objects;
  if (!cacheBoundingBoxes()) {
    triggerBoundingBoxCaching();
    return false;
  }
  if (!computeBoundingBoxes(objects, receiver, state_.helperBox)) return false;

  receiver.Clamp(objects, {true, true, false});
  receiver.Inflate(1 + c_marginTexels /
                           static_cast<float>(std::min(state_.texture->GetWidth(), state_.texture->GetHeight())));
  if (state_.direction <= EDirection::Up && !placeCamera(objects, receiver.GetExtent())) return false;
  state_.texture->SetDirty();
  onAdjustedCamera();
  return true;
}

// Reckons along the axes of the boxes. False when the picture would have no area.
bool KvDistanceManager::placeCamera(const KvBoundingBox3DOriented& objects, const KvBoundingBox3D& receiver) {
  const float width = receiver.GetWidth(), height = isApproximal() ? receiver.GetDepth() : receiver.GetHeight();
  if (!(width > 0 && height > 0)) return false;

  const KvBoundingBox3D &far = objects.GetExtent(), &near = state_.helperBox.GetExtent();
  CbVector3f eye = receiver.GetCenter(), lookAt = eye;
  float depth = 0;
  if (isApproximal()) {
    const bool isLow = state_.direction == EDirection::ApproximalLow;
    const float offset = state_.usesHelper ? c_helperOffset : 0;
    eye.y = isLow ? near.GetMin().y + offset : near.GetMax().y - offset;
    lookAt.y = isLow ? far.GetMin().y : far.GetMax().y;
    depth = std::abs(lookAt.y - eye.y);
    if (depth == 0) lookAt.y += isLow ? -1.0f : 1.0f;
  } else {
    const bool isUp = state_.direction == EDirection::Up;
    eye.z = isUp ? far.GetMin().z : far.GetMax().z;
    lookAt.z = eye.z + (isUp ? 1.0f : -1.0f);
    depth = far.GetDepth();
  }

  const CbMatrix4Rf& axes = objects.GetAxes();
  KvCamera& camera = state_.texture->GetCamera();
  camera.SetViewParams(axes.TransformDirection(eye), axes.TransformDirection(lookAt),
                       axes.GetRow(isApproximal() ? 2 : 1));
  camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
  camera.SetWidth(width);
  camera.SetHeight(height);
  camera.SetNearPlane(0);
  camera.SetFarPlane(depth > 0 ? depth : 1);
  camera.SetScaling(1);
  return true;
}

// Busy locks

void KvDistanceManager::triggerBoundingBoxCaching() {
  if (!state_.mailbox || isPosted_.exchange(true)) return;
  state_.mailbox->Post(
      [self = std::weak_ptr(self_)] {
        if (const auto manager = self.lock()) (*manager)->retry();
      },
      KvDataManager::c_retryDelay);
}

void KvDistanceManager::retry() {
  isPosted_ = false;
  if (adjustCamera() && state_.texture) InitiateRendering(state_.texture->GetSceneGraph());
}
