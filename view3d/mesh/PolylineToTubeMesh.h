#pragma once

#include <utility>
#include <vector>

#include "foundation/base/Algorithm.h"
#include "view3d/mesh/Mesh.h"

class KvPolyline3D;

/// Makes the mesh of a tube around a polyline, with a half sphere wherever a run of drawn segments begins or ends.
///
/// Vertices hold position, normal and, when the polyline has colours, the colour of their segment's first vertex.
/// Compute needs a line of two vertices or more, and either no flags or one per segment.
class KvMpPolylineToTubeMesh : public KvMpAlgorithm {
 public:
  /// All must outlive Compute. There is one range of triangles per vertex, for the segment that starts there and its
  /// caps; it is empty when none is drawn.
  void SetInput(const KvPolyline3D& polyline, KvMesh& mesh, std::vector<KvMeshRange>& ranges);
  /// Which segments are drawn; without flags all are.
  void SetParameters(std::vector<bool> segmentFlags) { segmentFlags_ = std::move(segmentFlags); }
  /// Ignored unless the radius is positive and a ring has 2 vertices or more.
  void SetParameters(float radius, uint32_t ringVertices);

 protected:
  bool checkPreConditions() const override;
  void compute() override;

 private:
  bool isDrawn(uint32_t segment) const;
  bool hasStartCap(uint32_t segment) const;
  bool hasEndCap(uint32_t segment) const;
  /// Empties the mesh and makes room for exactly the tube.
  void allocate();

  const KvPolyline3D* polyline_ = nullptr;
  KvMesh* mesh_ = nullptr;
  std::vector<KvMeshRange>* ranges_ = nullptr;
  float radius_ = 1;
  uint32_t ringVertices_ = 8;
  std::vector<bool> segmentFlags_;
};
