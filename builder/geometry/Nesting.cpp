#include "builder/geometry/Nesting.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <set>
#include <utility>

#include "builder/geometry/Coarsen.h"
#include "builder/geometry/NestingLayout.h"
#include "builder/geometry/PlatformSolids.h"
#include "builder/geometry/SurfaceTree.h"
#include "foundation/shapes/Ray.h"
#include "foundation/shapes/SpatialIndex.h"

namespace Geometry {
namespace {

constexpr uint32_t c_attempts = 8;         // layouts that search side by side, whatever the number of threads
constexpr float c_looseDensity = 0.62f;    // of the plate: pieces that find their place at once
constexpr float c_usualDensity = 0.8f;     // reached without much searching
constexpr float c_likelyDensity = 0.85f;   // hardly ever exceeded
constexpr int64_t c_effortPerPiece = 100;  // comparisons between two looks at the attempts
constexpr int c_roundsForPart = 12, c_roundsForAll = 140, c_roundsForPiece = 40;
constexpr int c_roundsBetweenExchange = 3;
constexpr float c_searchMargin = 0.02f;  // mm; the search is not exact
constexpr float c_exactMargin = 0.006f;  // mm; aimed at, so that the steps can end a little before
constexpr int c_settlingSteps = 25, c_settlingRounds = 60;
constexpr float c_settlingReach = 0.15f;  // mm; what comes closer than that beyond the distance is watched
constexpr float c_settlingSlack = 0.06f;  // mm that pieces may move before their surfaces are searched again
constexpr uint32_t c_fineMesh = 6000;     // triangles; above that a coarser mesh is measured
constexpr float c_bulge = 0.02f;          // per mm; enough for a radius of 3 mm on both sides
constexpr float c_coarseCell = 0.6f;      // mm
constexpr float c_pi = std::numbers::pi_v<float>;

struct SStandingPiece {
  std::unique_ptr<CNestingShape> shape;
  std::unique_ptr<CSurfaceTree> surface;
  bool isFixed, mayTurn;

  // Of a fine mesh only a coarse one is searched; near the places where it is close, the real one is measured.
  SCoarseMesh coarse;  // comes first in the surface
  std::span<const CbVector3f> fine;
  const CSpatialIndex* index = nullptr;
  std::unique_ptr<CSpatialIndex> ownIndex;
  CbMatrix4Rf toFine;
  float Measure(const SStandingPiece& other, const CbMatrix4Rf& toOther, std::span<const CSurfaceTree::Pair>,
                float limit) const;
};

/// Which pieces stand where.
struct SSolution {
  std::vector<size_t> pieces;
  std::vector<SNestingPlace> places;
};

/// The attempt that is farthest from success goes on from where the nearest one is.
void Exchange(std::vector<CNestingLayout>& layouts) {
  const auto [best, worst] = std::ranges::minmax_element(layouts, {}, &CNestingLayout::GetBestEnergy);
  if (best != worst) worst->TakeOver(*best);
}

class CNester {
 public:
  CNester(std::span<const SNestingPiece> pieces, std::span<const SNestingPiece> obstacles, const SBuildVolume& volume,
          const SNestingOptions& options)
      : volume_(volume), options_(options), obstacles_(obstacles.size()), pieces_(obstacles.size() + pieces.size()) {
    PreparePieces(obstacles, pieces);
  }

  SSolution Run() const;
  CbVector2f GetMiddle(size_t piece) const { return pieces_[piece].shape->GetMiddle(); }

 private:
  using Walls = std::vector<CNestingLayout::SWall>;
  void PreparePieces(std::span<const SNestingPiece> obstacles, std::span<const SNestingPiece> pieces);
  bool DoesFitAlone(size_t piece) const;
  Walls MakeWalls(float part) const;
  float GetFreeArea(float part) const;
  std::vector<size_t> Sort(const std::vector<size_t>& pieces, float freeArea) const;
  std::vector<SSolution> Grow(const std::vector<size_t>& pieces, const Walls&, float freeArea, int rounds) const;
  std::optional<SSolution> Settle(const SSolution&, const Walls&) const;

  const SBuildVolume volume_;
  const SNestingOptions options_;
  const size_t obstacles_;
  std::vector<SStandingPiece> pieces_;  // the obstacles first
  std::vector<float> highest_;
};

void CNester::PreparePieces(std::span<const SNestingPiece> obstacles, std::span<const SNestingPiece> pieces) {
  struct SBody {
    std::vector<CbVector3f> positions;
    std::vector<CTriangulation::Triangle> triangles;
    std::vector<CbVector2f> outline;
  };
  std::vector<SBody> bodies(pieces_.size());
  highest_.resize(pieces_.size());
  tbb::parallel_for(size_t(0), pieces_.size(), [&](size_t i) {
    const SNestingPiece& source = i < obstacles_ ? obstacles[i] : pieces[i - obstacles_];
    SStandingPiece& piece = pieces_[i];
    SBody& body = bodies[i];
    for (const CTriangulation* mesh : {source.model, source.supports}) {
      if (!mesh) continue;
      std::vector<CbVector3f> positions;
      positions.reserve(mesh->GetVertexCount());
      for (const CbVector3f& p : mesh->GetPositions()) {
        positions.push_back(source.pose.TransformPoint(p));
        highest_[i] = std::max(highest_[i], positions.back().z);
      }
      const std::vector<CbVector2f> outline = ComputeOutline(positions);
      body.outline.insert(body.outline.end(), outline.begin(), outline.end());
      std::span<const CTriangulation::Triangle> triangles = mesh->GetTriangles();
      if (mesh == source.model && mesh->GetTriangleCount() > c_fineMesh) {
        piece.coarse = Coarsen(positions, triangles, c_coarseCell);
        positions = piece.coarse.positions;
        triangles = piece.coarse.triangles;
        piece.fine = mesh->GetPositions();
        piece.index = source.index;
        if (!piece.index) piece.index = (piece.ownIndex = std::make_unique<CSpatialIndex>(*mesh)).get();
        piece.toFine = source.pose.GetInverse();
      }
      const uint32_t first = uint32_t(body.positions.size());
      body.positions.insert(body.positions.end(), positions.begin(), positions.end());
      for (const auto& t : triangles) body.triangles.push_back({t[0] + first, t[1] + first, t[2] + first});
    }
  });
  const float highest = highest_.empty() ? 0 : std::ranges::max(highest_);
  const CNestingShape::SSections sections{highest, std::max(1.0f, highest / 60)};
  tbb::parallel_for(size_t(0), pieces_.size(), [&](size_t i) {
    SBody& body = bodies[i];
    SStandingPiece& piece = pieces_[i];
    piece.isFixed = i < obstacles_;
    piece.mayTurn = !piece.isFixed && pieces[i - obstacles_].mayTurn;
    if (body.triangles.empty()) return;
    piece.shape = std::make_unique<CNestingShape>(body.positions, body.triangles, body.outline, sections,
                                                  options_.minimumDistance + c_searchMargin);
    const CbVector2f middle = piece.shape->GetMiddle();
    for (CbVector3f& p : body.positions) p = p - CbVector3f{middle.x, middle.y, 0};
    piece.toFine = CbMatrix4Rf::CreateTranslation({middle.x, middle.y, 0}) * piece.toFine;
    piece.surface = std::make_unique<CSurfaceTree>(std::move(body.positions), std::move(body.triangles));
  });
}

/// The distance of the real points of this piece to the real surface of the other one, near the places where the coarse
/// surfaces are close; the limit when it is not smaller.
float SStandingPiece::Measure(const SStandingPiece& other, const CbMatrix4Rf& toOther,
                              std::span<const CSurfaceTree::Pair> close, float limit) const {
  const CbMatrix4Rf toSurface = toFine.GetInverse() * toOther, toIndex = toSurface * other.toFine;
  const auto positions = other.surface->GetPositions();
  std::vector<bool> isMeasured(coarse.positions.size());
  float nearest = limit;
  for (const auto& [triangle, otherTriangle] : close) {
    const auto& face = other.surface->GetTriangle(otherTriangle);
    const bool isCoarse = face[0] < other.coarse.positions.size();
    for (uint32_t corner : surface->GetTriangle(triangle)) {
      if (corner >= coarse.positions.size()) continue;  // of a support, which is exact
      if (isCoarse && isMeasured[corner]) continue;
      if (isCoarse) isMeasured[corner] = true;
      for (uint32_t i = coarse.firstMember[corner]; i < coarse.firstMember[corner + 1]; ++i) {
        const CbVector3f& p = fine[coarse.members[i]];
        if (isCoarse) {
          if (const auto hit = other.index->FindNearest(toIndex.TransformPoint(p), nearest)) nearest = hit->distance;
          continue;
        }
        const CbVector3f q = toSurface.TransformPoint(p);
        const CbVector3f &u = positions[face[0]], &v = positions[face[1]], &w = positions[face[2]];
        nearest = std::min(nearest, (q - FindNearestOnTriangle(q, u, v, w).ToCartesian(u, v, w)).Length());
      }
    }
  }
  return nearest;
}

/// The whole plate, or a part of it: its left side, or its middle.
CNester::Walls CNester::MakeWalls(float part) const {
  const CbVector3f centre = volume_.GetCentre();
  const bool isEllipse = volume_.contour == EContour::Ellipse;
  const float scale = options_.fromCentre ? std::sqrt(part) : 1;
  const float a = centre.x * scale, b = centre.y * scale;
  Walls walls;
  const int count = isEllipse ? 72 : 4;
  for (int i = 0; i < count; ++i) {
    // Evenly spaced tangents of the unit circle, stretched with it. Their corners lie a little outside, so they are
    // moved in.
    const float angle = 2 * c_pi * float(i) / float(count), distance = isEllipse ? std::cos(c_pi / float(count)) : 1;
    const CbVector2f normal{std::cos(angle) / a, std::sin(angle) / b};
    const float length = normal.Length();
    walls.push_back({normal / length, distance / length + Dot(normal / length, {centre.x, centre.y}) - c_exactMargin});
  }
  if (!options_.fromCentre && part < 1) walls.insert(walls.begin(), {{1, 0}, part * volume_.width});
  return walls;
}

float CNester::GetFreeArea(float part) const {
  float area = part * volume_.width * volume_.depth * (volume_.contour == EContour::Ellipse ? c_pi / 4 : 1);
  const Walls walls = MakeWalls(part);
  for (size_t i = 0; i < obstacles_; ++i) {
    if (!pieces_[i].shape) continue;
    const CbVector2f middle = GetMiddle(i);
    if (std::ranges::all_of(walls, [&](const auto& wall) { return Dot(middle, wall.normal) < wall.distance; }))
      area -= pieces_[i].shape->GetArea();
  }
  return area;
}

/// Some way of turning it lets the piece stand on the empty plate.
bool CNester::DoesFitAlone(size_t piece) const {
  const CNestingShape* shape = pieces_[piece].shape.get();
  if (!shape || highest_[piece] > volume_.height + 1e-3f) return false;
  for (int i = 0; i < (pieces_[piece].mayTurn ? 180 : 1); ++i) {
    const float angle = -c_pi * float(i) / 180;
    const auto size = [&](float direction) {
      return shape->GetReach(direction + angle) + shape->GetReach(direction + angle + c_pi);
    };
    if (size(0) <= volume_.width && size(c_pi / 2) <= volume_.depth) return true;
  }
  return false;
}

/// In which order pieces come onto the plate, the first one last: as many of the given order as are likely to fit, the
/// large ones first, since small ones find a gap later; then the others, the small ones first.
std::vector<size_t> CNester::Sort(const std::vector<size_t>& pieces, float freeArea) const {
  const auto getArea = [&](size_t piece) { return pieces_[piece].shape->GetArea(); };
  std::vector<size_t> order = pieces;
  auto others = order.begin();
  for (float area = 0; others != order.end(); ++others) {
    area += getArea(*others);
    if (area > c_likelyDensity * freeArea) break;
  }
  std::stable_sort(order.begin(), others, [&](size_t a, size_t b) { return getArea(a) > getArea(b); });
  std::stable_sort(others, order.end(), [&](size_t a, size_t b) { return getArea(a) < getArea(b); });
  std::ranges::reverse(order);
  return order;
}

/// Several layouts look for a place for ever more pieces; whenever one has succeeded, all go on from there.
/// Returns what was reached, the most pieces last.
std::vector<SSolution> CNester::Grow(const std::vector<size_t>& pieces, const Walls& walls, float freeArea,
                                     int rounds) const {
  std::vector<SSolution> reached;
  std::vector<size_t> waiting = Sort(pieces, freeArea);  // the next one last
  SSolution current;
  float area = 0;
  size_t most = waiting.size();  // that come together
  const auto add = [&](float limit) {
    for (size_t count = 0; count < most && !waiting.empty(); ++count) {
      const float added = pieces_[waiting.back()].shape->GetArea();
      if (count > 0 && area + added > limit * freeArea) break;
      current.pieces.push_back(waiting.back());
      area += added;
      waiting.pop_back();
    }
  };
  // When the new ones don't come apart, fewer try it together. A single one waits for the others, which may be smaller
  // or find another place; the second time it stays out.
  std::set<size_t> delayed;
  const auto giveWay = [&] {
    const size_t count = current.pieces.size() - current.places.size();
    if (count == 1 && waiting.empty()) return false;
    most = std::max(count / 2, size_t(1));
    while (current.pieces.size() > current.places.size()) {
      const size_t last = current.pieces.back();
      current.pieces.pop_back();
      area -= pieces_[last].shape->GetArea();
      if (count > 1)
        waiting.push_back(last);
      else if (delayed.insert(last).second)
        waiting.insert(waiting.begin(), last);
    }
    return true;
  };
  for (uint32_t stage = 0; !waiting.empty(); ++stage) {
    add(stage == 0 ? c_looseDensity : (area / freeArea + c_usualDensity) / 2);

    std::vector<CNestingLayout> layouts;
    std::vector<char> isDone(c_attempts);
    for (uint32_t seed = 0; seed < c_attempts; ++seed) {
      std::vector<CNestingLayout::SPiece> standing;
      for (size_t i = 0; i < obstacles_; ++i)
        if (pieces_[i].shape)
          standing.push_back({pieces_[i].shape.get(), true, false, {GetMiddle(i).x, GetMiddle(i).y}});
      for (size_t i = 0; i < current.places.size(); ++i) {
        const SStandingPiece& piece = pieces_[current.pieces[i]];
        standing.push_back({piece.shape.get(), false, piece.mayTurn, current.places[i]});
      }
      layouts.emplace_back(std::move(standing), walls, stage * c_attempts + seed + 1);
    }
    const auto work = [&](size_t k, bool isFirst) {
      if (isFirst)
        for (size_t i = current.places.size(); i < current.pieces.size(); ++i) {
          const SStandingPiece& piece = pieces_[current.pieces[i]];
          layouts[k].Insert({piece.shape.get(), false, piece.mayTurn, {}});
        }
      isDone[k] = layouts[k].Separate(c_effortPerPiece * int64_t(current.pieces.size()));
    };
    size_t winner = c_attempts;
    for (int round = 0; winner == c_attempts; ++round) {
      if (rounds-- <= 0) return reached;
      if (round == c_roundsForPiece && giveWay()) break;
      tbb::parallel_for(size_t(0), size_t(c_attempts), [&](size_t k) { work(k, round == 0); });
      winner = size_t(std::ranges::find(isDone, 1) - isDone.begin());
      if (rounds % c_roundsBetweenExchange == 0) Exchange(layouts);
    }
    if (winner == c_attempts) continue;
    const auto& found = layouts[winner].GetPieces();
    current.places.clear();
    for (size_t i = found.size() - current.pieces.size(); i < found.size(); ++i)
      current.places.push_back(found[i].place);
    reached.push_back(current);
  }
  return reached;
}

/// The closest pairs of each spot: one of them stays the closest when the pieces move a little.
std::vector<CSurfaceTree::Pair> Thin(std::span<const CSurfaceTree::SNearest> close) {
  constexpr int c_PairsOfSpot = 8;
  struct SSpot {
    CbVector3f middle;
    int count;
  };
  std::vector<SSpot> spots;
  std::vector<CSurfaceTree::Pair> result;
  for (const CSurfaceTree::SNearest& nearest : close) {
    auto spot = std::ranges::find_if(spots, [&](const SSpot& s) { return (s.middle - nearest.point).Length() < 0.7f; });
    if (spot == spots.end()) spot = spots.insert(spots.end(), {nearest.point, 0});
    if (++spot->count <= c_PairsOfSpot) result.push_back(nearest.pair);
  }
  return result;
}

/// The search looks at sections; here the surfaces themselves are pushed to the exact distance.
/// Nothing when that does not succeed.
std::optional<SSolution> CNester::Settle(const SSolution& solution, const Walls& walls) const {
  struct SStanding {
    const SStandingPiece* piece;
    SNestingPlace place;
    float push = 0;  // how far it moves for a given force, 0 when it stands fast
    float turn = 0;
    CbVector2f moved{};  // in this step
    float turned = 0;
  };
  std::vector<SStanding> standing;
  for (size_t i = 0; i < obstacles_; ++i)
    if (pieces_[i].shape) standing.push_back({&pieces_[i], {GetMiddle(i).x, GetMiddle(i).y}});
  const size_t first = standing.size();
  for (size_t i = 0; i < solution.pieces.size(); ++i) {
    const SStandingPiece& piece = pieces_[solution.pieces[i]];
    const float radius = piece.shape->GetRadius() / 2;
    standing.push_back({&piece, solution.places[i], 1, piece.mayTurn ? 1 / (radius * radius) : 0});
  }

  /// Two pieces side by side.
  struct SNeighbours {
    size_t a, b;
    std::vector<CSurfaceTree::Pair> close;
    float validFor = -1;  // mm that they may still move until other triangles come close
    float error = 0;      // mm by which the real surfaces are closer than the coarse ones
  };
  std::vector<SNeighbours> neighbours;
  for (size_t b = first; b < standing.size(); ++b)
    for (size_t a = 0; a < b; ++a) neighbours.push_back({a, b, {}});

  /// A place where two pieces, or a piece and a wall, come close.
  struct SContact {
    size_t a, b;                    // b = a: a wall
    float gap;                      // what is left beyond the distance
    CbVector2f armA, armB, normal;  // from the middles to the place; from b to a
  };
  std::vector<std::vector<SContact>> found(neighbours.size());
  /// The distance of the real surfaces of two neighbours whose coarse ones are `seeming` apart.
  const auto measure = [&](const SNeighbours& pair, float seeming) {
    const SStanding &a = standing[pair.a], &b = standing[pair.b];
    if (!a.piece->index && !b.piece->index) return seeming;
    const CbMatrix4Rf aToB = CbMatrix4Rf::CreateRotation({0, 0, 1}, a.place.angle) *
                             CbMatrix4Rf::CreateTranslation({a.place.x - b.place.x, a.place.y - b.place.y, 0}) *
                             CbMatrix4Rf::CreateRotation({0, 0, 1}, -b.place.angle);
    std::vector<CSurfaceTree::Pair> turned;
    for (const auto& [own, other] : pair.close) turned.push_back({other, own});
    const float real =
        b.piece->Measure(*a.piece, aToB.GetInverse(), turned, a.piece->Measure(*b.piece, aToB, pair.close, seeming));
    // Between its points a surface may reach a little farther.
    const float fineA = a.piece->coarse.fineness, fineB = b.piece->coarse.fineness;
    return real - c_bulge * (fineA * fineA + fineB * fineB);
  };
  bool isSearchedAnew = false;
  for (int step = 0; step < c_settlingSteps; ++step) {
    tbb::parallel_for(size_t(0), neighbours.size(), [&](size_t i) {
      auto& [indexA, indexB, close, validFor, error] = neighbours[i];
      const auto &a = standing[indexA], &b = standing[indexB];
      found[i].clear();
      const CbVector2f way{b.place.x - a.place.x, b.place.y - a.place.y};
      const float cosine = std::cos(a.place.angle), sine = std::sin(a.place.angle);
      const CSurfaceTree::SPlace place{std::cos(b.place.angle - a.place.angle), std::sin(b.place.angle - a.place.angle),
                                       cosine * way.x + sine * way.y, cosine * way.y - sine * way.x};
      if (validFor < 0) {
        const float limit = options_.minimumDistance + error + c_settlingReach + c_settlingSlack;
        const float apart = way.Length() - a.piece->shape->GetRadius() - b.piece->shape->GetRadius() - limit;
        close.clear();
        if (apart < 0) {
          const auto all = a.piece->surface->FindClose(*b.piece->surface, place, limit);
          close = Thin(all);
          if (!all.empty() && error == 0) error = all.front().distance - measure(neighbours[i], all.front().distance);
        }
        validFor = std::max(apart, 0.0f) + c_settlingSlack;
      }
      const float distance = options_.minimumDistance + c_exactMargin + error;
      const auto turn = [&](const CbVector3f& p) {
        return CbVector2f{cosine * p.x - sine * p.y, sine * p.x + cosine * p.y};
      };
      std::vector<CSurfaceTree::SNearest> places;
      for (const CSurfaceTree::Pair& pair : close) {
        places.push_back(a.piece->surface->Measure(*b.piece->surface, place, pair));
        if (places.back().distance >= distance + c_settlingReach) places.pop_back();
      }
      // Of places next to each other, the closest counts.
      std::ranges::stable_sort(places, {}, &CSurfaceTree::SNearest::distance);
      std::vector<CbVector3f> taken;
      for (const CSurfaceTree::SNearest& nearest : places) {
        if (std::ranges::any_of(taken, [&](const CbVector3f& p) { return (p - nearest.point).Length() < 1; })) continue;
        taken.push_back(nearest.point);
        found[i].push_back({indexA, indexB, nearest.distance - distance, turn(nearest.point), turn(nearest.other) - way,
                            nearest.distance > 1e-3f ? turn((nearest.point - nearest.other) / nearest.distance)
                                                     : -way.GetNormalized()});
      }
    });
    std::vector<SContact> contacts;
    for (const auto& some : found) contacts.insert(contacts.end(), some.begin(), some.end());
    for (size_t i = first; i < standing.size(); ++i) {
      const SNestingPlace& place = standing[i].place;
      for (const auto& wall : walls) {
        float slope;
        const float reach =
            standing[i].piece->shape->GetReach(std::atan2(wall.normal.y, wall.normal.x) - place.angle, slope);
        const float gap = wall.distance - reach - Dot(wall.normal, CbVector2f{place.x, place.y});
        // The outermost point lies across the direction by as much as the reach changes when turning.
        const CbVector2f arm = wall.normal * reach + CbVector2f{-wall.normal.y, wall.normal.x} * slope;
        if (gap < c_settlingReach) contacts.push_back({i, i, gap, arm, {}, -wall.normal});
      }
    }
    if (std::ranges::all_of(contacts, [](const SContact& contact) { return contact.gap > 0.001f - c_exactMargin; })) {
      if (!std::exchange(isSearchedAnew, true)) {  // something else may have come close meanwhile
        for (SNeighbours& pair : neighbours) pair.validFor = -1;
        continue;
      }
      // Now the real surfaces: where they are closer than they seemed, the pieces have to move once more.
      std::atomic<bool> isSettled = true;
      tbb::parallel_for(size_t(0), neighbours.size(), [&](size_t i) {
        if (found[i].empty()) return;
        const float seeming = found[i].front().gap + options_.minimumDistance + c_exactMargin + neighbours[i].error;
        const float real = measure(neighbours[i], seeming);
        if (real > options_.minimumDistance) return;
        neighbours[i].error = std::max(neighbours[i].error, seeming - real);
        isSettled = false;
      });
      if (!isSettled) continue;
      SSolution settled = solution;
      for (size_t i = first; i < standing.size(); ++i) settled.places[i - first] = standing[i].place;
      return settled;
    }

    isSearchedAnew = false;

    // Each of the two gives way by its share, in moving and in turning, until all gaps are open or nothing helps.
    for (SStanding& piece : standing) piece.moved = {}, piece.turned = 0;
    for (int round = 0; round < c_settlingRounds; ++round)
      for (const SContact& contact : contacts) {
        SStanding &a = standing[contact.a], &b = standing[contact.b];
        const bool isWall = contact.a == contact.b;
        const float leverA = Cross(contact.armA, contact.normal),
                    leverB = isWall ? 0 : Cross(contact.armB, contact.normal);
        float gap = contact.gap + Dot(a.moved, contact.normal) + a.turned * leverA;
        if (!isWall) gap -= Dot(b.moved, contact.normal) + b.turned * leverB;
        if (gap >= 0) continue;
        const float square = contact.normal.SquaredLength();
        const float give =
            a.push * square + a.turn * leverA * leverA + (isWall ? 0 : b.push * square + b.turn * leverB * leverB);
        const float force = -gap / std::max(give, 0.1f);
        a.moved += contact.normal * (force * a.push);
        a.turned += force * a.turn * leverA;
        if (isWall) continue;
        b.moved -= contact.normal * (force * b.push);
        b.turned -= force * b.turn * leverB;
      }
    std::vector<float> ways(standing.size());
    for (size_t i = first; i < standing.size(); ++i) {
      SStanding& piece = standing[i];
      const float way = piece.moved.Length() + std::abs(piece.turned) * piece.piece->shape->GetRadius();
      const float scale = std::min(1.0f, c_settlingReach / (way + 1e-6f));
      piece.place.x += scale * piece.moved.x;
      piece.place.y += scale * piece.moved.y;
      piece.place.angle += scale * piece.turned;
      ways[i] = scale * way;
    }
    for (SNeighbours& pair : neighbours) pair.validFor -= ways[pair.a] + ways[pair.b];
  }
  return std::nullopt;
}

SSolution CNester::Run() const {
  std::vector<size_t> pieces;
  float area = 0;
  for (size_t i = obstacles_; i < pieces_.size(); ++i) {
    if (!DoesFitAlone(i)) continue;
    pieces.push_back(i);
    area += pieces_[i].shape->GetArea();
  }
  // Few pieces stand close together and leave the rest of the plate free for others.
  for (float part = 0.05f; part < 1; part *= 1.06f) {
    if (area > c_usualDensity * 0.95f * GetFreeArea(part)) continue;
    const Walls walls = MakeWalls(part);
    const std::vector<SSolution> reached = Grow(pieces, walls, GetFreeArea(part), c_roundsForPart);
    if (reached.empty() || reached.back().pieces.size() < pieces.size()) continue;
    if (const auto settled = Settle(reached.back(), walls)) return *settled;
  }
  const Walls walls = MakeWalls(1);
  std::vector<SSolution> reached = Grow(pieces, walls, GetFreeArea(1), c_roundsForAll);
  for (; !reached.empty(); reached.pop_back())
    if (const auto settled = Settle(reached.back(), walls)) return *settled;
  return {};
}

}  // namespace

std::vector<std::optional<CbMatrix4Rf>> NestPieces(std::span<const SNestingPiece> pieces,
                                                   std::span<const SNestingPiece> obstacles, const SBuildVolume& volume,
                                                   const SNestingOptions& options) {
  std::vector<std::optional<CbMatrix4Rf>> result(pieces.size());
  const CNester nester(pieces, obstacles, volume, options);
  const SSolution solution = nester.Run();
  for (size_t i = 0; i < solution.pieces.size(); ++i) {
    const CbVector2f middle = nester.GetMiddle(solution.pieces[i]);
    const SNestingPlace& place = solution.places[i];
    result[solution.pieces[i] - obstacles.size()] = CbMatrix4Rf::CreateTranslation({-middle.x, -middle.y, 0}) *
                                                    CbMatrix4Rf::CreateRotation({0, 0, 1}, place.angle) *
                                                    CbMatrix4Rf::CreateTranslation({place.x, place.y, 0});
  }
  return result;
}

}  // namespace Geometry
