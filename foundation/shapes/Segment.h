#pragma once

#include <array>

#include "foundation/math/Vector.h"
#include "foundation/shapes/BoundingSphere.h"

/// An endless line through a point.
struct KvLine {
  CbVector3f point;
  CbVector3f direction;

  CbVector3f GetProjection(const CbVector3f& p) const;  // the nearest point on the line
};

struct KvLineHits {
  int count = 0;                     // 0 to 2; touching counts once
  std::array<CbVector3f, 2> points;  // in the line's direction
};
KvLineHits Intersect(const KvSphere& sphere, const KvLine& line);

/// From a point along a vector to its end.
struct KvSegment {
  CbVector3f origin;
  CbVector3f vector;

  float GetLength() const { return vector.Length(); }
  CbVector3f GetCoordinates(float parameter) const { return origin + vector * parameter; }

  struct SNearest {
    float squaredDistance = 0;
    float parameter = 0;       // on this segment: 0 at its origin, 1 at its end, beyond the ends outside
    float otherParameter = 0;  // on the other one
  };
  /// Where the lines of both segments come nearest to each other. For parallel ones at this segment's origin.
  SNearest SqrDistance(const KvSegment& other) const;
};

/// Where the line meets the side of the cylinder around the segment. The cylinder's ends are open.
KvLineHits Intersect(const KvSegment& axis, float radius, const KvLine& line);
