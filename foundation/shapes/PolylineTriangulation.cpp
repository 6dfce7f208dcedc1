#include "foundation/shapes/PolylineTriangulation.h"

const CbRTTI KvPolylineTriangulation::RTTI{"KvPolylineTriangulation",
                                           {&KvPolyline3D::RTTI},
                                           CreateObject<KvPolylineTriangulation>,
                                           CloneObject<KvPolylineTriangulation>};

KvPolylineVertex& KvPolylineTriangulation::AppendTriangulationVertex(uint32_t vertex) {
  if (!triangulation_ || vertex >= triangulation_->GetVertexCount()) {
    throw CbExceptionPreconditionViolation("The line's triangulation has no such vertex.");
  }
  KvPolylineVertex& appended = AppendVertexTail(triangulation_->GetPositions()[vertex]);
  if (const auto* normals = triangulation_->Find(Geometry::Attributes::Normal)) appended.normal = (*normals)[vertex];
  return appended;
}
