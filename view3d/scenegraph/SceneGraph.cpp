#include "view3d/scenegraph/SceneGraph.h"

#include <QScopeGuard>
#include <algorithm>

#include "foundation/base/StreamChecks.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Timer.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/EffectTransparency.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/StoredMembers.h"

KvSceneGraph::KvSceneGraph() : constantBufferManager_(std::make_unique<KvConstantBufferManager>()) {
  objects_.SetName("top level group");
  view_.SetName("view static group");
  controls_.SetName("scene controls");
  postProcesses_.SetName("post processes");
  objects_.SetSceneGraph(this);
  view_.SetSceneGraph(this);
  controls_.SetSceneGraph(this);
  postProcesses_.SetSceneGraph(this);
  makeTrackBallObject();
  makeDefaultShader();

  for (auto& property : defaultProperties_) property = std::make_shared<KvPropertyPhong>();
  const auto setColor = [&](KvSceneObject::EObjectState state, KvColorRGBA diffuse) {
    auto& property = static_cast<KvPropertyPhong&>(*defaultProperties_[state]);
    property.SetColorDiffuse(diffuse);
    property.SetColorSpecular(KvColorRGBA::c_BLACK);
  };
  setColor(KvSceneObject::eOS_Normal, KvColorRGBA::ConvertToUInt32(0.8f, 0.2f, 0.6f, 1));
  setColor(KvSceneObject::eOS_Selected, KvColorRGBA::c_BLUE);

  transparencyManager_ = std::make_shared<KvTransparencyManager>(*this);
}

KvSceneGraph::~KvSceneGraph() {
  NotifyDestroyed();  // observers need not hear of each object that goes with the graph
  ClearSelections();
  transparencyManager_.reset();  // takes its effect out of the view items
}

KvShader* KvSceneGraph::GetDefaultShader() const { return defaultShader_.Get(); }

// Content

std::unique_ptr<KvSceneObject> KvSceneGraph::RemoveItem(KvSceneObject& object) {
  return object.GetFather() ? object.GetFather()->RemoveItem(object) : nullptr;
}

void KvSceneGraph::Reset() {
  matrices_.clear();
  const auto renderer = transparencyManager_->GetTransparencyRenderer();
  RemoveAllItems();
  objects_.RemoveAllLights();
  transparencyManager_->SetTransparencyRenderer(KvTransparencyManager::ETransparencyRenderer::None);
  RemoveAllViewItems();
  RemoveAllControls();
  RemoveAllPostProcesses();
  constantBufferManager_ = std::make_unique<KvConstantBufferManager>();
  transparencyManager_->SetTransparencyRenderer(renderer);
  makeDefaultShader();
  makeTrackBallObject();
  if (timer_) timer_->Restart();
}

KvSceneObject* KvSceneGraph::GetObject(const QString& name, KvSceneObject* after) { return find(name, after); }

KvSceneObject* KvSceneGraph::GetObject(const CbRTTI& type, KvSceneObject* after) { return find(type, after); }

KvSceneObject* KvSceneGraph::GetObject(const KvNodePtr& node, const KvGroupObject* group) const {
  if (!node) return nullptr;
  for (KvSceneObject* object : (group ? *group : objects_).GetObjectList()) {
    if (object->GetDataNode() == node) return object;
    const auto* inner = dynamic_cast<const KvGroupObject*>(object);
    if (KvSceneObject* found = inner ? GetObject(node, inner) : nullptr) return found;
  }
  return nullptr;
}

template <class Key>
KvSceneObject* KvSceneGraph::find(const Key& key, KvSceneObject* after) {
  const bool inView = after && &after->GetRoot() == &view_;
  KvSceneObject* object = inView ? nullptr : objects_.GetObject(key, after);
  return object ? object : view_.GetObject(key, inView ? after : nullptr);
}

void KvSceneGraph::GetSceneObjects(KvSceneObjectList& list) {
  list = {&objects_};
  std::vector<const KvGroupObject*> groups{&objects_};
  while (!groups.empty()) {
    const KvGroupObject& group = *groups.back();
    groups.pop_back();
    for (KvSceneObject* object : group.GetObjectList()) {
      list.push_back(object);
      if (const auto* inner = dynamic_cast<const KvGroupObject*>(object)) groups.push_back(inner);
    }
  }
}

void KvSceneGraph::ForEachSceneObject(KvGroupObject& group, const std::function<bool(KvSceneObject&)>& function) {
  if (!function(group)) return;
  for (KvSceneObject* object : group.GetObjectList()) {
    if (auto* inner = dynamic_cast<KvGroupObject*>(object)) {
      ForEachSceneObject(*inner, function);
    } else {
      function(*object);
    }
  }
}

KvSceneControl* KvSceneGraph::IsOverControl(const QPoint& point) { return controls_.IsOverControl(point); }

void KvSceneGraph::SetTransparencyManager(const std::shared_ptr<KvTransparencyManager>& manager) {
  if (manager) transparencyManager_ = manager;
}

// Camera

KvCameraObject* KvSceneGraph::GetActiveCameraObject() const { return activeCamera_.Get(); }

KvCamera* KvSceneGraph::GetActiveCamera() const { return activeCamera_ ? &activeCamera_->GetCamera() : nullptr; }

void KvSceneGraph::SetActiveCameraObject(KvCameraObject* camera) {
  KvCameraObject* former = activeCamera_.Get();
  if (camera == former) return;
  activeCamera_ = camera;
  if (former) former->NotifyObservers(EMessage::Changed);
}

void KvSceneGraph::SetCameraMode(KvCamera::EProjectionMode projection) {
  for (KvSceneObject* object = GetObject(KvCameraObject::RTTI); object;
       object = GetObject(KvCameraObject::RTTI, object)) {
    static_cast<KvCameraObject*>(object)->GetCamera().ChangeProjection(projection);
  }
}

// Selection

void KvSceneGraph::addSelectedObject(KvSceneObject& object) {
  if (IsSelected(object)) return;
  selection_.push_back(&object);
  Observe(object, EMessage::Destroyed);
  NotifyObservers(EMessage::Selection, &object);
}

void KvSceneGraph::addSelectedObjects(KvSceneObject& root) {
  if (root.IsSelected()) addSelectedObject(root);
  const auto* const group = dynamic_cast<const KvGroupObject*>(&root);
  if (!group) return;
  for (KvSceneObject* member : group->GetObjectList()) addSelectedObjects(*member);
  for (KvSceneObject* light : group->GetLightObjectList()) addSelectedObjects(*light);
}

void KvSceneGraph::removeSelectedObject(KvSceneObject& object) {
  const auto entry = std::find(selection_.begin(), selection_.end(), &object);
  if (entry == selection_.end()) return;
  Unobserve(object, EMessage::Destroyed);
  selection_.erase(entry);
  NotifyObservers(EMessage::Selection, &object);
}

void KvSceneGraph::Update(KvObservable& sender, EMessage, void*) {
  if (auto* object = dynamic_cast<KvSceneObject*>(&sender)) removeSelectedObject(*object);  // it is being destroyed
}

bool KvSceneGraph::ClearSelections() {
  bool cleared = false;
  while (!selection_.empty()) {
    KvSceneObject& object = *selection_.front();
    if (object.IsSelected()) {
      object.Unselect();
      cleared = true;
    } else {  // its state was changed without the selection
      Unobserve(object, EMessage::Destroyed);
      selection_.pop_front();
    }
  }
  if (cleared) NotifyObservers(EMessage::Selection);
  return cleared;
}

bool KvSceneGraph::IsSelected(const KvSceneObject& object) const {
  return std::find(selection_.begin(), selection_.end(), &object) != selection_.end();
}

KvSceneObject* KvSceneGraph::GetSelectedObject() const { return selection_.size() == 1 ? selection_.front() : nullptr; }

KvSceneObject* KvSceneGraph::GetLastSelectedObject() const { return selection_.empty() ? nullptr : selection_.back(); }

// Matrices

void KvSceneGraph::PushMatrix(const CbMatrix4Rf& local) {
  matrices_.push_back(matrices_.empty() ? local : local * matrices_.back());
}

void KvSceneGraph::PushWorldMatrix(const CbMatrix4Rf& world) { matrices_.push_back(world); }

void KvSceneGraph::PopMatrix() {
  if (!matrices_.empty()) matrices_.pop_back();
}

const CbMatrix4Rf& KvSceneGraph::GetMatrix() const {
  return matrices_.empty() ? CbMatrix4Rf::IDENTITY : matrices_.back();
}

// Device

int32_t KvSceneGraph::Init(Graphics::CDevice& device) { return objects_.Init(device); }

int32_t KvSceneGraph::initWaiting(Graphics::CDevice& device) {
  for (KvSceneObjectBase* part :
       std::initializer_list<KvSceneObjectBase*>{trackBall_.get(), &view_, &objects_, &controls_, &postProcesses_}) {
    const int32_t status = part->GetForceInit() ? part->Init(device) : 0;
    if (status < 0) return status;
  }
  return 0;
}

int32_t KvSceneGraph::Draw(Graphics::CDevice& device) {
  const auto end = qScopeGuard([this] { matrices_.clear(); });  // an exception skips the pops

  int32_t status = initWaiting(device);
  if (status >= 0) status = view_.DrawAll(device, false);
  if (status >= 0) status = objects_.DrawAll(device, false);
  if (status >= 0) transparencyManager_->Draw(device, objects_);
  if (status >= 0) status = controls_.DrawAll(device, false);
  if (status >= 0) status = trackBall_->DrawAll(device, false);
  if (status >= 0) status = postProcesses_.DrawAll(device, false);
  return status;
}

int32_t KvSceneGraph::Release() {
  timer_ = nullptr;
  frameEnd_ = previousFrameEnd_ = {};
  int32_t result = 0;
  for (const int32_t status : {view_.Release(), objects_.Release(), postProcesses_.Release(), trackBall_->Release(),
                               constantBufferManager_->Release(), controls_.Release()}) {
    if (result >= 0) result = status;
  }
  return result;
}

void KvSceneGraph::OnBeforeResizeBuffers(Graphics::CDevice& device) {
  view_.OnBeforeResizeBuffers(device);
  objects_.OnBeforeResizeBuffers(device);
  controls_.OnBeforeResizeBuffers(device);
  postProcesses_.OnBeforeResizeBuffers(device);
}

void KvSceneGraph::EndFrame() {
  previousFrameEnd_ = frameEnd_;
  frameEnd_ = std::chrono::steady_clock::now();
  EndOfFrame.Emit();
}

void KvSceneGraph::ResetTimer(Graphics::CDevice& device) {
  timer_ = std::make_unique<Graphics::CTimer>(device);
  frameEnd_ = previousFrameEnd_ = {};
}

Graphics::CTimer& KvSceneGraph::GetTimer() const {
  if (!timer_) throw CbException("The scene has no device, and so no timer.");
  return *timer_;
}

double KvSceneGraph::GetElapsedRenderTime() const {
  const bool known = previousFrameEnd_ != std::chrono::steady_clock::time_point{};
  return known ? std::chrono::duration<double>(frameEnd_ - previousFrameEnd_).count() : 0;
}

// Picking

bool KvSceneGraph::PickSceneObject(const QPoint& point, const KvCamera& camera, KvPickInfoList& hits,
                                   const SPickOptions& options) {
  KvRay ray;
  camera.GetPickRayCameraSpace(ray, point);
  return pick(camera.GetViewMatrix(), ray, camera, hits, options);
}

bool KvSceneGraph::PickSceneObject(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                                   const SPickOptions& options) {
  return pick(CbMatrix4Rf::IDENTITY, ray, camera, hits, options);
}

bool KvSceneGraph::pick(const CbMatrix4Rf& worldToRay, const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                        const SPickOptions& options) {
  // An object may pick while it is drawn: the matrices of that frame stay. An exception skips the pops.
  const auto end = qScopeGuard([this, depth = matrices_.size()] { matrices_.resize(depth); });
  hits.Reset();
  PushWorldMatrix(worldToRay);
  objects_.pick(ray, camera, hits, options);
  ConsiderClippingPlanes(camera, hits);
  return std::any_of(hits.begin(), hits.end(), [](const auto& hit) { return hit->GetHit(); });
}

void KvSceneGraph::ConsiderClippingPlanes(const KvCamera& camera, KvPickInfoList& hits) const {
  KvSceneObjectList planes;
  view_.CollectObjects(KvClipPlaneObject::RTTI, planes);
  for (const KvSceneObject* const object : planes) {
    const auto& plane = static_cast<const KvClipPlaneObject&>(*object);
    if (!plane.IsPickingConsidered()) continue;
    for (const std::unique_ptr<KvPickInfo>& hit : hits) {
      if (!hit->GetHit() || !plane.IsClipped(*hit, camera)) continue;
      hit->SetHit(false);
      hit->SetClippedOff(true);
    }
  }
}

// Records

void KvSceneGraph::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(static_cast<uint32_t>(defaultProperties_.size()));
  for (const auto& property : defaultProperties_) {
    WriteClassName(stream, *property);
    property->Serialize(stream);
  }
  stream.Write(defaultShader_ ? view_.FindIndex(*defaultShader_) : 0xFFFFFFFF);
  objects_.Serialize(stream);
  view_.Serialize(stream);
  controls_.Serialize(stream);
  postProcesses_.Serialize(stream);
}

void KvSceneGraph::Serialize(CbStreamReadBinary& stream) {
  // All is read beside the scene, which changes only when nothing can be refused any more.
  stream.ReadAndCompareVersion(0);
  auto properties = defaultProperties_;
  const auto propertyCount =
      ReadAtMost(stream, KvSceneObject::c_stateCount, "A scene has too many default properties.");
  for (uint32_t i = 0; i < propertyCount; ++i) {
    const auto className = stream.Read<std::string>();
    if (className.empty()) continue;
    properties[i] = CreateByName<KvShaderProperty>(className);
    properties[i]->Serialize(stream);
  }
  const auto shaderIndex = stream.Read<uint32_t>();
  KvGroupObject objects, view, postProcesses;
  KvSceneControlGroup controls;
  objects.Serialize(stream);
  view.Serialize(stream);
  controls.Serialize(stream);
  postProcesses.Serialize(stream);

  defaultProperties_ = std::move(properties);
  defaultShader_ = dynamic_cast<KvShader*>(view.GetObject(shaderIndex));

  // The manager makes its own transparency effect. The stored one is read, so that the shader index fits, and dropped.
  std::unique_ptr<KvSceneObject> storedEffect;
  for (KvSceneObject* item : KvSceneObjectList(view.GetObjectList())) {
    if (dynamic_cast<KvEffectTransparency*>(item)) storedEffect = view.RemoveItem(*item);
  }
  const auto renderer = transparencyManager_->GetTransparencyRenderer();
  transparencyManager_->SetTransparencyRenderer(KvTransparencyManager::ETransparencyRenderer::None);
  objects_.takeOver(objects);
  view_.takeOver(view);
  postProcesses_.takeOver(postProcesses);
  transparencyManager_->SetTransparencyRenderer(renderer);
  if (storedEffect) takeLayerCount(*storedEffect);
  for (KvGroupObject* group : {&objects_, &view_, &postProcesses_}) addSelectedObjects(*group);

  RemoveAllControls();
  controls_.SetName(controls.GetName());
  while (!controls.GetChildList().empty()) AppendControl(controls.RemoveControl(*controls.GetChildList().front()));
}
