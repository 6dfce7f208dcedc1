#include "view3d/scenegraph/SceneObjectList.h"

#include <algorithm>

#include "view3d/scenegraph/SceneObject.h"

KvBoundingSphere KvSceneObjectList::GetBoundingSphere() const {
  if (empty()) return {};
  if (size() == 1) return front()->GetWorldBoundingSphere();

  CbVector3f centre;
  for (KvSceneObject* object : *this) {
    centre += object->GetWorldXform().TransformPoint(object->GetBoundingSphere().GetCenter());
  }
  KvBoundingSphere sphere(centre / static_cast<float>(size()), 0);
  for (KvSceneObject* object : *this) {
    const KvBoundingSphere member = object->GetWorldBoundingSphere();
    if (member.IsValid()) sphere.Extend(member);
  }
  return sphere;
}

KvSceneObject* KvSceneObjectList::GetFirstInstanceOf(const CbRTTI& type, bool exact) const {
  const_iterator position = begin();
  return GetInstanceOf(type, position, exact);
}

KvSceneObject* KvSceneObjectList::GetInstanceOf(const CbRTTI& type, const_iterator& position, bool exact) const {
  position = std::find_if(
      position, end(), [&](const KvSceneObject* object) { return exact ? object->Is(type) : object->IsKindOf(type); });
  return position == end() ? nullptr : *position;
}
