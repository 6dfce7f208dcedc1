#pragma once

#include <cstdint>

struct CbRTTI;
class KvSceneObject;
class KvSceneObjectList;

/// Which objects a pick ray is tested against. By default: all that are visible and pickable.
struct SPickOptions {
  KvSceneObject* restriction = nullptr;  ///< only this object, with all its members when it is a group
  bool ignorePickability = false;
  bool ignoreVisibility = false;
};

/// Which results of a pick count. By default: hits on visible, pickable objects.
struct SPickFilter {
  const KvSceneObject* object = nullptr;
  const CbRTTI* type = nullptr;
  const KvSceneObjectList* objects = nullptr;  ///< these, and the members of groups among them at any depth
  uint32_t flags = 0;                          ///< of KvPickInfoQuery::EFilterFlags
  bool ignorePickability = false;
  bool ignoreVisibility = false;
};
