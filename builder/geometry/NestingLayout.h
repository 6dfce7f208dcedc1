#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <random>
#include <vector>

#include "builder/geometry/NestingShape.h"

namespace Geometry {

/// One iterated local search for a layout without overlap. The pieces start anywhere and push each other apart (a
/// descent); in a local minimum one changes places with another (a shake). The energy is the sum of the squared
/// penetration depths.
///
/// The same pieces and seed give the same result on every machine.
class CNestingLayout {
 public:
  struct SPiece {
    const CNestingShape* shape = nullptr;
    bool isFixed = false;
    bool mayTurn = true;
    SNestingPlace place;
  };
  /// All points p of the plate have Dot(p, normal) <= distance.
  struct SWall {
    CbVector2f normal;
    float distance;
  };

  CNestingLayout(std::vector<SPiece> pieces, std::vector<SWall> walls, uint32_t seed);

  const std::vector<SPiece>& GetPieces() const { return pieces_; }
  /// Adds a piece where it overlaps least.
  void Insert(SPiece);
  /// Searches for about that many comparisons of two pieces. True when nothing overlaps any more.
  bool Separate(int64_t effort);

  /// Where the pieces gather: at the plate's left edge, or around its middle.
  enum class EGoal { Start, Middle };
  struct SFreePlace {
    SNestingPlace place;
    float cost;  // mm; the lower, the nearer to the goal
  };
  /// Slides a further piece from several starts towards the goal, until walls and pieces stop it. Returns the places
  /// where it overlaps nothing. The layout's own pieces do not give way, and the piece is not added.
  std::vector<SFreePlace> FindFreePlaces(const SPiece&, EGoal);

  /// The energy of the best local minimum so far; infinite until the first one.
  float GetBestEnergy() const { return best_.energy; }
  /// The next shake starts from the other one's best layout.
  void TakeOver(const CNestingLayout& other);

 private:
  /// The energy of one piece with its gradient and Gauss-Newton matrix in x, y and angle.
  struct SPush {
    float energy = 0, deepest = 0;
    float x = 0, y = 0, angle = 0;
    float xx = 0, xy = 0, yy = 0, xa = 0, ya = 0, aa = 0;
    void Add(float depth, CbVector2f slope, float turn, float weight = 1);
  };
  SPush computePush(size_t piece, const SNestingPlace&);
  SNestingPlace computeStep(size_t piece, const SPush&, float factor) const;
  std::optional<SNestingPlace> pushFree(size_t piece, SNestingPlace, int steps);
  /// How far a place is from the goal, with the direction in which that grows fastest.
  struct SCost {
    float value;
    CbVector2f slope;
  };
  SCost getCost(const SNestingPlace&, EGoal) const;
  SNestingPlace slide(size_t piece, SNestingPlace, EGoal, float aside);
  void move(size_t piece, const SPush&);
  void wake(size_t piece);
  void beginDescent(CNestingShape::EDetail);
  bool isStuck();
  void shake();
  void turnToFit(size_t piece);
  SNestingPlace findLeastOverlap(size_t piece, float awayFrom);
  size_t pickPartner(size_t piece, std::span<const size_t> movable);
  CbVector2f pickGap(const CNestingShape&);
  float pickAngle();
  float random();  // 0 to 1

  std::vector<SPiece> pieces_;
  std::vector<SWall> walls_;
  CbVector2f min_, max_;  // box of the plate
  std::mt19937 random_;
  int64_t effort_ = 0;          // comparisons so far
  std::vector<float> energy_;   // of each piece, as last computed
  std::vector<bool> isAsleep_;  // overlaps nothing, and no neighbour has moved since

  // The running descent.
  CNestingShape::EDetail detail_ = CNestingShape::EDetail::Coarse;
  int step_ = 0;
  float lastEnergy_ = 0;
  std::vector<SNestingPlace> speed_;  // the last step of each piece

  struct SBest {
    float energy = std::numeric_limits<float>::infinity();
    std::vector<SNestingPlace> places;
    std::vector<size_t> byPressure;  // the pieces that can move, the highest energy first
  } best_;
};

}  // namespace Geometry
