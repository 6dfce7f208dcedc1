#include "view3d/scenegraph/SceneObject.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "foundation/base/StreamChecks.h"
#include "foundation/graphics/Device.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/render/Material.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/Shader.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/SceneGraph.h"

using Graphics::ETransform;

const CbRTTI KvSceneObject::RTTI{"KvSceneObject", {&KvSceneObjectBase::RTTI}, CreateObject<KvSceneObject>};

namespace {

constexpr const char* c_unknownState = "A scene object has an unknown state.";

bool IsShift(float shift) { return std::abs(shift) > 1.1920929e-7f; }

void WriteIds(CbStreamWriteBinary& stream, const std::vector<uint32_t>& ids) {
  stream.Write(static_cast<uint32_t>(ids.size()));
  stream.WriteArray(ids);
}

std::vector<uint32_t> ReadIds(CbStreamReadBinary& stream) {
  const auto count = stream.Read<uint32_t>();
  return stream.ReadArray<uint32_t>(count);
}

}  // namespace

// Attributes

void KvSceneObject::KvAttributes::SetAttributePriority(uint32_t attribute, EAbsolutePriority priority) {
  switch (priority) {
    case EAbsolutePriority::HighFirst:
      high_.insert(high_.begin(), attribute);
      break;
    case EAbsolutePriority::HighLast:
      high_.push_back(attribute);
      break;
    case EAbsolutePriority::LowFirst:
      low_.insert(low_.begin(), attribute);
      break;
    case EAbsolutePriority::LowLast:
      low_.push_back(attribute);
      break;
  }
}

void KvSceneObject::KvAttributes::SetAttributePriority(uint32_t attribute, ERelativePriority priority,
                                                       uint32_t reference) {
  const bool before = priority == ERelativePriority::Before;
  for (std::vector<uint32_t>* list : {&high_, &low_}) {
    const auto found = std::find(list->begin(), list->end(), reference);
    if (found == list->end()) continue;
    list->insert(before ? found : std::next(found), attribute);
    return;
  }
  // The reference is in neither list, so it is drawn after the high and before the low priorities.
  if (before) {
    high_.push_back(attribute);
  } else {
    low_.insert(low_.begin(), attribute);
  }
}

void KvSceneObject::KvAttributes::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  WriteIds(stream, attributes_);
  stream.Write(int32_t{priorities_});
  WriteIds(stream, high_);
  WriteIds(stream, low_);
}

void KvSceneObject::KvAttributes::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(2);
  attributes_ = ReadIds(stream);
  priorities_ = stream.Read<int32_t>() != 0;
  high_ = ReadIds(stream);
  low_ = ReadIds(stream);
}

KvSceneObject::KvSceneObject()
    : materials_(std::make_unique<KvMaterial[]>(c_stateCount)), renderStates_(std::make_unique<KvRenderStates>()) {
  Observe(transformation_, EMessage::Changed);
}

KvSceneObject::~KvSceneObject() {
  NotifyDestroyed();  // early, while the object is still a KvSceneObject for its observers
  if (list_) father_->forget(*this);
}

// Place in the tree

const KvSceneObject& KvSceneObject::GetRoot() const {
  const KvSceneObject* root = this;
  while (root->father_) root = root->father_;
  return *root;
}

QString KvSceneObject::GetPath() const {
  QString path = "/" + GetName();
  for (const KvGroupObject* father = father_; father; father = father->father_) path.prepend("/" + father->GetName());
  return path;
}

bool KvSceneObject::IsChildOf(const KvGroupObject& group) const {
  const KvGroupObject* father = father_;
  while (father && father != &group) father = father->father_;
  return father != nullptr;
}

KvSceneObject* KvSceneObject::GetNextObject() {
  for (const KvSceneObject* object = this; object->list_; object = object->father_) {
    const auto next = std::next(object->position_);
    if (next != object->list_->end()) return *next;
  }
  return nullptr;
}

KvSceneObject* KvSceneObject::GetObject(const QString& name, KvSceneObject* after) {
  return after != this && GetName() == name ? this : nullptr;
}

KvSceneObject* KvSceneObject::GetObject(const CbRTTI& type, KvSceneObject* after) {
  return after != this && Is(type) ? this : nullptr;
}

bool KvSceneObject::MoveTo(KvGroupObject& group) { return father_ && father_->MoveTo(*this, group); }

void KvSceneObject::MoveToListHead() {
  if (father_) father_->MoveToListHead(*this);
}

void KvSceneObject::MoveToListTail() {
  if (father_) father_->MoveToListTail(*this);
}

// Transformation

void KvSceneObject::SetRotationPivot(const CbVector3f& pivot) {
  transformation_.SetRotationPivot(pivot);
  NotifyObservers(EMessage::RotationPivot);
}

void KvSceneObject::Center() {
  if (!sphere_.IsValid()) ComputeBoundingSphere();
  KvTransformation centred = transformation_;
  centred.SetRotationPivot(sphere_.GetCenter());
  const CbVector3f jump = centred.GetMatrix().GetTranslation() - GetLocalXform().GetTranslation();
  centred.SetTranslation(GetTranslation() - jump);
  transformation_ = centred;  // in one step: observers never see the object in another place
  NotifyObservers(EMessage::RotationPivot);
}

CbMatrix4Rf KvSceneObject::GetWorldXform() const {
  CbMatrix4Rf matrix = GetLocalXform();
  for (const KvGroupObject* father = father_; father; father = father->father_)
    matrix = matrix * father->GetLocalXform();
  return matrix;
}

CbMatrix4Rf KvSceneObject::GetWorldRotation() const {
  CbMatrix4Rf rotation = GetRotation();
  for (const KvGroupObject* father = father_; father; father = father->father_)
    rotation = rotation * father->GetRotation();
  return rotation;
}

CbVector3f KvSceneObject::GetWorldScaling() const {
  CbVector3f scaling = GetScaling();
  for (const KvGroupObject* father = father_; father; father = father->father_)
    scaling = scaling * father->GetScaling();
  return scaling;
}

float KvSceneObject::getRealDistance(const CbVector3f& a, const CbVector3f& b) const {
  const CbMatrix4Rf world = GetWorldXform();
  return (world.TransformPoint(b) - world.TransformPoint(a)).Length();
}

// Visibility and picking

void KvSceneObject::SetVisible(bool visible) {
  if (visible == visible_ && visible == dragVisible_) return;
  visible_ = dragVisible_ = visible;
  if (visible && GetForceInit() && father_) SetForceInit(true);  // groups skip hidden members in Init
  NotifyObservers(EMessage::Visibility);
}

void KvSceneObject::SetVisible(uint32_t attribute, bool visible) {
  const bool changed =
      visible ? invisibleAttributes_.erase(attribute) > 0 : invisibleAttributes_.insert(attribute).second;
  if (changed) NotifyObservers(EMessage::AttributeVisibility);
}

bool KvSceneObject::IsVisibleGlobally() const {
  const KvSceneObject* object = this;
  while (object && object->IsVisible()) object = object->father_;
  return !object;
}

bool KvSceneObject::IsPickable(uint32_t attribute) const {
  const auto entry = pickable_.find(attribute);
  return entry == pickable_.end() || entry->second;
}

bool KvSceneObject::IsPickableGlobally() const {
  const KvSceneObject* object = this;
  while (object && object->IsPickable()) object = object->father_;
  return !object;
}

bool KvSceneObject::pick(const KvRay&, const KvCamera&, KvPickInfoList&, const SPickOptions&) { return false; }

KvRay KvSceneObject::BeginPick(const KvRay& ray) {
  GetSceneGraph()->PushMatrix(GetLocalXform());
  try {
    return ray.Transform(GetSceneGraph()->GetMatrix().GetInverse());
  } catch (const KvExceptionNotInvertible&) {  // squashed flat or scaled to nothing
    return ray;
  }
}

void KvSceneObject::EndPick() { GetSceneGraph()->PopMatrix(); }

bool KvSceneObject::GetPickCoordinate(CbVector3f&, const KvPickInfo&) const { return false; }

bool KvSceneObject::GetPickCoordinateAndNormal(CbVector3f&, CbVector3f&, const KvPickInfo&) const { return false; }

// State and materials

void KvSceneObject::Select() {
  if (IsSelected()) return;
  if (GetSceneGraph()) GetSceneGraph()->addSelectedObject(*this);
  state_ = state_ == eOS_Normal || state_ == eOS_Inactive ? eOS_Selected : eOS_MarkedSelected;
  NotifyObservers(EMessage::Selection);
}

void KvSceneObject::Unselect() {
  if (!IsSelected()) return;
  if (GetSceneGraph()) GetSceneGraph()->removeSelectedObject(*this);
  state_ = state_ == eOS_Selected ? eOS_Normal : eOS_Marked;
  NotifyObservers(EMessage::Selection);
}

void KvSceneObject::SetCurrentState(EObjectState state) { state_ = state; }

const KvMaterial& KvSceneObject::GetMaterial(EObjectState state) const { return materials_[state]; }

KvMaterial& KvSceneObject::GetMaterial(EObjectState state) { return materials_[state]; }

// Bounds

const KvBoundingBox3D& KvSceneObject::GetBoundingBox() {
  if (!box_.IsValid()) ComputeBoundingBox();
  return box_;
}

const KvBoundingSphere& KvSceneObject::GetBoundingSphere() {
  if (!sphere_.IsValid()) ComputeBoundingSphere();
  return sphere_;
}

KvBoundingSphere KvSceneObject::GetWorldBoundingSphere() {
  const KvBoundingSphere& sphere = GetBoundingSphere();
  return sphere.IsValid() ? sphere.Transform(GetWorldXform()) : sphere;
}

void KvSceneObject::ComputeBoundingBox() {
  ComputeBoundingSphere();
  KvBoundingBox3D box;
  if (sphere_.IsValid()) {
    const CbVector3f extent{sphere_.GetRadius(), sphere_.GetRadius(), sphere_.GetRadius()};
    box.Extend(sphere_.GetCenter() - extent);
    box.Extend(sphere_.GetCenter() + extent);
  }
  setBoundingBox(box);
}

void KvSceneObject::ComputeBoundingSphere() { invalidateBoundingSphere(); }

void KvSceneObject::InvalidateBounds() {
  invalidateBoundingBox();
  invalidateBoundingSphere();
  if (father_) father_->InvalidateBounds();
}

void KvSceneObject::setBoundingBox(const KvBoundingBox3D& box) {
  box_ = box;
  boxComputed_ = true;
}

void KvSceneObject::setBoundingSphere(const KvBoundingSphere& sphere) {
  sphere_ = sphere;
  sphereComputed_ = true;
}

void KvSceneObject::invalidateBoundingBox() {
  box_ = {};
  boxComputed_ = false;
}

void KvSceneObject::invalidateBoundingSphere() {
  sphere_ = {};
  sphereComputed_ = false;
}

// Drawing

int32_t KvSceneObject::BeginDraw(Graphics::CDevice& device) {
  GetSceneGraph()->PushMatrix(GetLocalXform());
  device.SetTransform(ETransform::World, GetSceneGraph()->GetMatrix());
  if (IsShift(shift_)) {
    savedProjection_ = device.GetTransform(ETransform::Projection);
    // Adds shift x w to z, and so the shift to the depth.
    device.SetTransform(ETransform::Projection, savedProjection_ * CbMatrix4Rf::CreateTranslation({0, 0, shift_}));
  }
  return 0;
}

int32_t KvSceneObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  return GetForceInit() ? 0 : GetCurrentMaterial().Draw(device, *this, transparentPass);
}

int32_t KvSceneObject::EndDraw(Graphics::CDevice& device) {
  if (IsShift(shift_)) device.SetTransform(ETransform::Projection, savedProjection_);
  GetSceneGraph()->PopMatrix();
  return 0;
}

int32_t KvSceneObject::DrawGeometry(Graphics::CDevice&, uint32_t) { return 0; }

int32_t KvSceneObject::DrawGeometry(Graphics::CDevice& device) {
  if (attributes_.GetAttributeList().empty()) return DrawGeometry(device, 0);
  int32_t status = 0;
  for (const uint32_t attribute : attributes_.GetAttributeList()) {
    status = DrawGeometry(device, attribute);
    if (status < 0) break;
  }
  return status;
}

void KvSceneObject::SetForceInit(bool force) {
  KvSceneObjectBase::SetForceInit(force);
  // Only the request goes upwards: a group's flag must stay set while any member's is.
  if (force && father_) father_->SetForceInit(true);
}

// Dragging

void KvSceneObject::BeginDragging(KvTrackBall& trackBall) {
  if (beingDragged_) EndDragging(trackBall);
  beingDragged_ = true;
  trackBall.SetSceneObject(*this);
}

void KvSceneObject::ContinueDragging(KvTrackBall& trackBall) { trackBall.UpdateObject(*this); }

void KvSceneObject::EndDragging(KvTrackBall&) {
  if (!beingDragged_) return;
  beingDragged_ = false;
  InvalidateBounds();
}

void KvSceneObject::Update(KvObservable& sender, EMessage message, void*) {
  if (message == EMessage::Changed && &sender == &transformation_) {
    if (father_) father_->InvalidateBounds();
    NotifyObservers(EMessage::Moved);
  } else if (message == EMessage::Moved && &sender == father_) {
    NotifyObservers(EMessage::Moved);
  }
}

// Records

std::string KvSceneObject::getIndent(uint32_t depth) {
  std::string indent;
  for (uint32_t i = 1; i < depth; ++i) indent += "| ";
  return depth ? indent + "|" : indent;
}

void KvSceneObject::Dump(std::ostream& stream, uint32_t depth) const {
  static constexpr const char* c_states[] = {"eOS_Normal", "eOS_Selected", "eOS_Inactive"};
  const std::string indent = getIndent(depth);
  const auto yesNo = [](bool value) { return value ? "ja" : "nein"; };

  stream << indent << "\n"
         << indent << "--  Objektname: " << GetName().toStdString() << " "
         << (state_ == eOS_Selected ? "(selektiert)" : "") << "\n"
         << indent << "    Typ:        " << GetClassName() << "\n"
         << indent << "    Status:     " << c_states[std::min<uint32_t>(state_, eOS_Inactive)] << "\n"
         << indent << "    Pickbar:    " << yesNo(IsPickable()) << "\n"
         << indent << "    Sichtbar:   " << yesNo(IsVisible()) << "\n"
         << indent << "    Adresse:    " << static_cast<const void*>(this) << "\n";
  if (!IsVisible()) return;
  const KvMaterial& material = GetMaterial(eOS_Normal);
  for (const auto& [attribute, shader] : material.GetShaderMap()) {
    stream << indent << "    Shader " << attribute << ":\t" << shader->GetClassName() << " (";
    if (const auto property = material.GetProperty(attribute)) {
      stream << "Property: Opazität " << property->GetOpacity();
    } else {
      stream << "Keine Property gesetzt!";
    }
    stream << ")\n";
  }
}

void KvSceneObject::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  KvSceneObjectBase::Serialize(stream);
  stream.Write(static_cast<uint32_t>(state_));
  for (uint32_t i = 0; i < c_stateCount; ++i) materials_[i].Serialize(stream);
  renderStates_->Serialize(stream);
  clipPlanes_.Serialize(stream);
  attributes_.Serialize(stream);
  stream.Write(static_cast<uint32_t>(GetPickability()));
  stream.Write(transformation_);
  stream.Write(int32_t{dragVisible_});
  stream.Write(static_cast<uint32_t>(pickable_.size()));
  for (const auto& [attribute, pickable] : pickable_) {
    stream.Write(attribute);
    stream.Write(int32_t{pickable});
  }
  WriteIds(stream, {invisibleAttributes_.begin(), invisibleAttributes_.end()});
}

void KvSceneObject::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(2);
  Release();  // reading empties the materials, and an object that brings its own effect enters that in Init
  if (version == 2) KvSceneObjectBase::Serialize(stream);
  state_ = ReadAtMost(stream, eOS_MarkedInactive, c_unknownState);
  for (uint32_t i = 0; i < c_stateCount; ++i) materials_[i].Serialize(stream);
  renderStates_->Serialize(stream);
  clipPlanes_.Serialize(stream);
  attributes_.Serialize(stream);
  if (version == 0) stream.Read<uint32_t>();  // not used any more
  SetPickability(ReadAtMost(stream, EPickability::All, c_unknownState));
  transformation_ = stream.Read<KvTransformation>();
  dragVisible_ = stream.Read<int32_t>() != 0;
  pickable_.clear();
  for (auto count = stream.Read<uint32_t>(); count > 0; --count) {
    const auto attribute = stream.Read<uint32_t>();
    pickable_[attribute] = stream.Read<int32_t>() != 0;
  }
  const std::vector<uint32_t> invisible = ReadIds(stream);
  invisibleAttributes_ = {invisible.begin(), invisible.end()};
  if (GetSceneGraph() && IsSelected()) GetSceneGraph()->addSelectedObject(*this);
}
