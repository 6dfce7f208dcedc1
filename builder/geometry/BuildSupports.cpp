#include <algorithm>
#include <cmath>
#include <numbers>

#include "builder/geometry/Loft.h"
#include "builder/geometry/PillarWay.h"
#include "builder/geometry/PlatformSolids.h"
#include "builder/geometry/StandingModel.h"
#include "builder/geometry/Supports.h"
#include "foundation/shapes/Primitive.h"

namespace Geometry {
namespace {

constexpr float c_armWidth = 0.4f;           // of a cross, in parts of its thickness
constexpr float c_shortest = 0.05f;          // mm; of a pillar or a rib
constexpr float c_ribHeight = 0.8f;          // mm above the baseplate
constexpr float c_clearance = 0.4f;          // mm between connectors and the model, so that they never grow together
constexpr float c_tallPillar = 6;            // mm; the spanning tree gets struts between taller pillars
constexpr float c_neighbourDistance = 1.6f;  // of pillars that struts join, in parts of the minimum distance

using Ring = std::vector<CbVector3f>;

/// The cross-shaped section of a pillar, square to a direction.
Ring MakeCross(const CbVector3f& middle, const CbVector3f& direction, float thickness) {
  const float a = thickness / 2, b = a * c_armWidth;
  const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, direction);
  Ring ring;
  for (const auto& [x, y] : {std::pair{a, -b},
                             {a, b},
                             {b, b},
                             {b, a},
                             {-b, a},
                             {-b, b},
                             {-a, b},
                             {-a, -b},
                             {-b, -b},
                             {-b, -a},
                             {b, -a},
                             {b, -b}})
    ring.push_back(middle + turn.TransformDirection({x, y, 0}));
  return ring;
}

/// A bar with a rectangular section between two heights at both ends.
CTriangulation MakeBar(CbVector2f from, CbVector2f to, float bottomFrom, float topFrom, float bottomTo, float topTo,
                       float width) {
  const CbVector2f way = to - from, side = CbVector2f{-way.y, way.x}.GetNormalized() * (width / 2);
  const auto ring = [&](CbVector2f p, float low, float high) {
    const CbVector2f left = p + side, right = p - side;
    return Ring{{right.x, right.y, low}, {left.x, left.y, low}, {left.x, left.y, high}, {right.x, right.y, high}};
  };
  return MakeLoft(std::vector{ring(from, bottomFrom, topFrom), ring(to, bottomTo, topTo)});
}

class CSupportBuilder {
 public:
  CSupportBuilder(const CSpatialIndex& index, const CbMatrix4Rf& pose, const SSupportOptions& options)
      : options_(options), standing_(index, pose) {}

  CTriangulation Run(const std::vector<SSupportPoint>& points) {
    for (const SSupportPoint& point : points) addPillar(point);
    connect();
    Transform(mesh_, standing_.GetInverse());
    return std::move(mesh_);
  }

 private:
  struct SPillar {
    CbVector2f foot;
    float top;  // of the straight part
  };

  void addPillar(const SSupportPoint& point) {
    const CbVector3f end = standing_.ToStanding(point.position), up{0, 0, 1};
    if (end.z < c_shortest) return;  // the model itself reaches down to the ground
    const CbVector3f outwards = standing_.DirectionToStanding(point.direction).GetNormalized();
    const auto [knee, top, ballRadius] = SPillarWay(end, outwards, point.onModel ? findFloor(end) : 0, options_);
    if (ballRadius > 0) {
      const float size = 2 * ballRadius;
      CTriangulation ball = MakePrimitive(EPrimitiveType::Sphere, {.tessellation = 1});
      Transform(ball, CbMatrix4Rf::CreateScaling({size, size, size}) * CbMatrix4Rf::CreateTranslation(top));
      Append(mesh_, ball);
    }

    const bool isSloped = knee != top;
    const float floor = point.onModel ? findFloor(isSloped ? knee : end) : 0;
    const float ground = std::max(0.0f, floor - options_.penetrationDepth);
    std::vector<Ring> rings{MakeCross({knee.x, knee.y, ground}, up, options_.thicknessAtBaseplate)};
    if (isSloped) rings.push_back(MakeCross(knee, (up - outwards).GetNormalized(), options_.thicknessAtModel));
    rings.push_back(MakeCross(top, isSloped ? -outwards : up, options_.thicknessAtModel));
    Append(mesh_, MakeLoft(rings));
    if (ground == 0) pillars_.push_back({{knee.x, knee.y}, knee.z});
  }

  /// The model's own surface below a place.
  float findFloor(const CbVector3f& end) const {
    const float from = end.z - 0.05f;
    const auto hit = standing_.FindFirstHit({end.x, end.y, from}, {0, 0, -1});
    return hit ? from - hit->t : 0;
  }

  /// How high something may reach between two pillars without touching the model.
  float getRoom(CbVector2f from, CbVector2f to, float width) const {
    const CbVector2f way = to - from, side = CbVector2f{-way.y, way.x}.GetNormalized() * ((width + c_clearance) / 2);
    const int steps = 2 + int(way.Length() / c_clearance);
    float room = std::numeric_limits<float>::infinity();
    for (int i = 0; i <= steps; ++i)
      for (float k : {-1.0f, 0.0f, 1.0f}) {
        const CbVector2f p = from + way * (float(i) / float(steps)) + side * k;
        room = std::min(room, standing_.GetCeiling(p.x, p.y, 0));
      }
    return room - c_clearance;
  }

  void connect() {
    if (pillars_.size() < 2 || (options_.connectors == EConnectors::None && !options_.hasOpenings)) return;
    const bool isTree = options_.connectors == EConnectors::MinimumSpanningTree;
    const float width = isTree ? options_.thicknessAtModel + 0.2f : options_.thicknessOfConnectors;
    const float ground = options_.baseplateThickness;
    std::vector<std::pair<size_t, size_t>> edges = makeTree();

    for (const auto& [a, b] : edges) {
      const SPillar &from = pillars_[a], &to = pillars_[b];
      const float room = getRoom(from.foot, to.foot, width), top = std::min({from.top, to.top, room});
      // A rib within the baseplate carries pillars that stand over one of its openings.
      float height = std::min(ground, room);
      if (isTree) height = std::min(ground + c_ribHeight, room);
      if (options_.connectors == EConnectors::Walls) height = top;
      if (height > c_shortest) Append(mesh_, MakeBar(from.foot, to.foot, 0, height, 0, height, width));
      if (isTree && top > ground + c_tallPillar) addStruts(from, to, top, width);
    }
    if (options_.connectors != EConnectors::DiagonalStruts) return;
    addNeighbours(edges);
    for (const auto& [a, b] : edges) {
      const SPillar &from = pillars_[a], &to = pillars_[b];
      addStruts(from, to, std::min({from.top, to.top, getRoom(from.foot, to.foot, width)}), width);
    }
  }

  /// The minimum spanning tree of the feet, by Prim's algorithm.
  std::vector<std::pair<size_t, size_t>> makeTree() const {
    std::vector<std::pair<size_t, size_t>> edges;
    std::vector<float> distance(pillars_.size(), std::numeric_limits<float>::infinity());
    std::vector<size_t> nearest(pillars_.size());
    std::vector<bool> isJoined(pillars_.size());
    for (size_t last = 0, count = 1; count < pillars_.size(); ++count) {
      isJoined[last] = true;
      size_t next = pillars_.size();
      for (size_t i = 0; i < pillars_.size(); ++i) {
        if (isJoined[i]) continue;
        const float d = (pillars_[i].foot - pillars_[last].foot).Length();
        if (d < distance[i]) distance[i] = d, nearest[i] = last;
        if (next == pillars_.size() || distance[i] < distance[next]) next = i;
      }
      edges.emplace_back(nearest[next], next);
      last = next;
    }
    return edges;
  }

  void addNeighbours(std::vector<std::pair<size_t, size_t>>& edges) const {
    const size_t tree = edges.size();
    for (size_t a = 0; a < pillars_.size(); ++a)
      for (size_t b = a + 1; b < pillars_.size(); ++b) {
        if ((pillars_[a].foot - pillars_[b].foot).Length() > c_neighbourDistance * options_.minimumDistance) continue;
        const auto isSame = [&](const auto& edge) { return std::minmax(edge.first, edge.second) == std::minmax(a, b); };
        if (std::none_of(edges.begin(), edges.begin() + std::ptrdiff_t(tree), isSame)) edges.emplace_back(a, b);
      }
  }

  /// A zigzag of struts between two pillars up to `top`. They rise at 45 degrees, which prints well; the last may be
  /// flatter.
  void addStruts(const SPillar& from, const SPillar& to, float top, float width) {
    const float distance = (to.foot - from.foot).Length(), ground = options_.baseplateThickness;
    if (distance < width) return;  // the pillars touch
    float low = std::max(0.0f, ground - width / 2);
    for (bool isBack = false; top - width - low > 0.5f; isBack = !isBack) {
      const float high = std::min(low + distance, top - width);
      const SPillar &a = isBack ? to : from, &b = isBack ? from : to;
      Append(mesh_, MakeBar(a.foot, b.foot, low, low + width, high, high + width, width));
      if (high < low + distance) break;
      low = high;
    }
  }

  const SSupportOptions& options_;
  const CStandingModel standing_;
  std::vector<SPillar> pillars_;  // those on the baseplate
  CTriangulation mesh_;           // standing
};

}  // namespace

CTriangulation BuildSupports(const CSpatialIndex& index, const CbMatrix4Rf& pose,
                             const std::vector<SSupportPoint>& points, const SSupportOptions& options) {
  if (options.type == ESupportType::None || points.empty()) return {};
  return CSupportBuilder(index, pose, options).Run(points);
}

CTriangulation MakePad(const CTriangulation& model, const CbMatrix4Rf& pose, float baseplateThickness) {
  constexpr float c_underside = 2;  // mm above the baseplate; a round tip is then wider than an opening
  std::vector<CbVector3f> underside;
  bool touches = false;
  for (const CbVector3f& position : model.GetPositions()) {
    const CbVector3f p = pose.TransformPoint(position);
    if (p.z < baseplateThickness + c_underside) underside.push_back(p);
    touches = touches || p.z < baseplateThickness + c_joint;
  }
  const Polygon outline = ComputeOutline(underside);
  if (!touches || outline.size() < 3) return {};
  std::vector<Ring> rings(2);
  for (const CbVector2f& p : outline) {
    rings[0].push_back({p.x, p.y, 0});
    rings[1].push_back({p.x, p.y, baseplateThickness + c_joint});
  }
  CTriangulation pad = MakeLoft(rings);
  Transform(pad, pose.GetInverse());
  return pad;
}

CTriangulation MakeModelLabel(const CTriangulation& model, const CSpatialIndex& index, const CbMatrix4Rf& pose,
                              const std::vector<SSupportPoint>& supports, const QString& text) {
  constexpr float c_raised = 0.3f, c_sunk = 0.35f;  // mm; shells have thin walls
  constexpr float c_mostUneven = 0.35f;             // mm between the surface and a plane below the letters
  constexpr float c_steepest = -0.2f;               // of the normal, upwards
  constexpr uint32_t c_places = 800;
  if (text.isEmpty() || model.IsEmpty()) return {};
  const CStandingModel standing(index, pose);
  for (float size : {3.0f, 2.2f, 1.6f}) {
    const SText letters = MakeText(text, "Arial", size, c_raised + c_sunk);
    if (letters.mesh.IsEmpty()) return {};
    const KvBoundingBox3D box = ComputeBoundingBox(letters.mesh);
    CbMatrix4Rf best;
    float least = c_mostUneven;
    for (uint32_t i = 0; i < std::min(c_places, model.GetTriangleCount()); ++i) {
      const auto& t =
          model.GetTriangles()[uint64_t(i) * model.GetTriangleCount() / std::min(c_places, model.GetTriangleCount())];
      const auto positions = model.GetPositions();
      const CbVector3f a = positions[t[0]], b = positions[t[1]], c = positions[t[2]];
      const CbVector3f middle = standing.ToStanding((a + b + c) / 3);
      const CbVector3f normal = standing.DirectionToStanding(Cross(b - a, c - a)).GetNormalized();
      // Letters that hang down would start in the air, and nobody reads those in a hollow.
      if (normal.z < c_steepest || standing.FindFirstHit(middle + normal * 0.05f, normal)) continue;
      // Upright on a side; on the top as the operator reads it.
      const CbVector3f up = std::abs(normal.z) < 0.9f ? CbVector3f{0, 0, 1} : CbVector3f{0, -1, 0};
      const CbVector3f down = (normal * Dot(normal, up) - up).GetNormalized(), right = Cross(down, normal);

      // Rays from outside measure how far the surface below the letters is from a plane.
      float lowest = 1e9f, highest = -1e9f;
      for (int k = 0; k < 15 && highest - lowest < least; ++k) {
        const float u = (float(k % 5) / 4 - 0.5f) * (box.GetWidth() + 0.6f),
                    v = (float(k / 5) / 2 - 0.5f) * (box.GetHeight() + 0.6f);
        const auto hit = standing.FindFirstHit(middle + right * u + down * v + normal * 2, -normal);
        const float height = hit ? 2 - hit->t : 1e9f;
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
      }
      float uneven = highest - lowest;
      for (const SSupportPoint& support : supports) {
        const CbVector3f way = standing.ToStanding(support.position) - middle;
        if (std::abs(Dot(way, right)) < box.GetWidth() / 2 + 0.5f &&
            std::abs(Dot(way, down)) < box.GetHeight() / 2 + 0.5f && std::abs(Dot(way, normal)) < 1)
          uneven += 0.1f;
      }
      if (uneven >= least) continue;
      least = uneven;
      const CbVector3f centre = box.GetCenter();
      best = CbMatrix4Rf::CreateTranslation({-centre.x, -centre.y, -c_sunk}) *
             CbMatrix4Rf::CreateFromRows(right, down, normal, middle + normal * ((lowest + highest) / 2));
    }
    if (least == c_mostUneven) continue;
    CTriangulation label = letters.mesh;
    Transform(label, best * standing.GetInverse());
    return label;
  }
  return {};
}

}  // namespace Geometry
