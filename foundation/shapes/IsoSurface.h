#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// Numbers on the nodes of a regular grid, x fastest.
struct SGrid {
  std::array<uint32_t, 3> size{};
  CbVector3f origin;
  float step = 1;
  std::vector<float> values;

  size_t Index(uint32_t x, uint32_t y, uint32_t z) const { return (size_t(z) * size[1] + y) * size[0] + x; }
  CbVector3f Position(uint32_t x, uint32_t y, uint32_t z) const {
    return origin + CbVector3f{float(x), float(y), float(z)} * step;
  }
};

/// The closed surface around the negative values. The outermost nodes have to be positive.
CTriangulation MakeIsoSurface(const SGrid&);

}  // namespace Geometry
