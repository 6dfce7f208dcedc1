#include "view3d/analysis/VisualizeOperatorArea.h"

#include <cfloat>
#include <utility>

const CbRTTI KvVisualizeOperatorArea::RTTI{"KvVisualizeOperatorArea"};

namespace {

constexpr CbVector3f c_nowhere{FLT_MAX, FLT_MAX, FLT_MAX};

}  // namespace

void KvVisualizeOperatorArea::SetPosition(const CbVector3f& position) {
  sphere_ = {position, sphere_.GetRadius()};
  UpdateVisualization();
}

void KvVisualizeOperatorArea::SetRadius(float radius) {
  sphere_ = {sphere_.GetCenter(), radius};
  UpdateVisualization();
}

void KvVisualizeOperatorArea::SetCylinderDirection(const CbVector3f& direction) {
  cylinderDirection_ = direction;
  UpdateVisualization();
}

void KvVisualizeOperatorArea::SetRegion(RegionPtr region, const float* weights) {
  region_ = std::move(region);
  weights_ = weights;
  UpdateVisualization();
}

void KvVisualizeOperatorArea::SetChanging(bool isChanging) {
  isChanging_ = isChanging;
  onSetChanging(isChanging);
}

bool KvVisualizeOperatorArea::IsValid() const { return sphere_.GetCenter() != c_nowhere; }

void KvVisualizeOperatorArea::Invalidate() {
  sphere_.Invalidate();
  SetPosition(c_nowhere);
  cylinderDirection_ = {};
}

bool KvVisualizeOperatorArea::updateVisualization() {
  onUpdateVisualization();
  return false;
}
