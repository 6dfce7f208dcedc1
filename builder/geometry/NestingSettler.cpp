#include "builder/geometry/NestingSettler.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

namespace Geometry {
namespace {

constexpr int c_steps = 30, c_rounds = 200;
constexpr float c_margin = 0.006f;  // mm added to the distance, so that the iteration need not converge fully
constexpr float c_enough = 0.001f;  // mm of that margin that must be reached
constexpr float c_reach = 0.15f;    // mm; smaller gaps count as contacts
constexpr float c_slack = 0.06f;    // mm that pieces may move before their surfaces are searched again

/// Keeps a few pairs of triangles per contact region: one of them stays the closest when the pieces move a little.
std::vector<CSurfaceTree::Pair> Thin(std::span<const CSurfaceTree::SNearest> close) {
  constexpr int c_pairsOfSpot = 8;
  constexpr float c_spotRadius = 0.7f;
  struct SSpot {
    CbVector3f middle;
    int count;
  };
  std::vector<SSpot> spots;
  std::vector<CSurfaceTree::Pair> result;
  for (const CSurfaceTree::SNearest& nearest : close) {
    auto spot =
        std::ranges::find_if(spots, [&](const SSpot& s) { return (s.middle - nearest.point).Length() < c_spotRadius; });
    if (spot == spots.end()) spot = spots.insert(spots.end(), {nearest.point, 0});
    if (++spot->count <= c_pairsOfSpot) result.push_back(nearest.pair);
  }
  return result;
}

}  // namespace

CNestingSettler::CNestingSettler(const std::vector<SPiece>& pieces, std::vector<CNestingLayout::SWall> walls,
                                 float minimumDistance)
    : walls_(std::move(walls)), minimumDistance_(minimumDistance) {
  for (const SPiece& piece : pieces) {
    const float radius = piece.piece->GetShape().GetRadius() / 2;
    const bool isFixed = piece.piece->IsFixed();
    pieces_.push_back({piece, isFixed ? 0.0f : 1.0f, piece.piece->MayTurn() ? 1 / (radius * radius) : 0, {}, 0});
  }
  for (size_t b = 0; b < pieces.size(); ++b)
    for (size_t a = 0; a < b; ++a)
      if (!pieces[a].piece->IsFixed() || !pieces[b].piece->IsFixed()) neighbours_.push_back({.a = a, .b = b});
}

bool CNestingSettler::Run() {
  bool isSearchedAnew = false;
  for (int step = 0; step < c_steps; ++step) {
    tbb::parallel_for(size_t(0), neighbours_.size(), [&](size_t i) { findContacts(neighbours_[i]); });
    std::vector<SContact> contacts = findWallContacts();
    for (const SNeighbours& pair : neighbours_)
      contacts.insert(contacts.end(), pair.contacts.begin(), pair.contacts.end());

    float least = 0;
    for (const SContact& contact : contacts) least = std::min(least, contact.gap);
    if (step >= c_steps / 2 && least < -c_slack) return false;  // it does not converge
    if (least < c_enough - c_margin) {
      projectContacts(contacts);
      move();
      isSearchedAnew = false;
    } else if (!std::exchange(isSearchedAnew, true)) {
      for (SNeighbours& pair : neighbours_) pair.validFor = -1;  // something else may have come close meanwhile
    } else if (areRealSurfacesApart()) {
      return true;
    }
  }
  return false;
}

/// Where b stands as seen from a.
CSurfaceTree::SPlace CNestingSettler::getRelativePlace(const SNeighbours& pair) const {
  const SNestingPlace &a = pieces_[pair.a].place, &b = pieces_[pair.b].place;
  const float x = b.x - a.x, y = b.y - a.y, cosine = std::cos(a.angle), sine = std::sin(a.angle);
  return {std::cos(b.angle - a.angle), std::sin(b.angle - a.angle), cosine * x + sine * y, cosine * y - sine * x};
}

void CNestingSettler::findContacts(SNeighbours& pair) const {
  const SNestingPlace &a = pieces_[pair.a].place, &b = pieces_[pair.b].place;
  const CSurfaceTree &surfaceA = pieces_[pair.a].piece->GetSurface(), &surfaceB = pieces_[pair.b].piece->GetSurface();
  const CbVector2f way{b.x - a.x, b.y - a.y};
  const float cosine = std::cos(a.angle), sine = std::sin(a.angle);
  const CSurfaceTree::SPlace place = getRelativePlace(pair);
  if (pair.validFor < 0) search(pair, place);

  const float distance = minimumDistance_ + c_margin + pair.error;
  std::vector<CSurfaceTree::SNearest> places;
  for (const CSurfaceTree::Pair& triangles : pair.close) {
    places.push_back(surfaceA.Measure(surfaceB, place, triangles));
    if (places.back().distance >= distance + c_reach) places.pop_back();
  }
  std::ranges::stable_sort(places, {}, &CSurfaceTree::SNearest::distance);

  // Of contacts within a millimetre of each other only the closest is kept.
  const auto turn = [&](const CbVector3f& p) { return GetRotated({p.x, p.y}, cosine, sine); };
  std::vector<CbVector3f> taken;
  pair.contacts.clear();
  for (const CSurfaceTree::SNearest& nearest : places) {
    if (std::ranges::any_of(taken, [&](const CbVector3f& p) { return (p - nearest.point).Length() < 1; })) continue;
    taken.push_back(nearest.point);
    const CbVector2f normal =
        nearest.distance > 1e-3f ? turn((nearest.point - nearest.other) / nearest.distance) : -way.GetNormalized();
    pair.contacts.push_back(
        {pair.a, pair.b, nearest.distance - distance, turn(nearest.point), turn(nearest.other) - way, normal});
  }
}

void CNestingSettler::search(SNeighbours& pair, const CSurfaceTree::SPlace& place) const {
  const SMoving &a = pieces_[pair.a], &b = pieces_[pair.b];
  const float limit = minimumDistance_ + pair.error + c_reach + c_slack;
  const float apart =
      std::hypot(place.x, place.y) - a.piece->GetShape().GetRadius() - b.piece->GetShape().GetRadius() - limit;
  pair.close.clear();
  pair.all.clear();
  pair.validFor = std::max(apart, 0.0f) + c_slack;
  if (apart > 0) return;
  const auto close = a.piece->GetSurface().FindClose(b.piece->GetSurface(), place, limit);
  pair.close = Thin(close);
  for (const CSurfaceTree::SNearest& nearest : close) pair.all.push_back(nearest.pair);
  if (!close.empty() && pair.error == 0) pair.error = close[0].distance - measure(pair, close[0].distance);
}

/// The distance of the real surfaces of two neighbours, given that of their coarse ones.
float CNestingSettler::measure(const SNeighbours& pair, float coarseDistance) const {
  return pieces_[pair.a].piece->Measure(*pieces_[pair.b].piece, getRelativePlace(pair), pair.all, coarseDistance);
}

/// Where the real surfaces are too close, the error of the coarse ones is noted for the next step.
bool CNestingSettler::areRealSurfacesApart() {
  std::atomic<bool> areApart = true;
  tbb::parallel_for(size_t(0), neighbours_.size(), [&](size_t i) {
    SNeighbours& pair = neighbours_[i];
    if (pair.contacts.empty()) return;
    const float coarseDistance = pair.contacts[0].gap + minimumDistance_ + c_margin + pair.error;
    const float real = measure(pair, coarseDistance);
    if (real > minimumDistance_) return;
    pair.error = std::max(pair.error, coarseDistance - real);
    areApart = false;
  });
  return areApart;
}

std::vector<CNestingSettler::SContact> CNestingSettler::findWallContacts() const {
  std::vector<SContact> contacts;
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const SNestingPlace& place = pieces_[i].place;
    const CStandingPiece& piece = *pieces_[i].piece;
    if (piece.IsFixed()) continue;
    const float cosine = std::cos(place.angle), sine = std::sin(place.angle);
    for (const auto& [normal, distance] : walls_) {
      const float room = distance - c_margin - Dot(normal, CbVector2f{place.x, place.y});
      if (room > piece.GetShape().GetRadius() + c_reach) continue;
      // Not the outermost point alone: when the piece turns, its neighbours come closer.
      for (const CbVector2f& p : piece.GetOutline()) {
        const CbVector2f arm = GetRotated(p, cosine, sine);
        const float gap = room - Dot(normal, arm);
        if (gap < c_reach) contacts.push_back({i, i, gap, arm, {}, -normal});
      }
    }
  }
  return contacts;
}

/// Gauss-Seidel over the contacts: each negative gap is closed by moving and turning both pieces by their share.
void CNestingSettler::projectContacts(const std::vector<SContact>& contacts) {
  for (SMoving& piece : pieces_) piece.moved = {}, piece.turned = 0;
  for (int round = 0; round < c_rounds; ++round)
    for (const SContact& contact : contacts) {
      SMoving &a = pieces_[contact.a], &b = pieces_[contact.b];
      const bool isWall = contact.a == contact.b;
      const float leverA = Cross(contact.armA, contact.normal), leverB = Cross(contact.armB, contact.normal);
      float gap = contact.gap + Dot(a.moved, contact.normal) + a.turned * leverA;
      if (!isWall) gap -= Dot(b.moved, contact.normal) + b.turned * leverB;
      if (gap >= 0) continue;
      const float square = contact.normal.SquaredLength();
      float give = a.push * square + a.turn * leverA * leverA;
      if (!isWall) give += b.push * square + b.turn * leverB * leverB;
      const float force = -gap / std::max(give, 0.1f);  // a nearly vertical normal would give a huge step
      a.moved += contact.normal * (force * a.push);
      a.turned += force * a.turn * leverA;
      if (isWall) continue;
      b.moved -= contact.normal * (force * b.push);
      b.turned -= force * b.turn * leverB;
    }
}

void CNestingSettler::move() {
  std::vector<float> ways;
  for (SMoving& piece : pieces_) {
    const float way = piece.moved.Length() + std::abs(piece.turned) * piece.piece->GetShape().GetRadius();
    const float scale = std::min(1.0f, c_reach / (way + 1e-6f));
    piece.place.x += scale * piece.moved.x;
    piece.place.y += scale * piece.moved.y;
    piece.place.angle += scale * piece.turned;
    ways.push_back(scale * way);
  }
  for (SNeighbours& pair : neighbours_) pair.validFor -= ways[pair.a] + ways[pair.b];
}

}  // namespace Geometry
