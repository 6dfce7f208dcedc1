#include "builder/geometry/SurfaceTree.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Ray.h"

namespace Geometry {
namespace {

void FindNearestOnSegments(const CbVector3f& p, const CbVector3f& u, const CbVector3f& q, const CbVector3f& v,
                           CbVector3f& onFirst, CbVector3f& onSecond) {
  const CbVector3f r = p - q;
  const float a = Dot(u, u), e = Dot(v, v), f = Dot(v, r), c = Dot(u, r), b = Dot(u, v), determinant = a * e - b * b;
  float s = determinant > 1e-12f * a * e ? std::clamp((b * f - c * e) / determinant, 0.0f, 1.0f) : 0.0f;
  float t = e > 0 ? (b * s + f) / e : 0;
  if (t < 0 || t > 1) {
    t = std::clamp(t, 0.0f, 1.0f);
    s = a > 0 ? std::clamp((b * t - c) / a, 0.0f, 1.0f) : 0;
  }
  onFirst = p + u * s;
  onSecond = q + v * t;
}

bool DoCross(const std::array<CbVector3f, 3>& edges, const std::array<CbVector3f, 3>& face) {
  for (size_t k = 0; k < 3; ++k) {
    const auto hit = Intersect({edges[k], edges[(k + 1) % 3] - edges[k]}, face[0], face[1], face[2]);
    if (hit && hit->t <= 1) return true;
  }
  return false;
}

}  // namespace

CSurfaceTree::CSurfaceTree(std::vector<CbVector3f> positions, std::vector<CTriangulation::Triangle> triangles)
    : positions_(std::move(positions)), triangles_(std::move(triangles)) {
  nodes_.reserve(triangles_.size());
  nodes_.emplace_back();
  build(0, 0, uint32_t(triangles_.size()));
  balls_.reserve(triangles_.size());
  for (const auto& t : triangles_) {
    const CbVector3f &a = positions_[t[0]], &b = positions_[t[1]], &c = positions_[t[2]], centre = (a + b + c) / 3;
    balls_.push_back({centre, std::sqrt(std::max({(a - centre).SquaredLength(), (b - centre).SquaredLength(),
                                                  (c - centre).SquaredLength()}))});
  }
}

void CSurfaceTree::build(uint32_t node, uint32_t first, uint32_t count) {
  KvBoundingBox3D box;
  for (uint32_t i = first; i < first + count; ++i)
    for (uint32_t corner : triangles_[i]) box.Extend(positions_[corner]);
  nodes_[node] = {box.GetCenter(), box.GetSize() / 2, first, count};
  if (count <= 4) return;

  const CbVector3f size = box.GetSize();
  const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
  const auto place = [&](const CTriangulation::Triangle& t) {
    return positions_[t[0]][axis] + positions_[t[1]][axis] + positions_[t[2]][axis];
  };
  const auto begin = triangles_.begin() + first;
  std::nth_element(begin, begin + count / 2, begin + count,
                   [&](const auto& a, const auto& b) { return place(a) < place(b); });
  const uint32_t children = uint32_t(nodes_.size());
  nodes_.resize(children + 2);
  nodes_[node].first = children;
  nodes_[node].count = 0;
  build(children, first, count / 2);
  build(children + 1, first + count / 2, count - count / 2);
}

CSurfaceTree::Corners CSurfaceTree::getCorners(uint32_t triangle, const SPlace& place) const {
  const auto& t = triangles_[triangle];
  return {place.Apply(positions_[t[0]]), place.Apply(positions_[t[1]]), place.Apply(positions_[t[2]])};
}

CSurfaceTree::SNearest CSurfaceTree::Measure(const CSurfaceTree& otherTree, const SPlace& place,
                                             const Pair& pair) const {
  const Corners a = getCorners(pair[0], {}), b = otherTree.getCorners(pair[1], place);
  SNearest best{};
  float least = std::numeric_limits<float>::infinity();
  const auto offer = [&](const CbVector3f& onA, const CbVector3f& onB) {
    const float square = (onA - onB).SquaredLength();
    if (square >= least) return;
    least = square;
    best = {0, onA, onB, pair};
  };
  for (size_t k = 0; k < 3; ++k) {
    offer(a[k], FindNearestOnTriangle(a[k], b[0], b[1], b[2]).ToCartesian(b[0], b[1], b[2]));
    offer(FindNearestOnTriangle(b[k], a[0], a[1], a[2]).ToCartesian(a[0], a[1], a[2]), b[k]);
    for (size_t l = 0; l < 3; ++l) {
      CbVector3f onA, onB;
      FindNearestOnSegments(a[k], a[(k + 1) % 3] - a[k], b[l], b[(l + 1) % 3] - b[l], onA, onB);
      offer(onA, onB);
    }
  }
  const SBall &ballA = balls_[pair[0]], &ballB = otherTree.balls_[pair[1]];
  const float reach = ballA.radius + ballB.radius;
  const bool mayCross = (place.Apply(ballB.centre) - ballA.centre).SquaredLength() < reach * reach;
  if (!mayCross || !(DoCross(a, b) || DoCross(b, a))) best.distance = std::sqrt(least);
  return best;
}

template <class Visit>
void CSurfaceTree::visitClose(const CSurfaceTree& other, const SPlace& place, const float& limit, Visit&& visit) const {
  if (triangles_.empty() || other.triangles_.empty()) return;
  const float cosine = std::abs(place.cosine), sine = std::abs(place.sine);
  std::vector<Pair> open{{0, 0}};  // of nodes
  while (!open.empty()) {
    const SNode &a = nodes_[open.back()[0]], &b = other.nodes_[open.back()[1]];
    const auto [indexA, indexB] = open.back();
    open.pop_back();
    const CbVector3f way = place.Apply(b.centre) - a.centre;
    const float x = std::max(0.0f, std::abs(way.x) - a.half.x - cosine * b.half.x - sine * b.half.y);
    const float y = std::max(0.0f, std::abs(way.y) - a.half.y - sine * b.half.x - cosine * b.half.y);
    const float z = std::max(0.0f, std::abs(way.z) - a.half.z - b.half.z);
    if (x * x + y * y + z * z >= limit * limit) continue;
    if (a.count > 0 && b.count > 0) {
      for (uint32_t k = b.first; k < b.first + b.count; ++k) {
        const SBall& ball = other.balls_[k];
        const CbVector3f centre = place.Apply(ball.centre);
        const Corners corners = other.getCorners(k, place);
        for (uint32_t i = a.first; i < a.first + a.count; ++i) {
          // Quick tests first: ball to ball, then ball to triangle.
          const SBall& own = balls_[i];
          const float reach = own.radius + limit;
          if ((centre - own.centre).SquaredLength() >= (reach + ball.radius) * (reach + ball.radius)) continue;
          const CbVector3f onOther = FindNearestOnTriangle(own.centre, corners[0], corners[1], corners[2])
                                         .ToCartesian(corners[0], corners[1], corners[2]);
          if ((onOther - own.centre).SquaredLength() >= reach * reach) continue;
          const SNearest nearest = Measure(other, place, {i, k});
          if (nearest.distance < limit) visit(nearest);
        }
      }
    } else if (b.count > 0 || (a.count == 0 && a.half.SquaredLength() >= b.half.SquaredLength())) {
      open.push_back({a.first, indexB});
      open.push_back({a.first + 1, indexB});
    } else {
      open.push_back({indexA, b.first});
      open.push_back({indexA, b.first + 1});
    }
  }
}

std::vector<CSurfaceTree::SNearest> CSurfaceTree::FindClose(const CSurfaceTree& other, const SPlace& place,
                                                            float limit) const {
  std::vector<SNearest> result;
  visitClose(other, place, limit, [&](const SNearest& nearest) { result.push_back(nearest); });
  std::ranges::stable_sort(result, {}, &SNearest::distance);
  return result;
}

float CSurfaceTree::FindDistance(const CSurfaceTree& other, const SPlace& place, float limit) const {
  visitClose(other, place, limit, [&](const SNearest& nearest) { limit = nearest.distance; });
  return limit;
}

}  // namespace Geometry
