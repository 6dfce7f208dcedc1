#pragma once

#include <limits>

#include "foundation/math/Matrix4.h"
#include "foundation/shapes/Ray.h"
#include "foundation/shapes/SpatialIndex.h"

namespace Geometry {

/// Ray and distance queries on a model, in the coordinates of its layer ("standing").
class CStandingModel {
 public:
  CStandingModel(const CSpatialIndex& index, const CbMatrix4Rf& pose)
      : index_(index), pose_(pose), inverse_(pose.GetInverse()) {}

  CbVector3f ToStanding(const CbVector3f& p) const { return pose_.TransformPoint(p); }
  CbVector3f DirectionToStanding(const CbVector3f& v) const { return pose_.TransformDirection(v); }
  CbVector3f ToModel(const CbVector3f& p) const { return inverse_.TransformPoint(p); }
  CbVector3f DirectionToModel(const CbVector3f& v) const { return inverse_.TransformDirection(v); }
  const CbMatrix4Rf& GetInverse() const { return inverse_; }

  std::optional<CSpatialIndex::SHit> FindFirstHit(const CbVector3f& from, const CbVector3f& direction) const {
    return index_.FindFirstHit(KvRay{from, direction}.Transform(inverse_));
  }
  std::vector<CSpatialIndex::SHit> FindAllHits(const CbVector3f& from, const CbVector3f& direction) const {
    return index_.FindAllHits(KvRay{from, direction}.Transform(inverse_));
  }
  bool IsNear(const CbVector3f& p, float distance) const {
    return index_.FindNearest(ToModel(p), distance).has_value();
  }
  /// Height of the first surface above a place; infinite when there is none.
  float GetCeiling(float x, float y, float from) const {
    const auto hit = FindFirstHit({x, y, from}, {0, 0, 1});
    return hit ? from + hit->t : std::numeric_limits<float>::infinity();
  }

 private:
  const CSpatialIndex& index_;
  const CbMatrix4Rf pose_, inverse_;
};

}  // namespace Geometry
