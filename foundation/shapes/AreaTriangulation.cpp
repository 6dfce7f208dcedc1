#include "foundation/shapes/AreaTriangulation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <queue>
#include <unordered_map>

#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/Triangulation.h"

namespace Geometry {
namespace {

using Edge = std::array<uint32_t, 2>;
using Ring = std::vector<uint32_t>;
using Triangle = std::array<uint32_t, 3>;

constexpr uint64_t Key(uint32_t a, uint32_t b) { return uint64_t(a) << 32 | b; }

/// All tests run in double over float coordinates, so they are as good as exact for solids of this program's size.
class CPlane {
 public:
  explicit CPlane(std::span<const CbVector2f> points) : points_(points) {}

  double X(uint32_t a) const { return points_[a].x; }
  double Y(uint32_t a) const { return points_[a].y; }
  bool IsSamePlace(uint32_t a, uint32_t b) const { return points_[a] == points_[b]; }
  /// Twice the area of a, b, c; positive when they turn left.
  double Turn(uint32_t a, uint32_t b, uint32_t c) const {
    return (X(b) - X(a)) * (Y(c) - Y(a)) - (Y(b) - Y(a)) * (X(c) - X(a));
  }
  double SquaredDistance(uint32_t a, uint32_t b) const {
    return (X(b) - X(a)) * (X(b) - X(a)) + (Y(b) - Y(a)) * (Y(b) - Y(a));
  }
  double Area(const Ring& ring) const {
    double sum = 0;
    for (size_t i = 1; i + 1 < ring.size(); ++i) sum += Turn(ring[0], ring[i], ring[i + 1]);
    return sum;
  }
  bool Contains(const Ring& ring, uint32_t p) const {
    bool inside = false;
    for (size_t i = 0, j = ring.size() - 1; i < ring.size(); j = i++) {
      const uint32_t a = ring[i], b = ring[j];
      if ((Y(a) > Y(p)) != (Y(b) > Y(p)) && X(p) < (X(b) - X(a)) * (Y(p) - Y(a)) / (Y(b) - Y(a)) + X(a))
        inside = !inside;
    }
    return inside;
  }
  /// The way clockwise around `v` from the direction of `from` to that of `to`; a full turn when they are the same.
  double ClockwiseAngle(uint32_t v, uint32_t from, uint32_t to) const {
    const double angle = std::atan2(Y(from) - Y(v), X(from) - X(v)) - std::atan2(Y(to) - Y(v), X(to) - X(v));
    return angle > 0 ? angle : angle + 2 * std::numbers::pi;
  }

 private:
  std::span<const CbVector2f> points_;
};

/// An edge there and back again encloses nothing.
void RemoveOppositeEdges(std::vector<Edge>& edges) {
  std::unordered_map<uint64_t, int> balance;
  const auto at = [&](const Edge& e) -> int& { return balance[Key(std::min(e[0], e[1]), std::max(e[0], e[1]))]; };
  for (const Edge& e : edges) at(e) += e[0] < e[1] ? 1 : -1;
  std::erase_if(edges, [&](const Edge& e) {
    const int direction = e[0] < e[1] ? 1 : -1;
    int& left = at(e);
    if (e[0] == e[1] || left * direction <= 0) return true;
    left -= direction;
    return false;
  });
}

/// The closed lines made of the edges. Where several meet in a point, each goes on along its own piece of the area.
std::vector<Ring> TraceRings(const CPlane& plane, std::vector<Edge> edges) {
  std::sort(edges.begin(), edges.end());
  std::vector<bool> taken(edges.size());
  const auto takeNext = [&](const Edge& e) {
    size_t best = edges.size();
    double bestAngle = std::numeric_limits<double>::infinity();
    for (size_t i = std::lower_bound(edges.begin(), edges.end(), Edge{e[1], 0}) - edges.begin();
         i < edges.size() && edges[i][0] == e[1]; ++i) {
      if (taken[i]) continue;
      const double angle = plane.ClockwiseAngle(e[1], e[0], edges[i][1]);
      if (angle < bestAngle) bestAngle = angle, best = i;
    }
    if (best < edges.size()) taken[best] = true;
    return best;
  };
  std::vector<size_t> next(edges.size());
  for (size_t i = 0; i < edges.size(); ++i) next[i] = takeNext(edges[i]);

  std::vector<Ring> rings;
  std::vector<bool> visited(edges.size());
  for (size_t start = 0; start < edges.size(); ++start) {
    Ring ring;
    for (size_t i = start; i < edges.size() && !visited[i]; i = next[i]) {
      visited[i] = true;
      ring.push_back(edges[i][0]);
    }
    if (ring.size() > 2) rings.push_back(std::move(ring));
  }
  return rings;
}

/// The place in the border from where a straight line reaches the hole's leftmost point without crossing anything.
size_t FindBridge(const CPlane& plane, const Ring& border, uint32_t hole) {
  const double hx = plane.X(hole), hy = plane.Y(hole);
  const size_t n = border.size();

  // The nearest edge to the left, and the end of it that is farther away.
  size_t best = n;
  double qx = -std::numeric_limits<double>::infinity();
  for (size_t i = 0; i < n; ++i) {
    const uint32_t a = border[i], b = border[(i + 1) % n];
    if (hy > plane.Y(a) || hy < plane.Y(b) || plane.Y(a) == plane.Y(b)) continue;
    const double x = plane.X(a) + (hy - plane.Y(a)) * (plane.X(b) - plane.X(a)) / (plane.Y(b) - plane.Y(a));
    if (x > hx || x <= qx) continue;
    qx = x;
    best = plane.X(a) < plane.X(b) ? i : (i + 1) % n;
  }
  if (best == n) {  // crossing borders: any place will do
    const auto nearest = std::min_element(border.begin(), border.end(), [&](uint32_t a, uint32_t b) {
      return plane.SquaredDistance(a, hole) < plane.SquaredDistance(b, hole);
    });
    return nearest - border.begin();
  }

  // Corners between that line and the end hide it; the one seen at the smallest angle is free.
  const auto isOpenTowardsHole = [&](size_t i) {
    const uint32_t before = border[(i + n - 1) % n], at = border[i], after = border[(i + 1) % n];
    return plane.Turn(before, at, after) > 0 ? plane.Turn(at, after, hole) >= 0 && plane.Turn(before, at, hole) >= 0
                                             : plane.Turn(at, after, hole) > 0 || plane.Turn(before, at, hole) > 0;
  };
  const double mx = plane.X(border[best]), my = plane.Y(border[best]);
  const double side = my < hy ? 1 : -1;
  const auto isBetween = [&](double x, double y) {  // inside the triangle of the hole, (qx, hy) and (mx, my)
    const auto turn = [&](double ax, double ay, double bx, double by) {
      return side * ((bx - ax) * (y - ay) - (by - ay) * (x - ax));
    };
    return turn(hx, hy, qx, hy) >= 0 && turn(qx, hy, mx, my) >= 0 && turn(mx, my, hx, hy) >= 0;
  };
  double bestSlope = std::numeric_limits<double>::infinity();
  size_t found = best;
  for (size_t i = 0; i < n; ++i) {
    const double x = plane.X(border[i]), y = plane.Y(border[i]);
    if (x >= hx || x < std::min(mx, qx) || (!isBetween(x, y) && !plane.IsSamePlace(border[i], border[best]))) continue;
    const double slope = std::abs(hy - y) / (hx - x);
    if (isOpenTowardsHole(i) && (slope < bestSlope || (slope == bestSlope && x > plane.X(border[found]))))
      found = i, bestSlope = slope;
  }
  return found;
}

/// One border for each piece of the area, with its holes spliced in by an edge there and back.
std::vector<Ring> JoinHolesToBorders(const CPlane& plane, std::vector<Ring> rings) {
  struct SBorder {
    Ring ring;
    double area;
    std::vector<Ring> holes;
  };
  std::vector<SBorder> borders;
  std::vector<Ring> holes, result;
  for (Ring& ring : rings) {
    const double area = plane.Area(ring);
    if (area > 0)
      borders.push_back({std::move(ring), area, {}});
    else
      holes.push_back(std::move(ring));
  }
  std::sort(borders.begin(), borders.end(), [](const SBorder& a, const SBorder& b) { return a.area < b.area; });
  const auto left = [&](uint32_t a, uint32_t b) { return plane.X(a) < plane.X(b); };
  for (Ring& hole : holes) {
    std::rotate(hole.begin(), std::min_element(hole.begin(), hole.end(), left), hole.end());
    const double area = -plane.Area(hole);
    const auto around = std::find_if(borders.begin(), borders.end(), [&](const SBorder& border) {
      return border.area > area && plane.Contains(border.ring, hole[0]);
    });
    if (around != borders.end())
      around->holes.push_back(std::move(hole));
    else
      result.push_back(std::move(hole));  // inside out
  }
  for (SBorder& border : borders) {
    std::sort(border.holes.begin(), border.holes.end(), [&](const Ring& a, const Ring& b) { return left(a[0], b[0]); });
    for (Ring& hole : border.holes) {
      const size_t at = FindBridge(plane, border.ring, hole[0]);
      hole.push_back(hole[0]);
      hole.push_back(border.ring[at]);
      border.ring.insert(border.ring.begin() + at + 1, hole.begin(), hole.end());
    }
    result.push_back(std::move(border.ring));
  }
  return result;
}

/// Cuts corners off a ring, the best shaped first, until nothing is left.
class CEarClipper {
 public:
  CEarClipper(const CPlane& plane, const Ring& ring, std::vector<Triangle>& triangles)
      : plane_(plane),
        ring_(ring),
        triangles_(triangles),
        previous_(ring.size()),
        next_(ring.size()),
        round_(ring.size()) {
    const uint32_t n = uint32_t(ring.size());
    for (uint32_t i = 0; i < n; ++i) previous_[i] = (i + n - 1) % n, next_[i] = (i + 1) % n;
    for (uint32_t i = 0; i < n; ++i)
      if (getTurn(i) <= 0) reflex_.push_back(i);
    for (uint32_t i = 0; i < n; ++i) judge(i);
  }

  void Run() {
    for (size_t left = ring_.size(); left > 3; --left) clip(takeBest());
    const uint32_t last = findAnyLeft();
    triangles_.push_back({ring_[previous_[last]], ring_[last], ring_[next_[last]]});
  }

 private:
  struct SEar {
    double quality;
    uint32_t node, round;
    bool operator<(const SEar& other) const {
      return quality != other.quality ? quality < other.quality : node > other.node;
    }
  };

  double getTurn(uint32_t i) const { return plane_.Turn(ring_[previous_[i]], ring_[i], ring_[next_[i]]); }
  bool isGone(uint32_t i) const { return next_[i] == c_none; }
  uint32_t findAnyLeft() const {
    uint32_t i = 0;
    while (isGone(i)) ++i;
    return i;
  }
  double getQuality(uint32_t i) const {
    const uint32_t a = ring_[previous_[i]], b = ring_[i], c = ring_[next_[i]];
    const double sides = plane_.SquaredDistance(a, b) + plane_.SquaredDistance(b, c) + plane_.SquaredDistance(c, a);
    return sides > 0 ? plane_.Turn(a, b, c) / sides : 0;
  }

  void judge(uint32_t i) {
    ++round_[i];
    const uint32_t a = ring_[previous_[i]], b = ring_[i], c = ring_[next_[i]];
    if (plane_.Turn(a, b, c) <= 0) return;
    const double left = std::min({plane_.X(a), plane_.X(b), plane_.X(c)});
    const double right = std::max({plane_.X(a), plane_.X(b), plane_.X(c)});
    for (size_t k = 0; k < reflex_.size(); ++k) {
      const uint32_t node = reflex_[k];
      if (isGone(node) || getTurn(node) > 0) {  // reflex corners only ever become fewer
        reflex_[k--] = reflex_.back();
        reflex_.pop_back();
        continue;
      }
      const uint32_t p = ring_[node];
      if (plane_.X(p) < left || plane_.X(p) > right) continue;
      if (plane_.Turn(a, b, p) < 0 || plane_.Turn(b, c, p) < 0 || plane_.Turn(c, a, p) < 0) continue;
      if (plane_.IsSamePlace(p, a) || plane_.IsSamePlace(p, b) || plane_.IsSamePlace(p, c)) continue;
      return;
    }
    ears_.push({getQuality(i), i, round_[i]});
  }

  uint32_t takeBest() {
    while (!ears_.empty()) {
      const SEar ear = ears_.top();
      ears_.pop();
      if (!isGone(ear.node) && ear.round == round_[ear.node]) return ear.node;
    }
    // Only a ring that crosses or touches itself gets here. The solid has to be closed all the same.
    uint32_t best = findAnyLeft();
    for (uint32_t i = next_[best], first = best; i != first; i = next_[i])
      if (getQuality(i) > getQuality(best)) best = i;
    return best;
  }

  void clip(uint32_t i) {
    const uint32_t before = previous_[i], after = next_[i];
    triangles_.push_back({ring_[before], ring_[i], ring_[after]});
    next_[before] = after;
    previous_[after] = before;
    next_[i] = c_none;
    judge(before);
    judge(after);
  }

  const CPlane& plane_;
  const Ring& ring_;
  std::vector<Triangle>& triangles_;
  std::vector<uint32_t> previous_, next_, round_, reflex_;
  std::priority_queue<SEar> ears_;
};

/// Turns edges between two triangles while that makes their smallest angle wider (Delaunay).
class CEdgeFlipper {
 public:
  CEdgeFlipper(const CPlane& plane, std::vector<Triangle>& triangles) : plane_(plane), triangles_(triangles) {
    for (uint32_t t = 0; t < triangles.size(); ++t)
      for (int k = 0; k < 3; ++k) {
        const auto [place, isNew] = owner_.try_emplace(Key(triangles[t][k], triangles[t][(k + 1) % 3]), t);
        if (!isNew) place->second = c_none;  // two borders in the same place
        open_.push_back({triangles[t][k], triangles[t][(k + 1) % 3]});
      }
  }

  void Run() {
    for (size_t steps = 20 * triangles_.size(); steps && !open_.empty(); --steps) {
      const Edge edge = open_.back();
      open_.pop_back();
      flip(edge[0], edge[1]);
    }
  }

 private:
  uint32_t findOwner(uint32_t a, uint32_t b) const {
    const auto found = owner_.find(Key(a, b));
    return found == owner_.end() ? c_none : found->second;
  }
  static uint32_t getOpposite(const Triangle& t, uint32_t a, uint32_t b) {
    return t[0] != a && t[0] != b ? t[0] : t[1] != a && t[1] != b ? t[1] : t[2];
  }
  bool isInCircle(uint32_t a, uint32_t b, uint32_t c, uint32_t p) const {
    const double ax = plane_.X(a) - plane_.X(p), ay = plane_.Y(a) - plane_.Y(p);
    const double bx = plane_.X(b) - plane_.X(p), by = plane_.Y(b) - plane_.Y(p);
    const double cx = plane_.X(c) - plane_.X(p), cy = plane_.Y(c) - plane_.Y(p);
    const double aa = ax * ax + ay * ay, bb = bx * bx + by * by, cc = cx * cx + cy * cy;
    const double determinant = ax * (by * cc - bb * cy) - ay * (bx * cc - bb * cx) + aa * (bx * cy - by * cx);
    return determinant > 1e-9 * (aa + bb + cc) * (aa + bb + cc);
  }

  void flip(uint32_t a, uint32_t b) {
    const uint32_t left = findOwner(a, b), right = findOwner(b, a);
    if (left == c_none || right == c_none || left == right) return;
    const uint32_t c = getOpposite(triangles_[left], a, b), d = getOpposite(triangles_[right], a, b);
    if (c == d || owner_.contains(Key(c, d)) || owner_.contains(Key(d, c))) return;
    if (plane_.Turn(c, d, b) <= 0 || plane_.Turn(d, c, a) <= 0) return;
    const bool isFlat = plane_.Turn(a, b, c) <= 0 || plane_.Turn(b, a, d) <= 0;
    if (!isFlat && !isInCircle(a, b, c, d)) return;
    owner_.erase(Key(a, b));
    owner_.erase(Key(b, a));
    triangles_[left] = {c, d, b};
    triangles_[right] = {d, c, a};
    owner_[Key(c, d)] = owner_[Key(d, b)] = owner_[Key(b, c)] = left;
    owner_[Key(d, c)] = owner_[Key(c, a)] = owner_[Key(a, d)] = right;
    for (const Edge& edge : {Edge{d, b}, Edge{b, c}, Edge{c, a}, Edge{a, d}}) open_.push_back(edge);
  }

  const CPlane& plane_;
  std::vector<Triangle>& triangles_;
  std::unordered_map<uint64_t, uint32_t> owner_;
  std::vector<Edge> open_;
};

}  // namespace

std::vector<Edge> DirectBorders(std::span<const CbVector2f> points, const std::vector<Ring>& lines) {
  const CPlane plane(points);
  std::vector<double> areas;
  std::vector<KvBoundingBox3D> boxes;
  for (const Ring& line : lines) {
    areas.push_back(plane.Area(line));
    KvBoundingBox3D& box = boxes.emplace_back();
    for (uint32_t p : line) box.Extend({points[p].x, points[p].y, 0});
  }
  const auto isHole = [&](size_t index) {
    const Ring& line = lines[index];
    bool result = false;
    for (size_t i = 0; i < lines.size(); ++i) {
      if (i == index || std::abs(areas[i]) <= std::abs(areas[index]) || !boxes[i].Intersects(boxes[index])) continue;
      // The corners vote, since some may touch the other line.
      const auto inside = std::ranges::count_if(line, [&](uint32_t p) { return plane.Contains(lines[i], p); });
      if (2 * inside > std::ssize(line)) result = !result;
    }
    return result;
  };
  std::vector<Edge> edges;
  for (size_t i = 0; i < lines.size(); ++i) {
    const bool isReversed = isHole(i) != (areas[i] < 0);
    for (size_t k = 0; k < lines[i].size(); ++k) {
      const uint32_t a = lines[i][k], b = lines[i][(k + 1) % lines[i].size()];
      edges.push_back(isReversed ? Edge{b, a} : Edge{a, b});
    }
  }
  return edges;
}

std::vector<Triangle> TriangulateArea(std::span<const CbVector2f> points, std::vector<Edge> edges) {
  const CPlane plane(points);
  RemoveOppositeEdges(edges);
  std::vector<Triangle> triangles;
  for (Ring& ring : JoinHolesToBorders(plane, TraceRings(plane, std::move(edges)))) {
    const size_t first = triangles.size();
    const bool isInsideOut = plane.Area(ring) < 0;
    if (isInsideOut) std::reverse(ring.begin(), ring.end());
    CEarClipper(plane, ring, triangles).Run();
    if (isInsideOut)
      for (size_t i = first; i < triangles.size(); ++i) std::swap(triangles[i][1], triangles[i][2]);
  }
  CEdgeFlipper(plane, triangles).Run();
  return triangles;
}

}  // namespace Geometry
