#include "view3d/objects/TriObjRegionOp.h"

#include <algorithm>

void KvTriObjRegionOpBase::StartTriangleIteration() {
  if (!triangulation_) throw CbExceptionPreconditionViolation("The operator has no triangulation.");
  next_ = 0;
  end_ = triangulation_->GetTriangleCount();
}

bool KvTriObjRegionOpBase::GetNextTriangle(uint32_t& triangle) {
  while (next_ < end_ && !IsTriangleInside(next_)) ++next_;
  if (next_ == end_) return false;
  triangle = next_++;
  return true;
}

void KvTriObjRegionOpVertexColor::StartTriangleIteration() {
  KvTriObjRegionOpBase::StartTriangleIteration();
  colors_ = getTriangulation().Find(Geometry::Attributes::Color);
}

bool KvTriObjRegionOpVertexColor::IsTriangleInside(uint32_t triangle) const {
  if (!colors_) return true;
  if (triangle >= getTriangulation().GetTriangleCount()) throw CbException("The triangle does not exist.");
  return std::ranges::any_of(getTriangulation().GetTriangles()[triangle],
                             [&](uint32_t vertex) { return isVertexInside(vertex); });
}
