#pragma once

#include <memory>
#include <vector>

#include "builder/geometry/Coarsen.h"
#include "builder/geometry/Nesting.h"
#include "builder/geometry/NestingShape.h"
#include "builder/geometry/SurfaceTree.h"

namespace Geometry {

/// A piece prepared for nesting: its sections for the search, its surface for exact distances.
///
/// For a fine model the surface tree holds a coarse mesh. The real one is measured only where two pieces come close.
class CStandingPiece {
 public:
  CStandingPiece(const SNestingPiece&, bool isFixed);
  /// Must be called before shape, outline and surface are used, with the same sections for all pieces.
  void MakeShape(const CNestingShape::SSections&, float minimumDistance);

  bool IsEmpty() const { return triangles_.empty() && !surface_; }
  bool IsFixed() const { return isFixed_; }
  bool MayTurn() const { return mayTurn_; }
  float GetLowest() const { return lowest_; }  // below 0 when it is sunk into the ground, else 0
  float GetHighest() const { return highest_; }
  const CNestingShape& GetShape() const { return *shape_; }
  /// Both as seen from the middle of the shape. The outline holds the corners of the convex hull seen from above.
  std::span<const CbVector2f> GetOutline() const { return outline_; }
  const CSurfaceTree& GetSurface() const { return *surface_; }

  /// The distance of the real surfaces of two pieces near the given pairs of coarse triangles; at most
  /// `coarseDistance`.
  float Measure(const CStandingPiece& other, const CSurfaceTree::SPlace&, std::span<const CSurfaceTree::Pair> close,
                float coarseDistance) const;

 private:
  CSurfaceTree getRealSurface(std::span<const CSurfaceTree::Pair>, size_t side) const;

  bool isFixed_, mayTurn_;
  float lowest_ = 0, highest_ = 0;
  std::vector<CbVector3f> positions_;  // both until the shape is made
  std::vector<CTriangulation::Triangle> triangles_;
  std::vector<CbVector2f> outline_;
  std::unique_ptr<CNestingShape> shape_;
  std::unique_ptr<CSurfaceTree> surface_;

  // Of a fine model; its coarse vertices come first in the surface.
  SCoarseMesh coarse_;
  const CTriangulation* fine_ = nullptr;
  CbMatrix4Rf fromFine_;
};

}  // namespace Geometry
