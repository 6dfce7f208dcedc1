#pragma once

#include <vector>

#include "foundation/shapes/Parametrization.h"
#include "view3d/mesh/MeshOperator.h"

/// Copies the vertex attribute "parameters" into a vertex element, and cuts the surface open along the seam of the
/// triangulation's parametrization: a vertex there is split, and each side gets its own pair. Takes no part where the
/// triangulation lacks the attribute or a parametrization.
class KvMeshOperatorParametersUnfold : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorParametersUnfold() = default;
  /// Throws CbException unless the element has two floats.
  explicit KvMeshOperatorParametersUnfold(const Graphics::CVertexElement& element);

  static const Geometry::CAttributeId<CbVector2f>& GetParametersAttributeDefinition() {
    return Geometry::Attributes::Parameters;
  }

  bool Initialize() override;
  bool HasPipelineStage(EPipelineStage stage) const override { return stage != EPipelineStage::Triangle; }
  EPartitionType GetRequiredPartitionType() const override { return EPartitionType::Groups; }
  void RegisterOneRingMemory(KvMeshOperatorMemory& memory) override;
  void Prepare() override;
  void ProcessVertex(uint32_t vertex) override;
  void PreparePartition(const SOneRing& ring, EPartitionType type, SPartition& partition,
                        KvMeshOperatorMemory& memory) override;
  void FinishPartition(const SOneRing& ring, const SPartition& own, const SPartition& combined,
                       std::span<const uint32_t> vertices, KvMeshOperatorMemory& memory) override;
  void Finalize(IFinalizeContext&) override { classes_ = {}; }
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  bool isSplitVertex(uint32_t vertex) const;
  /// The vertex that many corners further on in the same triangle.
  uint32_t getVertex(CCorner corner, uint32_t further) const;
  bool isFirstGroupLower(const SOneRing& ring, const SPartition& sides) const;

  const std::vector<CbVector2f>* parameters_ = nullptr;
  std::vector<KvParametrizationBase::EClass> classes_;  // of each vertex, while converting
  uint32_t nextSlot_ = 0, keySlot_ = 0;
};

/// Gives each corner of a triangle a vertex of its own with its pair from the attribute "triangleParameters". Takes no
/// part where the triangulation lacks the attribute.
class KvMeshOperatorTriangleParameters : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorTriangleParameters() = default;
  /// Throws CbException unless the element has two floats.
  explicit KvMeshOperatorTriangleParameters(const Graphics::CVertexElement& element);

  bool Initialize() override;
  EPartitionType GetRequiredPartitionType() const override { return EPartitionType::Corners; }
  void Finalize(IFinalizeContext& context) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;
};
