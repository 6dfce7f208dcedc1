#pragma once

#include <span>
#include <utility>
#include <vector>

#include "foundation/shapes/Triangulation.h"

namespace Geometry {

/// Points with named attributes, which are those of a triangulation's vertices: Attributes::Color, for example.
class CPointCloud : private CTriangulation {
 public:
  CPointCloud() = default;
  explicit CPointCloud(std::vector<CbVector3f> positions) : CTriangulation(std::move(positions), {}) {}

  uint32_t GetPointCount() const { return GetVertexCount(); }
  uint32_t AddPoint(const CbVector3f& position) { return AddVertex(position); }  ///< returns its index
  using CTriangulation::GetPositions;
  using CTriangulation::SetPosition;

  using CTriangulation::Find;
  using CTriangulation::GetOrCreate;
};

}  // namespace Geometry
