#include "view3d/scenegraph/SceneObjectList.h"

#include <algorithm>
#include <vector>

#include "view3d/scenegraph/SceneObject.h"

KvBoundingSphere KvSceneObjectList::GetBoundingSphere() const {
  std::vector<KvBoundingSphere> members;
  CbVector3f centre;
  for (KvSceneObject* object : *this) {
    const KvBoundingSphere sphere = object->GetWorldBoundingSphere();
    if (!sphere.IsValid()) continue;
    members.push_back(sphere);
    centre += sphere.GetCenter();
  }
  if (members.size() < 2) return members.empty() ? KvBoundingSphere() : members.front();

  KvBoundingSphere around(centre / static_cast<float>(members.size()), 0);
  for (const KvBoundingSphere& sphere : members) around.Extend(sphere);
  return around;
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
