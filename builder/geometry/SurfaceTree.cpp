#include "builder/geometry/SurfaceTree.h"

#include <algorithm>
#include <array>
#include <cmath>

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
  Build(0, 0, uint32_t(triangles_.size()));
  balls_.reserve(triangles_.size());
  for (const auto& t : triangles_) {
    const CbVector3f &a = positions_[t[0]], &b = positions_[t[1]], &c = positions_[t[2]], centre = (a + b + c) / 3;
    balls_.push_back({centre, std::sqrt(std::max({(a - centre).SquaredLength(), (b - centre).SquaredLength(),
                                                  (c - centre).SquaredLength()}))});
  }
}

void CSurfaceTree::Build(uint32_t node, uint32_t first, uint32_t count) {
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
  Build(children, first, count / 2);
  Build(children + 1, first + count / 2, count - count / 2);
}

CSurfaceTree::Corners CSurfaceTree::GetCorners(uint32_t triangle, const SPlace& place) const {
  const auto& t = triangles_[triangle];
  return {place.Apply(positions_[t[0]]), place.Apply(positions_[t[1]]), place.Apply(positions_[t[2]])};
}

/// Replaces `best` when these two triangles are nearer to each other.
void CSurfaceTree::Compare(const CSurfaceTree& otherTree, const SPlace& place, uint32_t triangle,
                           uint32_t otherTriangle, bool mayCross, SNearest& best) const {
  const Corners a = GetCorners(triangle, {}), b = otherTree.GetCorners(otherTriangle, place);
  const auto offer = [&](const CbVector3f& onA, const CbVector3f& onB) {
    const float square = (onA - onB).SquaredLength();
    if (square < best.distance * best.distance) best = {std::sqrt(square), onA, onB, triangle, otherTriangle};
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
  if (mayCross && (DoCross(a, b) || DoCross(b, a))) best.distance = 0;
}

std::optional<CSurfaceTree::SNearest> CSurfaceTree::FindNearest(const CSurfaceTree& other, const SPlace& place,
                                                                float limit,
                                                                const std::optional<SNearest>& before) const {
  SNearest best{limit, {}, {}, 0, 0};
  if (triangles_.empty() || other.triangles_.empty()) return std::nullopt;
  if (before) Compare(other, place, before->triangle, before->otherTriangle, true, best);
  const auto squaredGap = [&](const SNode& a, const SNode& b) {
    const CbVector3f way = place.Apply(b.centre) - a.centre;
    const float cosine = std::abs(place.cosine), sine = std::abs(place.sine);
    const float x = std::max(0.0f, std::abs(way.x) - a.half.x - cosine * b.half.x - sine * b.half.y);
    const float y = std::max(0.0f, std::abs(way.y) - a.half.y - sine * b.half.x - cosine * b.half.y);
    const float z = std::max(0.0f, std::abs(way.z) - a.half.z - b.half.z);
    return x * x + y * y + z * z;
  };
  struct SPair {
    uint32_t a, b;
    float gap;
  };
  std::vector<SPair> open{{0, 0, squaredGap(nodes_[0], other.nodes_[0])}};
  while (!open.empty() && best.distance > 0) {
    const SPair pair = open.back();
    open.pop_back();
    if (pair.gap >= best.distance * best.distance) continue;
    const SNode &a = nodes_[pair.a], &b = other.nodes_[pair.b];
    if (a.count > 0 && b.count > 0) {
      for (uint32_t k = b.first; k < b.first + b.count; ++k) {
        const SBall& ball = other.balls_[k];
        const CbVector3f centre = place.Apply(ball.centre);
        for (uint32_t i = a.first; i < a.first + a.count; ++i) {
          const float reach = ball.radius + balls_[i].radius + best.distance;
          if ((centre - balls_[i].centre).SquaredLength() >= reach * reach) continue;
          Compare(other, place, i, k, pair.gap == 0, best);
        }
      }
      continue;
    }
    // The larger one is opened; its nearer child comes first.
    const bool openFirst = b.count > 0 || (a.count == 0 && a.half.SquaredLength() >= b.half.SquaredLength());
    SPair near = openFirst ? SPair{a.first, pair.b, 0} : SPair{pair.a, b.first, 0}, far = near;
    ++(openFirst ? far.a : far.b);
    near.gap = squaredGap(nodes_[near.a], other.nodes_[near.b]);
    far.gap = squaredGap(nodes_[far.a], other.nodes_[far.b]);
    if (far.gap < near.gap) std::swap(near, far);
    open.push_back(far);
    open.push_back(near);
  }
  if (best.distance >= limit) return std::nullopt;
  return best;
}

}  // namespace Geometry
