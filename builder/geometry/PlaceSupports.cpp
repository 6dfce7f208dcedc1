// Where pillars go:
//
// 1. Local minima: a sweep from the bottom up builds the surface's merge tree with union-find. Each basin that is deep
//    enough before it merges gets a pillar under its lowest point, or it would start as an island.
// 2. Overhang: triangles flatter than 45 degrees are sampled on a grid. These samples are the candidates.
// 3. Thin rims, as that of a shell, get evenly spaced pillars.
// 4. Greedy Poisson-disc sampling covers the other candidates, each pillar as near to the others as the minimum
// distance
//    allows. While the centre of mass is not between the pillars, this is repeated with steeper triangles.
// 5. A second sweep finds the shallow basins that are still without a pillar.
//
// Ray casts reject a pillar that lies in a cavity, passes through the model or grazes it. BuildSupports.cpp makes the
// solids.

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <optional>

#include "builder/geometry/Algorithms.h"
#include "builder/geometry/Orientation.h"
#include "builder/geometry/PillarWay.h"
#include "builder/geometry/StandingModel.h"
#include "builder/geometry/Supports.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Field2D.h"

namespace Geometry {
namespace {

// Surfaces flatter than 45 degrees print into the air. When too few pillars come together to hold the model, steeper
// ones get some too.
constexpr float c_slopes[] = {0.7071f, 0.5f, 0.26f};
constexpr size_t c_fewestPillars = 3;
constexpr float c_deepBasin = 0.15f;       // mm; a deeper basin always gets a pillar of its own
constexpr float c_shallowBasin = 0.005f;   // mm; a shallower one prints along with its surroundings
constexpr float c_smallestArea = 0.5f;     // mm²; so does a smaller one
constexpr float c_edgeOverhang = 1.15f;    // of the minimum distance
constexpr float c_flatPart = 1.5f;         // mm around a lowest point
constexpr float c_passage = 0.5f;          // mm of model that a pillar may graze below its end
constexpr float c_approach = 2;            // of its thickness: below its end, where a pillar has left the surface
constexpr float c_clearance = 0.2f;        // mm between a pillar and the model that it passes
constexpr float c_widestRim = 1.5f;        // mm
constexpr float c_longestGapOfRim = 1.4f;  // of the minimum distance
constexpr float c_infinite = std::numeric_limits<float>::infinity();

struct SCandidate {
  CbVector3f position, normal;  // standing
  uint32_t vertex = 0;          // the lowest corner of its triangle
  bool isEdge = false;          // a pillar would stick out at the side
  bool isLowest = false;        // a local minimum: without a pillar it starts as an island
  float distance = c_infinite;  // to the nearest pillar, seen from above
  uint32_t triangle = c_none;
};

/// Tells the candidates of a new pillar.
void Approach(std::vector<SCandidate>& candidates, const SCandidate& pillar) {
  for (SCandidate& candidate : candidates) {
    const CbVector3f way = candidate.position - pillar.position;
    const float distance = std::hypot(way.x, way.y);
    // A pillar does not hold what lies far above or below its top.
    if (std::abs(way.z) < 2 + 1.5f * distance) candidate.distance = std::min(candidate.distance, distance);
  }
}

/// Of the candidates that are at least `spacing` from all pillars, the nearest; of equals the lowest.
std::optional<SCandidate> PickNearest(const std::vector<SCandidate>& candidates, float spacing) {
  const SCandidate* next = nullptr;
  for (const SCandidate& candidate : candidates) {
    // The edge gets a pillar of its own only where it would hang out too far.
    if (candidate.distance < spacing * (candidate.isEdge ? c_edgeOverhang : 1)) continue;
    if (!next || candidate.distance < next->distance ||
        (candidate.distance == next->distance && candidate.position.z < next->position.z))
      next = &candidate;
  }
  return next ? std::optional(*next) : std::nullopt;
}

const SCandidate& GetFarthest(const std::vector<SCandidate>& candidates) {
  return *std::ranges::max_element(candidates, {}, &SCandidate::distance);
}

/// Going around a ring at a fixed spacing leaves a last gap of up to twice that. This tries a few spacings from the
/// minimum distance upwards, and returns the one with which the longest gap is shortest.
float FindEvenSpacing(const std::vector<SCandidate>& rim, float minimumDistance) {
  constexpr int c_spacings = 10;
  constexpr float c_step = 0.03f;  // of the minimum distance
  float best = minimumDistance, least = c_infinite;
  for (int i = 0; i < c_spacings; ++i) {
    const float spacing = minimumDistance * (1 + c_step * float(i));
    std::vector<SCandidate> trial = rim;
    while (const auto next = PickNearest(trial, spacing)) Approach(trial, *next);
    if (const float farthest = GetFarthest(trial).distance; farthest < least) least = farthest, best = spacing;
  }
  return best;
}

class CSupportPlacer {
 public:
  CSupportPlacer(const CTriangulation& model, const CSpatialIndex& index, const CbMatrix4Rf& pose,
                 const SSupportOptions& options)
      : model_(model), options_(options), standing_(index, pose), adjacency_(model) {
    for (const CbVector3f& p : model.GetPositions()) positions_.push_back(pose.TransformPoint(p));
    upwards_.resize(positions_.size());
    std::iota(upwards_.begin(), upwards_.end(), 0);
    std::ranges::sort(upwards_, [&](uint32_t a, uint32_t b) { return isBelow(a, b); });
    areas_.resize(positions_.size());
    for (uint32_t i = 0; i < model.GetTriangleCount(); ++i)
      for (uint32_t vertex : model.GetTriangles()[i]) areas_[vertex] += std::abs(getNormal(i).z) / 6;
  }

  std::vector<SSupportPoint> Run() {
    const std::vector<SCandidate> overhang = findOverhang(c_slopes[0]);
    supportMinima(c_deepBasin, 0, overhang);
    supportRims(overhang);
    for (float slope : c_slopes) {
      std::vector<SCandidate> candidates = findOverhang(slope);
      for (const SCandidate& pillar : placed_) Approach(candidates, pillar);
      while (const auto next = PickNearest(candidates, options_.minimumDistance)) addOrDrop(*next, candidates);
      if (isHeld()) break;
    }
    supportMinima(c_shallowBasin, c_smallestArea, overhang);  // most of them stand on a pillar by now
    if (isBlocked_ && options_.intersectionResolution == EIntersectionResolution::RemoveAllPillars) return {};
    return std::move(pillars_);
  }

 private:
  /// Gives a pillar to each basin that grows deeper than `depth` and larger than `area` before it reaches one.
  ///
  /// The sweep visits the vertices from the bottom up. Each local minimum starts a basin; basins merge where they meet.
  void supportMinima(float depth, float area, const std::vector<SCandidate>& overhang) {
    std::vector<uint32_t> parent(positions_.size(), c_none), bottom(positions_.size(), c_none);
    std::vector<char> isHeld(positions_.size());
    std::vector<float> areas = areas_;
    const auto find = [&](uint32_t vertex) {
      while (parent[vertex] != vertex) vertex = parent[vertex] = parent[parent[vertex]];
      return vertex;
    };
    const auto hold = [&](uint32_t basin, float height) {
      if (isHeld[basin] || bottom[basin] == c_none || areas[basin] < area) return;
      if (height - positions_[bottom[basin]].z <= depth) return;
      isHeld[basin] = true;
      const auto isInBasin = [&](uint32_t vertex) { return parent[vertex] != c_none && find(vertex) == basin; };
      addBelow(bottom[basin], depth, overhang, isInBasin);
    };
    std::vector<SCandidate> standing = placed_;
    std::ranges::sort(standing, {}, [](const SCandidate& pillar) { return pillar.position.z; });
    auto pillar = standing.begin();
    for (uint32_t vertex : upwards_) {
      const float height = positions_[vertex].z;
      for (; pillar != standing.end() && pillar->position.z < height; ++pillar) {
        const uint32_t basin = find(pillar->vertex);
        hold(basin, pillar->position.z);
        isHeld[basin] = true;
      }
      parent[vertex] = vertex;
      bool isLowest = true;
      for (uint32_t triangle : adjacency_.GetTriangles(vertex))
        for (uint32_t other : model_.GetTriangles()[triangle]) {
          if (other == vertex || parent[other] == c_none) continue;
          isLowest = false;
          uint32_t a = find(vertex), b = find(other);
          if (a == b) continue;
          hold(a, height);
          hold(b, height);
          if (bottom[a] == c_none || (bottom[b] != c_none && isBelow(bottom[b], bottom[a]))) std::swap(a, b);
          parent[b] = a;
          isHeld[a] |= isHeld[b];
          areas[a] += areas[b];
        }
      if (isLowest && !isFloor(vertex)) bottom[vertex] = vertex;
    }
    for (uint32_t vertex : upwards_)
      if (parent[vertex] == vertex) hold(vertex, c_infinite);
  }

  bool isBelow(uint32_t a, uint32_t b) const {
    return positions_[a].z != positions_[b].z ? positions_[a].z < positions_[b].z : a < b;
  }

  /// Whether a local minimum is the floor of a hollow, with the model below it: its angle-weighted normal points up.
  bool isFloor(uint32_t vertex) const {
    float up = 0;
    for (uint32_t triangle : adjacency_.GetTriangles(vertex)) {
      const auto& t = model_.GetTriangles()[triangle];
      const size_t corner = size_t(std::ranges::find(t, vertex) - t.begin());
      const CbVector3f a = positions_[t[(corner + 1) % 3]] - positions_[vertex],
                       b = positions_[t[(corner + 2) % 3]] - positions_[vertex], normal = Cross(a, b);
      if (const float length = normal.Length(); length > 0) up += normal.z / length * std::atan2(length, Dot(a, b));
    }
    return up > 0;
  }

  /// Supports a local minimum. Under a flat part the pillar moves inwards, so that it does not stand under a corner.
  /// It stays in the basin: under a neighbouring part it would not hold this one.
  void addBelow(uint32_t vertex, float depth, const std::vector<SCandidate>& overhang,
                const std::function<bool(uint32_t vertex)>& isInBasin) {
    const CbVector3f& lowest = positions_[vertex];
    SCandidate best;
    float nearest = c_flatPart;
    for (const SCandidate& candidate : overhang) {
      const float distance = (candidate.position - lowest).Length() + candidate.isEdge;
      if (distance >= nearest || candidate.position.z - lowest.z > depth / 2) continue;
      if (!isInBasin(candidate.vertex) || isTaken(candidate)) continue;
      nearest = distance;
      best = candidate;
    }
    best.isLowest = true;
    if (nearest == c_flatPart || !add(best)) add({lowest, {0, 0, -1}, vertex, false, true});
  }

  /// Whether there is a pillar so near that the two would fuse.
  bool isTaken(const SCandidate& candidate) const {
    return std::ranges::any_of(placed_, [&](const SCandidate& pillar) {
      return (pillar.position - candidate.position).Length() < options_.thicknessAtModel / 2;
    });
  }

  CbVector3f getNormal(uint32_t triangle) const {
    const auto& [a, b, c] = model_.GetTriangles()[triangle];
    return Cross(positions_[b] - positions_[a], positions_[c] - positions_[a]);
  }

  /// Of the grid on which the overhang is sampled.
  float getCell() const { return std::clamp(options_.minimumDistance / 10, 0.25f, 1.0f); }

  /// Places all over the surface that faces down and is flatter than the slope.
  std::vector<SCandidate> findOverhang(float slope) const {
    const float cell = getCell();
    KvBoundingBox3D box;
    for (const CbVector3f& p : positions_) box.Extend(p);
    const CbVector3f origin = box.GetMin();
    KvField2D<char> field(int(box.GetWidth() / cell) + 1, int(box.GetHeight() / cell) + 1, 0);
    std::vector<SCandidate> candidates;
    for (uint32_t i = 0; i < model_.GetTriangleCount(); ++i) {
      const CbVector3f normal = getNormal(i).GetNormalized();
      if (normal.z >= -slope) continue;
      const auto inCells = [&](uint32_t vertex) {
        const CbVector3f p = positions_[vertex] - origin;
        return CbVector3f{p.x / cell, p.y / cell, positions_[vertex].z};
      };
      const auto& [a, b, c] = model_.GetTriangles()[i];
      const uint32_t lowest = std::min({a, b, c}, [&](uint32_t u, uint32_t v) { return isBelow(u, v); });
      field.VisitTriangle(inCells(a), inCells(b), inCells(c), [&](char& at, float z) {
        const size_t place = size_t(&at - field.GetValues().data()), width = size_t(field.GetWidth());
        const CbVector2f p{origin.x + (float(place % width) + 0.5f) * cell,
                           origin.y + (float(place / width) + 0.5f) * cell};
        candidates.push_back({.position = {p.x, p.y, std::max(z, positions_[lowest].z)},
                              .normal = normal,
                              .vertex = lowest,
                              .triangle = i});
        at = 1;
      });
    }
    const int reach = int(std::ceil(options_.thicknessAtModel / 2 / cell));
    for (SCandidate& candidate : candidates) {
      const int x = int((candidate.position.x - origin.x) / cell), y = int((candidate.position.y - origin.y) / cell);
      candidate.isEdge = !field.GetValue(x - reach, y) || !field.GetValue(x + reach, y) ||
                         !field.GetValue(x, y - reach) || !field.GetValue(x, y + reach);
    }
    return candidates;
  }

  /// For each triangle whether it belongs to a rim: a connected patch of overhang that is long and narrow.
  std::vector<bool> findRims() const {
    const auto isOverhang = [&](uint32_t t) { return t != c_none && getNormal(t).GetNormalized().z < -c_slopes[0]; };
    std::vector<bool> isReached(model_.GetTriangleCount()), isRim(model_.GetTriangleCount());
    std::vector<uint32_t> patch;
    for (uint32_t start = 0; start < model_.GetTriangleCount(); ++start) {
      if (isReached[start] || !isOverhang(start)) continue;
      isReached[start] = true;
      patch.assign(1, start);
      float area = 0, perimeter = 0;
      KvBoundingBox3D box;
      for (size_t i = 0; i < patch.size(); ++i) {
        const auto& corners = model_.GetTriangles()[patch[i]];
        area += getNormal(patch[i]).Length() / 2;
        for (size_t k = 0; k < 3; ++k) {
          box.Extend(positions_[corners[k]]);
          const uint32_t neighbour = adjacency_.GetNeighbours(patch[i])[k];
          if (!isOverhang(neighbour)) {
            perimeter += (positions_[corners[(k + 1) % 3]] - positions_[corners[k]]).Length();
          } else if (!isReached[neighbour]) {
            isReached[neighbour] = true;
            patch.push_back(neighbour);
          }
        }
      }
      const bool isLong = box.GetSize().Length() > c_longestGapOfRim * options_.minimumDistance;
      if (isLong && 2 * area / perimeter < c_widestRim)
        for (uint32_t t : patch) isRim[t] = true;
    }
    return isRim;
  }

  /// A thin wall has no breadth to bridge a long gap, so its pillars are spread evenly.
  void supportRims(std::vector<SCandidate> rim) {
    const std::vector<bool> isRim = findRims();
    std::erase_if(rim, [&](const SCandidate& candidate) { return !isRim[candidate.triangle]; });
    if (rim.empty()) return;
    for (SCandidate& candidate : rim) candidate.isEdge = false;  // all of it is
    for (const SCandidate& pillar : placed_) Approach(rim, pillar);
    const float spacing = FindEvenSpacing(rim, options_.minimumDistance);
    while (const auto next = PickNearest(rim, spacing)) addOrDrop(*next, rim);

    // Between the pillars of local minima no spacing may fit. Such gaps are halved.
    const float farthest = std::max(getCell(), c_longestGapOfRim * options_.minimumDistance - getCell()) / 2;
    while (!rim.empty() && GetFarthest(rim).distance > farthest) addOrDrop(GetFarthest(rim), rim);
  }

  /// Where no pillar can stand, the candidates around are dropped too.
  void addOrDrop(SCandidate chosen, std::vector<SCandidate>& candidates) {
    constexpr float c_around = 0.8f;  // mm
    if (add(chosen)) {
      Approach(candidates, chosen);
    } else {
      std::erase_if(candidates,
                    [&](const SCandidate& c) { return (c.position - chosen.position).Length() < c_around; });
    }
  }

  bool add(const SCandidate& candidate) {
    const CbVector3f& p = candidate.position;
    if (isTaken(candidate)) return true;
    if (p.z - positions_[upwards_.front()].z > options_.maximumSupportedHeight + c_shallowBasin) return false;
    if (!options_.addWithinCavity && isInCavity(candidate)) return false;
    const bool isBlocked = standing_.GetCeiling(p.x, p.y, 0) < p.z - c_passage;
    isBlocked_ |= isBlocked;
    // For a local minimum a scar is better than an island: it takes a pillar that grazes the model or, where pillars in
    // cavities are wanted, stands on it. Elsewhere a neighbour can be used.
    const bool mayStandOnModel = candidate.isLowest && options_.addWithinCavity && !isBuried(p);
    const bool isInTheWay = isBlocked ? !mayStandOnModel : !candidate.isLowest && doesGraze(candidate);
    if (isInTheWay && options_.intersectionResolution != EIntersectionResolution::None) return false;
    placed_.push_back(candidate);
    pillars_.push_back({standing_.ToModel(p), standing_.DirectionToModel(candidate.normal), isBlocked});
    return true;
  }

  /// A model may consist of solids that overlap. The lowest point of one needs no pillar when it lies in or on another.
  bool isBuried(const CbVector3f& lowest) const {
    const CbVector3f below = lowest - CbVector3f{0, 0, 2 * c_clearance};
    const CbVector3f way = CbVector3f{0.013f, 0.007f, -1}.GetNormalized();  // askew, so that it meets no edge
    int winding = 0;
    for (const CSpatialIndex::SHit& hit : standing_.FindAllHits(below, way))
      winding += Dot(getNormal(hit.triangle), way) > 0 ? 1 : -1;
    return winding > 0 || standing_.IsNear(below, c_shallowBasin);
  }

  /// Whether the pillar would fuse with the model on its way up.
  bool doesGraze(const SCandidate& candidate) const {
    const CbVector3f knee = SPillarWay(candidate.position, candidate.normal, 0, options_).knee;
    const float atModel = options_.thicknessAtModel, atFoot = options_.thicknessAtBaseplate;
    const float top = std::min(knee.z, candidate.position.z - c_approach * atModel);
    for (float z = top; z > 0; z -= c_clearance * 2) {
      const float thickness = atFoot + (atModel - atFoot) * z / knee.z;
      // Near its end it comes close anyway.
      const float clearance = std::min(c_clearance, (top - z) / 4);
      if (standing_.IsNear({knee.x, knee.y, z}, thickness / 2 + clearance)) return true;
    }
    return false;
  }

  /// Ambient occlusion: whether many of the rays from there hit the model itself.
  bool isInCavity(const SCandidate& candidate) const {
    constexpr int c_directions = 48;
    // The share of the rays. Under the bends of a solid mould it is at most a quarter. Minima are given up later.
    const float mostHidden = candidate.isLowest ? 0.6f : 0.4f;
    const CbVector3f from = candidate.position + candidate.normal * 0.05f;
    const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, candidate.normal);
    const auto isHidden = [&](const CbVector3f& direction) {
      return standing_.FindFirstHit(from, turn.TransformDirection(direction)).has_value();
    };
    return std::ranges::count_if(MakeDirections(c_directions, c_pi / 2), isHidden) > mostHidden * c_directions;
  }

  /// Whether the centre of mass lies between the pillars, seen from above.
  bool isHeld() const {
    if (placed_.size() < c_fewestPillars) return false;
    const auto properties = ComputeMassProperties(model_);
    if (!properties) return true;
    const CbVector3f centre = standing_.ToStanding(properties->centre);
    // The widest angle without a pillar, seen from the centre.
    std::vector<float> directions;
    for (const SCandidate& pillar : placed_)
      directions.push_back(std::atan2(pillar.position.y - centre.y, pillar.position.x - centre.x));
    std::ranges::sort(directions);
    float widest = directions.front() + 2 * c_pi - directions.back();
    for (size_t i = 1; i < directions.size(); ++i) widest = std::max(widest, directions[i] - directions[i - 1]);
    return widest < 0.85f * c_pi;  // nearly in a line is not enough
  }

  const CTriangulation& model_;
  const SSupportOptions& options_;
  const CStandingModel standing_;
  const CAdjacency adjacency_;
  std::vector<CbVector3f> positions_;
  std::vector<uint32_t> upwards_;  // all vertices, the lowest first
  std::vector<float> areas_;       // mm² of the shadow that belong to each vertex
  std::vector<SCandidate> placed_;
  std::vector<SSupportPoint> pillars_;
  bool isBlocked_ = false;  // a pillar would have passed through the model
};

}  // namespace

std::vector<SSupportPoint> PlaceSupports(const CTriangulation& model, const CSpatialIndex& index,
                                         const CbMatrix4Rf& pose, const SSupportOptions& options) {
  if (options.type == ESupportType::None || model.IsEmpty()) return {};
  return CSupportPlacer(model, index, pose, options).Run();
}

}  // namespace Geometry

const CbRTTI KvMpTriangulationToPrintSupportPlacement::RTTI{"KvMpTriangulationToPrintSupportPlacement",
                                                            {&KvMpAlgorithm::RTTI},
                                                            CreateObject<KvMpTriangulationToPrintSupportPlacement>};

void KvMpTriangulationToPrintSupportPlacement::compute() {
  result = Geometry::PlaceSupports(*model, Geometry::CSpatialIndex(*model), pose, options);
}
