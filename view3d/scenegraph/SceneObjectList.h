#pragma once

#include <list>

#include "foundation/shapes/BoundingSphere.h"

class KvSceneObject;
struct CbRTTI;

/// Scene objects that belong to someone else: a selection, or what a search found.
class KvSceneObjectList : public std::list<KvSceneObject*> {
 public:
  using std::list<KvSceneObject*>::list;

  /// Around all members that have one, in world coordinates; else invalid.
  KvBoundingSphere GetBoundingSphere() const;

  /// The first member that is of the type, or of a type derived from it unless exact is set.
  KvSceneObject* GetFirstInstanceOf(const CbRTTI& type, bool exact) const;
  /// The same from a position on, which then stands on the member found, or at the end.
  KvSceneObject* GetInstanceOf(const CbRTTI& type, const_iterator& position, bool exact) const;
};
