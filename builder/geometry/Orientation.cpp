// Orienting by sampling and local search:
//
// 1. The mesh is simplified to a few thousand triangles.
// 2. Candidates for "up" are spread over the sphere, or over the permitted cap, along a Fibonacci spiral.
// 3. Each candidate is rasterised from below into a height field. That gives its shadow, the overhang that pillars can
//    and cannot reach, and the lever of its weight. The strategy weighs these into one cost.
// 4. The best few candidates are refined by a pattern search with a shrinking step, and the cheapest wins.

#include "builder/geometry/Orientation.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "builder/geometry/Algorithms.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Field2D.h"

namespace Geometry {
namespace {

constexpr uint32_t c_triangles = 2000;  // enough to judge a pose by
constexpr int c_directions = 240;       // about 12 degrees apart over the whole sphere
constexpr int c_directionsOfCap = 60;
constexpr size_t c_finalists = 4;
constexpr float c_needsSupport = 0.7071f;  // a surface flatter than 45 degrees prints into the air
constexpr float c_finestCell = 0.5f;       // mm, of the shadow
constexpr float c_mostCellsInRadius = 80;  // larger models get larger cells, or they would take minutes
constexpr float c_maximumTilt = c_pi / 6;

/// What a pose costs; smaller is better everywhere.
struct SPose {
  float shadow = 0;        // mm²
  float supported = 0;     // mm² of the shadow that pillars have to carry
  float unreachable = 0;   // mm² that face down above the model itself, where no pillar can come from the plate
  float height = 0;        // mm
  float centreHeight = 0;  // of the centre of mass, above the lowest point
  float lever = 0;         // mm from the centre of mass to the middle of the supported area, seen from above
};

class CPoseJudge {
 public:
  CPoseJudge(const CTriangulation& mesh, const SOrientationOptions& options) : options_(options), mesh_(mesh) {
    if (mesh_.GetTriangleCount() > c_triangles) Simplify(mesh_, c_triangles);
    const auto properties = ComputeMassProperties(mesh_);
    centre_ = properties ? properties->centre : ComputeBoundingBox(mesh_).GetCenter();
    for (const CbVector3f& p : mesh_.GetPositions()) radius_ = std::max(radius_, (p - centre_).Length());
    cell_ = std::max(c_finestCell, radius_ / c_mostCellsInRadius);
  }

  /// `up` is the direction of the mesh that points upwards in the pose.
  float GetCost(const CbVector3f& up) const {
    const SPose pose = judge(up);
    switch (options_.strategy) {
      case EOrientationStrategy::MinimumArea:
        return pose.shadow;
      case EOrientationStrategy::MinimumUndercut:
        return pose.supported + pose.unreachable;
      case EOrientationStrategy::MinimumTorque:
        return pose.lever + pose.centreHeight;
      default:
        break;
    }
    // Every term is weighed as mm² of plate. Height costs printing time; a centre of mass high above a narrow foot, or
    // beside it, costs more pillars.
    const float rim = 2 * std::sqrt(c_pi * pose.supported);
    const float covered = pose.supported + rim * options_.pillarThickness / 2;
    const float foot = std::sqrt(covered / c_pi) + 1;
    const float torque = 8 * pose.lever + 60 * pose.centreHeight / foot;
    return covered + 3 * pose.unreachable + pose.shadow + 4 * pose.height + torque;
  }

 private:
  SPose judge(const CbVector3f& up) const {
    const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotationFromTo(up, {0, 0, 1});
    const float border = radius_ + cell_;
    std::vector<CbVector3f> points;
    points.reserve(mesh_.GetVertexCount());
    float lowest = std::numeric_limits<float>::max(), highest = -lowest;
    for (const CbVector3f& p : mesh_.GetPositions()) {
      const CbVector3f q = turn.TransformDirection(p - centre_);
      lowest = std::min(lowest, q.z);
      highest = std::max(highest, q.z);
      points.push_back({(q.x + border) / cell_, (q.y + border) / cell_, q.z});  // in cells
    }

    const int size = int(2 * border / cell_) + 1;
    constexpr float c_empty = 1e9f;
    KvField2D<float> bottom(size, size, c_empty);
    std::vector<const CTriangulation::Triangle*> undercut;
    for (const auto& t : mesh_.GetTriangles()) {
      const CbVector3f &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
      bottom.VisitTriangle(a, b, c, [](float& cell, float z) { cell = std::min(cell, z); });
      const CbVector3f normal = Cross(b - a, c - a);
      const CbVector3f inSpace{normal.x, normal.y, normal.z * cell_};  // x and y count in cells
      if (inSpace.z < -c_needsSupport * inSpace.Length()) undercut.push_back(&t);
    }

    SPose pose;
    pose.height = highest - lowest;
    pose.centreHeight = -lowest;
    for (float cell : bottom.GetValues()) pose.shadow += cell < c_empty;
    double x = 0, y = 0;
    for (const auto* t : undercut) {
      bottom.VisitTriangle(points[(*t)[0]], points[(*t)[1]], points[(*t)[2]], [&](float& cell, float z) {
        if (z > cell + 1) {
          ++pose.unreachable;
          return;
        }
        ++pose.supported;
        const size_t index = size_t(&cell - bottom.GetValues().data());
        x += double(index % size_t(size));
        y += double(index / size_t(size));
      });
    }
    // The lowest cells are always supported, however steep they are.
    double carriers = double(pose.supported);
    for (size_t i = 0; i < bottom.GetValues().size(); ++i) {
      if (bottom.GetValues()[i] > lowest + cell_) continue;
      x += double(i % size_t(size));
      y += double(i / size_t(size));
      ++carriers;
    }
    const float px = (float(x / carriers) + 0.5f) * cell_ - border, py = (float(y / carriers) + 0.5f) * cell_ - border;
    if (carriers > 0) pose.lever = std::max(0.0f, std::hypot(px, py) - cell_);  // the grid resolves no less
    for (float* area : {&pose.shadow, &pose.supported, &pose.unreachable}) *area *= cell_ * cell_;
    return pose;
  }

  const SOrientationOptions options_;
  CTriangulation mesh_;
  CbVector3f centre_;
  float radius_ = 0, cell_ = 0;
};

CbVector3f FindBestDirection(const CPoseJudge& judge, float maximumTilt) {
  struct SCandidate {
    CbVector3f up;
    float cost;
  };
  std::vector<SCandidate> candidates;
  for (const CbVector3f& up : MakeDirections(maximumTilt < c_pi ? c_directionsOfCap : c_directions, maximumTilt))
    candidates.push_back({up, judge.GetCost(up)});
  std::ranges::stable_sort(candidates, {}, &SCandidate::cost);
  candidates.resize(std::min(candidates.size(), c_finalists));
  for (SCandidate& candidate : candidates) {
    for (float step = c_pi / 30; step > c_pi / 400;) {
      const CbVector3f side = candidate.up.GetPerpendicular(), other = Cross(candidate.up, side);
      SCandidate best = candidate;
      for (int k = 0; k < 6; ++k) {
        const float turn = float(k) * c_pi / 3;
        const CbVector3f up =
            (candidate.up + (side * std::cos(turn) + other * std::sin(turn)) * std::tan(step)).GetNormalized();
        if (up.z < std::cos(maximumTilt) - 1e-6f) continue;
        const float cost = judge.GetCost(up);
        if (cost < best.cost) best = {up, cost};
      }
      if (best.cost < candidate.cost)
        candidate = best;
      else
        step /= 2;
    }
  }
  return std::ranges::min_element(candidates, {}, &SCandidate::cost)->up;
}

}  // namespace

std::vector<CbVector3f> MakeDirections(int count, float maximumTilt) {
  std::vector<CbVector3f> directions{{0, 0, 1}};
  const float cap = 1 - std::cos(maximumTilt);
  for (int i = 1; i < count; ++i) {
    const float z = 1 - cap * float(i) / float(count - 1), radius = std::sqrt(std::max(0.0f, 1 - z * z));
    const float turn = float(i) * c_pi * (3 - std::sqrt(5.0f));
    directions.push_back({radius * std::cos(turn), radius * std::sin(turn), z});
  }
  return directions;
}

CbMatrix4Rf ComputeOrientation(const CTriangulation& mesh, const SOrientationOptions& options) {
  const EOrientationStrategy strategy = options.strategy;
  if (strategy == EOrientationStrategy::Original || strategy == EOrientationStrategy::None || mesh.IsEmpty()) return {};
  const CPoseJudge judge(mesh, options);
  const float tilt = strategy == EOrientationStrategy::SearchMaximumTilt30 ? c_maximumTilt : c_pi;
  return CbMatrix4Rf::CreateRotationFromTo(FindBestDirection(judge, tilt), {0, 0, 1});
}

}  // namespace Geometry

const CbRTTI KvMpUniformPointsOnSphere::RTTI{
    "KvMpUniformPointsOnSphere", {&KvMpAlgorithm::RTTI}, CreateObject<KvMpUniformPointsOnSphere>};
const CbRTTI KvMpTriangulationToMillingOrientation::RTTI{"KvMpTriangulationToMillingOrientation",
                                                         {&KvMpAlgorithm::RTTI},
                                                         CreateObject<KvMpTriangulationToMillingOrientation>};
