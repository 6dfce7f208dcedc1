#pragma once

#include "foundation/math/Vector.h"
#include "view3d/mesh/MeshOperator.h"

/// Writes the normals of a mesh in one of three ways:
/// - flat: every triangle has vertices of its own, with its normal;
/// - by normal sets, when the triangulation has the attribute "normalSet": triangles around a vertex share a normal
///   when they are in one set, so edges between sets stay hard;
/// - smooth: the vertex attribute "normal" as it is, or else the mean of the triangles around the vertex.
class KvMeshOperatorNormal : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorNormal() = default;
  KvMeshOperatorNormal(const Graphics::CVertexElement& element, uint32_t smoothNormalsIterations, bool flat);

  /// Both take effect with the next conversion.
  void SetFlatNormals(bool flat) { flat_ = flat; }
  bool GetFlatNormals() const { return flat_; }
  /// How often normals are evened out with their neighbours.
  void SetSmoothNormalsIterations(uint32_t iterations) { smoothingIterations_ = iterations; }
  uint32_t GetSmoothNormalsIterations() const { return smoothingIterations_; }
  /// Throws CbExceptionStream for a number that would keep the program busy for ever.
  static uint32_t ReadSmoothNormalsIterations(CbStreamReadBinary& stream);

  /// How the triangles around a vertex were grouped; for other operators, while that vertex is being processed.
  bool HasCustomPartition(uint32_t vertex) const { return !partitions_.empty() && partitions_[vertex]; }
  const SPartition& GetCustomPartition(uint32_t vertex) const { return *partitions_[vertex]; }

  bool Initialize() override;
  bool HasPipelineStage(EPipelineStage stage) const override;
  EPartitionType GetRequiredPartitionType() const override;
  void RegisterOneRingMemory(KvMeshOperatorMemory& memory) override;
  void Prepare() override;
  void ProcessVertex(uint32_t vertex) override;
  void PreparePartition(const SOneRing& ring, EPartitionType type, SPartition& partition,
                        KvMeshOperatorMemory& memory) override;
  void FinishPartition(const SOneRing& ring, const SPartition& own, const SPartition& combined,
                       std::span<const uint32_t> vertices, KvMeshOperatorMemory& memory) override;
  void Finalize(IFinalizeContext& context) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  enum class EMode { Smooth, NormalSets, Flat };

  void computeFaceNormals();
  void computeVertexNormals();
  void smoothVertexNormals();
  void smoothFaceNormals();
  void writeNormal(uint32_t vertex, const CbVector3f& normal) const;

  bool flat_ = false;
  uint32_t smoothingIterations_ = 0;

  // Of the conversion that is running:
  EMode mode_ = EMode::Smooth;
  const std::vector<CbVector3f>* storedNormals_ = nullptr;
  const std::vector<int32_t>* normalSets_ = nullptr;
  std::vector<CbVector3f> vertexNormals_;
  std::vector<CbVector3f> faceNormals_;  // their length is twice the triangle's area
  std::vector<const SPartition*> partitions_;
  uint32_t memorySlot_ = 0;
};
