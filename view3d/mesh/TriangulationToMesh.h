#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/base/Algorithm.h"
#include "view3d/mesh/Mesh.h"
#include "view3d/mesh/MeshOperator.h"

/// Turns a triangulation into a mesh for the device. What the vertices carry is up to the operators.
///
/// Mesh triangle i is triangle i, mesh vertex v is vertex v; the copies of split vertices stand behind them.
/// A full build makes the mesh anew. An update rewrites only the vertices that are marked as changed in the mesh; it
/// needs a mesh that was built with a duplicate table, from the same triangles. Compute returns false for an update
/// that does not fit the mesh: a full build must follow.
class KvMpTriangulationToMesh : public KvMpAlgorithm {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  using OperatorList = std::vector<std::shared_ptr<KvMeshOperator>>;

  /// The triangles around each vertex. Kept between conversions, it is computed again only for other triangles.
  class KvConnectivityCache {
   public:
    using CCorner = KvMeshOperator::CCorner;

    void Update(const std::vector<uint32_t>& indices, uint32_t vertexCount);
    bool IsEmpty() const { return corners_.empty(); }
    std::span<const CCorner> GetCorners(uint32_t vertex) const {
      return {corners_.data() + first_[vertex], corners_.data() + first_[vertex + 1]};
    }

   private:
    std::vector<CCorner> corners_;
    std::vector<uint32_t> first_;
    std::array<uint64_t, 2> checksum_{};
  };

  /// All of it must outlive the conversion.
  void SetInput(Kv3DView::EMeshUpdateMode mode, const Geometry::CTriangulation& triangulation,
                const Graphics::CVertexDeclarationBuilderDynamic& builder, const OperatorList& operators, KvMesh& mesh);
  void SetConnectivityCache(KvConnectivityCache& cache) { cache_ = &cache; }
  /// A later update can follow this full build.
  void SetGenerateDuplicateTable() { generateDuplicateTable_ = true; }

 protected:
  bool checkPreConditions() const override;
  void compute() override { isComplete_ = convert(); }
  bool checkPostConditions() const override { return isComplete_; }

 private:
  bool convert();

  Kv3DView::EMeshUpdateMode mode_ = Kv3DView::EMeshUpdateMode::FullBuild;
  const Geometry::CTriangulation* triangulation_ = nullptr;
  const Graphics::CVertexDeclarationBuilderDynamic* builder_ = nullptr;
  const OperatorList* operators_ = nullptr;
  KvMesh* mesh_ = nullptr;
  KvConnectivityCache* cache_ = nullptr;
  bool generateDuplicateTable_ = false;
  bool isComplete_ = false;
};
