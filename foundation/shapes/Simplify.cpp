#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

#include "foundation/math/Vector3d.h"
#include "foundation/shapes/DerivedMesh.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace Geometry {
namespace {

/// The sum of squared distances to planes, as a function of the point: p A p + 2 b p + c.
struct SQuadric {
  double xx = 0, yy = 0, zz = 0, xy = 0, yz = 0, zx = 0;
  CbVector3d b{};
  double c = 0;

  static SQuadric FromPlane(const CbVector3d& n, const CbVector3d& through, double weight) {
    const double d = -Dot(n, through);
    return {n.x * n.x * weight, n.y * n.y * weight, n.z * n.z * weight, n.x * n.y * weight,
            n.y * n.z * weight, n.z * n.x * weight, n * (d * weight),   d * d * weight};
  }
  static SQuadric FromPoint(const CbVector3d& p, double weight) {
    return {weight, weight, weight, 0, 0, 0, p * -weight, Dot(p, p) * weight};
  }
  void operator+=(const SQuadric& o) {
    xx += o.xx, yy += o.yy, zz += o.zz, xy += o.xy, yz += o.yz, zx += o.zx;
    b = b + o.b;
    c += o.c;
  }
  double At(const CbVector3d& p) const {
    return xx * p.x * p.x + yy * p.y * p.y + zz * p.z * p.z + 2 * (xy * p.x * p.y + yz * p.y * p.z + zx * p.z * p.x) +
           2 * Dot(b, p) + c;
  }
  /// The best point; the fallback when the planes don't determine one.
  CbVector3d FindMinimum(const CbVector3d& fallback) const {
    const CbVector3d r0{xx, xy, zx}, r1{xy, yy, yz}, r2{zx, yz, zz};
    const double determinant = Dot(r0, Cross(r1, r2)), trace = xx + yy + zz;
    if (!(std::abs(determinant) > 1e-12 * trace * trace * trace)) return fallback;
    return (Cross(r1, r2) * b.x + Cross(r2, r0) * b.y + Cross(r0, r1) * b.z) * (-1 / determinant);
  }
};

/// An edge that might go. `round` tells whether one of its ends has changed since.
struct SCandidate {
  uint32_t a, b, round;
};

/// Hands out the cheapest candidate first, taking costs within an eighth of each other as equal. Most candidates are
/// out of date when their turn comes; keeping them all in exact order would take most of the time.
class CCandidates {
 public:
  void Add(const SCandidate& candidate, float cost) {
    // The bits of numbers that are not negative are in the order of the numbers.
    const size_t index = cost > 0 ? std::bit_cast<uint32_t>(cost) >> c_ignoredBits : 0;
    classes_[index].candidates.push_back(candidate);
    cheapest_ = std::min(cheapest_, index);
  }
  std::optional<SCandidate> Take() {
    for (; cheapest_ < classes_.size(); ++cheapest_) {
      auto& [candidates, taken] = classes_[cheapest_];
      if (taken < candidates.size()) return candidates[taken++];
      candidates.clear();
      taken = 0;
    }
    return {};
  }

 private:
  static constexpr int c_ignoredBits = 20;  // the exponent and three bits are left
  struct SClass {
    std::vector<SCandidate> candidates;
    size_t taken = 0;
  };

  std::vector<SClass> classes_{size_t{1} << (31 - c_ignoredBits)};
  size_t cheapest_ = 0;  // all classes before it are empty
};

/// Collapses the edge whose loss changes the surface least, again and again.
class CSimplifier {
 public:
  explicit CSimplifier(const CTriangulation& mesh)
      : triangles_(mesh.GetTriangles().begin(), mesh.GetTriangles().end()),
        first_(mesh.GetVertexCount(), c_none),
        next_(3 * triangles_.size()),
        quadrics_(mesh.GetVertexCount()),
        rounds_(mesh.GetVertexCount()),
        marks_(mesh.GetVertexCount()),
        count_(mesh.GetTriangleCount()) {
    for (const CbVector3f& p : mesh.GetPositions()) positions_.emplace_back(p);
    for (uint32_t corner = 0; corner < next_.size(); ++corner) link(corner);
    for (uint32_t t = 0; t < triangles_.size(); ++t) addTriangleQuadric(t);
    addBorders();
  }

  void Run(uint32_t target) {
    uint32_t before;
    do {  // edges refused once may be free after their surroundings have changed
      before = count_;
      for (uint32_t t = 0; t < triangles_.size(); ++t)
        for (int k = 0; k < 3 && !isGone(t); ++k)
          if (const uint32_t a = triangles_[t][k], b = triangles_[t][(k + 1) % 3]; a < b || isBorder_[a]) judge(a, b);
      for (std::optional<SCandidate> edge; count_ > target && (edge = candidates_.Take());)
        if (edge->round == rounds_[edge->a] + rounds_[edge->b]) collapse(*edge);
    } while (count_ > target && count_ < before);
  }

  CTriangulation GetResult(const CTriangulation& source) const {
    std::vector<uint32_t> numbers(positions_.size(), c_none), triangleOrigins;
    std::vector<CbVector3f> positions;
    std::vector<SVertexOrigin> vertexOrigins;
    std::vector<CTriangulation::Triangle> triangles;
    for (uint32_t t = 0; t < triangles_.size(); ++t) {
      if (isGone(t)) continue;
      CTriangulation::Triangle triangle = triangles_[t];
      for (uint32_t& vertex : triangle) {
        uint32_t& number = numbers[vertex];
        if (number == c_none) {
          const CbVector3d& p = positions_[vertex];
          number = uint32_t(positions.size());
          positions.push_back({float(p.x), float(p.y), float(p.z)});
          vertexOrigins.push_back({vertex, vertex, 0});
        }
        vertex = number;
      }
      triangles.push_back(triangle);
      triangleOrigins.push_back(t);
    }
    return DeriveMesh(source, std::move(positions), std::move(triangles), vertexOrigins, triangleOrigins);
  }

 private:
  // The corners of each vertex form a list; corner 3 t + k belongs to triangle t.
  void link(uint32_t corner) {
    uint32_t& first = first_[triangles_[corner / 3][corner % 3]];
    next_[corner] = first;
    first = corner;
  }
  void unlink(uint32_t corner) {
    uint32_t* link = &first_[triangles_[corner / 3][corner % 3]];
    while (*link != corner) link = &next_[*link];
    *link = next_[corner];
  }
  template <class F>
  void forTriangles(uint32_t vertex, F&& f) const {
    for (uint32_t corner = first_[vertex]; corner != c_none; corner = next_[corner]) f(corner / 3, corner % 3);
  }
  bool isGone(uint32_t t) const { return triangles_[t][0] == c_none; }

  CbVector3d getAreaNormal(uint32_t t) const {
    const auto& [a, b, c] = triangles_[t];
    return Cross(positions_[b] - positions_[a], positions_[c] - positions_[a]);
  }
  void addTriangleQuadric(uint32_t t) {
    const CbVector3d normal = getAreaNormal(t);
    const double area = std::sqrt(Dot(normal, normal));
    if (area == 0) return;
    const CbVector3d& p = positions_[triangles_[t][0]];
    SQuadric quadric = SQuadric::FromPlane(normal * (1 / area), p, area);
    for (uint32_t vertex : triangles_[t]) {
      quadrics_[vertex] += quadric;
      // A light pull to the old places keeps the triangles even where the surface is flat.
      quadrics_[vertex] += SQuadric::FromPoint(positions_[vertex], 1e-3 * area);
    }
  }
  /// Open edges are held by planes upright on them.
  void addBorders() {
    isBorder_.resize(positions_.size());
    for (uint32_t t = 0; t < triangles_.size(); ++t)
      for (int k = 0; k < 3; ++k) {
        const uint32_t a = triangles_[t][k], b = triangles_[t][(k + 1) % 3];
        if (countShared(a, b) == 2) continue;
        isBorder_[a] = isBorder_[b] = true;
        const CbVector3d along = positions_[b] - positions_[a], across = Cross(along, getAreaNormal(t));
        const double length = std::sqrt(Dot(across, across));
        if (length == 0) continue;
        const SQuadric quadric = SQuadric::FromPlane(across * (1 / length), positions_[a], Dot(along, along));
        quadrics_[a] += quadric;
        quadrics_[b] += quadric;
      }
  }
  int countTriangles(uint32_t vertex) const {
    int count = 0;
    forTriangles(vertex, [&](uint32_t, int) { ++count; });
    return count;
  }
  int countShared(uint32_t a, uint32_t b) const {
    int shared = 0;
    forTriangles(
        a, [&](uint32_t t, int) { shared += triangles_[t][0] == b || triangles_[t][1] == b || triangles_[t][2] == b; });
    return shared;
  }

  /// What the joined vertex would be, and where.
  std::pair<SQuadric, CbVector3d> join(uint32_t a, uint32_t b) const {
    SQuadric sum = quadrics_[a];
    sum += quadrics_[b];
    return {sum, sum.FindMinimum((positions_[a] + positions_[b]) * 0.5)};
  }
  void judge(uint32_t a, uint32_t b) {
    const auto [quadric, place] = join(a, b);
    candidates_.Add({a, b, rounds_[a] + rounds_[b]}, float(quadric.At(place)));
  }

  /// Joining two vertices keeps a surface a surface when they share no more neighbours than triangles, and none of
  /// those neighbours is left with two triangles back to back.
  bool keepsSurface(uint32_t a, uint32_t b) {
    const int shared = countShared(a, b);
    if (shared == 0 || shared > 2 || (shared == 2 && isBorder_[a] && isBorder_[b])) return false;
    const uint32_t mark = ++mark_;
    forTriangles(a, [&](uint32_t t, int) {
      for (uint32_t vertex : triangles_[t]) marks_[vertex] = mark;
    });
    int common = 0;
    forTriangles(b, [&](uint32_t t, int) {
      for (uint32_t vertex : triangles_[t])
        if (vertex != a && vertex != b && marks_[vertex] == mark) {
          marks_[vertex] = 0;
          common += !isBorder_[vertex] && countTriangles(vertex) <= 3 ? 3 : 1;
        }
    });
    return common == shared;
  }
  /// Moving `vertex` turns none of its triangles over, but for those at `other`, which vanish.
  bool keepsDirections(uint32_t vertex, uint32_t other, const CbVector3d& place) const {
    bool keeps = true;
    forTriangles(vertex, [&](uint32_t t, int k) {
      const uint32_t b = triangles_[t][(k + 1) % 3], c = triangles_[t][(k + 2) % 3];
      if (b == other || c == other) return;
      const CbVector3d before = getAreaNormal(t);
      const CbVector3d after = Cross(positions_[b] - place, positions_[c] - place);
      const double change = Dot(before, after);
      if (change <= 0 || change * change < 0.04 * Dot(before, before) * Dot(after, after)) keeps = false;
    });
    return keeps;
  }

  void collapse(const SCandidate& candidate) {
    const uint32_t a = candidate.a, b = candidate.b;
    const auto [quadric, place] = join(a, b);
    if (!keepsSurface(a, b) || !keepsDirections(a, b, place) || !keepsDirections(b, a, place)) return;
    positions_[a] = place;
    quadrics_[a] = quadric;
    isBorder_[a] = isBorder_[a] || isBorder_[b];
    while (first_[b] != c_none) {
      const uint32_t corner = first_[b];
      CTriangulation::Triangle& triangle = triangles_[corner / 3];
      if (std::find(triangle.begin(), triangle.end(), a) != triangle.end()) {
        for (uint32_t k = 0; k < 3; ++k) unlink(corner / 3 * 3 + k);
        triangle[0] = c_none;
        --count_;
      } else {
        unlink(corner);
        triangle[corner % 3] = a;
        link(corner);
      }
    }
    ++rounds_[a];
    rounds_[b] = 1u << 30;  // never again equal to that of a candidate
    const uint32_t mark = ++mark_;
    marks_[a] = mark;
    forTriangles(a, [&](uint32_t t, int) {
      for (uint32_t vertex : triangles_[t])
        if (marks_[vertex] != mark) marks_[vertex] = mark, judge(a, vertex);
    });
  }

  std::vector<CTriangulation::Triangle> triangles_;
  std::vector<CbVector3d> positions_;
  std::vector<uint32_t> first_, next_;
  std::vector<SQuadric> quadrics_;
  std::vector<uint32_t> rounds_, marks_;
  std::vector<bool> isBorder_;
  CCandidates candidates_;
  uint32_t count_, mark_ = 0;
};

}  // namespace

void Simplify(CTriangulation& mesh, uint32_t triangles) {
  if (mesh.GetTriangleCount() <= triangles) return;
  CSimplifier simplifier(mesh);
  simplifier.Run(triangles);
  mesh = simplifier.GetResult(mesh);
}

}  // namespace Geometry
