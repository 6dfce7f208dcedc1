#include "builder/geometry/NestingLayout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace Geometry {
namespace {

constexpr float c_pi = std::numbers::pi_v<float>;
constexpr float c_tolerance = 0.02f;  // mm; the exact distances are settled afterwards
constexpr int c_gentleSteps = 15;     // while pieces still lie upon each other
constexpr int c_stepsBetweenChecks = 20, c_mostSteps = 400;
constexpr int c_jumpAttempts = 60;
constexpr float c_wallWeight = 8;  // a wall touches with one point, a neighbour with many
constexpr float c_infinite = std::numeric_limits<float>::infinity();

CbVector2f Rotate(CbVector2f v, float cosine, float sine) {
  return {cosine * v.x - sine * v.y, sine * v.x + cosine * v.y};
}

}  // namespace

CNestingLayout::CNestingLayout(std::vector<SPiece> pieces, std::vector<SWall> walls, uint32_t seed)
    : pieces_(std::move(pieces)), walls_(std::move(walls)), random_(seed) {
  max_ = {c_infinite, c_infinite};
  min_ = -max_;
  for (const auto& [normal, distance] : walls_) {
    // Nearly every plate has a wall across each axis; others are only a little smaller than this box.
    if (normal.x > 0.99f) max_.x = std::min(max_.x, distance);
    if (normal.x < -0.99f) min_.x = std::max(min_.x, -distance);
    if (normal.y > 0.99f) max_.y = std::min(max_.y, distance);
    if (normal.y < -0.99f) min_.y = std::max(min_.y, -distance);
  }
  energy_.resize(pieces_.size());
  isCalm_.resize(pieces_.size());
  bestEnergy_ = lastEnergy_ = c_infinite;
}

float CNestingLayout::Random() { return float(random_() >> 8) * (1.0f / (1 << 24)); }

void CNestingLayout::Insert(SPiece piece) {
  pieces_.push_back(piece);
  energy_.push_back(0);
  isCalm_.push_back(false);
  const size_t last = pieces_.size() - 1;
  pieces_[last].place = FindLeastOverlap(last, c_jumpAttempts, 0);
  Wake(last);
  detail_ = CNestingShape::EDetail::Coarse;
  step_ = 0;
  bestEnergy_ = lastEnergy_ = c_infinite;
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

CNestingLayout::SPush CNestingLayout::ComputePush(size_t piece, const SNestingPlace& place) {
  const CNestingShape& shape = *pieces_[piece].shape;
  SPush push;
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const SPiece& other = pieces_[i];
    if (i == piece) continue;
    const CbVector2f way{other.place.x - place.x, other.place.y - place.y};
    const float reach = shape.GetRadius() + other.shape->GetRadius() + 1, distance = way.Length();
    if (distance >= reach + shape.GetMinimumDistance()) continue;
    const float direction = std::atan2(way.y, way.x);
    const float ownReach = shape.GetReach(direction - place.angle) + shape.GetMinimumDistance() + 0.1f;
    const float otherReach =
        other.shape->GetReach(direction + c_pi - other.place.angle) + shape.GetMinimumDistance() + 0.1f;
    if (ownReach + otherReach - shape.GetMinimumDistance() < distance) continue;  // a straight line runs between them
    effort_ += detail_ == CNestingShape::EDetail::Fine ? 4 : 1;

    // The points of each in the field of the other. Everything is turned into the field's own coordinates and back.
    const float cosine = std::cos(place.angle - other.place.angle), sine = std::sin(place.angle - other.place.angle);
    const float ownCosine = std::cos(place.angle), ownSine = std::sin(place.angle);
    const float otherCosine = std::cos(other.place.angle), otherSine = std::sin(other.place.angle);
    const CbVector2f fromOther = Rotate(-way, otherCosine, -otherSine), fromOwn = Rotate(way, ownCosine, -ownSine);
    CbVector2f slope;
    shape.VisitPoints(detail_, direction - place.angle, distance - otherReach, [&](const CNestingShape::SPoint& point) {
      const CbVector2f arm = Rotate({point.x, point.y}, cosine, sine), at = arm + fromOther;
      const float depth = other.shape->GetDepth(at.x, at.y, point.section, slope);
      if (depth > 0) push.Add(depth, Rotate(slope, otherCosine, otherSine), Cross(arm, slope));
    });
    other.shape->VisitPoints(detail_, direction + c_pi - other.place.angle, distance - ownReach,
                             [&](const CNestingShape::SPoint& point) {
                               const CbVector2f at = Rotate({point.x, point.y}, cosine, -sine) + fromOwn;
                               const float depth = shape.GetDepth(at.x, at.y, point.section, slope);
                               if (depth > 0) push.Add(depth, -Rotate(slope, ownCosine, ownSine), -Cross(at, slope));
                             });
  }
  for (const SWall& wall : walls_) {
    float turn;
    const float reach = shape.GetReach(std::atan2(wall.normal.y, wall.normal.x) - place.angle, turn);
    const float depth = reach + Dot(wall.normal, CbVector2f{place.x, place.y}) - wall.distance;
    if (depth > 0) push.Add(depth, wall.normal, -turn, c_wallWeight);
  }
  return push;
}

/// One damped Gauss-Newton step out of the overlap.
void CNestingLayout::Move(size_t piece, const SPush& push, float part) {
  SPiece& moved = pieces_[piece];
  const float radius = moved.shape->GetRadius(), damping = 0.05f * (push.xx + push.yy) + 1e-3f;
  const double a = push.xx + damping, b = push.xy, d = push.yy + damping;
  const double c = moved.mayTurn ? push.xa : 0, e = moved.mayTurn ? push.ya : 0;
  const double f = moved.mayTurn ? push.aa + damping * radius * radius / 4 : 1;
  const double x = push.x, y = push.y, t = moved.mayTurn ? push.angle : 0;
  const double determinant = a * (d * f - e * e) - b * (b * f - e * c) + c * (b * e - d * c);
  if (!(std::abs(determinant) > 1e-12)) return;
  const double dx = (x * (d * f - e * e) - b * (y * f - e * t) + c * (y * e - d * t)) / determinant;
  const double dy = (a * (y * f - e * t) - x * (b * f - e * c) + c * (b * t - y * c)) / determinant;
  const double turn = (a * (d * t - y * e) - b * (b * t - y * c) + x * (b * e - d * c)) / determinant;
  const double scale =
      std::min({double(part), 0.1 * radius / (std::hypot(dx, dy) + 1e-9), 0.3 / (std::abs(turn) + 1e-9)});
  moved.place.x -= float(scale * dx);
  moved.place.y -= float(scale * dy);
  if (moved.mayTurn) moved.place.angle = std::remainder(moved.place.angle - float(scale * turn), 2 * c_pi);
  Wake(piece);
}

void CNestingLayout::Wake(size_t piece) {
  const SPiece& moved = pieces_[piece];
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const CbVector2f way{pieces_[i].place.x - moved.place.x, pieces_[i].place.y - moved.place.y};
    const float reach =
        pieces_[i].shape->GetRadius() + moved.shape->GetRadius() + moved.shape->GetMinimumDistance() + 1;
    if (way.SquaredLength() < reach * reach) isCalm_[i] = false;
  }
}

/// Any angle; but straight pieces go well along the walls and along each other.
float CNestingLayout::PickAngle() {
  const float kind = Random(), angle = Random();
  if (kind < 0.7f) return (2 * angle - 1) * c_pi;
  const float base = kind < 0.85f ? 0 : pieces_[size_t(Random() * float(pieces_.size()))].place.angle;
  return std::remainder(base + std::floor(4 * angle) * c_pi / 2, 2 * c_pi);
}

SNestingPlace CNestingLayout::FindLeastOverlap(size_t piece, int attempts, float awayFrom) {
  const SPiece& moved = pieces_[piece];
  const SNestingPlace old = moved.place;
  const float margin = std::min({moved.shape->GetRadius() * 0.8f, (max_.x - min_.x) / 2, (max_.y - min_.y) / 2});
  SNestingPlace best = old;
  float least = c_infinite;
  for (int k = 0; k < attempts; ++k) {
    SNestingPlace place;
    place.x = min_.x + margin + Random() * (max_.x - min_.x - 2 * margin);
    place.y = min_.y + margin + Random() * (max_.y - min_.y - 2 * margin);
    place.angle = moved.mayTurn ? PickAngle() : old.angle;
    if (std::hypot(place.x - old.x, place.y - old.y) < awayFrom) continue;
    const float energy = ComputePush(piece, place).energy;
    if (energy >= least) continue;
    least = energy;
    best = place;
  }
  return best;
}

/// Gets a stuck layout going again, from the best one so far: a piece under pressure jumps to where it fits better, or
/// changes places with another.
void CNestingLayout::Shake() {
  detail_ = CNestingShape::EDetail::Coarse;
  const float energy = std::accumulate(energy_.begin(), energy_.end(), 0.0f);
  if (energy < bestEnergy_) {
    bestEnergy_ = energy;
    bestPlaces_.clear();
    for (const SPiece& piece : pieces_) bestPlaces_.push_back(piece.place);
  } else {
    for (size_t i = 0; i < pieces_.size(); ++i) pieces_[i].place = bestPlaces_[i];
  }
  std::vector<size_t> order;
  for (size_t i = 0; i < pieces_.size(); ++i) {
    if (pieces_[i].isFixed) continue;
    energy_[i] = ComputePush(i, pieces_[i].place).energy;
    order.push_back(i);
  }
  std::ranges::sort(order,
                    [&](size_t a, size_t b) { return energy_[a] != energy_[b] ? energy_[a] > energy_[b] : a < b; });
  const size_t stuck = order[std::min(order.size() - 1, size_t(Random() * Random() * 8))];
  const size_t other = order[size_t(Random() * float(order.size()))];
  if (Random() < 0.5f && other != stuck) {
    SNestingPlace &a = pieces_[stuck].place, &b = pieces_[other].place;
    std::swap(a, b);
    if (!pieces_[stuck].mayTurn || !pieces_[other].mayTurn) std::swap(a.angle, b.angle);
  } else {
    pieces_[stuck].place = FindLeastOverlap(stuck, c_jumpAttempts, pieces_[stuck].shape->GetRadius() / 2);
  }
  std::fill(isCalm_.begin(), isCalm_.end(), false);
  step_ = 0;
  lastEnergy_ = c_infinite;
}

void CNestingLayout::TakeOver(const CNestingLayout& other) {
  if (other.bestPlaces_.empty()) return;
  bestEnergy_ = other.bestEnergy_;
  bestPlaces_ = other.bestPlaces_;
}

bool CNestingLayout::Separate(int64_t effort) {
  for (const int64_t end = effort_ + effort; effort_ < end;) {
    float deepest = 0;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      if (pieces_[i].isFixed || isCalm_[i]) continue;
      const SPush push = ComputePush(i, pieces_[i].place);
      energy_[i] = push.energy;
      deepest = std::max(deepest, push.deepest);
      isCalm_[i] = push.energy == 0;
      if (push.energy > 0) Move(i, push, step_ < c_gentleSteps ? 0.6f : 0.95f);
    }
    if (deepest < c_tolerance) {
      if (detail_ == CNestingShape::EDetail::Fine) return true;
      detail_ = CNestingShape::EDetail::Fine;
      std::fill(isCalm_.begin(), isCalm_.end(), false);
      step_ = c_gentleSteps;
      lastEnergy_ = c_infinite;
      continue;
    }
    ++effort_;  // so that the loop ends even when no two pieces come near each other
    if (++step_ % c_stepsBetweenChecks != 0) continue;
    const float energy = std::accumulate(energy_.begin(), energy_.end(), 0.0f);
    if (energy > lastEnergy_ * 0.93f || step_ >= c_mostSteps)
      Shake();
    else
      lastEnergy_ = energy;
  }
  return false;
}

}  // namespace Geometry
