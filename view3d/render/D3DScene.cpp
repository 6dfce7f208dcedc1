#include "view3d/render/D3DScene.h"

#include <QAbstractEventDispatcher>
#include <QScopeGuard>
#include <QTimer>
#include <algorithm>
#include <climits>
#include <cmath>
#include <iostream>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Exception.h"
#include "foundation/graphics/ImageFile.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/Constants.h"
#include "view3d/render/Material.h"
#include "view3d/render/SceneObjectPositioner.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/WaitCursor.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr QPoint c_noPoint(INT_MIN, INT_MIN);
constexpr std::chrono::milliseconds c_retryInterval{500};

constexpr std::pair<ECursorShape, Qt::CursorShape> c_systemCursors[] = {
    {ECursorShape::Arrow, Qt::ArrowCursor},
    {ECursorShape::Wait, Qt::WaitCursor},
    {ECursorShape::Busy, Qt::BusyCursor},
    {ECursorShape::Hand, Qt::PointingHandCursor},
    {ECursorShape::UpArrow, Qt::UpArrowCursor},
    {ECursorShape::Cross, Qt::CrossCursor},
    {ECursorShape::Forbidden, Qt::ForbiddenCursor},
    {ECursorShape::Help, Qt::WhatsThisCursor},
    {ECursorShape::Text, Qt::IBeamCursor},
    {ECursorShape::SizeAll, Qt::SizeAllCursor},
    {ECursorShape::SizeFallingDiagonal, Qt::SizeFDiagCursor},
    {ECursorShape::SizeRisingDiagonal, Qt::SizeBDiagCursor},
    {ECursorShape::SizeHorizontal, Qt::SizeHorCursor},
    {ECursorShape::SizeVertical, Qt::SizeVerCursor},
};

/// Whether nothing behind the hit can be seen.
bool IsHiding(const KvPickInfo& hit) {
  const KvSceneObject& object = *hit.GetSceneObject();
  const KvMaterial& material = object.GetCurrentMaterial();
  auto property = material.GetProperty(hit.GetAttribute());
  if (!property) property = material.GetProperty(material.GetDefaultAttribute());
  return object.IsVisibleGlobally() && (!property || property->IsOpaque());
}

}  // namespace

SSceneList& SceneList() {
  static SSceneList list;
  return list;
}

template <class F>
bool KvD3DScene::attempt(F action) {
  try {
    action();
    return true;
  } catch (...) {
    handle(std::current_exception());
    return false;
  }
}

KvD3DScene::KvD3DScene(std::unique_ptr<IMessageDisplayer> displayer, const QString& name)
    : CbIClassName(name), displayer_(std::move(displayer)), latestPickPoint_(c_noPoint) {
  if (!displayer_) throw CbExceptionPreconditionViolation("A scene needs a message displayer.");
  sceneGraph_ = std::make_unique<KvSceneGraph>();
  hits_ = std::make_unique<KvPickInfoList>();
  retryTimer_ = std::make_unique<QTimer>();
  retryTimer_->setInterval(c_retryInterval);
  QObject::connect(retryTimer_.get(), &QTimer::timeout, [this] { Render(); });
  for (const auto& [shape, cursor] : c_systemCursors) RegisterCursorShape(shape, {cursor});
  {
    const std::scoped_lock lock(SceneList().mutex);
    SceneList().scenes.push_back(this);
    attempt([&] { SceneList().Added.Emit(*this); });
  }
  KvWaitCursor::AddObserver(*this);
  for (const EMessage message : {EMessage::Regrouped, EMessage::Visibility, EMessage::SubObjectChanged})
    Observe(*sceneGraph_, message);
}

KvD3DScene::~KvD3DScene() {
  Unobserve(*sceneGraph_);
  KvWaitCursor::RemoveObserver(*this);
  {
    const std::scoped_lock lock(SceneList().mutex);
    attempt([&] { SceneList().Removed.Emit(*this); });
    std::erase(SceneList().scenes, this);
  }
  while (!positioners_.empty()) RemovePositioner(*positioners_.back());
  dropDevice();
}

// Device

bool KvD3DScene::Create(uint32_t width, uint32_t height) {
  if (created_) return false;
  created_ = true;
  width_ = std::max(width, 1u);
  height_ = std::max(height, 1u);
  return attempt([&] { start(); });
}

void KvD3DScene::Destroy() {
  if (!created_) return;
  onDestroy();
  created_ = hasContent_ = false;
  retryTimer_->stop();
  dropDevice();
}

void KvD3DScene::start() {
  InitiateRendering();
  if (hasContent_) {
    startDevice();
    onRestartDevice();
  } else {
    if (!init()) throw CbException("The scene could not be set up.");
    hasContent_ = true;
    onCreate();
  }
}

bool KvD3DScene::init() {
  if (hasContent_) return false;
  startDevice();
  return true;
}

void KvD3DScene::startDevice() {
  createDevice();
  if (!device_) throw CbException("The scene got no graphics device.");
  sceneGraph_->ResetTimer(*device_);
  restoreActiveCamera();
}

void KvD3DScene::createDevice() {
  if (!device_) setDevice(std::make_unique<Graphics::CDevice>(width_, height_));
}

void KvD3DScene::setDevice(std::unique_ptr<Graphics::CDevice> device) {
  if (!device_) device_ = std::move(device);
}

void KvD3DScene::setDepthStencil(std::shared_ptr<Graphics::CDepthStencil> depthStencil) {
  depthStencil_ = std::move(depthStencil);
}

void KvD3DScene::reset(uint32_t width, uint32_t height) {
  try {
    sceneGraph_->OnBeforeResizeBuffers(*device_);
    device_->Resize(width, height);
  } catch (...) {
    dropDevice();  // its buffers are unusable; the next frame makes a new device
    throw;
  }
  restoreActiveCamera();
  onRestartDevice();
}

void KvD3DScene::dropDevice() {
  if (!device_) return;
  sceneGraph_->Release();
  depthStencil_.reset();
  device_.reset();
}

void KvD3DScene::restoreActiveCamera() {
  KvCameraObject* cameraObject = sceneGraph_->GetActiveCameraObject();
  if (!cameraObject) return;
  cameraObject->GetCamera().SetWidth(static_cast<float>(width_));
  cameraObject->GetCamera().SetHeight(static_cast<float>(height_));
  if (device_) cameraObject->Restore(*device_);
}

void KvD3DScene::OnSize(uint32_t width, uint32_t height) {
  if (width == 0 || height == 0 || (width == width_ && height == height_)) return;
  width_ = width;
  height_ = height;
  InitiateRendering();
  if (device_) attempt([&] { reset(width, height); });
  attempt([&] {
    if (!device_) restoreActiveCamera();
    for (const auto& positioner : std::vector(positioners_)) {  // a copy: Reposition may remove positioners
      if (HasPositioner(*positioner)) positioner->Reposition(width, height);
    }
    Resized.Emit();
  });
}

void KvD3DScene::AddPositioner(std::shared_ptr<KvSceneObjectPositioner> positioner) {
  positioner->SetScene(this);
  positioners_.push_back(std::move(positioner));
}

std::shared_ptr<KvSceneObjectPositioner> KvD3DScene::RemovePositioner(KvSceneObjectPositioner& positioner) {
  const auto entry = std::ranges::find_if(positioners_, [&](const auto& each) { return each.get() == &positioner; });
  if (entry == positioners_.end()) return nullptr;
  std::shared_ptr<KvSceneObjectPositioner> removed = std::move(*entry);
  positioners_.erase(entry);
  removed->SetScene(nullptr);
  return removed;
}

bool KvD3DScene::HasPositioner(const KvSceneObjectPositioner& positioner) const {
  return std::ranges::any_of(positioners_, [&](const auto& each) { return each.get() == &positioner; });
}

// Frames

bool KvD3DScene::Render() {
  if (!created_ || !(windowVisible_ || visibilityIgnored_)) return true;
  const bool succeeded = render();
  if (succeeded) {
    retryTimer_->stop();
  } else if (!retryTimer_->isActive() && QAbstractEventDispatcher::instance()) {  // a timer needs an event loop
    retryTimer_->start();
  }
  return succeeded;
}

bool KvD3DScene::render() {
  if (rendering_) return false;
  rendering_ = true;
  const auto end = qScopeGuard([this] { rendering_ = false; });
  const bool succeeded = attempt([&] { drawFrame(); });
  attempt([&] { sceneGraph_->EndFrame(); });
  return succeeded;
}

void KvD3DScene::drawFrame() {
  ++frameNumber_;
  forgetPick();
  {
    // Cleared on failure too, or the owner would call Render in an endless loop.
    const auto asked = qScopeGuard([this] { renderingInitiated_ = false; });
    NotifyObservers(EMessage::BeforeRender);
    if (!device_ || !hasContent_) start();
  }

  const Graphics::STargets targets = device_->GetTargets();
  for (const auto& color : targets.colors) {
    if (color) device_->Clear(*color, Kv3DView::RGBAToVector4(backgroundColor_));
  }
  if (targets.depthStencil) device_->Clear(*targets.depthStencil, Graphics::EClear::DepthAndStencil, 1, 0);

  const int32_t status = sceneGraph_->Draw(*device_);
  if (status < 0) {
    using Graphics::CException;
    throw CException(status == E_OUTOFMEMORY ? CException::OutOfMemory : CException::Other,
                     "The scene could not be drawn.");
  }
  picture_ = device_->Present();
}

void KvD3DScene::handle(std::exception_ptr exception) {
  try {
    try {
      std::rethrow_exception(exception);
    } catch (const Graphics::CException& failure) {
      onStopDevice();
      if (failure.kind == Graphics::CException::DeviceLost) dropDevice();  // the next frame makes a new one
    } catch (...) {
      // No fault of the device.
    }
    handleException(exception);
  } catch (...) {
    // Frames are drawn from event handlers, and no exception may pass through Qt's event loop.
  }
}

void KvD3DScene::handleException(std::exception_ptr exception) {
  try {
    std::rethrow_exception(exception);
  } catch (const std::exception& failure) {
    std::cerr << GetName().toStdString() << ": " << failure.what() << "\n";
  }
}

void KvD3DScene::SaveScreenshot(const QString& path, Graphics::EImageFileFormat format) const {
  if (!picture_.isNull()) Graphics::SaveImage(picture_, path, format);
}

KvColorRGBA KvD3DScene::SetBackgroundColor(KvColorRGBA color) { return std::exchange(backgroundColor_, color); }

// Picking

void KvD3DScene::forgetPick() { latestPickPoint_ = c_noPoint; }

template <class F>
bool KvD3DScene::pickInto(KvPickInfoList& hits, KvSceneObject* restriction, F pick) {
  hits.Reset();
  KvCameraObject* cameraObject = sceneGraph_->GetActiveCameraObject();
  return cameraObject && attempt([&] {
           if (device_) {
             if (restriction && restriction->GetForceInit()) restriction->Init(*device_);
             initWaitingGroups();
           }
           pick(cameraObject->GetCamera());
           hits.Sort();
         });
}

void KvD3DScene::initWaitingGroups() {
  if (sceneGraph_->GetViewObjects().GetForceInit()) sceneGraph_->GetViewObjects().Init(*device_);
  if (sceneGraph_->GetSceneObjects().GetForceInit()) sceneGraph_->GetSceneObjects().Init(*device_);
}

bool KvD3DScene::Pick(const QPoint& point) {
  const bool waiting = sceneGraph_->GetViewObjects().GetForceInit() || sceneGraph_->GetSceneObjects().GetForceInit();
  if (point == latestPickPoint_ && !waiting)
    return GetPickInfo({.ignorePickability = true, .ignoreVisibility = true}) != nullptr;
  const bool picked = Pick(point, SPickOptions());
  latestPickPoint_ = point;
  return picked;
}

bool KvD3DScene::Pick(const QPoint& point, const SPickOptions& options) {
  forgetPick();
  const bool picked = Pick(point, *hits_, options);
  if (picked) hits_->SetStamp(frameNumber_);
  return picked;
}

bool KvD3DScene::Pick(const QPoint& point, KvPickInfoList& hits, const SPickOptions& options) {
  const bool done = pickInto(hits, options.restriction, [&](const KvCamera& camera) {
    sceneGraph_->PickSceneObject(point, camera, hits, options);
  });
  return done && GetPickInfo(hits, {.ignorePickability = options.ignorePickability,
                                    .ignoreVisibility = options.ignoreVisibility});
}

bool KvD3DScene::Pick(const KvRay& ray, KvPickInfoList& hits) {
  const bool done =
      pickInto(hits, nullptr, [&](const KvCamera& camera) { sceneGraph_->PickSceneObject(ray, camera, hits); });
  return done && !hits.IsEmpty();
}

KvPickInfo* KvD3DScene::GetPickInfo(const SPickFilter& filter) const { return GetPickInfo(*hits_, filter); }

KvPickInfo* KvD3DScene::GetPickInfo(const KvPickInfoList& hits, const SPickFilter& filter) {
  KvPickInfo* hit = nullptr;
  hits.SelectOne(KvPickInfoQuery(filter), hit);
  return hit;
}

bool KvD3DScene::IsSceneObjectPicked(KvSceneObject& object, KvPickInfo*& hit, float distance) const {
  return IsSceneObjectPicked(KvSceneObjectList{&object}, distance, hit, *hits_);
}

bool KvD3DScene::IsSceneObjectPicked(const KvSceneObjectList& objects, KvPickInfo*& hit, float distance) const {
  return IsSceneObjectPicked(objects, distance, hit, *hits_);
}

bool KvD3DScene::IsSceneObjectPicked(const KvSceneObjectList& objects, float distance, KvPickInfo*& hit,
                                     const KvPickInfoList& hits) {
  const auto isWanted = [&](const KvSceneObject* object) {
    while (object && std::find(objects.begin(), objects.end(), object) == objects.end()) object = object->GetFather();
    return object != nullptr;
  };
  hit = nullptr;
  for (const auto& candidate : hits) {
    if (!candidate->GetHit()) continue;
    if (isWanted(candidate->GetSceneObject())) {
      if (!hit || std::abs(candidate->GetDistance() - distance) < std::abs(hit->GetDistance() - distance)) {
        hit = candidate.get();
      }
      if (distance == c_anyDistance) break;
    }
    if (IsHiding(*candidate)) break;
  }
  return hit != nullptr;
}

bool KvD3DScene::Select(const QPoint& point) { return selectPicked(point, false); }

bool KvD3DScene::SelectGroup(const QPoint& point) { return selectPicked(point, true); }

bool KvD3DScene::selectPicked(const QPoint& point, bool group) {
  const KvPickInfo* const hit = Pick(point) ? GetPickInfo() : nullptr;
  if (hit) {
    KvSceneObject* object = hit->GetSceneObject();
    if (group && object->GetFather()) object = object->GetFather();
    object->SetSelected(object->GetCurrentState() != KvSceneObject::eOS_Selected);
  } else if (!sceneGraph_->ClearSelections()) {
    return false;
  }
  InitiateRendering();
  return true;
}

// Camera

template <class F>
void KvD3DScene::aimCamera(const KvBoundingSphere& sphere, F lookAt) {
  KvCameraObject* cameraObject = sceneGraph_->GetActiveCameraObject();
  if (!cameraObject || !sphere.IsValid()) return;
  lookAt(cameraObject->GetCamera());
  cameraObject->SetRotationPivot(sphere.GetCenter());
  cameraObject->NotifyObservers(EMessage::Moved);
}

void KvD3DScene::LookAt(KvSceneObject& object, float border) { LookAt(object.GetWorldBoundingSphere(), border); }

void KvD3DScene::LookAt(const KvBoundingSphere& sphere, float border) {
  aimCamera(sphere, [&](KvCamera& camera) { camera.LookAt(sphere, border); });
}

void KvD3DScene::LookAt(KvSceneObject& object, const CbVector3f& direction, float border) {
  const KvBoundingSphere sphere = object.GetWorldBoundingSphere();
  aimCamera(sphere, [&](KvCamera& camera) { camera.LookAt(sphere, direction, border); });
}

void KvD3DScene::LookAt(const KvSceneObjectList& objects, float border) { LookAt(objects.GetBoundingSphere(), border); }

void KvD3DScene::LookAtEntirely(KvSceneObject& object) {
  const KvBoundingSphere sphere = object.GetWorldBoundingSphere();
  aimCamera(sphere, [&](KvCamera& camera) { camera.LookAtEntirely(sphere); });
}

bool KvD3DScene::SetActiveCamera(const QString& name, KvSceneObject* lookAt, bool reset) {
  auto* cameraObject = dynamic_cast<KvCameraObject*>(sceneGraph_->GetViewObjects().GetObject(name));
  if (!cameraObject) return false;
  if (KvCameraObject* former = sceneGraph_->GetActiveCameraObject()) former->SetVisible(false);
  sceneGraph_->SetActiveCameraObject(cameraObject);
  cameraObject->SetVisible(true);
  restoreActiveCamera();
  if (reset) {
    constexpr float c_closeUp = -0.2f;
    cameraObject->Reset();
    cameraObject->GetCamera().Reset();
    if (lookAt) LookAt(*lookAt, c_closeUp);
  }
  return true;
}

// Mouse cursor

void KvD3DScene::SetCursorShape(ECursorShape shape) {
  const auto entry = cursors_.find(shape);
  if (entry == cursors_.end()) return;
  cursorShape_ = shape;
  SetCursor(entry->second);
}

SCursor KvD3DScene::SetCursor(const SCursor& cursor) {
  SCursor before = std::exchange(cursor_, cursor);
  CursorChanged.Emit(cursor_);
  return before;
}

void KvD3DScene::Update(KvObservable& sender, EMessage message, void*) {
  if (&sender == sceneGraph_.get()) return forgetPick();
  // Wait messages may come from any thread; the cursor is changed on the scene's.
  QMetaObject::invokeMethod(retryTimer_.get(), [this, message] {
    if (message == EMessage::WaitBegun) SetCursor(cursors_.at(ECursorShape::Wait));
    if (message == EMessage::WaitEnded) SetCursorShape(cursorShape_);
  });
}
