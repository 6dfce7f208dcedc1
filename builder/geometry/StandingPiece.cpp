#include "builder/geometry/StandingPiece.h"

#include <algorithm>

#include "builder/geometry/PlatformSolids.h"
#include "foundation/shapes/Ray.h"

namespace Geometry {
namespace {

constexpr uint32_t c_fineMesh = 6000;  // triangles
constexpr float c_coarseCell = 0.6f;   // mm
constexpr float c_bulge = 0.02f;       // of a surface between points 1 mm apart: enough for a radius of 3 mm

}  // namespace

CStandingPiece::CStandingPiece(const SNestingPiece& source, bool isFixed)
    : isFixed_(isFixed), mayTurn_(!isFixed && source.mayTurn) {
  for (const CTriangulation* mesh : {source.model, source.supports}) {
    if (!mesh) continue;
    std::vector<CbVector3f> positions;
    positions.reserve(mesh->GetVertexCount());
    for (const CbVector3f& p : mesh->GetPositions()) {
      positions.push_back(source.pose.TransformPoint(p));
      highest_ = std::max(highest_, positions.back().z);
    }
    const std::vector<CbVector2f> outline = ComputeOutline(positions);
    outline_.insert(outline_.end(), outline.begin(), outline.end());

    std::span<const CTriangulation::Triangle> triangles = mesh->GetTriangles();
    if (mesh == source.model && triangles.size() > c_fineMesh) {
      coarse_ = Coarsen(positions, triangles, c_coarseCell);
      positions = coarse_.positions;
      triangles = coarse_.triangles;
      fine_ = mesh->GetPositions();
      index_ = source.index;
      if (!index_) index_ = (ownIndex_ = std::make_unique<CSpatialIndex>(*mesh)).get();
      toFine_ = source.pose.GetInverse();
    }
    const uint32_t first = uint32_t(positions_.size());
    positions_.insert(positions_.end(), positions.begin(), positions.end());
    for (const auto& t : triangles) triangles_.push_back({t[0] + first, t[1] + first, t[2] + first});
  }
}

void CStandingPiece::MakeShape(const CNestingShape::SSections& sections, float minimumDistance) {
  shape_ = std::make_unique<CNestingShape>(positions_, triangles_, outline_, sections, minimumDistance);
  const CbVector3f middle{shape_->GetMiddle().x, shape_->GetMiddle().y, 0};
  for (CbVector3f& p : positions_) p -= middle;
  toFine_ = CbMatrix4Rf::CreateTranslation(middle) * toFine_;
  surface_ = std::make_unique<CSurfaceTree>(std::move(positions_), std::move(triangles_));
}

float CStandingPiece::Measure(const CStandingPiece& other, const CbMatrix4Rf& toOther,
                              std::span<const CSurfaceTree::Pair> close, float seeming) const {
  if (!index_ && !other.index_) return seeming;
  std::vector<CSurfaceTree::Pair> turned;
  for (const auto& [own, others] : close) turned.push_back({others, own});
  const float real =
      other.MeasurePoints(*this, toOther.GetInverse(), turned, MeasurePoints(other, toOther, close, seeming));
  // Between its points a surface may reach a little farther.
  return real - c_bulge * (coarse_.fineness * coarse_.fineness + other.coarse_.fineness * other.coarse_.fineness);
}

/// The distance of the real points of this piece to the real surface of the other one.
float CStandingPiece::MeasurePoints(const CStandingPiece& other, const CbMatrix4Rf& toOther,
                                    std::span<const CSurfaceTree::Pair> close, float limit) const {
  const CbMatrix4Rf toSurface = toFine_.GetInverse() * toOther, toIndex = toSurface * other.toFine_;
  const auto positions = other.surface_->GetPositions();
  std::vector<bool> isMeasured(coarse_.positions.size());
  float nearest = limit;
  for (const auto& [triangle, otherTriangle] : close) {
    const auto& face = other.surface_->GetTriangle(otherTriangle);
    const bool isCoarse = face[0] < other.coarse_.positions.size();
    for (uint32_t corner : surface_->GetTriangle(triangle)) {
      if (corner >= coarse_.positions.size()) continue;  // of a mesh that is in the tree as it is
      if (isCoarse && isMeasured[corner]) continue;
      if (isCoarse) isMeasured[corner] = true;
      for (uint32_t i = coarse_.firstMember[corner]; i < coarse_.firstMember[corner + 1]; ++i) {
        const CbVector3f& p = fine_[coarse_.members[i]];
        if (isCoarse) {
          if (const auto hit = other.index_->FindNearest(toIndex.TransformPoint(p), nearest)) nearest = hit->distance;
          continue;
        }
        const CbVector3f q = toSurface.TransformPoint(p);
        const CbVector3f &a = positions[face[0]], &b = positions[face[1]], &c = positions[face[2]];
        nearest = std::min(nearest, (q - FindNearestOnTriangle(q, a, b, c).ToCartesian(a, b, c)).Length());
      }
    }
  }
  return nearest;
}

}  // namespace Geometry
