#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>

#include "builder/geometry/StandingModel.h"
#include "builder/geometry/Supports.h"
#include "foundation/shapes/Field2D.h"

namespace Geometry {
namespace {

constexpr float c_pi = std::numbers::pi_v<float>;
// Surfaces flatter than 45 degrees print into the air. When too few pillars come together to hold the model, steeper
// ones get some too.
constexpr float c_Slopes[] = {0.7071f, 0.5f, 0.26f};
constexpr size_t c_FewestPillars = 3;
constexpr float c_SmallestDip = 0.15f;   // mm; what hangs down less than that prints along with its surroundings
constexpr float c_EdgeOverhang = 1.15f;  // of the minimum distance
constexpr float c_FlatPart = 1.5f;       // mm around a lowest point
constexpr float c_SameSpot = 0.6f;       // mm; two pillars would grow together
constexpr float c_CavityDepth = 2.5f;    // mm; flatter hollows are part of the outside
constexpr float c_Passage = 0.5f;        // mm of model that a pillar may graze below its end
constexpr float c_infinite = std::numeric_limits<float>::infinity();

struct SCandidate {
  CbVector3f position, normal;  // standing
  bool isEdge = false;          // a pillar would stick out at the side
  float distance = c_infinite;  // to the nearest pillar, seen from above
};

class CSupportPlacer {
 public:
  CSupportPlacer(const CTriangulation& model, const CSpatialIndex& index, const CbMatrix4Rf& pose,
                 const SSupportOptions& options)
      : model_(model), options_(options), standing_(index, pose) {
    for (const CbVector3f& p : model.GetPositions()) positions_.push_back(pose.TransformPoint(p));
  }

  std::vector<SSupportPoint> Run() {
    AddDips(FindOverhang(c_Slopes[0]));
    for (float slope : c_Slopes) {
      Cover(FindOverhang(slope));
      if (IsHeld()) break;
    }
    if (isBlocked_ && options_.intersectionResolution == EIntersectionResolution::RemoveAllPillars) return {};
    return std::move(pillars_);
  }

 private:
  /// Each lowest point: where the surface hangs down below its surroundings.
  void AddDips(const std::vector<SCandidate>& overhang) {
    std::vector<uint32_t> order(positions_.size()), parent(positions_.size(), c_None);
    std::iota(order.begin(), order.end(), 0);
    const auto isBelow = [&](uint32_t a, uint32_t b) {
      return positions_[a].z != positions_[b].z ? positions_[a].z < positions_[b].z : a < b;
    };
    std::ranges::sort(order, isBelow);
    const auto find = [&](uint32_t vertex) {
      while (parent[vertex] != vertex) vertex = parent[vertex] = parent[parent[vertex]];
      return vertex;
    };
    // The water rises: where two pools meet, the one with the higher bottom ends. Its bottom is a dip of that depth.
    const CAdjacency adjacency(model_);
    std::vector<uint32_t> dips;
    for (uint32_t vertex : order) {
      parent[vertex] = vertex;
      for (uint32_t triangle : adjacency.GetTriangles(vertex))
        for (uint32_t other : model_.GetTriangles()[triangle]) {
          if (parent[other] == c_None) continue;
          uint32_t a = find(vertex), b = find(other);
          if (a == b) continue;
          if (isBelow(b, a)) std::swap(a, b);
          if (positions_[vertex].z - positions_[b].z > c_SmallestDip) dips.push_back(b);
          parent[b] = a;
        }
    }
    for (uint32_t vertex : order)
      if (parent[vertex] == vertex) dips.push_back(vertex);  // the bottom of a whole component
    std::ranges::sort(dips, isBelow);
    for (uint32_t vertex : dips) {
      CbVector3f normal;
      for (uint32_t triangle : adjacency.GetTriangles(vertex)) normal += GetNormal(triangle);
      if (normal.GetNormalized().z > -0.1f) continue;  // the floor of a hollow
      // Below a flat part the pillar stands wholly under it, not under its corner.
      SCandidate dip{positions_[vertex], {0, 0, -1}};
      float nearest = c_FlatPart;
      for (const SCandidate& candidate : overhang) {
        const float distance = (candidate.position - positions_[vertex]).Length();
        if (distance + candidate.isEdge < nearest) nearest = distance + candidate.isEdge, dip = candidate;
      }
      const auto isHere = [&](const SCandidate& pillar) {
        return (pillar.position - dip.position).Length() < c_SameSpot;
      };
      if (std::ranges::none_of(placed_, isHere)) Add(dip);
    }
  }

  CbVector3f GetNormal(uint32_t triangle) const {
    const auto& [a, b, c] = model_.GetTriangles()[triangle];
    return Cross(positions_[b] - positions_[a], positions_[c] - positions_[a]);
  }

  /// Places all over the surface that faces down and is flatter than the slope.
  std::vector<SCandidate> FindOverhang(float slope) const {
    const float cell = std::clamp(options_.minimumDistance / 10, 0.25f, 1.0f);
    KvBoundingBox3D box;
    for (const CbVector3f& p : positions_) box.Extend(p);
    const CbVector3f origin = box.GetMin();
    KvField2D<char> field(int(box.GetWidth() / cell) + 1, int(box.GetHeight() / cell) + 1, 0);
    std::vector<SCandidate> candidates;
    for (uint32_t i = 0; i < model_.GetTriangleCount(); ++i) {
      const CbVector3f normal = GetNormal(i).GetNormalized();
      if (normal.z >= -slope) continue;
      const auto inCells = [&](uint32_t vertex) {
        const CbVector3f p = positions_[vertex] - origin;
        return CbVector3f{p.x / cell, p.y / cell, positions_[vertex].z};
      };
      const auto& [a, b, c] = model_.GetTriangles()[i];
      field.VisitTriangle(inCells(a), inCells(b), inCells(c), [&](char& at, float z) {
        const size_t place = size_t(&at - field.GetValues().data()), width = size_t(field.GetWidth());
        const CbVector3f p{origin.x + (float(place % width) + 0.5f) * cell,
                           origin.y + (float(place / width) + 0.5f) * cell, z};
        candidates.push_back({p, normal});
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

  /// Puts pillars below all candidates, each as near to the others as allowed: then no part hangs freely any farther.
  void Cover(std::vector<SCandidate> candidates) {
    for (SCandidate& candidate : candidates)
      for (const SCandidate& pillar : placed_) Approach(candidate, pillar);
    while (true) {
      const SCandidate* next = nullptr;
      for (const SCandidate& candidate : candidates) {
        // The edge gets a pillar of its own only where it would hang out too far.
        if (candidate.distance < options_.minimumDistance * (candidate.isEdge ? c_EdgeOverhang : 1)) continue;
        if (!next || candidate.distance < next->distance ||
            (candidate.distance == next->distance && candidate.position.z < next->position.z))
          next = &candidate;
      }
      if (!next) return;
      const SCandidate chosen = *next;
      if (Add(chosen)) {
        for (SCandidate& candidate : candidates) Approach(candidate, chosen);
      } else {
        std::erase_if(candidates, [&](const SCandidate& c) { return (c.position - chosen.position).Length() < 0.8f; });
      }
    }
  }

  static void Approach(SCandidate& candidate, const SCandidate& pillar) {
    const CbVector3f way = candidate.position - pillar.position;
    const float distance = std::hypot(way.x, way.y);
    // A pillar carries nothing that lies on another storey.
    if (std::abs(way.z) < 2 + 1.5f * distance) candidate.distance = std::min(candidate.distance, distance);
  }

  bool Add(const SCandidate& candidate) {
    const CbVector3f& p = candidate.position;
    if (p.z > options_.maximumSupportedHeight) return false;
    if (!options_.addWithinCavity && IsInCavity(p)) return false;
    const bool isBlocked = standing_.GetCeiling(p.x, p.y, 0) < p.z - c_Passage;
    if (isBlocked) {
      isBlocked_ = true;
      if (options_.intersectionResolution != EIntersectionResolution::None) return false;
    }
    placed_.push_back(candidate);
    pillars_.push_back({standing_.ToModel(p), standing_.DirectionToModel(candidate.normal), isBlocked});
    return true;
  }

  /// A little below the place there are walls all around.
  bool IsInCavity(const CbVector3f& p) const {
    if (p.z < c_CavityDepth) return false;
    constexpr int c_Directions = 16, c_Openings = 2;  // vents and the like
    int open = 0;
    for (int i = 0; i < c_Directions && open <= c_Openings; ++i) {
      const float angle = 2 * c_pi * (float(i) + 0.25f) / c_Directions;
      open += !standing_.FindFirstHit({p.x, p.y, p.z - c_CavityDepth}, {std::cos(angle), std::sin(angle), 0});
    }
    return open <= c_Openings;
  }

  /// The weight stands between the pillars.
  bool IsHeld() const {
    if (placed_.size() < c_FewestPillars) return false;
    const auto properties = ComputeMassProperties(model_);
    if (!properties) return true;
    const CbVector3f centre = standing_.ToStanding(properties->centre);
    // Seen from there, the pillars lie on all sides.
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
  std::vector<CbVector3f> positions_;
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
