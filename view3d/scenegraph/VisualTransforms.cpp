#include "view3d/scenegraph/VisualTransforms.h"

#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraphHelper.h"

namespace {

CbMatrix4Rf GetWorldOrIdentity(const KvSceneObject* object) { return object ? object->GetWorldXform() : CbMatrix4Rf{}; }

}  // namespace

void KvVisualTransforms::Update(const KvSceneObject* object, uint32_t levels) {
  if (!object) return;
  const KvSceneObject* ancestor = object;
  for (uint32_t level = 0; ancestor && level < levels; ++level) ancestor = ancestor->GetFather();
  entries_.try_emplace(object, SData{true, levels, nullptr, GetWorldOrIdentity(ancestor)});
}

void KvVisualTransforms::Update(const KvSceneObject* object, const Reference& reference) {
  if (!object) return;
  entries_.try_emplace(object,
                       SData{false, KvSceneGraphHelper::c_noLevels, reference, GetWorldOrIdentity(reference.Get())});
}

void KvVisualTransforms::Update(const LevelMap& levels) {
  for (const auto& [object, count] : levels) Update(object, count);
}

void KvVisualTransforms::Update(const ReferenceMap& references) {
  for (const auto& [object, reference] : references) Update(object, reference);
}

void KvVisualTransforms::Update(const KvVisualTransforms& other) {
  if (&other == this) return;
  for (const auto& [object, entry] : other.entries_) entries_.insert_or_assign(object, entry);
}

CbMatrix4Rf KvVisualTransforms::computeCoordTransformLocalToVisual(const KvSceneObject& object, const SData& entry) {
  return entry.isByLevels ? KvSceneGraphHelper::ComputeCoordTransformLocalToOther(&object, entry.levels).first
                          : KvSceneGraphHelper::LocalToOtherMatrix(&object, entry.reference.Get());
}

CbMatrix4Rf KvVisualTransforms::ComputeCoordTransformLocalToWorld(const KvSceneObject& object,
                                                                  const KvSceneObject* other) const {
  const auto found = entries_.find(other ? other : &object);
  if (found == entries_.end()) return object.GetWorldXform();
  return computeCoordTransformLocalToVisual(object, found->second) * found->second.visualToWorld;
}

CbMatrix4Rf KvVisualTransforms::ComputeCoordTransformLocalToWorld(const KvSceneObject& object,
                                                                  const KvVisualTransforms* transforms, bool full,
                                                                  const KvSceneObject* other) {
  if (transforms) return transforms->ComputeCoordTransformLocalToWorld(object, other);
  return full ? CbMatrix4Rf{} : object.GetWorldXform();
}
