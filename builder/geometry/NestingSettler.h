#pragma once

#include <vector>

#include "builder/geometry/NestingLayout.h"
#include "builder/geometry/StandingPiece.h"

namespace Geometry {

/// Pushes standing pieces from nearly right places to exactly right ones: the surfaces of any two are then at least the
/// minimum distance apart, and all are within the walls.
class CNestingSettler {
 public:
  struct SPiece {
    const CStandingPiece* piece;
    SNestingPlace place;
  };
  CNestingSettler(const std::vector<SPiece>&, std::vector<CNestingLayout::SWall>, float minimumDistance);

  /// False when the pieces find no room; their places are of no use then.
  bool Run();
  const SNestingPlace& GetPlace(size_t piece) const { return pieces_[piece].place; }

 private:
  struct SMoving : SPiece {
    float push, turn;  // how far it moves and turns for a given force: 0 when it stands fast
    CbVector2f moved;  // in this step
    float turned;
  };
  /// A place where two pieces, or a piece and a wall, come close.
  struct SContact {
    size_t a, b;                    // b = a: a wall
    float gap;                      // what is left beyond the distance
    CbVector2f armA, armB, normal;  // from the middles to the place; from b to a
  };
  struct SNeighbours {
    size_t a, b;
    std::vector<CSurfaceTree::Pair> close;  // the closest of each spot
    std::vector<CSurfaceTree::Pair> all;
    float validFor = -1;             // mm that they may still move until other triangles come close
    float error = 0;                 // mm by which the real surfaces are closer than those of the trees
    std::vector<SContact> contacts;  // the closest first
  };

  CSurfaceTree::SPlace getRelativePlace(const SNeighbours&) const;
  void findContacts(SNeighbours&) const;
  void search(SNeighbours&, const CSurfaceTree::SPlace&) const;
  float measure(const SNeighbours&, float seeming) const;
  bool areRealSurfacesApart();
  std::vector<SContact> findWallContacts() const;
  void giveWay(const std::vector<SContact>&);
  void move();

  std::vector<SMoving> pieces_;
  std::vector<SNeighbours> neighbours_;
  const std::vector<CNestingLayout::SWall> walls_;
  const float minimumDistance_;
};

}  // namespace Geometry
