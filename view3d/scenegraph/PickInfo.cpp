#include "view3d/scenegraph/PickInfo.h"

#include <ostream>

#include "view3d/scenegraph/GroupObject.h"

const CbRTTI KvPickInfo::RTTI{"KvPickInfo", {}, nullptr, CloneObject<KvPickInfo>};

namespace {

std::unique_ptr<KvPickInfo> Clone(const KvPickInfo& info) {
  // Every clone function returns an object of the type it belongs to.
  return std::unique_ptr<KvPickInfo>(dynamic_cast<KvPickInfo*>(info.GetRTTI().clone(info).release()));
}

bool IsMember(const KvSceneObjectList& objects, const KvSceneObject& object) {
  return std::ranges::any_of(objects, [&](const KvSceneObject* member) {
    const auto* group = dynamic_cast<const KvGroupObject*>(member);
    return member == &object || (group && object.IsChildOf(*group));
  });
}

}  // namespace

// One result

void KvPickInfo::SetSceneObject(KvSceneObject* object) {
  if (object == object_) return;
  if (object_) Unobserve(*object_, EMessage::Destroyed);
  object_ = object;
  if (object_) Observe(*object_, EMessage::Destroyed);
}

void KvPickInfo::Update(KvObservable&, EMessage, void*) { Reset(); }

void KvPickInfo::Reset() { KvPickInfo::operator=({}); }

void KvPickInfo::Dump(std::ostream& stream) const {
  if (!hit_ || !object_) return;
  stream << "Pick-Informationen:\n\t" << static_cast<const void*>(object_)
         << "\n\tSzenenobjekt: " << object_->GetName().toStdString() << "\n\tDistanz: " << distance_
         << "\n\tAttribut: " << attribute_ << '\n';
  CbVector3f point;
  if (object_->GetPickCoordinate(point, *this)) {
    stream << "\tKoordinate: [" << point.x << ' ' << point.y << ' ' << point.z << "]\n\n";
  }
}

// Choosing

bool KvPickInfoQuery::IsSelecting(const KvPickInfo& info) const {
  const KvSceneObject* object = info.GetSceneObject();
  if (!info.GetHit() || !object) return false;
  if (!object->IsVisible() && !filter_.ignoreVisibility) return false;
  if (!object->IsPickable() && !filter_.ignorePickability) return false;
  if (filter_.object && object != filter_.object) return false;
  if (filter_.type && !object->IsKindOf(*filter_.type)) return false;
  if (filter_.flags & (info.IsFrontFace() ? BackFaces : FrontFaces)) return false;
  return !filter_.objects || IsMember(*filter_.objects, *object);
}

// All results

KvPickInfoList& KvPickInfoList::operator=(const KvPickInfoList& other) {
  if (this == &other) return *this;
  for (const auto& info : other.infos_) infos_.push_back(Clone(*info));
  stamp_ = other.stamp_;
  return *this;
}

KvPickInfoList& KvPickInfoList::Sort() {
  const auto key = [](const std::unique_ptr<KvPickInfo>& info) {
    const KvSceneObject* object = info->GetSceneObject();  // null when it was destroyed since
    return info->GetDistance() + (object ? object->GetPickOffset() : 0);
  };
  std::ranges::stable_sort(infos_, {}, key);
  return *this;
}

uint32_t KvPickInfoList::Select(const KvPickInfoQuery& query, KvPickInfoList& target) const {
  const size_t count = infos_.size();  // the target may be this list
  for (size_t i = 0; i < count; ++i) {
    if (query.IsSelecting(*infos_[i])) target.infos_.push_back(Clone(*infos_[i]));
  }
  return target.Sort().GetCount();
}

uint32_t KvPickInfoList::SelectOne(const KvPickInfoQuery& query, KvPickInfo*& info) const {
  const auto found = std::ranges::find_if(infos_, [&](const auto& each) { return query.IsSelecting(*each); });
  info = found == infos_.end() ? nullptr : found->get();
  return info ? 1 : 0;
}
