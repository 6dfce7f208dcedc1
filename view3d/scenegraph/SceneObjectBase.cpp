#include "view3d/scenegraph/SceneObjectBase.h"

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvSceneObjectBase::RTTI{"KvSceneObjectBase"};

void KvSceneObjectBase::SetName(const QString& name) {
  if (name == GetName()) return;
  CbIClassName::SetName(name);
  if (sceneGraph_) sceneGraph_->NotifyObservers(EMessage::Changed, this);
  NotifyObservers(EMessage::Changed, this);
}

void KvSceneObjectBase::SetSceneGraph(KvSceneGraph* graph) {
  sceneGraph_ = graph;
  for (const auto& part : ownedParts_) {
    if (part) part->SetSceneGraph(graph);
  }
}

void KvSceneObjectBase::addOwnedPart(KvSceneObjectBase& part) {
  std::erase_if(ownedParts_, [&](const auto& other) { return !other || other == &part; });
  ownedParts_.emplace_back(&part);
  part.SetSceneGraph(sceneGraph_);
}

int32_t KvSceneObjectBase::Init(Graphics::CDevice& device) {
  forceInit_ = false;
  deviceId_ = device.GetId();
  return 0;
}

int32_t KvSceneObjectBase::EnsureInit(Graphics::CDevice& device) {
  if (!GetForceInit() && deviceId_ != device.GetId()) Release();
  return GetForceInit() ? Init(device) : 0;
}

int32_t KvSceneObjectBase::DrawAll(Graphics::CDevice& device, bool transparentPass) {
  int32_t status = 0;
  if (!GetForceInit()) EnsureInit(device);  // another scene may have borrowed it
  try {
    if (BeginDraw(device) >= 0) status = Draw(device, transparentPass);
  } catch (...) {
    EndDraw(device);  // not in a scope guard: EndDraw throws on a lost device
    throw;
  }
  EndDraw(device);
  return status;
}

void KvSceneObjectBase::OnBeforeResizeBuffers(Graphics::CDevice& device) {
  for (const auto& part : ownedParts_) {
    if (part) part->OnBeforeResizeBuffers(device);
  }
}

int32_t KvSceneObjectBase::Release() {
  for (const auto& part : ownedParts_) {
    if (part) part->Release();
  }
  SetForceInit(true);
  return 0;
}

void KvSceneObjectBase::SetVisible(bool visible) {
  if (visible == visible_) return;
  visible_ = visible;
  NotifyObservers(EMessage::Visibility);
}

void KvSceneObjectBase::SetPickable(bool pickable) {
  pickability_ = pickable ? EPickability::All : EPickability::None;
  NotifyObservers(EMessage::SubObjectChanged);
}

void KvSceneObjectBase::Update() {
  Release();
  InvalidateBounds();
  NotifyObservers(EMessage::Changed);
}

void KvSceneObjectBase::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(visible_);
}

void KvSceneObjectBase::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  SetVisible(stream.Read<bool>());
}
