#include "foundation/shapes/ScanDiscs.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <set>

#include "foundation/base/Exception.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/BoundingBox3D.h"
#include "foundation/shapes/PointTree.h"

namespace Geometry {
namespace {

constexpr size_t c_neighbours = 12;

/// How the points of a neighbourhood lie.
struct SScatter {
  CbVector3f normal;  // the direction in which it is thinnest, to either side
  float flatness;     // 1 in a plane, 0 on a sharp edge
  float roundness;    // 1 for a disc, 0 for a line
};

SScatter ComputeScatter(std::span<const CbVector3f> points, std::span<const CPointTree::SNeighbour> neighbours) {
  CbVector3f mean{};
  for (const auto& n : neighbours) mean += points[n.point];
  mean /= float(neighbours.size());
  double a[3][3] = {};
  for (const auto& n : neighbours) {
    const CbVector3f offset = points[n.point] - mean;
    for (int i = 0; i < 3; ++i)
      for (int k = 0; k < 3; ++k) a[i][k] += double(offset[i]) * offset[k];
  }
  // Jacobi's method: turns away one mixed term after the other.
  double axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int sweep = 0; sweep < 12; ++sweep)
    for (const auto& [p, q] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
      if (std::abs(a[p][q]) <= 1e-12 * (std::abs(a[p][p]) + std::abs(a[q][q]))) continue;
      const double theta = (a[q][q] - a[p][p]) / (2 * a[p][q]);
      const double t = (theta < 0 ? -1 : 1) / (std::abs(theta) + std::sqrt(theta * theta + 1));
      const double c = 1 / std::sqrt(t * t + 1), s = t * c;
      for (int k = 0; k < 3; ++k) {
        const double kp = a[k][p], kq = a[k][q];
        a[k][p] = c * kp - s * kq, a[k][q] = s * kp + c * kq;
      }
      for (int k = 0; k < 3; ++k) {
        const double pk = a[p][k], qk = a[q][k];
        a[p][k] = c * pk - s * qk, a[q][k] = s * pk + c * qk;
        const double vp = axes[k][p], vq = axes[k][q];
        axes[k][p] = c * vp - s * vq, axes[k][q] = s * vp + c * vq;
      }
    }
  std::array order{0, 1, 2};
  std::ranges::sort(order, {}, [&](int i) { return a[i][i]; });
  const auto [least, middle, most] = order;
  return {{float(axes[0][least]), float(axes[1][least]), float(axes[2][least])},
          a[middle][middle] > 0 ? float(std::pow(1 - a[least][least] / a[middle][middle], 8)) : 0,
          a[most][most] > 0 ? float(a[middle][middle] / a[most][most]) : 0};
}

float GetMedian(std::vector<float> values) {
  std::ranges::nth_element(values, values.begin() + values.size() / 2);
  return values[values.size() / 2];
}

/// The points that the surface is made from, thinned out until each one's neighbours are a small piece of it.
struct SScan {
  SScan(std::span<const CbVector3f> allPoints, std::span<const CbVector3f> allNormals)
      : points(allPoints.begin(), allPoints.end()) {
    for (const CbVector3f& normal : allNormals)
      normals.push_back(IsFinite(normal) ? normal.GetNormalized() : CbVector3f{});
    // A few points without a direction can be spared; the directions of the others are better than any estimate.
    if (std::ranges::count(normals, CbVector3f{}) > std::ssize(normals) / 10) normals.clear();
    if (!normals.empty()) keep([&](size_t i) { return normals[i] != CbVector3f{}; });
    keepOnePerPlace([](float coordinate) { return coordinate; });  // repeated ones would be each other's neighbours
    for (float cell = 0; const std::optional<float> radius = findCrowding();) {
      cell = std::max(1.3f * cell, *radius / 2);
      keepOnePerPlace([&](float coordinate) { return std::floor(coordinate / cell); });
    }
  }

  std::vector<CbVector3f> points, normals;  // the latter of length 1, or none at all

 private:
  /// The neighbours of a point tell nothing about the surface when all are in its own row, as scanners that work line
  /// by line leave them, or when they are closer than the noise is thick. Then this is how far they usually reach.
  std::optional<float> findCrowding() const {
    constexpr size_t c_samples = 200;
    constexpr float c_leastRoundness = 0.35f;  // evenly strewn points have about 0.6
    constexpr float c_leastFlatness = 0.3f;
    constexpr size_t c_plenty = 25000;  // fewer are not flat because they hardly follow the shape
    if (points.size() < c_samples) return {};
    const CPointTree tree(points);
    std::vector<CPointTree::SNeighbour> nearest;
    std::vector<float> roundnesses, flatnesses, radii;
    for (size_t i = 0; i < c_samples; ++i) {
      tree.FindNearest(points[i * points.size() / c_samples], c_neighbours + 1, nearest);
      const SScatter scatter = ComputeScatter(points, nearest);
      roundnesses.push_back(scatter.roundness);
      flatnesses.push_back(scatter.flatness);
      radii.push_back(std::sqrt(nearest.back().squaredDistance));
    }
    const float radius = GetMedian(radii);
    const bool isCrowded = GetMedian(roundnesses) < c_leastRoundness ||
                           (points.size() > c_plenty && GetMedian(flatnesses) < c_leastFlatness);
    return isCrowded && std::isnormal(radius) ? std::optional(radius) : std::nullopt;
  }
  template <class F>
  void keepOnePerPlace(F&& getPlace) {
    std::set<std::array<float, 3>> taken;
    keep([&](size_t i) {
      return taken.insert({getPlace(points[i].x), getPlace(points[i].y), getPlace(points[i].z)}).second;
    });
  }
  template <class F>
  void keep(F&& isKept) {
    size_t count = 0;
    for (size_t i = 0; i < points.size(); ++i) {
      if (!isKept(i)) continue;
      if (!normals.empty()) normals[count] = normals[i];
      points[count++] = points[i];
    }
    points.resize(count);
    if (!normals.empty()) normals.resize(count);
  }
};

/// Whether two discs, or two groups of them, face the same side of the surface: positive for yes, the surer the larger.
struct SVote {
  uint32_t a, b;
  float agreement;
};

float GetAgreement(const SDisc& a, const SDisc& b) {
  // Mirrored half-way, a normal is what the other would be on an even bend, also around a rim.
  const CbVector3f way = (b.centre - a.centre).GetNormalized();
  const float riseA = Dot(a.normal, way), riseB = Dot(b.normal, way);
  const float agreement = Dot(a.normal, b.normal) - 2 * riseA * riseB;
  // A way that leaves the discs says little: it may cross a thin wall, or be nothing but noise.
  const float level = (1 - riseA * riseA) * (1 - riseB * riseB);
  return agreement * std::abs(agreement) * level * level * a.flatness * b.flatness;
}

/// One vote for each pair, the surest first; none for a group about itself.
void SumUp(std::vector<SVote>& votes) {
  std::erase_if(votes, [](const SVote& vote) { return vote.a == vote.b; });
  for (SVote& vote : votes)
    if (vote.a > vote.b) std::swap(vote.a, vote.b);
  std::ranges::stable_sort(votes, {}, [](const SVote& vote) { return std::pair(vote.a, vote.b); });
  std::vector<SVote> sums;
  for (const SVote& vote : votes) {
    if (sums.empty() || sums.back().a != vote.a || sums.back().b != vote.b) sums.push_back({vote.a, vote.b, 0});
    sums.back().agreement += vote.agreement;
  }
  std::ranges::stable_sort(sums, std::greater<>(), [](const SVote& vote) { return std::abs(vote.agreement); });
  votes = std::move(sums);
}

float GetUsualRadius(std::span<const SDisc> discs) {
  std::vector<float> radii;
  for (const SDisc& disc : discs) radii.push_back(disc.radius);
  return GetMedian(std::move(radii));
}

class CDiscMaker {
 public:
  std::vector<SDisc> Run(const SScan& scan) {
    makeDiscs(scan.points, scan.normals);
    removeStrayPoints();
    turnOutwards();
    return std::move(discs_);
  }

 private:
  void makeDiscs(std::span<const CbVector3f> points, std::span<const CbVector3f> normals) {
    const CPointTree tree(points);
    const bool hasNormals = !normals.empty();
    discs_.resize(points.size());
    neighbours_.resize(points.size());
    tbb::parallel_for(tbb::blocked_range<size_t>(0, points.size(), 256), [&](const auto& range) {
      std::vector<CPointTree::SNeighbour> nearest;
      for (size_t i = range.begin(); i < range.end(); ++i) {
        tree.FindNearest(points[i], c_neighbours + 1, nearest);
        const float square = nearest.back().squaredDistance;
        const SScatter scatter = hasNormals ? SScatter{normals[i], 1, 1} : ComputeScatter(points, nearest);
        discs_[i] = {points[i], scatter.normal, std::sqrt(square), c_pi * square / c_neighbours, scatter.flatness};
        if (hasNormals) continue;
        for (const auto& neighbour : nearest)
          if (neighbour.point != i) neighbours_[i].push_back(neighbour.point);
      }
    });
    if (!hasNormals) alignNeighbours();
  }

  /// Estimated normals point to either side. Groups of discs that agree grow together, the surest first, and all pairs
  /// along their border have a vote: a single wrong one would turn half of a hollow shell inside out.
  void alignNeighbours() {
    constexpr float c_largeGroup = 200;
    std::vector<SVote> votes;
    for (uint32_t i = 0; i < discs_.size(); ++i)
      for (uint32_t k : neighbours_[i]) votes.push_back({i, k, GetAgreement(discs_[i], discs_[k])});
    double sum = 0;
    for (const SVote& vote : votes) sum += std::abs(vote.agreement);
    const auto usual = float(sum / double(votes.size()));  // far smaller in a noisy scan

    // A group has the number of one of its discs. The sides are relative to the normals as they were estimated.
    std::vector<uint32_t> groups(discs_.size());
    std::iota(groups.begin(), groups.end(), 0);
    std::vector<float> sides(discs_.size(), 1);
    std::vector<std::vector<uint32_t>> members(discs_.size());
    for (uint32_t i = 0; i < discs_.size(); ++i) members[i] = {i};
    for (SumUp(votes); !votes.empty(); SumUp(votes)) {
      const std::vector<float> before = sides;
      const auto getAgreement = [&](const SVote& v) {
        return v.agreement * sides[v.a] * before[v.a] * sides[v.b] * before[v.b];
      };
      // The unsure ones wait for the next round, in which they are part of a larger vote.
      for (SVote& vote : std::span(votes).first(votes.size() / 8 + 1)) {
        uint32_t kept = groups[vote.a], joined = groups[vote.b];
        if (kept == joined) continue;
        if (members[kept].size() < members[joined].size()) std::swap(kept, joined);
        // Large groups that only touch, as a vent does at its sharp ends, are better judged as wholes.
        const auto size = float(members[joined].size());
        if (size > c_largeGroup && std::abs(vote.agreement) < usual * std::sqrt(size)) {
          vote.b = vote.a;  // withdrawn
          continue;
        }
        const float turn = getAgreement(vote) < 0 ? -1.0f : 1.0f;
        for (uint32_t i : members[joined]) groups[i] = kept, sides[i] *= turn;
        members[kept].insert(members[kept].end(), members[joined].begin(), members[joined].end());
        members[joined] = {};
      }
      for (SVote& vote : votes) vote = {groups[vote.a], groups[vote.b], getAgreement(vote)};
    }
    for (size_t i = 0; i < discs_.size(); ++i) discs_[i].normal *= sides[i];
    turnGroups(std::move(members));
  }
  /// Groups without neighbours in common are turned outwards one by one, the largest first.
  void turnGroups(std::vector<std::vector<uint32_t>> groups) {
    std::erase_if(groups, [](const auto& group) { return group.empty(); });
    std::ranges::stable_sort(groups, std::greater<>(), &std::vector<uint32_t>::size);
    constexpr size_t c_mostCompared = 200;  // each takes a look at all points; so many groups are dust
    std::vector<uint32_t> body;
    for (size_t rank = 0; rank < groups.size(); ++rank) {
      const std::vector<uint32_t>& group = groups[rank];
      if (rank == 0 || rank > c_mostCompared ? getVolume(group) < 0 : facesInto(group, body))
        for (uint32_t i : group) discs_[i].normal = -discs_[i].normal;
      body.insert(body.end(), group.begin(), group.end());
    }
  }
  bool facesInto(const std::vector<uint32_t>& group, const std::vector<uint32_t>& body) const {
    constexpr size_t c_samples = 16;
    float outwards = 0;
    for (size_t i = 0; i < c_samples; ++i) {
      const SDisc& disc = discs_[group[i * group.size() / c_samples]];
      const CbVector3f step = disc.normal * (disc.radius / 2);
      const float front = getInsideness(disc.centre + step, body), back = getInsideness(disc.centre - step, body);
      const float bulge = 2 * getInsideness(disc.centre, group);  // 1 for a ball, -1 for a cavity, 0 when flat
      // Beside the body it is a ball, in it a vent or a cavity; a patch in a gap has its back to the inside.
      outwards += bulge * (1 - front - back) + back - front;
    }
    return outwards < 0;
  }
  float getInsideness(const CbVector3f& place, const std::vector<uint32_t>& group) const {
    float sum = 0;
    for (uint32_t i : group) {
      const SDisc& disc = discs_[i];
      sum += GetShareOfView(disc.normal * disc.area, disc.centre - place, disc.area);
    }
    return sum;
  }
  /// One far point would make the grid too coarse for all others.
  void removeStrayPoints() {
    const float usual = GetUsualRadius(discs_);
    std::erase_if(discs_, [&](const SDisc& disc) { return disc.radius > 10 * usual; });
  }
  void turnOutwards() {
    std::vector<uint32_t> all(discs_.size());
    std::iota(all.begin(), all.end(), 0);
    if (getVolume(all) < 0)
      for (SDisc& disc : discs_) disc.normal = -disc.normal;
  }
  /// What the discs enclose, negative when most of them face inwards.
  double getVolume(const std::vector<uint32_t>& group) const {
    KvBoundingBox3D box;
    for (uint32_t i : group) box.Extend(discs_[i].centre);
    double sum = 0;
    for (uint32_t i : group) sum += double(discs_[i].area) * Dot(discs_[i].normal, discs_[i].centre - box.GetCenter());
    return sum;
  }

  std::vector<SDisc> discs_;
  std::vector<std::vector<uint32_t>> neighbours_;
};

}  // namespace

std::vector<SDisc> MakeDiscs(std::span<const CbVector3f> points, std::span<const CbVector3f> normals) {
  const SScan scan(points, normals);
  if (scan.points.size() < 4) throw CbException("The points enclose nothing.");
  return CDiscMaker().Run(scan);
}

float GetUsualSpacing(std::span<const SDisc> discs) { return GetUsualRadius(discs) / std::sqrt(c_neighbours / c_pi); }

}  // namespace Geometry
