#pragma once

#include <memory>
#include <vector>

#include "view3d/mesh/MeshOperatorNormal.h"

/// Writes the tangent of each vertex, for normal maps: the direction across its normal in which the texture coordinate
/// u grows, and as fourth float -1 where the texture is mirrored, else 1. Triangles around a vertex share a tangent
/// when they share a normal.
///
/// It stands behind the operators that write what it reads. One that was read from a stream has no normal operator and
/// does nothing.
class KvMeshOperatorTangentBasis : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorTangentBasis() = default;
  /// Throws CbException unless the elements have three, three, two and four floats.
  KvMeshOperatorTangentBasis(std::shared_ptr<KvMeshOperatorNormal> normalOperator,
                             const Graphics::CVertexElement& position, const Graphics::CVertexElement& normal,
                             const Graphics::CVertexElement& texCoord, const Graphics::CVertexElement& tangent);

  bool Initialize() override { return normalOperator_ != nullptr; }
  bool HasPipelineStage(EPipelineStage stage) const override { return stage == EPipelineStage::FinishPartition; }
  void Prepare() override;
  void FinishPartition(const SOneRing& ring, const SPartition& own, const SPartition& combined,
                       std::span<const uint32_t> vertices, KvMeshOperatorMemory& memory) override;
  void Finalize(IFinalizeContext& context) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  template <class T>
  T read(uint32_t vertex, size_t access) const;
  void updateTangentVectors(uint32_t triangle, CbVector3f& tangent, CbVector3f& bitangent) const;

  std::shared_ptr<KvMeshOperatorNormal> normalOperator_;
  std::vector<uint32_t> leaders_;  // while converting: of each mesh vertex, the first that shares its tangent
};
