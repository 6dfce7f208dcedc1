#pragma once

#include <vector>

#include "builder/geometry/NestingLayout.h"
#include "builder/geometry/StandingPiece.h"

namespace Geometry {

/// Corrects an approximate layout by contact projection. Afterwards the surfaces of any two pieces are at least the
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
    float push, turn;  // inverse mass and inverse moment of inertia; 0 when it is fixed
    CbVector2f moved;  // in this step
    float turned;
  };
  /// A place where two pieces, or a piece and a wall, come close.
  struct SContact {
    size_t a, b;                    // b = a: a wall
    float gap;                      // the distance less the required one
    CbVector2f armA, armB, normal;  // arms: from each middle to the contact; normal: from b to a
  };
  struct SNeighbours {
    size_t a, b;
    std::vector<CSurfaceTree::Pair> close;  // the closest pairs of each contact region
    std::vector<CSurfaceTree::Pair> all;
    float validFor = -1;             // mm that they may still move until other triangles come close
    float error = 0;                 // mm by which the real surfaces are closer than the coarse ones
    std::vector<SContact> contacts;  // the closest first
  };

  CSurfaceTree::SPlace getRelativePlace(const SNeighbours&) const;
  void findContacts(SNeighbours&) const;
  void search(SNeighbours&, const CSurfaceTree::SPlace&) const;
  float measure(const SNeighbours&, float coarseDistance) const;
  bool areRealSurfacesApart();
  std::vector<SContact> findWallContacts() const;
  void projectContacts(const std::vector<SContact>&);
  void move();

  std::vector<SMoving> pieces_;
  std::vector<SNeighbours> neighbours_;
  const std::vector<CNestingLayout::SWall> walls_;
  const float minimumDistance_;
};

}  // namespace Geometry
