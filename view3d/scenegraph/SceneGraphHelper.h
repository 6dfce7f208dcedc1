#pragma once

#include <cstdint>
#include <utility>

#include "foundation/math/Matrix4.h"

class KvSceneObject;

/// Transformations between the coordinates of scene objects.
class KvSceneGraphHelper {
 public:
  static constexpr uint32_t c_noLevels = 0xFFFFFFFF;

  /// Into the coordinates of the ancestor that many levels up, or into the world when there are fewer; with the number
  /// of local transformations that went into it. For no object: the identity and c_noLevels.
  static std::pair<CbMatrix4Rf, uint32_t> ComputeCoordTransformLocalToOther(const KvSceneObject* object,
                                                                            uint32_t levels);
  /// Into the coordinates of another object, or into the world when there is none or it is squashed flat. The flag is
  /// true when the other one is neither the object itself, nor an ancestor, nor null.
  static std::pair<CbMatrix4Rf, bool> ComputeCoordTransformLocalToOther(const KvSceneObject* object,
                                                                        const KvSceneObject* other);
  static CbMatrix4Rf LocalToOtherMatrix(const KvSceneObject* object, const KvSceneObject* other) {
    return ComputeCoordTransformLocalToOther(object, other).first;
  }
  /// The object itself for a count of 0 or 1, its father for 2, and so on up to the topmost group.
  static const KvSceneObject* GetParentFrom(const KvSceneObject* object, uint32_t count);
};
