#include "builder/geometry/StandingPiece.h"

#include <algorithm>

#include "builder/geometry/PlatformSolids.h"

namespace Geometry {
namespace {

constexpr uint32_t c_fineMesh = 6000;  // triangles
constexpr float c_coarseCell = 0.6f;   // mm

const std::vector<uint32_t>& KeepDistinct(std::vector<uint32_t>& numbers) {
  std::ranges::sort(numbers);
  numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
  return numbers;
}

}  // namespace

CStandingPiece::CStandingPiece(const SNestingPiece& source, bool isFixed)
    : isFixed_(isFixed), mayTurn_(!isFixed && source.mayTurn) {
  for (const CTriangulation* mesh : {source.model, source.supports}) {
    if (!mesh) continue;
    std::vector<CbVector3f> positions;
    positions.reserve(mesh->GetVertexCount());
    for (const CbVector3f& p : mesh->GetPositions()) {
      positions.push_back(source.pose.TransformPoint(p));
      lowest_ = std::min(lowest_, positions.back().z);
      highest_ = std::max(highest_, positions.back().z);
    }
    const std::vector<CbVector2f> outline = ComputeOutline(positions);
    outline_.insert(outline_.end(), outline.begin(), outline.end());

    std::span<const CTriangulation::Triangle> triangles = mesh->GetTriangles();
    if (mesh == source.model && triangles.size() > c_fineMesh) {
      coarse_ = Coarsen(positions, triangles, c_coarseCell);
      positions = coarse_.positions;
      triangles = coarse_.triangles;
      fine_ = mesh;
      fromFine_ = source.pose;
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
  for (CbVector2f& p : outline_) p -= shape_->GetMiddle();
  fromFine_ = fromFine_ * CbMatrix4Rf::CreateTranslation(-middle);
  surface_ = std::make_unique<CSurfaceTree>(std::move(positions_), std::move(triangles_));
}

float CStandingPiece::Measure(const CStandingPiece& other, const CSurfaceTree::SPlace& place,
                              std::span<const CSurfaceTree::Pair> close, float coarseDistance) const {
  if ((!fine_ && !other.fine_) || close.empty()) return coarseDistance;
  return getRealSurface(close, 0).FindDistance(other.getRealSurface(close, 1), place, coarseDistance);
}

/// The real triangles behind the coarse ones on one side of the pairs.
CSurfaceTree CStandingPiece::getRealSurface(std::span<const CSurfaceTree::Pair> pairs, size_t side) const {
  std::vector<uint32_t> exact, coarseVertices, fine;
  for (const CSurfaceTree::Pair& pair : pairs) {
    const auto& corners = surface_->GetTriangle(pair[side]);
    if (corners[0] < coarse_.positions.size())
      coarseVertices.insert(coarseVertices.end(), corners.begin(), corners.end());
    else
      exact.push_back(pair[side]);
  }
  for (uint32_t vertex : KeepDistinct(coarseVertices))
    fine.insert(fine.end(), coarse_.members.begin() + coarse_.firstMember[vertex],
                coarse_.members.begin() + coarse_.firstMember[vertex + 1]);

  std::vector<CbVector3f> positions;
  for (uint32_t triangle : KeepDistinct(exact))
    for (uint32_t corner : surface_->GetTriangle(triangle)) positions.push_back(surface_->GetPositions()[corner]);
  for (uint32_t triangle : KeepDistinct(fine))
    for (uint32_t corner : fine_->GetTriangles()[triangle])
      positions.push_back(fromFine_.TransformPoint(fine_->GetPositions()[corner]));
  std::vector<CTriangulation::Triangle> triangles;
  for (uint32_t i = 0; i < positions.size(); i += 3) triangles.push_back({i, i + 1, i + 2});
  return {std::move(positions), std::move(triangles)};
}

}  // namespace Geometry
