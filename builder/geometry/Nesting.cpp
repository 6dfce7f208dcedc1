// Nesting by overlap minimisation:
//
// 1. Each piece is cut into horizontal sections with a signed distance field each (CNestingShape), so that one piece
//    may overhang another.
// 2. Pieces are added in batches, the large ones first. They may overlap; the sum of the squared penetration depths is
//    the layout's energy.
// 3. Iterated local search brings the energy to 0 (CNestingLayout): Gauss-Newton steps push the pieces apart, and in a
//    local minimum two of them are swapped or one is moved. Several seeded searches run side by side, and the worst
//    restarts from the best.
// 4. A batch that finds no room is halved. A few pieces are first tried on a part of the plate, to leave the rest free.
// 5. Contact projection on the exact surfaces removes the error of the fields (CNestingSettler).
//
// Up to ten pieces are first slid one by one against those that stand there. The search would take the first free
// place, and orders that arrive pair by pair would leave gaps all over the plate.
//
// Shelf packing of the pieces' boxes is the fallback. It wins for long straight pieces.

#include "builder/geometry/Nesting.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_for_each.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "builder/geometry/NestingLayout.h"
#include "builder/geometry/NestingSettler.h"
#include "builder/geometry/StandingPiece.h"
#include "foundation/math/Pi.h"

namespace Geometry {
namespace {

constexpr uint32_t c_attempts = 8;         // layouts that search side by side, whatever the number of threads
constexpr float c_looseDensity = 0.62f;    // share of the plate that can be filled at the first try
constexpr float c_usualDensity = 0.8f;     // reached without much searching
constexpr float c_likelyDensity = 0.85f;   // hardly ever exceeded
constexpr int64_t c_effortPerPiece = 100;  // comparisons of two pieces in one round
constexpr float c_usualCount = 36;         // of pieces on a plate
constexpr int c_roundsForPart = 12, c_roundsForAll = 150, c_roundsForPiece = 40;
constexpr int c_roundsBetweenExchange = 3;
constexpr size_t c_mostToSlide = 10;     // more pieces stand closer when they can push each other aside
constexpr size_t c_placesToSettle = 4;   // of a sliding piece, the best first
constexpr float c_searchMargin = 0.04f;  // mm; the search is not exact, and a jammed plate cannot be settled
constexpr float c_wallMargin = 0.05f;    // mm; models at the very edge would be pushed by the collision simulation

/// The placed pieces and their places.
struct SSolution {
  std::vector<size_t> pieces;
  std::vector<SNestingPlace> places;
};

/// A part of the plate: its left side, or its middle.
struct SArea {
  std::vector<CNestingLayout::SWall> walls;
  float free = 0;  // mm² without the obstacles
};

/// The pieces that have a place, those that are being added, and those that wait for their turn.
class CQueue {
 public:
  CQueue(std::vector<size_t> waiting, const std::vector<float>& areas)
      : waiting_(std::move(waiting)), areas_(areas), batchSize_(waiting_.size()) {}

  bool IsEmpty() const { return waiting_.empty(); }
  float GetArea() const { return area_; }
  const SSolution& GetSolution() const { return solution_; }
  const std::vector<size_t>& GetAdded() const { return added_; }

  /// Takes the next batch: at least one piece, and more while the total area stays below the limit.
  void Add(float limit) {
    while (!waiting_.empty() && added_.size() < batchSize_) {
      const float area = areas_[waiting_.back()];
      if (!added_.empty() && area_ + area > limit) break;
      added_.push_back(waiting_.back());
      area_ += area;
      waiting_.pop_back();
    }
  }
  void Accept(std::vector<SNestingPlace> places) {
    solution_.pieces.insert(solution_.pieces.end(), added_.begin(), added_.end());
    solution_.places = std::move(places);
    added_.clear();
  }
  /// The batch did not fit: the next one is half as large. A single piece goes to the end of the queue, since others
  /// may leave a gap for it; the second time it is dropped. False when there is nothing else to try.
  bool Refuse() {
    if (added_.size() == 1 && waiting_.empty()) return false;
    const bool isSingle = added_.size() == 1;
    batchSize_ = std::max(added_.size() / 2, size_t(1));
    for (; !added_.empty(); added_.pop_back()) {
      area_ -= areas_[added_.back()];
      if (!isSingle)
        waiting_.push_back(added_.back());
      else if (delayed_.insert(added_.back()).second)
        waiting_.insert(waiting_.begin(), added_.back());
    }
    return true;
  }

 private:
  std::vector<size_t> waiting_;  // the next one last
  const std::vector<float>& areas_;
  size_t batchSize_;
  std::vector<size_t> added_;
  std::set<size_t> delayed_;
  float area_ = 0;
  SSolution solution_;
};

/// The layout with the highest energy restarts from the one with the lowest.
void Exchange(std::vector<CNestingLayout>& layouts) {
  const auto [best, worst] = std::ranges::minmax_element(layouts, {}, &CNestingLayout::GetBestEnergy);
  if (best != worst) worst->TakeOver(*best);
}

class CNester {
 public:
  CNester(std::span<const SNestingPiece> pieces, std::span<const SNestingPiece> obstacles, const SBuildVolume&,
          const SNestingOptions&);

  SSolution Run() const;
  CbVector2f GetMiddle(size_t piece) const { return pieces_[piece]->GetShape().GetMiddle(); }

 private:
  bool goOn() const;  ///< counts a round
  bool doesFitAlone(const CStandingPiece&) const;
  SArea makeArea(float part) const;
  std::vector<size_t> sort(const std::vector<size_t>& pieces, float freeArea) const;
  std::vector<SSolution> grow(const std::vector<size_t>& pieces, const SArea&, int rounds) const;
  std::vector<CNestingLayout> makeLayouts(const SSolution&, const SArea&, uint32_t stage) const;
  std::optional<SSolution> settle(const SSolution&, const SArea&) const;
  SSolution placeInRows(std::vector<size_t> pieces, const SArea&) const;
  SSolution slideIn(std::vector<size_t> pieces) const;
  SSolution search(const std::vector<size_t>& pieces) const;

  const SBuildVolume volume_;
  const SNestingOptions options_;
  std::vector<std::shared_ptr<CStandingPiece>> pieces_;  // the obstacles last; clones share one
  size_t obstacles_;                                     // index of the first obstacle
  std::vector<float> areas_;
  mutable int roundsDone_ = 0;
  mutable bool isCancelled_ = false;
};

CNester::CNester(std::span<const SNestingPiece> pieces, std::span<const SNestingPiece> obstacles,
                 const SBuildVolume& volume, const SNestingOptions& options)
    : volume_(volume), options_(options), pieces_(pieces.size() + obstacles.size()), obstacles_(pieces.size()) {
  const auto findOriginal = [&](size_t i) {
    return i < obstacles_ ? size_t(std::ranges::find(pieces, pieces[i]) - pieces.begin()) : i;
  };
  std::vector<size_t> originals;
  for (size_t i = 0; i < pieces_.size(); ++i)
    if (findOriginal(i) == i) originals.push_back(i);
  tbb::parallel_for_each(originals, [&](size_t i) {
    const bool isFixed = i >= obstacles_;
    pieces_[i] = std::make_shared<CStandingPiece>(isFixed ? obstacles[i - obstacles_] : pieces[i], isFixed);
  });
  for (size_t i = 0; i < obstacles_; ++i) pieces_[i] = pieces_[findOriginal(i)];

  float lowest = 0, highest = 1;
  for (size_t i = 0; i < obstacles_; ++i) {
    lowest = std::min(lowest, pieces_[i]->GetLowest());
    highest = std::max(highest, pieces_[i]->GetHighest());
  }
  const CNestingShape::SSections sections{
      .lowest = lowest, .highest = highest, .detail = std::max(1.0f, (highest - lowest) / 60)};
  tbb::parallel_for_each(originals, [&](size_t i) {
    if (!pieces_[i]->IsEmpty()) pieces_[i]->MakeShape(sections, options_.minimumDistance + c_searchMargin);
  });
  for (const auto& piece : pieces_) areas_.push_back(piece->IsEmpty() ? 0 : piece->GetShape().GetArea());
}

bool CNester::goOn() const {
  // How many rounds it will take is not known: half of the way stands for a usual search.
  ++roundsDone_;
  const double fraction = double(roundsDone_) / (roundsDone_ + c_roundsForPiece);
  if (options_.goOn && !isCancelled_) isCancelled_ = !options_.goOn(fraction);
  return !isCancelled_;
}

SArea CNester::makeArea(float part) const {
  const CbVector3f centre = volume_.GetCentre();
  const bool isEllipse = volume_.contour == EContour::Ellipse;
  const float scale = options_.fromCentre ? std::sqrt(part) : 1;
  SArea area;
  const int count = isEllipse ? 72 : 4;
  for (int i = 0; i < count; ++i) {
    // Evenly spaced tangents of the unit circle, stretched with it. Their corners lie a little outside, so they are
    // moved in.
    const float angle = 2 * c_pi * float(i) / float(count), distance = isEllipse ? std::cos(c_pi / float(count)) : 1;
    const CbVector2f normal{std::cos(angle) / (centre.x * scale), std::sin(angle) / (centre.y * scale)};
    const CbVector2f unit = normal.GetNormalized();
    area.walls.push_back({unit, distance / normal.Length() + Dot(unit, {centre.x, centre.y}) - c_wallMargin});
  }
  if (!options_.fromCentre && part < 1) area.walls.insert(area.walls.begin(), {{1, 0}, part * volume_.width});

  area.free = part * volume_.width * volume_.depth * (isEllipse ? c_pi / 4 : 1);
  for (size_t i = obstacles_; i < pieces_.size(); ++i) {
    const auto isWithin = [&](const auto& wall) { return Dot(GetMiddle(i), wall.normal) < wall.distance; };
    if (!pieces_[i]->IsEmpty() && std::ranges::all_of(area.walls, isWithin)) area.free -= areas_[i];
  }
  return area;
}

/// Whether the piece fits onto the empty plate at some angle.
bool CNester::doesFitAlone(const CStandingPiece& piece) const {
  if (piece.IsEmpty() || piece.GetHighest() > volume_.height + 1e-3f) return false;
  for (int i = 0; i < (piece.MayTurn() ? 180 : 1); ++i) {
    const float angle = c_pi * float(i) / 180;
    const auto getSize = [&](float direction) {
      return piece.GetShape().GetReach(direction - angle) + piece.GetShape().GetReach(direction - angle + c_pi);
    };
    if (getSize(0) <= volume_.width && getSize(c_pi / 2) <= volume_.depth) return true;
  }
  return false;
}

/// The order of insertion, reversed. First come as many of the given pieces as are likely to fit, largest first, since
/// small ones find a gap later. The others follow, smallest first.
std::vector<size_t> CNester::sort(const std::vector<size_t>& pieces, float freeArea) const {
  std::vector<size_t> order = pieces;
  auto others = order.begin();
  for (float area = 0; others != order.end(); ++others) {
    area += areas_[*others];
    if (area > c_likelyDensity * freeArea) break;
  }
  std::stable_sort(order.begin(), others, [&](size_t a, size_t b) { return areas_[a] > areas_[b]; });
  std::stable_sort(others, order.end(), [&](size_t a, size_t b) { return areas_[a] < areas_[b]; });
  std::ranges::reverse(order);
  return order;
}

/// Adds batch after batch. Several layouts search side by side; when one succeeds, all continue from it.
/// Returns the solution after each batch.
std::vector<SSolution> CNester::grow(const std::vector<size_t>& pieces, const SArea& area, int rounds) const {
  std::vector<SSolution> reached;
  CQueue queue(sort(pieces, area.free), areas_);
  for (uint32_t stage = 0; !queue.IsEmpty(); ++stage) {
    queue.Add(stage == 0 ? c_looseDensity * area.free : (queue.GetArea() + c_usualDensity * area.free) / 2);
    std::vector<CNestingLayout> layouts = makeLayouts(queue.GetSolution(), area, stage);
    const float count = float(queue.GetSolution().pieces.size() + queue.GetAdded().size());
    // Less for each piece on large plates: the operator would wait for minutes.
    const int64_t effort = c_effortPerPiece * int64_t(std::min(count, std::sqrt(c_usualCount * count)));
    // On a plate this full no other piece would do better, so the search for this one goes on.
    const bool isLastPiece = queue.GetAdded().size() == 1 && queue.GetArea() > c_usualDensity * area.free;
    std::vector<char> isDone(c_attempts);
    auto winner = isDone.end();
    for (int round = 0; winner == isDone.end(); ++round) {
      if (rounds-- <= 0 || !goOn()) return reached;
      if (round == c_roundsForPiece && !isLastPiece && queue.Refuse()) break;
      tbb::parallel_for(size_t(0), layouts.size(), [&](size_t i) {
        if (round == 0)
          for (size_t piece : queue.GetAdded())
            layouts[i].Insert({&pieces_[piece]->GetShape(), false, pieces_[piece]->MayTurn(), {}});
        isDone[i] = layouts[i].Separate(effort);
      });
      winner = std::ranges::find(isDone, 1);
      if (rounds % c_roundsBetweenExchange == 0) Exchange(layouts);
    }
    if (winner == isDone.end()) continue;
    std::vector<SNestingPlace> places;
    for (const auto& piece : layouts[size_t(winner - isDone.begin())].GetPieces())
      if (!piece.isFixed) places.push_back(piece.place);
    queue.Accept(std::move(places));
    reached.push_back(queue.GetSolution());
  }
  return reached;
}

std::vector<CNestingLayout> CNester::makeLayouts(const SSolution& solution, const SArea& area, uint32_t stage) const {
  std::vector<CNestingLayout::SPiece> standing;
  for (size_t i = obstacles_; i < pieces_.size(); ++i)
    if (!pieces_[i]->IsEmpty())
      standing.push_back({&pieces_[i]->GetShape(), true, false, {GetMiddle(i).x, GetMiddle(i).y}});
  for (size_t i = 0; i < solution.pieces.size(); ++i) {
    const CStandingPiece& piece = *pieces_[solution.pieces[i]];
    standing.push_back({&piece.GetShape(), false, piece.MayTurn(), solution.places[i]});
  }
  std::vector<CNestingLayout::SWall> walls = area.walls;
  for (auto& wall : walls) wall.distance -= c_searchMargin;
  std::vector<CNestingLayout> layouts;
  for (uint32_t i = 1; i <= c_attempts; ++i) layouts.emplace_back(standing, walls, stage * c_attempts + i);
  return layouts;
}

/// Corrects a solution by the exact surfaces, where the search used sections. Nothing when there is no room for that.
std::optional<SSolution> CNester::settle(const SSolution& solution, const SArea& area) const {
  std::vector<CNestingSettler::SPiece> standing;
  for (size_t i = 0; i < solution.pieces.size(); ++i)
    standing.push_back({&*pieces_[solution.pieces[i]], solution.places[i]});
  for (size_t i = obstacles_; i < pieces_.size(); ++i)
    if (!pieces_[i]->IsEmpty()) standing.push_back({&*pieces_[i], {GetMiddle(i).x, GetMiddle(i).y}});
  CNestingSettler settler(standing, area.walls, options_.minimumDistance);
  if (!settler.Run()) return std::nullopt;
  SSolution settled = solution;
  for (size_t i = 0; i < settled.places.size(); ++i) settled.places[i] = settler.GetPlace(i);
  return settled;
}

/// Shelf packing of the boxes. Long straight pieces need it, and the search finds it only by chance.
SSolution CNester::placeInRows(std::vector<size_t> pieces, const SArea& area) const {
  struct SBox {
    float left, right, front, back, angle = 0;  // how far it reaches from its middle
  };
  const float distance = options_.minimumDistance + c_searchMargin;
  const auto getBox = [&](size_t piece, float angle) {
    const CNestingShape& shape = pieces_[piece]->GetShape();
    return SBox{shape.GetReach(c_pi - angle), shape.GetReach(-angle), shape.GetReach(1.5f * c_pi - angle),
                shape.GetReach(c_pi / 2 - angle), angle};
  };
  // Lying along the rows, the narrow ones last.
  std::vector<SBox> boxes(pieces_.size());
  for (size_t piece : pieces) {
    const SBox box = getBox(piece, 0), turned = getBox(piece, c_pi / 2);
    const bool isBetterTurned = pieces_[piece]->MayTurn() && turned.front + turned.back < box.front + box.back;
    boxes[piece] = isBetterTurned && turned.left + turned.right <= volume_.width ? turned : box;
  }
  const auto getDepth = [&](size_t piece) { return boxes[piece].front + boxes[piece].back; };
  std::ranges::stable_sort(pieces, [&](size_t a, size_t b) { return getDepth(a) > getDepth(b); });

  SSolution solution;
  const float start = c_wallMargin + c_searchMargin;
  float x = start, y = start, nextRow = y;
  for (size_t piece : pieces) {
    const SBox& box = boxes[piece];
    if (x + box.left + box.right > volume_.width - start) x = start, y = nextRow;
    const SNestingPlace place{x + box.left, y + box.front, box.angle};
    const bool isInside = std::ranges::all_of(area.walls, [&](const auto& wall) {
      const float reach = pieces_[piece]->GetShape().GetReach(std::atan2(wall.normal.y, wall.normal.x) - box.angle);
      return reach + Dot(wall.normal, CbVector2f{place.x, place.y}) < wall.distance;
    });
    if (!isInside) continue;
    solution.pieces.push_back(piece);
    solution.places.push_back(place);
    x += box.left + box.right + distance;
    nextRow = std::max(nextRow, y + getDepth(piece) + distance);
  }
  return solution;
}

/// Slides one piece after the other against what stands there, the large ones first. Leaves out those that find no
/// place.
SSolution CNester::slideIn(std::vector<size_t> pieces) const {
  std::ranges::stable_sort(pieces, std::greater(), [&](size_t piece) { return areas_[piece]; });
  const SArea area = makeArea(1);
  const auto goal = options_.fromCentre ? CNestingLayout::EGoal::Middle : CNestingLayout::EGoal::Start;
  SSolution solution;
  uint32_t stage = 0;
  for (size_t piece : pieces) {
    if (!goOn()) return {};
    std::vector<CNestingLayout> layouts = makeLayouts(solution, area, stage++);
    std::vector<std::vector<CNestingLayout::SFreePlace>> found(layouts.size());
    tbb::parallel_for(size_t(0), layouts.size(), [&](size_t i) {
      found[i] = layouts[i].FindFreePlaces({&pieces_[piece]->GetShape(), false, pieces_[piece]->MayTurn(), {}}, goal);
    });
    std::vector<CNestingLayout::SFreePlace> places;
    for (const auto& some : found) places.insert(places.end(), some.begin(), some.end());
    std::ranges::stable_sort(places, {}, &CNestingLayout::SFreePlace::cost);
    for (const auto& candidate : std::span(places).first(std::min(places.size(), c_placesToSettle))) {
      SSolution longer = solution;
      longer.pieces.push_back(piece);
      longer.places.push_back(candidate.place);
      if (const auto settled = settle(longer, area)) {
        solution = *settled;
        break;
      }
    }
  }
  return solution;
}

/// All pieces at once: they push each other aside until none overlaps.
SSolution CNester::search(const std::vector<size_t>& pieces) const {
  float needed = 0;
  for (size_t piece : pieces) needed += areas_[piece];
  // Tries growing parts of the plate first, so that a few pieces stand together and leave the rest free.
  float step = 1.06f;
  for (float part = 0.05f; part < 1; part *= step) {
    const SArea area = makeArea(part);
    if (needed > c_usualDensity * 0.95f * area.free) continue;
    const std::vector<SSolution> reached = grow(pieces, area, c_roundsForPart);
    if (isCancelled_) return {};
    if (!reached.empty() && reached.back().pieces.size() == pieces.size())
      if (const auto settled = settle(reached.back(), area)) return *settled;
    step += 0.03f;
  }
  const SArea area = makeArea(1);
  const bool isPlateEmpty = std::ranges::all_of(std::span(pieces_).subspan(obstacles_), &CStandingPiece::IsEmpty);
  const SSolution rows = isPlateEmpty ? placeInRows(pieces, area) : SSolution();
  if (rows.pieces.size() == pieces.size()) return rows;
  std::vector<SSolution> reached = grow(pieces, area, c_roundsForAll);
  if (isCancelled_) return {};
  for (; !reached.empty() && reached.back().pieces.size() > rows.pieces.size(); reached.pop_back())
    if (const auto settled = settle(reached.back(), area)) return *settled;
  return rows;
}

SSolution CNester::Run() const {
  std::vector<size_t> pieces;
  for (size_t i = 0; i < obstacles_; ++i)
    if (doesFitAlone(*pieces_[i])) pieces.push_back(i);
  const SSolution slid = pieces.size() <= c_mostToSlide ? slideIn(pieces) : SSolution();
  if (slid.pieces.size() == pieces.size()) return slid;
  const SSolution searched = search(pieces);
  if (isCancelled_) return {};
  return searched.pieces.size() > slid.pieces.size() ? searched : slid;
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
    result[solution.pieces[i]] = CbMatrix4Rf::CreateTranslation({-middle.x, -middle.y, 0}) *
                                 CbMatrix4Rf::CreateRotation({0, 0, 1}, place.angle) *
                                 CbMatrix4Rf::CreateTranslation({place.x, place.y, 0});
  }
  return result;
}

}  // namespace Geometry
