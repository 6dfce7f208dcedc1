#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "view3d/objects/TriObjRegionOp.h"
#include "view3d/objects/TriangulationObject.h"

/// Draws, picks and bounds only the triangles that an operator names; all of them until it has had one. The operator
/// is asked again at every Update, and is not stored.
///
/// What needs the triangulation waits for its lock, and throws CbException when there is no triangulation.
class KvTriangulationObjectRegion : public KvTriangulationObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  using KvTriangulationObject::KvTriangulationObject;
  KvTriangulationObjectRegion(std::shared_ptr<Geometry::CTriangulation> triangulation,
                              std::shared_ptr<KvTriObjRegionOpBase> regionOperator);

  const std::shared_ptr<KvTriObjRegionOpBase>& GetOperator() const { return operator_; }
  /// The picture follows after Update. With null the triangles chosen last stay.
  void SetOperator(std::shared_ptr<KvTriObjRegionOpBase> regionOperator);

  void Update() override;
  using KvTriangulationObject::Update;
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;
  bool IsTriangulationDrawnInPlace() const override { return !shown_; }

 private:
  void updateMeshTriangleFlags();
  std::vector<CbVector3f> getShownCorners() const;

  std::shared_ptr<KvTriObjRegionOpBase> operator_;
  std::optional<std::vector<uint32_t>> shown_;  // nothing: all
};
