#pragma once

#include "foundation/base/StreamBinary.h"
#include "foundation/math/Vector.h"

/// By which planes a scene object is cut. The library has no clip-plane objects yet, so nothing is: effects get the
/// zero plane, which keeps every point. The offset is part of stored scenes.
class KvClipPlaneAttributes {
 public:
  bool HasClipPlanes() const { return false; }
  CbVector4f GetClipPlane() const { return {0, 0, 0, 0}; }
  float GetClipOffset() const { return clipOffset_; }
  void SetClipOffset(float offset) { clipOffset_ = offset; }
  bool operator==(const KvClipPlaneAttributes&) const = default;

  void Serialize(CbStreamWriteBinary& stream) const {
    stream.WriteVersion(0);
    stream.Write(clipOffset_);
  }
  void Serialize(CbStreamReadBinary& stream) {
    stream.ReadAndCompareVersion(0);
    clipOffset_ = stream.Read<float>();
  }

 private:
  float clipOffset_ = 0;
};
