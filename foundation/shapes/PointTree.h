#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/math/Vector.h"

namespace Geometry {

/// Finds the nearest of many points. Refers to them, never changes, and serves all threads.
class CPointTree {
 public:
  struct SNeighbour {
    float squaredDistance;
    uint32_t point;
    bool operator<(const SNeighbour& o) const {
      return squaredDistance != o.squaredDistance ? squaredDistance < o.squaredDistance : point < o.point;
    }
  };

  explicit CPointTree(std::span<const CbVector3f> points);
  /// The `count` nearest ones, or all when there are fewer, nearest first.
  void FindNearest(const CbVector3f& place, size_t count, std::vector<SNeighbour>& result) const;

 private:
  void build(uint32_t begin, uint32_t end);
  void search(uint32_t begin, uint32_t end, const CbVector3f& place, size_t count, std::vector<SNeighbour>& heap) const;

  std::span<const CbVector3f> points_;
  std::vector<uint32_t> order_;  // the middle of each range splits the others, along the axis noted for it
  std::vector<uint8_t> axes_;
};

}  // namespace Geometry
