#pragma once

#include <array>
#include <cstdint>

#include "foundation/base/Observable.h"
#include "foundation/math/Vector.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
class KvClipPlaneObject;
class KvSceneObject;

namespace Graphics {
class CDevice;
}

/// By which planes a scene object is cut in the picture: two slots, of which effects use the first that is occupied.
/// The planes are borrowed; one that is destroyed leaves its slot empty.
class KvClipPlaneAttributes final {
 public:
  static constexpr uint32_t c_slotCount = 2;

  explicit KvClipPlaneAttributes(KvSceneObject& owner) : owner_(owner) {}
  KvClipPlaneAttributes(const KvClipPlaneAttributes&) = default;
  /// Takes the planes and the offset; the owner stays.
  KvClipPlaneAttributes& operator=(const KvClipPlaneAttributes& other);
  /// The owners do not count.
  bool operator==(const KvClipPlaneAttributes& other) const;
  /// Whether these are two records, equal or not.
  bool operator!=(const KvClipPlaneAttributes& other) const { return this != &other; }

  /// Into the first empty slot. Does nothing when there is none or the plane has one already.
  void AddClipPlane(KvClipPlaneObject& plane);
  /// The other plane keeps its slot.
  void RemoveClipPlane(KvClipPlaneObject& plane);
  bool HasClipPlanes() const { return planes_[0] || planes_[1]; }
  bool HasClipPlane(uint32_t slot) const { return bool(planes_.at(slot)); }
  /// The slot's plane as programs take it, see KvClipPlaneObject::GetPlaneTransform. The equation stays as it is for an
  /// empty slot, and when the owner's scene does not allow clipping.
  void GetClipPlane(const Graphics::CDevice& device, CbVector4f& equation, uint32_t slot) const;

  /// Moves the cut against the plane's normal: a positive offset leaves more of the object.
  float GetClipOffset() const { return clipOffset_; }
  void SetClipOffset(float offset) { clipOffset_ = offset; }

  /// Only the offset is stored; reading empties both slots.
  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);

 private:
  KvSceneObject& owner_;
  std::array<KvObservablePointerWeak<KvClipPlaneObject>, c_slotCount> planes_;
  float clipOffset_ = 0;
};
