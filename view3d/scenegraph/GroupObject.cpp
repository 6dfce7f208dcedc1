#include "view3d/scenegraph/GroupObject.h"

#include <tbb/parallel_for_each.h>

#include <QBuffer>
#include <algorithm>
#include <iterator>
#include <ostream>

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/Ray.h"
#include "view3d/render/Material.h"
#include "view3d/render/Shader.h"
#include "view3d/scenegraph/LightObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/scenegraph/StoredMembers.h"

const CbRTTI KvGroupObject::RTTI{"KvGroupObject", {&KvSceneObject::RTTI}, CreateObject<KvGroupObject>};

namespace {

bool IsPlaced(const KvSceneObject& object) {
  constexpr float c_nowhere = std::numeric_limits<float>::max();
  const CbVector3f& place = object.GetTranslation();
  return IsFinite(place) && place != CbVector3f{c_nowhere, c_nowhere, c_nowhere};
}

/// The programs and buffers of another scene's shaders belong to that scene's device.
void DropForeignShaders(KvSceneObject& object) {
  for (uint32_t state = 0; state < KvSceneObject::c_stateCount; ++state) {
    KvMaterial& material = object.GetMaterial(static_cast<KvSceneObject::EObjectState>(state));
    for (const auto& [attribute, shader] : KvMaterial::ShaderMap(material.GetShaderMap())) {
      const KvSceneGraph* const home = shader->GetSceneGraph();
      if (home && home != object.GetSceneGraph()) material.SetShader(attribute, nullptr);
    }
  }
  if (const auto* const group = dynamic_cast<const KvGroupObject*>(&object)) {
    for (KvSceneObject* const member : group->GetObjectList()) DropForeignShaders(*member);
  }
}

}  // namespace

KvGroupObject::KvGroupObject() : KvGroupObject(KvNodePtr()) {}

KvGroupObject::KvGroupObject(KvNodePtr node) : node_(std::move(node)) { SetName("group object"); }

KvGroupObject::~KvGroupObject() {
  RemoveAllItems();
  RemoveAllLights();
}

// Members

void KvGroupObject::append(std::unique_ptr<KvSceneObject> object) {
  KvSceneObject& item = *object;
  link(item);
  object.release();  // NOLINT: the list owns it now
  item.SetForceInit(true);
  item.Appended.Emit(item, *this);
}

void KvGroupObject::link(KvSceneObject& object) {
  const bool isLight = object.IsKindOf(KvLightObject::RTTI);
  object.list_ = isLight ? &lights_ : &objects_;
  object.position_ = object.list_->insert(object.list_->end(), &object);
  object.SetFather(this);
  object.SetSceneGraph(GetSceneGraph());
  if (GetSceneGraph()) DropForeignShaders(object);
  object.Observe(*this, EMessage::Moved);
  if (!isLight) {
    Observe(object, EMessage::Visibility);
    Observe(object, EMessage::SubObjectChanged);
    InvalidateBounds();
  }
  onMemberAdded(object);
  notifyRegrouped();
}

void KvGroupObject::unlink(KvSceneObject& object) {
  Unobserve(object);
  object.Unobserve(*this);
  object.list_->erase(object.position_);
  object.list_ = nullptr;
  object.SetFather(nullptr);
  object.SetSceneGraph(nullptr);
  InvalidateBounds();
  onMemberRemoved(object);
  notifyRegrouped();
}

void KvGroupObject::forget(KvSceneObject& object) {
  object.list_->erase(object.position_);
  object.list_ = nullptr;
  InvalidateBounds();
  onMemberRemoved(object);
  if (!GetSceneGraph()) return;
  NotifyObservers(EMessage::Regrouped, this);
  notifyRegrouped();
}

void KvGroupObject::notifyRegrouped() {
  if (GetSceneGraph()) GetSceneGraph()->NotifyObservers(EMessage::Regrouped, this);
}

std::unique_ptr<KvSceneObject> KvGroupObject::RemoveItem(KvSceneObject& object) {
  if (!object.list_ || object.father_ != this) return nullptr;
  object.Unselect();
  unlink(object);
  object.Release();
  object.Removed.Emit(object, *this);
  return std::unique_ptr<KvSceneObject>(&object);
}

void KvGroupObject::RemoveAllItems() {
  while (!objects_.empty()) RemoveItem(*objects_.front());
}

void KvGroupObject::RemoveAllLights() {
  while (!lights_.empty()) RemoveItem(*lights_.front());
}

bool KvGroupObject::MoveTo(KvSceneObject& object, KvGroupObject& target) {
  if (!object.list_ || object.father_ != this || &target == this || &target == &object) return false;
  const auto* group = dynamic_cast<const KvGroupObject*>(&object);
  if (group && target.IsChildOf(*group)) return false;

  if (target.GetSceneGraph() != GetSceneGraph()) {  // the other graph has its own selection and device
    object.Unselect();
    object.Release();
  }
  unlink(object);
  target.link(object);
  if (object.GetForceInit()) target.SetForceInit(true);
  object.Moved.Emit(object, *this, target);
  return true;
}

void KvGroupObject::MoveToListHead(KvSceneObject& object) { reorder(object, object.list_->begin()); }

void KvGroupObject::MoveToListTail(KvSceneObject& object) { reorder(object, object.list_->end()); }

void KvGroupObject::reorder(KvSceneObject& object, KvSceneObjectList::iterator before) {
  if (before == object.position_ || before == std::next(object.position_)) return;
  object.list_->splice(before, *object.list_, object.position_);
  notifyRegrouped();
}

uint32_t KvGroupObject::FindIndex(const KvSceneObject& object) const {
  const auto found = std::find(objects_.begin(), objects_.end(), &object);
  return found == objects_.end() ? 0xFFFFFFFF : static_cast<uint32_t>(std::distance(objects_.begin(), found));
}

KvSceneObject* KvGroupObject::GetObject(uint32_t index) const {
  return index < objects_.size() ? *std::next(objects_.begin(), index) : nullptr;
}

// Searching

KvSceneObject* KvGroupObject::findMember(const QString& name) const {
  for (const KvSceneObjectList* list : {&objects_, &lights_}) {
    const auto found = std::ranges::find(*list, name, &KvSceneObject::GetName);
    if (found != list->end()) return *found;
  }
  return nullptr;
}

KvSceneObject* KvGroupObject::GetObject(const QString& name, KvSceneObject* after) {
  KvSceneObject* object = after ? after->GetNextObject() : this;
  while (object && object->GetName() != name) object = object->GetNextObject();
  return object;
}

KvSceneObject* KvGroupObject::GetObject(const CbRTTI& type, KvSceneObject* after) {
  KvSceneObject* object = after ? after->GetNextObject() : this;
  while (object && !object->IsKindOf(type)) object = object->GetNextObject();
  return object;
}

KvSceneObject* KvGroupObject::GetNextObject() {
  return objects_.empty() ? KvSceneObject::GetNextObject() : objects_.front();
}

bool KvGroupObject::Exists(const KvSceneObject& object) const {
  if (&object == this) return true;
  return std::any_of(objects_.begin(), objects_.end(), [&](const auto* member) { return member->Exists(object); });
}

bool KvGroupObject::Exists(const KvNodePtr& node) const {
  return KvSceneObject::Exists(node) ||
         std::any_of(objects_.begin(), objects_.end(), [&](const auto* member) { return member->Exists(node); });
}

void KvGroupObject::CollectObjects(const CbRTTI& type, KvSceneObjectList& found) const {
  for (KvSceneObject* object : objects_) {
    if (object->IsKindOf(type)) {
      found.push_back(object);
    } else if (const auto* group = dynamic_cast<const KvGroupObject*>(object)) {
      group->CollectObjects(type, found);
    }
  }
}

// Bounds

void KvGroupObject::ComputeBoundingBox() {
  KvBoundingBox3D bounds;
  for (KvSceneObject* object : objects_) {
    bounds.Extend(object->GetBoundingBox().Transform(object->GetLocalXform()));
  }
  setBoundingBox(bounds);
}

void KvGroupObject::ComputeBoundingSphere() {
  KvBoundingSphere bounds;
  for (KvSceneObject* object : objects_) {
    const KvBoundingSphere& sphere = object->GetBoundingSphere();
    if (sphere.IsValid() && IsPlaced(*object)) bounds.Extend(sphere.Transform(object->GetLocalXform()));
  }
  setBoundingSphere(bounds);
}

KvBoundingBox3D KvGroupObject::ComputeVisibleBoundingBox() const {
  KvBoundingBox3D bounds;
  for (KvSceneObject* object : objects_) {
    if (!object->IsVisible()) continue;
    const auto* group = dynamic_cast<const KvGroupObject*>(object);
    const KvBoundingBox3D box = group ? group->ComputeVisibleBoundingBox() : object->GetBoundingBox();
    bounds.Extend(box.Transform(object->GetLocalXform()));
  }
  return bounds;
}

KvBoundingSphere KvGroupObject::ComputeVisibleBoundingSphere() const {
  KvBoundingSphere bounds;
  for (KvSceneObject* object : objects_) {
    if (!object->IsVisible()) continue;
    const auto* group = dynamic_cast<const KvGroupObject*>(object);
    const KvBoundingSphere sphere = group ? group->ComputeVisibleBoundingSphere() : object->GetBoundingSphere();
    if (sphere.IsValid()) bounds.Extend(sphere.Transform(object->GetLocalXform()));
  }
  return bounds;
}

// Operations that are passed on to all members

void KvGroupObject::SetSceneGraph(KvSceneGraph* graph) {
  KvSceneObject::SetSceneGraph(graph);
  for (KvSceneObject* object : objects_) object->SetSceneGraph(graph);
  for (KvSceneObject* light : lights_) light->SetSceneGraph(graph);
}

void KvGroupObject::SetCurrentState(EObjectState state) {
  KvSceneObject::SetCurrentState(state);
  for (KvSceneObject* object : objects_) object->SetCurrentState(state);
}

void KvGroupObject::Select() {
  KvSceneObject::Select();
  for (KvSceneObject* object : objects_) object->Select();
}

void KvGroupObject::Unselect() {
  KvSceneObject::Unselect();
  for (KvSceneObject* object : objects_) object->Unselect();
}

int32_t KvGroupObject::Init(Graphics::CDevice& device) {
  std::vector<KvSceneObject*> waiting;
  std::ranges::copy_if(objects_, std::back_inserter(waiting),
                       [](const KvSceneObject* object) { return object->IsVisible() && object->GetForceInit(); });
  if (waiting.size() > 1) tbb::parallel_for_each(waiting, [](KvSceneObject* object) { object->PrepareInit(); });
  bool pending = false;
  for (KvSceneObject* object : waiting) {
    const int32_t status = object->Init(device);
    if (status < 0) return status;
    pending |= object->GetForceInit();
  }
  KvSceneObject::Init(device);
  if (pending) SetForceInit(true);  // to be tried again with the next picture
  return 0;
}

int32_t KvGroupObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!IsVisible()) return 0;
  int32_t status = 0;
  for (KvSceneObject* object : objects_) {
    if (!object->IsVisible()) continue;
    status = object->DrawAll(device, transparentPass);
    if (status < 0) break;
  }
  return status;
}

void KvGroupObject::OnBeforeResizeBuffers(Graphics::CDevice& device) {
  KvSceneObject::OnBeforeResizeBuffers(device);
  for (KvSceneObject* object : objects_) object->OnBeforeResizeBuffers(device);
}

int32_t KvGroupObject::Release() {
  bool failed = false;
  for (KvSceneObject* object : objects_) failed |= object->Release() != 0;
  KvSceneObject::Release();
  return failed ? E_FAIL : 0;
}

bool KvGroupObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) {
  GetSceneGraph()->PushMatrix(GetLocalXform());
  for (KvSceneObject* object : objects_) {
    const bool counts =
        (object->IsVisible() || options.ignoreVisibility) && (object->IsPickable() || options.ignorePickability);
    if (!options.restriction && !counts) continue;
    SPickOptions forMember = options;
    if (options.restriction == this) forMember.restriction = object;
    object->pick(ray, camera, hits, forMember);
  }
  GetSceneGraph()->PopMatrix();
  return !hits.IsEmpty() && hits[0].GetHit();
}

void KvGroupObject::Update(KvObservable& sender, EMessage message, void* data) {
  if (message == EMessage::Visibility || message == EMessage::SubObjectChanged) {
    if (GetSceneGraph()) GetSceneGraph()->NotifyObservers(message, this);
  } else {
    KvSceneObject::Update(sender, message, data);
  }
}

// Records

void KvGroupObject::Dump(std::ostream& stream, uint32_t depth) const {
  const std::string indent = getIndent(depth);
  stream << indent << "\n"
         << indent << "-- Gruppenname: " << GetName().toStdString() << "\n"
         << indent << " sichtbar: " << (IsVisible() ? "ja" : "nein") << "\n"
         << indent << "\n";
  if (!objects_.empty()) stream << getIndent(depth + 1) << "\n";
  for (const KvSceneObject* object : objects_) object->Dump(stream, depth + 1);
  for (const KvSceneObject* light : lights_) light->Dump(stream, depth + 1);
}

void KvGroupObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvSceneObject::Serialize(stream);
  stream.Write(GetName());
  stream.Write(static_cast<uint32_t>(objects_.size()));
  for (const KvSceneObject* object : objects_) {
    WriteClassName(stream, *object);
    object->Serialize(stream);
  }
  stream.Write(static_cast<uint32_t>(lights_.size()));
  for (const KvSceneObject* light : lights_) light->Serialize(stream);
}

void KvGroupObject::Serialize(CbStreamReadBinary& stream) {
  CheckNestingDepth(*this, &KvSceneObject::GetFather);
  stream.ReadAndCompareVersion(0);
  KvSceneObject::Serialize(stream);
  SetName(stream.Read<QString>());

  // Members know their place while they are read: nested groups count how deep they are, selected objects enter the
  // selection.
  const auto readMember = [&](std::unique_ptr<KvSceneObject> member) {
    member->SetFather(this);
    member->SetSceneGraph(GetSceneGraph());
    member->Serialize(stream);
    append(std::move(member));
  };
  RemoveAllItems();
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    const auto className = stream.Read<std::string>();
    if (!className.empty()) readMember(CreateByName<KvSceneObject>(className));
  }
  // The names of lights are not stored. Each takes that of the light it replaces, so that composites find theirs again.
  std::vector<QString> names;
  for (const KvSceneObject* light : lights_) names.push_back(light->GetName());
  RemoveAllLights();
  for (uint32_t i = 0, count = stream.Read<uint32_t>(); i < count; ++i) {
    auto light = std::make_unique<KvLightObject>();
    if (i < names.size()) light->SetName(names[i]);
    readMember(std::move(light));
  }
  onMembersRead();
  notifyRegrouped();
}

void KvGroupObject::takeOver(KvGroupObject& read) {
  for (auto from = lights_.begin(), to = read.lights_.begin(); from != lights_.end() && to != read.lights_.end();) {
    (*to++)->SetName((*from++)->GetName());
  }
  RemoveAllItems();
  RemoveAllLights();

  // The record is the one list of what an object keeps of itself.
  QBuffer record;
  record.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(record);
  read.KvSceneObject::Serialize(writer);
  record.reset();
  CbStreamReadBinary reader(record);
  KvSceneObject::Serialize(reader);
  SetName(read.GetName());

  for (KvSceneObjectList* list : {&read.objects_, &read.lights_}) {
    while (!list->empty()) {
      KvSceneObject& member = *list->front();
      read.unlink(member);
      append(std::unique_ptr<KvSceneObject>(&member));
    }
  }
}
