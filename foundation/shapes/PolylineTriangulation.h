#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Triangulation.h"

/// A polyline that lies on a triangulation. It has positions of its own; the triangulation is not stored with it.
class KvPolylineTriangulation : public KvPolyline3D {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvPolylineTriangulation() = default;
  explicit KvPolylineTriangulation(std::shared_ptr<const Geometry::CTriangulation> triangulation)
      : triangulation_(std::move(triangulation)) {}

  const std::shared_ptr<const Geometry::CTriangulation>& GetTriangulation() const { return triangulation_; }
  /// Appends a vertex of the triangulation, with its normal if it has one. Throws CbExceptionPreconditionViolation when
  /// there is no such vertex.
  KvPolylineVertex& AppendTriangulationVertex(uint32_t vertex);

 private:
  std::shared_ptr<const Geometry::CTriangulation> triangulation_;
};

using KvPolylineTriangulationList = std::vector<KvPolylineTriangulation>;
