#include "view3d/markers/BoxObject.h"

#include <algorithm>

#include "foundation/math/Pi.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"

const CbRTTI KvBoxObject::RTTI{"KvBoxObject", {&KvGroupObject::RTTI}, CreateObject<KvBoxObject>};

namespace {

bool HoldsBox(const KvGroupObject& group) {
  KvSceneObjectList boxes;
  group.CollectObjects(KvBoxObject::RTTI, boxes);
  return !boxes.empty();
}

}  // namespace

KvBoxObject::KvBoxObject(EBoundsMode mode) : mode_(mode) {
  constexpr KvColorRGBA c_lightColor = KvColorRGBA::ConvertToUInt32(0.6f, 0.6f, 0.6f, 1);
  addOwnLight({0, 0, 1}, c_lightColor).SetCameraLight(true);
  addOwnLight({0, 0, -1}, c_lightColor);
  for (auto& property : properties_) property = MakeDiffuseProperty(KvColorRGBA::c_WHITE);
}

void KvBoxObject::AddObject(KvSceneObject& object) {
  std::erase_if(measured_, [](const auto& other) { return !other; });
  measured_.emplace_back(&object);
  InvalidateBounds();
}

void KvBoxObject::RemoveObject(KvSceneObject& object) {
  const auto found = std::ranges::find(measured_, &object, &KvObservablePointerWeak<KvSceneObject>::Get);
  if (found != measured_.end()) measured_.erase(found);
  InvalidateBounds();
}

void KvBoxObject::SetMinBoundingBox(const KvBoundingBox3D& box) {
  minimumBox_ = box;
  InvalidateBounds();
}

bool KvBoxObject::determines(const KvSceneObject& object, std::set<const KvBoxObject*>& asked) const {
  if (&object == this) return true;
  const auto isDetermined = [&](const auto& part) { return part && determines(*part, asked); };
  const auto* const box = dynamic_cast<const KvBoxObject*>(&object);
  if (box && !asked.insert(box).second) return false;
  const auto* const group = dynamic_cast<const KvGroupObject*>(&object);
  return (box && std::ranges::any_of(box->measured_, isDetermined)) ||
         (group && std::ranges::any_of(group->GetObjectList(), isDetermined));
}

KvBoundingBox3D KvBoxObject::measure(KvSceneObject& object, bool withoutBoxes) const {
  const bool onlyVisible = mode_ == EBoundsMode::VisibleObjects;
  const bool isLeftOut = withoutBoxes && object.IsKindOf(KvBoxObject::RTTI);
  if (isLeftOut || (onlyVisible && !object.IsVisible())) return {};
  const auto* const group = dynamic_cast<const KvGroupObject*>(&object);
  KvBoundingBox3D box;
  if (group && withoutBoxes && HoldsBox(*group)) {
    for (KvSceneObject* const member : group->GetObjectList()) box.Extend(measure(*member, true));
  } else {
    box = group && onlyVisible ? group->ComputeVisibleBoundingBox() : object.GetBoundingBox();
  }
  return box.Transform(object.GetLocalXform());
}

void KvBoxObject::ComputeBoundingBox() {
  KvBoundingBox3D box;
  for (const auto& object : measured_) {
    if (!object) continue;
    // Boxes that measured their own or each other's markers would grow with every picture.
    std::set<const KvBoxObject*> asked;
    box.Extend(measure(*object, determines(*object, asked)));
  }
  hasObjects_ = box.IsValid();
  if (minimumBox_.IsValid()) {
    const CbVector3f centre = box.GetCenter(), half = minimumBox_.GetSize() / 2;
    box.Extend(KvBoundingBox3D(centre - half, centre + half));
  }
  setBoundingBox(box);
}

void KvBoxObject::ComputeBoundingSphere() {
  const KvBoundingBox3D& box = GetBoundingBox();
  setBoundingSphere(box.IsValid() ? KvBoundingSphere(box.GetCenter(), box.GetRadius()) : KvBoundingSphere());
}

void KvBoxObject::useProperty(KvSceneObject& marker, uint32_t attribute, ESide side) const {
  for (const EObjectState state : {eOS_Normal, eOS_Selected})
    marker.GetMaterial(state).SetProperty(attribute, getProperty(side));
}

KvBoundingBox3D KvBoxObject::measureForMarkers() {
  ComputeBoundingBox();
  const bool isShown = getBoundingBox().IsValid() && (hasObjects_ || isVisibleWithoutObjects_);
  return isShown ? getBoundingBox().Inflate(inflateFactor_) : KvBoundingBox3D();
}

CbMatrix4Rf KvBoxObject::getSideFrame(ESide side, const KvBoundingBox3D& box) const {
  constexpr CbVector3f c_x{1, 0, 0}, c_y{0, 1, 0}, c_z{0, 0, 1};
  const auto turn = CbMatrix4Rf::CreateRotation;
  const auto moveTo = [&](const CbVector3f& outwards) {
    return CbMatrix4Rf::CreateTranslation(box.GetCenter() + outwards * box.GetSize() / 2);
  };
  const CbMatrix4Rf upright = turn(c_x, c_pi / 2);
  switch (side) {
    case ESide::Top:
      return turn(c_x + c_y, c_pi) * moveTo(c_z);
    case ESide::Bottom:
      return turn(c_z, -c_pi) * moveTo(-c_z);
    case ESide::Front:
      return upright * turn(c_z, c_pi / 2) * turn(c_y, tilt_) * moveTo(-c_x);
    case ESide::Back:
      return turn(c_y, -c_pi / 2) * upright * turn(c_y, -tilt_) * moveTo(c_x);
    case ESide::Left:
      return upright * turn(c_z, c_pi) * turn(c_x, -tilt_) * moveTo(-c_y);
    case ESide::Right:
      return upright * turn(c_x, tilt_) * moveTo(c_y);
  }
  return {};
}
