#include "view3d/objects/TriangulationObjectRegion.h"

#include <utility>

#include "foundation/shapes/ComputeBoundingSphere.h"

const CbRTTI KvTriangulationObjectRegion::RTTI{
    "KvTriangulationObjectRegion", {&KvTriangulationObject::RTTI}, CreateObject<KvTriangulationObjectRegion>};

KvTriangulationObjectRegion::KvTriangulationObjectRegion(std::shared_ptr<Geometry::CTriangulation> triangulation,
                                                         std::shared_ptr<KvTriObjRegionOpBase> regionOperator)
    : KvTriangulationObject(std::move(triangulation)) {
  SetOperator(std::move(regionOperator));
}

void KvTriangulationObjectRegion::SetOperator(std::shared_ptr<KvTriObjRegionOpBase> regionOperator) {
  operator_ = std::move(regionOperator);
  updateMeshTriangleFlags();
}

void KvTriangulationObjectRegion::Update() {
  updateMeshTriangleFlags();
  KvTriangulationObject::Update();
}

void KvTriangulationObjectRegion::updateMeshTriangleFlags() {
  if (!operator_) return;
  const auto triangulation = RequireAccess(GetScopedAccessRead());
  std::vector<uint8_t>& flags = mesh_.GetAttributes().GetTriangleFlags();
  flags.assign(triangulation->GetTriangleCount(), KvMeshAttributes::Hidden);
  if (!shown_) shown_.emplace();
  shown_->clear();

  operator_->SetTriangulation(*triangulation);
  operator_->StartTriangleIteration();
  for (uint32_t triangle = Geometry::c_none; operator_->GetNextTriangle(triangle);) {
    if (triangle >= flags.size()) throw CbException("The operator names a triangle that does not exist.");
    shown_->push_back(triangle);
    flags[triangle] = 0;
  }
  operator_->StopTriangleIteration();
}

std::vector<CbVector3f> KvTriangulationObjectRegion::getShownCorners() const {
  const auto triangulation = RequireAccess(GetScopedAccessRead());
  std::vector<CbVector3f> corners;
  corners.reserve(3 * shown_->size());
  for (const uint32_t triangle : *shown_) {
    if (triangle >= triangulation->GetTriangleCount()) throw CbException("A shown triangle does not exist any more.");
    for (const uint32_t vertex : triangulation->GetTriangles()[triangle]) {
      corners.push_back(triangulation->GetPositions()[vertex]);
    }
  }
  return corners;
}

void KvTriangulationObjectRegion::ComputeBoundingBox() {
  if (!shown_) return KvTriangulationObject::ComputeBoundingBox();
  KvBoundingBox3D box;
  for (const CbVector3f& corner : getShownCorners()) box.Extend(corner);
  setBoundingBox(box);
}

void KvTriangulationObjectRegion::ComputeBoundingSphere() {
  if (!shown_) return KvTriangulationObject::ComputeBoundingSphere();
  setBoundingSphere(Geometry::ComputeBoundingSphere(getShownCorners()));
}
