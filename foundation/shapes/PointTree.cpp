#include "foundation/shapes/PointTree.h"

#include <algorithm>
#include <numeric>

#include "foundation/shapes/BoundingBox3D.h"

namespace Geometry {

CPointTree::CPointTree(std::span<const CbVector3f> points)
    : points_(points), order_(points.size()), axes_(points.size()) {
  std::iota(order_.begin(), order_.end(), 0);
  build(0, uint32_t(points.size()));
}

void CPointTree::build(uint32_t begin, uint32_t end) {
  if (end - begin < 2) return;
  KvBoundingBox3D box;
  for (uint32_t i = begin; i < end; ++i) box.Extend(points_[order_[i]]);
  const CbVector3f size = box.GetSize();
  const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
  const uint32_t middle = begin + (end - begin) / 2;
  std::nth_element(order_.begin() + begin, order_.begin() + middle, order_.begin() + end,
                   [&](uint32_t a, uint32_t b) { return points_[a][axis] < points_[b][axis]; });
  axes_[middle] = uint8_t(axis);
  build(begin, middle);
  build(middle + 1, end);
}

void CPointTree::FindNearest(const CbVector3f& place, size_t count, std::vector<SNeighbour>& result) const {
  result.clear();
  if (count > 0) search(0, uint32_t(order_.size()), place, count, result);
  std::sort_heap(result.begin(), result.end());
}

void CPointTree::search(uint32_t begin, uint32_t end, const CbVector3f& place, size_t count,
                        std::vector<SNeighbour>& heap) const {
  if (begin == end) return;
  const uint32_t middle = begin + (end - begin) / 2, point = order_[middle];
  const SNeighbour found{(points_[point] - place).SquaredLength(), point};
  if (heap.size() < count) {
    heap.push_back(found);
    std::push_heap(heap.begin(), heap.end());
  } else if (found < heap.front()) {
    std::pop_heap(heap.begin(), heap.end());
    heap.back() = found;
    std::push_heap(heap.begin(), heap.end());
  }
  const float offset = place[axes_[middle]] - points_[point][axes_[middle]];
  std::pair near{begin, middle}, far{middle + 1, end};
  if (offset >= 0) std::swap(near, far);
  search(near.first, near.second, place, count, heap);
  if (heap.size() < count || offset * offset < heap.front().squaredDistance) {
    search(far.first, far.second, place, count, heap);
  }
}

}  // namespace Geometry
