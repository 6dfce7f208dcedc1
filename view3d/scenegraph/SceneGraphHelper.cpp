#include "view3d/scenegraph/SceneGraphHelper.h"

#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/InverseOrIdentity.h"

std::pair<CbMatrix4Rf, uint32_t> KvSceneGraphHelper::ComputeCoordTransformLocalToOther(const KvSceneObject* object,
                                                                                       uint32_t levels) {
  if (!object) return {{}, c_noLevels};
  CbMatrix4Rf matrix;
  uint32_t count = 0;
  for (; object && count < levels; object = object->GetFather(), ++count) matrix = matrix * object->GetLocalXform();
  return {matrix, count};
}

std::pair<CbMatrix4Rf, bool> KvSceneGraphHelper::ComputeCoordTransformLocalToOther(const KvSceneObject* object,
                                                                                   const KvSceneObject* other) {
  CbMatrix4Rf matrix;
  for (; object && object != other; object = object->GetFather()) matrix = matrix * object->GetLocalXform();
  if (object == other) return {matrix, false};
  return {matrix * GetInverseOrIdentity(other->GetWorldXform()), true};
}

const KvSceneObject* KvSceneGraphHelper::GetParentFrom(const KvSceneObject* object, uint32_t count) {
  for (; object && object->GetFather() && count > 1; --count) object = object->GetFather();
  return object;
}
