#include "builder/geometry/NestingLayout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>
#include "foundation/math/Pi.h"

namespace Geometry {
namespace {

constexpr float c_tolerance = 0.02f;  // mm; the exact distances are settled afterwards
// Over-relaxation and momentum: with them a full plate converges much faster.
constexpr float c_overshoot = 1.3f, c_inertia = 0.3f;
constexpr int c_stepsBetweenChecks[] = {2, 10};  // by detail
constexpr int c_mostSteps = 400;
constexpr int c_jumpAttempts = 30, c_turnAttempts = 8;
constexpr float c_jumpShare = 0.08f;  // of all shakes; the others are swaps
constexpr float c_wallWeight = 8;     // a wall touches with one point, a neighbour with many
constexpr float c_infinite = std::numeric_limits<float>::infinity();

SNestingPlace Advance(const SNestingPlace& place, const SNestingPlace& step) {
  return {place.x + step.x, place.y + step.y, std::remainder(place.angle + step.angle, 2 * c_pi)};
}

}  // namespace

CNestingLayout::CNestingLayout(std::vector<SPiece> pieces, std::vector<SWall> walls, uint32_t seed)
    : pieces_(std::move(pieces)), walls_(std::move(walls)), random_(seed) {
  max_ = {c_infinite, c_infinite};
  min_ = -max_;
  for (const auto& [normal, distance] : walls_) {
    // The walls that are nearly square to an axis give the box.
    if (normal.x > 0.99f) max_.x = std::min(max_.x, distance);
    if (normal.x < -0.99f) min_.x = std::max(min_.x, -distance);
    if (normal.y > 0.99f) max_.y = std::min(max_.y, distance);
    if (normal.y < -0.99f) min_.y = std::max(min_.y, -distance);
  }
  energy_.resize(pieces_.size());
  beginDescent(CNestingShape::EDetail::Coarse);
}

float CNestingLayout::random() { return float(random_() >> 8) * (1.0f / (1 << 24)); }

void CNestingLayout::Insert(SPiece piece) {
  pieces_.push_back(piece);
  energy_.push_back(0);
  beginDescent(CNestingShape::EDetail::Coarse);
  pieces_.back().place = findLeastOverlap(pieces_.size() - 1, 0);
  best_ = {};
}

void CNestingLayout::SPush::Add(float depth, CbVector2f slope, float turn, float weight) {
  const float force = weight * depth;
  energy += force * depth;
  deepest = std::max(deepest, depth);
  x += force * slope.x;
  y += force * slope.y;
  angle += force * turn;
  xx += weight * slope.x * slope.x;
  xy += weight * slope.x * slope.y;
  yy += weight * slope.y * slope.y;
  xa += weight * slope.x * turn;
  ya += weight * slope.y * turn;
  aa += weight * turn * turn;
}

CNestingLayout::SPush CNestingLayout::computePush(size_t piece, const SNestingPlace& place) {
  const CNestingShape& shape = *pieces_[piece].shape;
  const float ownCosine = std::cos(place.angle), ownSine = std::sin(place.angle);
  SPush push;
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const SPiece& other = pieces_[i];
    if (i == piece) continue;
    const CbVector2f way{other.place.x - place.x, other.place.y - place.y};
    const float reach = shape.GetRadius() + other.shape->GetRadius() + shape.GetMinimumDistance();
    if (way.SquaredLength() >= reach * reach) continue;
    const float distance = way.Length() + 1e-6f, direction = std::atan2(way.y, way.x);
    const float ownReach = shape.GetReach(direction - place.angle) + shape.GetMinimumDistance() + 0.1f;
    const float otherReach =
        other.shape->GetReach(direction + c_pi - other.place.angle) + shape.GetMinimumDistance() + 0.1f;
    if (ownReach + otherReach - shape.GetMinimumDistance() < distance) continue;  // separating axis
    effort_ += detail_ == CNestingShape::EDetail::Fine ? 4 : 1;

    // Looks up the outline points of each piece in the distance field of the other, in that field's coordinates.
    const float otherCosine = std::cos(other.place.angle), otherSine = std::sin(other.place.angle);
    const float cosine = ownCosine * otherCosine + ownSine * otherSine,
                sine = ownSine * otherCosine - ownCosine * otherSine;
    const CbVector2f fromOther = GetRotated(-way, otherCosine, -otherSine),
                     fromOwn = GetRotated(way, ownCosine, -ownSine);
    CbVector2f slope;
    shape.VisitPoints(detail_, fromOwn / distance, direction - place.angle, distance - otherReach,
                      [&](const CNestingShape::SPoint& point) {
                        const CbVector2f arm = GetRotated({point.x, point.y}, cosine, sine), at = arm + fromOther;
                        const float depth = other.shape->GetDepth(at.x, at.y, point.section, slope);
                        if (depth > 0) push.Add(depth, GetRotated(slope, otherCosine, otherSine), Cross(arm, slope));
                      });
    other.shape->VisitPoints(detail_, fromOther / distance, direction + c_pi - other.place.angle, distance - ownReach,
                             [&](const CNestingShape::SPoint& point) {
                               const CbVector2f at = GetRotated({point.x, point.y}, cosine, -sine) + fromOwn;
                               const float depth = shape.GetDepth(at.x, at.y, point.section, slope);
                               if (depth > 0)
                                 push.Add(depth, -GetRotated(slope, ownCosine, ownSine), -Cross(at, slope));
                             });
  }
  for (const SWall& wall : walls_) {
    const float room = wall.distance - Dot(wall.normal, CbVector2f{place.x, place.y});
    if (room > shape.GetRadius()) continue;
    float turn;
    const float reach = shape.GetReach(std::atan2(wall.normal.y, wall.normal.x) - place.angle, turn);
    const float depth = reach - room;
    if (depth > 0) push.Add(depth, wall.normal, -turn, c_wallWeight);
  }
  return push;
}

/// One damped Gauss-Newton step out of the overlap, stretched by a factor.
SNestingPlace CNestingLayout::computeStep(size_t piece, const SPush& push, float factor) const {
  const SPiece& moved = pieces_[piece];
  const float radius = moved.shape->GetRadius(), damping = 0.07f * (push.xx + push.yy) + 1e-3f;
  const double a = push.xx + damping, b = push.xy, d = push.yy + damping;
  const double c = moved.mayTurn ? push.xa : 0, e = moved.mayTurn ? push.ya : 0;
  const double f = moved.mayTurn ? push.aa + damping * radius * radius / 4 : 1;
  const double x = push.x, y = push.y, t = moved.mayTurn ? push.angle : 0;
  const double determinant = a * (d * f - e * e) - b * (b * f - e * c) + c * (b * e - d * c);
  if (!(std::abs(determinant) > 1e-12)) return {};
  const double dx = (x * (d * f - e * e) - b * (y * f - e * t) + c * (y * e - d * t)) / determinant;
  const double dy = (a * (y * f - e * t) - x * (b * f - e * c) + c * (b * t - y * c)) / determinant;
  const double turn = (a * (d * t - y * e) - b * (b * t - y * c) + x * (b * e - d * c)) / determinant;
  const double scale =
      std::min({double(factor), 0.1 * radius / (std::sqrt(dx * dx + dy * dy) + 1e-9), 0.3 / (std::abs(turn) + 1e-9)});
  return {-float(scale * dx), -float(scale * dy), -float(scale * turn)};
}

/// Pushes one piece out of the others. Nothing when it still overlaps after that many steps.
std::optional<SNestingPlace> CNestingLayout::pushFree(size_t piece, SNestingPlace place, int steps) {
  for (;; --steps) {
    const SPush push = computePush(piece, place);
    if (push.deepest < c_tolerance) return place;
    if (steps == 0) return std::nullopt;
    place = Advance(place, computeStep(piece, push, c_overshoot));
  }
}

CNestingLayout::SCost CNestingLayout::getCost(const SNestingPlace& place, EGoal goal) const {
  constexpr float c_towardsCorner = 0.05f;  // a slight pull to the side keeps the first pieces together
  if (goal == EGoal::Start) return {place.x + c_towardsCorner * place.y, {1, c_towardsCorner}};
  // Ways across the plate cost less than ways along it. So the pieces reach the near walls early and fit in there,
  // instead of leaving strips that are too narrow for any.
  const CbVector2f size = max_ - min_, weight = size / std::max(size.x, size.y);
  const CbVector2f way = (CbVector2f{place.x, place.y} - (min_ + max_) / 2) * weight;
  return {way.Length(), way * weight};
}

/// Moves a free piece towards the goal, but `aside` radians off the straight way. It glides along what it meets and
/// turns to fit; the steps shrink as it gets stuck.
SNestingPlace CNestingLayout::slide(size_t piece, SNestingPlace place, EGoal goal, float aside) {
  constexpr float c_shortestStep = 0.05f;  // mm
  constexpr float c_leastGain = 0.1f;      // of a step's length
  constexpr int c_freeingSteps = 6;
  for (float length = pieces_[piece].shape->GetRadius() / 3; length >= c_shortestStep;) {
    const SCost cost = getCost(place, goal);
    const CbVector2f step = GetRotated(-cost.slope.GetNormalized(), std::cos(aside), std::sin(aside)) * length;
    const auto next = pushFree(piece, Advance(place, {step.x, step.y}), c_freeingSteps);
    const float gain = next ? cost.value - getCost(*next, goal).value : 0;
    if (gain > 0) place = *next;
    if (!(gain > c_leastGain * length)) length /= 2;
  }
  return place;
}

std::vector<CNestingLayout::SFreePlace> CNestingLayout::FindFreePlaces(const SPiece& added, EGoal goal) {
  constexpr int c_starts = 20, c_freeingSteps = 10;
  constexpr float c_mostAside = 1.2f;  // radians
  const size_t piece = pieces_.size();
  pieces_.push_back(added);
  std::vector<SFreePlace> found;
  for (int k = 0; k < c_starts; ++k) {
    const CbVector2f gap = pickGap(*added.shape);
    detail_ = CNestingShape::EDetail::Coarse;
    auto place = pushFree(piece, {gap.x, gap.y, added.mayTurn ? pickAngle() : added.place.angle}, c_freeingSteps);
    if (!place) continue;
    place = slide(piece, *place, goal, (2 * random() - 1) * c_mostAside);
    detail_ = CNestingShape::EDetail::Fine;
    place = pushFree(piece, *place, 2 * c_freeingSteps);
    if (place) found.push_back({*place, getCost(*place, goal).value});
  }
  pieces_.pop_back();
  beginDescent(CNestingShape::EDetail::Coarse);
  return found;
}

void CNestingLayout::move(size_t piece, const SPush& push) {
  const SNestingPlace step = computeStep(piece, push, c_overshoot);
  SNestingPlace& speed = speed_[piece];
  speed = {c_inertia * speed.x + step.x, c_inertia * speed.y + step.y, c_inertia * speed.angle + step.angle};
  pieces_[piece].place = Advance(pieces_[piece].place, speed);
  wake(piece);
}

void CNestingLayout::wake(size_t piece) {
  const SPiece& moved = pieces_[piece];
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const CbVector2f way{pieces_[i].place.x - moved.place.x, pieces_[i].place.y - moved.place.y};
    const float reach =
        pieces_[i].shape->GetRadius() + moved.shape->GetRadius() + moved.shape->GetMinimumDistance() + 1;
    if (way.SquaredLength() < reach * reach) isAsleep_[i] = false;
  }
}

/// A random angle. Some are square to the walls or to another piece, since straight pieces pack best that way.
float CNestingLayout::pickAngle() {
  const float kind = random(), angle = random();
  if (kind < 0.7f) return (2 * angle - 1) * c_pi;
  const float base = kind < 0.85f ? 0 : pieces_[size_t(random() * float(pieces_.size()))].place.angle;
  return std::remainder(base + std::floor(4 * angle) * c_pi / 2, 2 * c_pi);
}

/// Of a few random places, the one that is farthest from all pieces and walls.
CbVector2f CNestingLayout::pickGap(const CNestingShape& shape) {
  constexpr int c_attempts = 10;
  const float margin = std::min({shape.GetRadius() * 0.8f, (max_.x - min_.x) / 2, (max_.y - min_.y) / 2});
  CbVector2f best;
  float widest = -c_infinite;
  for (int k = 0; k < c_attempts; ++k) {
    const CbVector2f p{min_.x + margin + random() * (max_.x - min_.x - 2 * margin),
                       min_.y + margin + random() * (max_.y - min_.y - 2 * margin)};
    float room = c_infinite;
    for (const SPiece& piece : pieces_)
      room = std::min(
          room, (p - CbVector2f{piece.place.x, piece.place.y}).Length() - std::sqrt(piece.shape->GetArea() / c_pi));
    for (const SWall& wall : walls_) room = std::min(room, wall.distance - Dot(wall.normal, p));
    if (room > widest) widest = room, best = p;
  }
  return best;
}

SNestingPlace CNestingLayout::findLeastOverlap(size_t piece, float awayFrom) {
  const SPiece& moved = pieces_[piece];
  const SNestingPlace old = moved.place;
  SNestingPlace best = old;
  float least = c_infinite;
  for (int k = 0; k < c_jumpAttempts; ++k) {
    const CbVector2f gap = pickGap(*moved.shape);
    SNestingPlace place{gap.x, gap.y};
    place.angle = moved.mayTurn ? pickAngle() : old.angle;
    if (std::hypot(place.x - old.x, place.y - old.y) < awayFrom) continue;
    const float energy = computePush(piece, place).energy;
    if (energy >= least) continue;
    least = energy;
    best = place;
  }
  return best;
}

/// Turns a piece where it stands, so that it fits best between its neighbours.
void CNestingLayout::turnToFit(size_t piece) {
  constexpr int c_steps = 2;  // of each attempt, to slip into the gap
  SPiece& turned = pieces_[piece];
  if (!turned.mayTurn) return;
  const SNestingPlace old = turned.place;
  const float start = pickAngle();
  float least = c_infinite;
  for (int k = 0; k < c_turnAttempts; ++k) {
    SNestingPlace place = Advance({old.x, old.y, start}, {0, 0, 2 * c_pi * float(k) / c_turnAttempts});
    for (int i = 0; i < c_steps; ++i) place = Advance(place, computeStep(piece, computePush(piece, place), 1));
    const float energy = computePush(piece, place).energy;
    if (energy < least) least = energy, turned.place = place;
  }
}

/// A piece of about the same area to swap with. The piece itself when none was found.
size_t CNestingLayout::pickPartner(size_t piece, std::span<const size_t> movable) {
  constexpr int c_attempts = 5;
  size_t best = piece;
  float least = c_infinite;
  for (int k = 0; k < c_attempts; ++k) {
    const size_t other = movable[size_t(random() * float(movable.size()))];
    const float difference = std::abs(pieces_[other].shape->GetArea() - pieces_[piece].shape->GetArea());
    if (other != piece && difference < least) least = difference, best = other;
  }
  return best;
}

/// Leaves a local minimum. Starting from the best layout so far, a piece with high energy is swapped with another, or
/// jumps to where it overlaps less.
void CNestingLayout::shake() {
  const float energy = std::accumulate(energy_.begin(), energy_.end(), 0.0f);
  if (energy < best_.energy) {
    best_ = {energy, {}, {}};
    for (size_t i = 0; i < pieces_.size(); ++i) {
      best_.places.push_back(pieces_[i].place);
      if (!pieces_[i].isFixed) best_.byPressure.push_back(i);
    }
    std::ranges::stable_sort(best_.byPressure, std::greater(), [&](size_t i) { return energy_[i]; });
  } else {
    for (size_t i = 0; i < pieces_.size(); ++i) pieces_[i].place = best_.places[i];
  }
  beginDescent(CNestingShape::EDetail::Coarse);

  const size_t stuck = best_.byPressure[size_t(random() * random() * 0.6f * float(best_.byPressure.size()))];
  const size_t other = pickPartner(stuck, best_.byPressure);
  if (random() < c_jumpShare || other == stuck) {
    pieces_[stuck].place = findLeastOverlap(stuck, pieces_[stuck].shape->GetRadius() / 2);
    return;
  }
  std::swap(pieces_[stuck].place.x, pieces_[other].place.x);
  std::swap(pieces_[stuck].place.y, pieces_[other].place.y);
  turnToFit(stuck);
  turnToFit(other);
}

void CNestingLayout::beginDescent(CNestingShape::EDetail detail) {
  detail_ = detail;
  step_ = 0;
  lastEnergy_ = c_infinite;
  isAsleep_.assign(pieces_.size(), false);
  speed_.assign(pieces_.size(), {});
}

/// The descent hardly gains any more, or too slowly to catch up with the best one. Most shakes lead nowhere, and the
/// sooner they end, the more can be tried.
bool CNestingLayout::isStuck() {
  constexpr float c_leastGain = 0.03f, c_foresight = 5;
  if (++step_ % c_stepsBetweenChecks[size_t(detail_)] != 0) return false;
  const float energy = std::accumulate(energy_.begin(), energy_.end(), 0.0f);
  const float gain = std::exchange(lastEnergy_, energy) - energy;
  return gain < c_leastGain * energy || energy - c_foresight * gain > best_.energy || step_ >= c_mostSteps;
}

void CNestingLayout::TakeOver(const CNestingLayout& other) {
  const bool isNearlyDone = detail_ == CNestingShape::EDetail::Fine;
  if (!isNearlyDone && other.best_.energy < best_.energy) best_ = other.best_;
}

bool CNestingLayout::Separate(int64_t effort) {
  for (const int64_t end = effort_ + effort; effort_ < end;) {
    float deepest = 0;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      if (pieces_[i].isFixed || isAsleep_[i]) continue;
      const SPush push = computePush(i, pieces_[i].place);
      energy_[i] = push.energy;
      deepest = std::max(deepest, push.deepest);
      isAsleep_[i] = push.energy == 0;
      if (isAsleep_[i])
        speed_[i] = {};
      else
        move(i, push);
    }
    if (deepest < c_tolerance) {
      if (detail_ == CNestingShape::EDetail::Fine) return true;
      beginDescent(CNestingShape::EDetail::Fine);
      best_.energy = c_infinite;  // energies of coarse and fine outlines cannot be compared
      continue;
    }
    ++effort_;  // so that the loop ends even when no two pieces come near each other
    if (isStuck()) shake();
  }
  return false;
}

}  // namespace Geometry
