#pragma once

#include <algorithm>

#include "builder/geometry/Supports.h"

namespace Geometry {

/// The axis of a pillar: straight up to its knee, and from there to its top.
struct SPillarWay {
  /// `end` lies on the surface, whose normal is `outwards`; `ground` is the height of what the pillar stands on.
  SPillarWay(const CbVector3f& end, const CbVector3f& outwards, float ground, const SSupportOptions& options) {
    constexpr float c_neckLength = 1.5f;  // mm; of a sloped pillar, along the surface's normal
    constexpr float c_ballSize = 1.3f;    // in parts of the thickness at the model
    const float depth = options.penetrationDepth, room = end.z - ground;
    top = knee = end + CbVector3f{0, 0, depth};
    if (options.type == ESupportType::SlopedCrossPillar && outwards.z < -0.1f) {
      top = end - outwards * depth;
      knee = end + outwards * std::min(c_neckLength, room / 3);
    } else if (options.type == ESupportType::CrossPillarWithSphere && room > options.thicknessAtModel * c_ballSize) {
      ballRadius = options.thicknessAtModel * c_ballSize / 2;
      top = knee = end + outwards * (ballRadius - depth);
    }
  }

  CbVector3f knee, top;  // the same unless it is sloped
  float ballRadius = 0;  // around the top
};

}  // namespace Geometry
