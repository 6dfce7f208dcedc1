#pragma once

#include "foundation/base/Color.h"
#include "foundation/math/Vector.h"

namespace Kv3DView {

/// Colours as constant blocks take them: red, green, blue, alpha from 0 to 1.
inline CbVector4f RGBAToVector4(KvColorRGBA color) {
  const std::array<float, 4> f = color.GetFloats();
  return {f[0], f[1], f[2], f[3]};
}
inline CbVector3f RGBToVector3(KvColorRGBA color) { return RGBAToVector4(color).GetXYZ(); }

/// Brings the length of a range of values to 1. An empty range counts as a tiny one.
inline float GetRangeScale(float min, float max) {
  constexpr float c_tiny = 1e-20f;
  return 1 / (max == min ? c_tiny : max - min);
}

}  // namespace Kv3DView
