#pragma once

#include "view3d/mesh/MeshOperator.h"

/// Makes the triangle attribute "triangleType" the attribute id of the mesh triangles, so that each type has a material
/// of its own. Takes no part where the triangulation lacks the attribute.
class KvMeshOperatorTriangleType : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorTriangleType() = default;
  /// With splitting, triangles of different types share no vertices.
  explicit KvMeshOperatorTriangleType(bool splitByType) : splitByType_(splitByType) {}

  bool Initialize() override { return findTypes(); }
  bool HasPipelineStage(EPipelineStage stage) const override;
  EPartitionType GetRequiredPartitionType() const override;
  void Prepare() override;
  void ProcessTriangle(uint32_t triangle) override;
  void PreparePartition(const SOneRing& ring, EPartitionType type, SPartition& partition,
                        KvMeshOperatorMemory& memory) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  const std::vector<int32_t>* findTypes() const;

  bool splitByType_ = false;
  const std::vector<int32_t>* types_ = nullptr;
};
