#include "view3d/csg/CSGProduct.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/base/StreamChecks.h"
#include "view3d/csg/ClipPatchObject.h"
#include "view3d/objects/GlyphObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvCSGProduct::RTTI{"KvCSGProduct", {&KvGroupObject::RTTI}, CreateObject<KvCSGProduct>};

namespace {

/// Whether the caller of a pick wants to hear of this hit.
bool IsWanted(const KvPickInfo& hit, const SPickOptions& options) {
  using EPickability = KvSceneObject::EPickability;
  const KvSceneObject& object = *hit.GetSceneObject();
  if (options.restriction && options.restriction != &object) return false;
  if (!options.ignoreVisibility && !object.IsVisible()) return false;
  const EPickability otherSide = hit.IsFrontFace() ? EPickability::BackFaces : EPickability::FrontFaces;
  return options.ignorePickability ||
         (object.IsPickable() && object.IsPickable(hit.GetAttribute()) && object.GetPickability() != otherSide);
}

/// Takes from one member's hits those where the ray crosses its surface. A ray through an edge or a corner hits all the
/// triangles there: that is one crossing, or none when they face both ways and the ray only touches the member.
void AppendCrossings(KvPickInfoList hits, KvPickInfoList& crossings) {
  constexpr float c_samePlace = 1e-5f;  // of the distance
  hits.Sort();
  for (auto first = hits.begin(); first != hits.end();) {
    const float limit = (*first)->GetDistance() * (1 + c_samePlace);
    const bool isFrontFace = (*first)->IsFrontFace();
    const auto end = std::find_if(first + 1, hits.end(), [&](const auto& hit) { return hit->GetDistance() > limit; });
    if (std::all_of(first, end, [&](const auto& hit) { return hit->IsFrontFace() == isFrontFace; })) {
      crossings.Append(std::move(*first));
    }
    first = end;
  }
}

}  // namespace

KvCSGProduct::KvCSGProduct() {
  SetName("csg product");
  addOwnedPart(effect_);
}

// Members

void KvCSGProduct::onMemberAdded(KvSceneObject& member) {
  if (!member.IsKindOf(KvTriangulationObject::RTTI) || member.IsKindOf(KvGlyphObject::RTTI)) return;
  states_[&member] = ECSGState::Uncomplemented;
  applyObjectListChanges();
}

void KvCSGProduct::onMemberRemoved(KvSceneObject& member) {
  if (states_.erase(&member)) applyObjectListChanges();
}

void KvCSGProduct::SetComplemented(KvTriangulationObject& member, bool complemented) {
  SetCSGState(member, complemented ? ECSGState::Complemented : ECSGState::Uncomplemented);
  applyObjectListChanges();
}

int KvCSGProduct::IsComplemented(const KvSceneObject& object) const {
  return static_cast<int>(GetCSGState(object)) & c_complemented;
}

bool KvCSGProduct::IsAdded(const KvSceneObject& object, int complemented) const {
  return Exists(object) && IsComplemented(object) == complemented;
}

void KvCSGProduct::SetCSGState(const KvSceneObject& member, ECSGState state) {
  if (member.GetFather() == this) states_[&member] = state;
}

KvCSGProduct::ECSGState KvCSGProduct::GetCSGState(const KvSceneObject& member) const {
  const auto found = states_.find(&member);
  return found == states_.end() ? ECSGState::Plain : found->second;
}

KvTriangulationObject* KvCSGProduct::asSolid(KvSceneObject* member) const {
  const bool takesPart = static_cast<uint32_t>(GetCSGState(*member)) & static_cast<uint32_t>(ECSGState::Uncomplemented);
  return takesPart ? dynamic_cast<KvTriangulationObject*>(member) : nullptr;
}

void KvCSGProduct::applyObjectListChanges() {
  std::vector<KvTriangulationObject*> wanted;
  size_t heldCount = 0;
  for (KvSceneObject* const member : GetObjectList()) {
    KvTriangulationObject* const solid = asSolid(member);
    if (!solid || !(solid->IsVisible() || ignoresVisibility_)) continue;
    wanted.push_back(solid);
    heldCount += effect_.IsAdded(*solid, IsComplemented(*solid));
  }
  // When any object has to go, all do: so the effect forgets that it was an open one.
  const std::vector<KvTriangulationObject*> lists[] = {effect_.GetObjectList(false), effect_.GetObjectList(true)};
  if (heldCount != lists[0].size() + lists[1].size()) {
    for (const auto& list : lists) {
      for (KvTriangulationObject* const object : list) effect_.RemoveObject(*object);
    }
  }
  for (KvTriangulationObject* const solid : wanted) {
    const bool complemented = IsComplemented(*solid);
    const bool isAuxiliary = effect_.IsAuxiliaryAdded(*solid, false) || effect_.IsAuxiliaryAdded(*solid, true);
    if (!isAuxiliary && !effect_.IsAdded(*solid, complemented)) effect_.AddObject(*solid, complemented);
  }
}

void KvCSGProduct::takeBackShownMembers() {
  const auto isListed = [&](const KvSceneObject& member, bool complemented) {
    return effect_.IsAdded(member, complemented) || effect_.IsAuxiliaryAdded(member, complemented);
  };
  const bool isAnyMissing = std::ranges::any_of(GetObjectList(), [&](KvSceneObject* member) {
    return member->IsVisible() && asSolid(member) && !isListed(*member, false) && !isListed(*member, true);
  });
  if (isAnyMissing) applyObjectListChanges();
}

// Drawing

int32_t KvCSGProduct::Init(Graphics::CDevice& device) {
  applyObjectListChanges();
  return KvGroupObject::Init(device);
}

int32_t KvCSGProduct::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!isEnabled_) return KvGroupObject::Draw(device, transparentPass);
  takeBackShownMembers();
  effect_.SetTranparentPass(transparentPass);
  effect_.DrawShader(device, nullptr, 0, nullptr);
  int32_t status = 0;
  for (KvSceneObject* const member : GetObjectList()) {
    if (!member->IsVisible() || asSolid(member)) continue;
    status = member->DrawAll(device, transparentPass);
    if (status < 0) break;
  }
  return status;
}

// Picking

bool KvCSGProduct::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits, const SPickOptions& options) {
  if (!isEnabled_ || !isPickingEnabled_) return KvGroupObject::pick(ray, camera, hits, options);
  GetSceneGraph()->PushMatrix(GetLocalXform());
  const bool isWhole = options.restriction == this;
  SPickOptions forMember = options;
  for (KvSceneObject* const member : GetObjectList()) {
    const bool counts =
        (member->IsVisible() || options.ignoreVisibility) && (member->IsPickable() || options.ignorePickability);
    if (asSolid(member) || (!options.restriction && !counts)) continue;
    if (isWhole) forMember.restriction = member;
    member->pick(ray, camera, hits, forMember);
  }
  if (isWhole) forMember.restriction = nullptr;
  if (!forMember.restriction || asSolid(forMember.restriction)) pickSolid(ray, camera, hits, forMember);
  GetSceneGraph()->PopMatrix();
  return !hits.IsEmpty() && hits[0].GetHit();
}

/// Follows the ray through the members as the effect's stencil does. All that shape the solid count for that, also
/// those whose own hits the caller does not want.
void KvCSGProduct::pickSolid(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                             const SPickOptions& options) {
  takeBackShownMembers();
  bool isInvisible = true, isOpaque = true;
  effect_.CheckVisibilityAndOpacityOfCSGProduct(isInvisible, isOpaque, true);
  if (isInvisible && !options.ignoreVisibility) return;

  KvPickInfoList crossings;
  uint32_t uncomplementedCount = 0;
  for (KvSceneObject* const member : GetObjectList()) {
    if (!asSolid(member)) continue;
    const bool cutsUnseen = effect_.IsAutoAdjustVisibilityOfComplementedObjectsSet() && effect_.IsAdded(*member, true);
    const bool ignoresVisibility = options.ignoreVisibility || (!member->IsVisible() && cutsUnseen);
    if (!member->IsVisible() && !ignoresVisibility) continue;
    KvPickInfoList own;
    member->pick(ray, camera, own, {.ignorePickability = true, .ignoreVisibility = ignoresVisibility});
    AppendCrossings(std::move(own), crossings);
    // A patch and the object that it closes are one solid.
    const KvSceneObject* const clipped = KvClipPatchObject::FindClippedObject(*member);
    const bool closesMember = clipped && GetCSGState(*clipped) == ECSGState::Uncomplemented;
    if (!IsComplemented(*member) && !closesMember) ++uncomplementedCount;
  }
  if (effect_.GetIsNumberOfUncomplementedObjectsFixed()) {
    uncomplementedCount = std::min(uncomplementedCount, effect_.GetFixedNumberOfUncomplementedObjects());
  }
  GetSceneGraph()->ConsiderClippingPlanes(camera, crossings);

  int64_t count = 0;  // uncomplemented members around the ray's point, less the complemented ones
  for (std::unique_ptr<KvPickInfo>& hit : crossings.Sort()) {
    if (!hit->GetHit()) continue;
    const bool enters = hit->IsFrontFace() != bool(IsComplemented(*hit->GetSceneObject()));
    const int64_t countWithin = enters ? ++count : count--;
    if (countWithin == uncomplementedCount && IsWanted(*hit, options)) hits.Append(std::move(hit));
  }
}

// Stored form

void KvCSGProduct::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  KvGroupObject::Serialize(stream);
  stream.Write(int32_t{isEnabled_});
  stream.Write(int32_t{isPickingEnabled_});
  stream.Write(ignoresVisibility_);
  for (const KvSceneObject* const member : GetObjectList()) stream.Write(static_cast<uint32_t>(GetCSGState(*member)));
  const bool isNumberFixed = effect_.GetIsNumberOfUncomplementedObjectsFixed();
  stream.Write(isNumberFixed);
  stream.Write(isNumberFixed ? effect_.GetFixedNumberOfUncomplementedObjects() : 0u);
  stream.Write(effect_.IsAutoDetectOpenUncomplementedObjectsSet());
}

void KvCSGProduct::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(1);
  KvGroupObject::Serialize(stream);
  isEnabled_ = stream.Read<int32_t>() != 0;
  isPickingEnabled_ = stream.Read<int32_t>() != 0;
  ignoresVisibility_ = stream.Read<bool>();
  for (const KvSceneObject* const member : GetObjectList()) {
    states_[member] = ReadAtMost(stream, ECSGState::Complemented, "A member of a CSG product has an unknown state.");
  }
  const bool isNumberFixed = stream.Read<bool>();
  effect_.SetFixedNumberOfUncomplementedObjects(isNumberFixed, stream.Read<uint32_t>());
  if (version >= 1 && stream.Read<bool>()) effect_.SetAutoDetectOpenUncomplementedObjects(true);

  // The members came before these settings. Added anew, they are also checked for holes.
  for (KvTriangulationObject* const object : effect_.GetObjectList(false)) effect_.RemoveObject(*object);
  applyObjectListChanges();
}
