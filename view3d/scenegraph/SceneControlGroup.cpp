#include "view3d/scenegraph/SceneControlGroup.h"

#include <algorithm>
#include <ranges>

#include "foundation/base/StreamBinary.h"
#include "view3d/scenegraph/StoredMembers.h"

const CbRTTI KvSceneControlGroup::RTTI{
    "KvSceneControlGroup", {&KvSceneControl::RTTI}, CreateObject<KvSceneControlGroup>};

KvSceneControlGroup::~KvSceneControlGroup() { RemoveAndDeleteAllControls(); }

void KvSceneControlGroup::add(std::unique_ptr<KvSceneControl> control) {
  control->SetSceneGraph(GetSceneGraph());
  control->SetParent(this);
  Observe(*control, EMessage::Visibility);
  Observe(*control, EMessage::ZOrder);
  insertSorted(*control);
  control.release();  // NOLINT: the list owns it now
  SetForceInit(true);
}

void KvSceneControlGroup::insertSorted(KvSceneControl& control) {
  const auto behind = std::ranges::find_if(
      controls_, [&](const KvSceneControl* other) { return other->GetZIndex() < control.GetZIndex(); });
  controls_.insert(behind, &control);
}

void KvSceneControlGroup::unlink(KvSceneControl& control) {
  Unobserve(control);
  std::erase(controls_, &control);
}

std::unique_ptr<KvSceneControl> KvSceneControlGroup::RemoveControl(KvSceneControl& control) {
  if (control.GetParent() != this) return nullptr;
  unlink(control);
  control.SetSceneGraph(nullptr);
  control.SetParent(nullptr);
  control.Release();
  return std::unique_ptr<KvSceneControl>(&control);
}

void KvSceneControlGroup::RemoveAndDeleteAllControls() {
  while (!controls_.empty()) RemoveControl(*controls_.front());
}

bool KvSceneControlGroup::Exists(const KvSceneControl& control) const {
  return &control == this || std::ranges::any_of(controls_, [&](const auto* child) { return child->Exists(control); });
}

KvSceneControl* KvSceneControlGroup::IsOverControl(const QPoint& point) {
  if (!IsVisible() || !IsPickable()) return nullptr;
  for (KvSceneControl* control : controls_) {
    if (KvSceneControl* hit = control->IsOverControl(point)) return hit;
  }
  return nullptr;
}

void KvSceneControlGroup::SetSceneGraph(KvSceneGraph* graph) {
  KvSceneControl::SetSceneGraph(graph);
  for (KvSceneControl* control : controls_) control->SetSceneGraph(graph);
}

int32_t KvSceneControlGroup::Init(Graphics::CDevice& device) {
  for (KvSceneControl* control : controls_) {
    if (!control->IsVisible() || !control->GetForceInit()) continue;
    const int32_t status = control->Init(device);
    if (status < 0) return status;
  }
  return KvSceneControl::Init(device);
}

int32_t KvSceneControlGroup::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!IsVisible()) return 0;
  int32_t status = 0;
  for (KvSceneControl* control : controls_ | std::views::reverse) {
    if (!control->IsVisible()) continue;
    status = control->DrawAll(device, transparentPass);
    if (status < 0) break;
  }
  return status;
}

void KvSceneControlGroup::OnBeforeResizeBuffers(Graphics::CDevice& device) {
  KvSceneControl::OnBeforeResizeBuffers(device);
  for (KvSceneControl* control : controls_) control->OnBeforeResizeBuffers(device);
}

int32_t KvSceneControlGroup::Release() {
  bool failed = false;
  for (KvSceneControl* control : controls_) failed |= control->Release() != 0;
  KvSceneControl::Release();
  return failed ? E_FAIL : 0;
}

void KvSceneControlGroup::Update(KvObservable& sender, EMessage message, void*) {
  auto* control = dynamic_cast<KvSceneControl*>(&sender);
  if (!control) return;
  if (message == EMessage::Visibility && control->IsVisible()) {
    SetForceInit(true);  // hidden controls are not initialised
  } else if (message == EMessage::ZOrder) {
    std::erase(controls_, control);
    insertSorted(*control);
  }
}

void KvSceneControlGroup::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(GetName());
  stream.Write(static_cast<uint32_t>(controls_.size()));
  for (const KvSceneControl* control : controls_) {
    WriteClassName(stream, *control);
    control->Serialize(stream);
  }
}

void KvSceneControlGroup::Serialize(CbStreamReadBinary& stream) {
  CheckNestingDepth(*this, &KvSceneControl::GetParent);
  stream.ReadAndCompareVersion(0);
  SetName(stream.Read<QString>());
  RemoveAndDeleteAllControls();
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    const auto className = stream.Read<std::string>();
    if (className.empty()) continue;
    auto control = CreateByName<KvSceneControl>(className);
    control->SetParent(this);
    control->Serialize(stream);
    add(std::move(control));
  }
}
