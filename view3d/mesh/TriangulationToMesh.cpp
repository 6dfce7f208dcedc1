#include "view3d/mesh/TriangulationToMesh.h"

#include <tbb/blocked_range.h>
#include <tbb/enumerable_thread_specific.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

#include "foundation/base/Hash.h"
#include "foundation/shapes/Triangulation.h"

using Kv3DView::EMeshUpdateMode;

const CbRTTI KvMpTriangulationToMesh::RTTI{"KvMpTriangulationToMesh", {&KvMpAlgorithm::RTTI}};

namespace {

using EPartitionType = KvMeshOperator::EPartitionType;
using EStage = KvMeshOperator::EPipelineStage;
using SOneRing = KvMeshOperator::SOneRing;
using SPartition = KvMeshOperator::SPartition;
using OperatorList = KvMpTriangulationToMesh::OperatorList;

// Calls the function with the begin and end of blocks that are worth a task each.
template <class TFunction>
void ForEachBlock(uint32_t count, TFunction function) {
  tbb::parallel_for(tbb::blocked_range<uint32_t>(0, count, 2048),
                    [&](const auto& block) { function(block.begin(), block.end()); });
}

/// One conversion of one triangulation.
class CConversion : public KvMeshOperator::IFinalizeContext {
 public:
  CConversion(EMeshUpdateMode mode, const Geometry::CTriangulation& triangulation, KvMesh& mesh,
              KvMpTriangulationToMesh::KvConnectivityCache& connectivity)
      : isUpdate_(mode == EMeshUpdateMode::Update),
        triangulation_(triangulation),
        mesh_(mesh),
        connectivity_(connectivity),
        vertexCount_(triangulation.GetVertexCount()) {}

  /// False when the mesh was built with other elements.
  bool SetUpOperators(const OperatorList& operators, Graphics::CVertexDeclarationBuilderDynamic builder);
  void AllocateMesh();
  void ProcessVertices();
  void ProcessTriangles();
  /// Splits vertices where operators want it. False when an update finds other groups than the full build before it.
  bool ProcessOneRings(bool generateDuplicateTable);
  void Finalize();

  KvMesh& GetMesh() override { return mesh_; }
  void GrowVertexCount(uint32_t count) override;

 private:
  struct SPartitioner {
    KvMeshOperator* meshOperator;
    bool prepares, finishes;
  };
  /// What a thread needs to group the triangles around a vertex.
  struct SScratch {
    KvMeshOperatorMemory memory;
    std::vector<SPartition> own;  // one for each partitioner
    SPartition combined, refined;
    std::vector<uint32_t> vertices;
  };

  void addMissingWriters();
  void updateElementPointers();
  std::vector<KvMeshOperator*> findOperators(EStage stage) const;
  SOneRing getOneRing(uint32_t vertex) const { return {vertex, connectivity_.GetCorners(vertex)}; }
  SScratch createScratch();
  const SPartition& groupCorners(const SOneRing& ring, SScratch& scratch) const;
  void splitVertices(tbb::enumerable_thread_specific<SScratch>& scratch, bool generateDuplicateTable);
  bool updateOneRings(SScratch& scratch);
  void finishOneRing(const SOneRing& ring, const SPartition& combined, uint32_t firstDuplicate, SScratch& scratch);

  const bool isUpdate_;
  const Geometry::CTriangulation& triangulation_;
  KvMesh& mesh_;
  KvMpTriangulationToMesh::KvConnectivityCache& connectivity_;
  const uint32_t vertexCount_;
  OperatorList operators_;
  EPartitionType partitionType_ = EPartitionType::None;
  std::vector<SPartitioner> partitioners_;
};

// Operators

bool CConversion::SetUpOperators(const OperatorList& operators, Graphics::CVertexDeclarationBuilderDynamic builder) {
  for (const auto& each : operators) {
    if (!each) continue;
    each->SetInput(triangulation_, mesh_, isUpdate_ ? EMeshUpdateMode::Update : EMeshUpdateMode::FullBuild);
    if (!each->Initialize()) continue;
    operators_.push_back(each);
    for (const auto& access : each->GetElementAccesses()) builder.Append(access.element);
  }
  const Graphics::CVertexDeclaration declaration = builder.Build();
  if (isUpdate_ && declaration != mesh_.GetVertexBuffer().GetVertexDeclaration()) return false;
  mesh_.GetVertexBuffer().GetVertexDeclaration() = declaration;

  std::erase_if(operators_, [&](const auto& each) {
    return !std::ranges::all_of(each->GetElementAccesses(),
                                [&](const auto& access) { return declaration.HasElement(access.element); });
  });
  addMissingWriters();
  const auto& changed = mesh_.GetVertexElementUsages();
  if (isUpdate_ && !changed.empty()) {
    std::erase_if(operators_, [&](const auto& each) {
      return std::ranges::none_of(changed, [&](const auto& usage) { return each->IsWriting(usage); });
    });
  }

  for (const auto& each : operators_) {
    const EPartitionType type = each->GetRequiredPartitionType();
    if (type != EPartitionType::None && partitionType_ != EPartitionType::Corners) partitionType_ = type;
    const SPartitioner partitioner{each.get(), each->HasPipelineStage(EStage::PreparePartition),
                                   each->HasPipelineStage(EStage::FinishPartition)};
    if (partitioner.prepares || partitioner.finishes) partitioners_.push_back(partitioner);
  }
  return true;
}

// Elements that operators only read must not hold garbage.
void CConversion::addMissingWriters() {
  for (const auto& element : mesh_.GetVertexBuffer().GetVertexDeclaration().GetElements()) {
    const bool isWritten =
        std::ranges::any_of(operators_, [&](const auto& each) { return each->IsWriting(element.GetUsage()); });
    if (isWritten) continue;
    const std::vector<std::byte> zeros(element.GetSize());
    operators_.push_back(std::make_shared<KvMeshOperatorConstant>(element, zeros));
    operators_.back()->SetInput(triangulation_, mesh_,
                                isUpdate_ ? EMeshUpdateMode::Update : EMeshUpdateMode::FullBuild);
  }
}

std::vector<KvMeshOperator*> CConversion::findOperators(EStage stage) const {
  std::vector<KvMeshOperator*> found;
  for (const auto& each : operators_) {
    if (each->HasPipelineStage(stage)) found.push_back(each.get());
  }
  return found;
}

void CConversion::updateElementPointers() {
  for (const auto& each : operators_) each->UpdateElementPointers();
}

// Vertices and triangles

void CConversion::AllocateMesh() {
  uint32_t capacity = vertexCount_;
  if (partitionType_ == EPartitionType::Groups) {
    capacity = KvMeshVertexBuffer::ComputeEnlargedCount(vertexCount_, KvMeshVertexBuffer::GetDefaultGrowthFactor());
  } else if (partitionType_ == EPartitionType::Corners) {
    capacity = std::max(vertexCount_, 3 * triangulation_.GetTriangleCount());
  }
  mesh_.GetVertexBuffer().Allocate(capacity, vertexCount_);

  const auto triangles = triangulation_.GetTriangles();
  static_assert(sizeof triangles[0] == 3 * sizeof(uint32_t));
  mesh_.GetIndices().assign(triangles.data()->data(), triangles.data()->data() + 3 * triangles.size());
}

void CConversion::ProcessVertices() {
  updateElementPointers();
  for (const auto& each : operators_) each->Prepare();
  const std::vector<KvMeshOperator*> operators = findOperators(EStage::Vertex);
  if (!isUpdate_) {
    ForEachBlock(vertexCount_, [&](uint32_t begin, uint32_t end) {
      for (KvMeshOperator* each : operators) {
        for (uint32_t vertex = begin; vertex < end; ++vertex) each->ProcessVertex(vertex);
      }
    });
    return;
  }

  KvMeshVertexBuffer& vertices = mesh_.GetVertexBuffer();
  KvMeshVertexBitArray& dirty = mesh_.GetDirtyVertexBits();
  const std::vector<KvMeshRange> ranges = mesh_.GetVertexDataCopyRanges();
  for (uint32_t vertex = 0; vertex < vertexCount_; ++vertex) {
    if (!dirty.Get(vertex)) continue;
    for (KvMeshOperator* each : operators) each->ProcessVertex(vertex);
    const KvMeshRange duplicates = mesh_.GetDuplicateTable().GetDuplicates(vertex);
    for (uint32_t i = 0; i < duplicates.count; ++i) {
      dirty.Set(duplicates.start + i);
      std::byte* duplicate = vertices.GetVertex(duplicates.start + i);
      for (const auto& [start, count] : ranges) {
        std::memcpy(duplicate + start, vertices.GetVertex(vertex) + start, count);
      }
    }
  }
}

void CConversion::ProcessTriangles() {
  const std::vector<KvMeshOperator*> operators = findOperators(EStage::Triangle);
  ForEachBlock(triangulation_.GetTriangleCount(), [&](uint32_t begin, uint32_t end) {
    for (KvMeshOperator* each : operators) {
      for (uint32_t triangle = begin; triangle < end; ++triangle) each->ProcessTriangle(triangle);
    }
  });
}

// Triangles around vertices

CConversion::SScratch CConversion::createScratch() {
  SScratch scratch;
  for (const auto& each : operators_) each->RegisterOneRingMemory(scratch.memory);
  scratch.memory.Reserve(256);
  scratch.own.resize(partitioners_.size());
  return scratch;
}

// Corners share a combined group only when every operator puts them into the same group.
const SPartition& CConversion::groupCorners(const SOneRing& ring, SScratch& scratch) const {
  const size_t count = ring.corners.size();
  scratch.memory.SetEntryCount(static_cast<uint32_t>(count));
  const SPartition* combined = nullptr;
  for (size_t i = 0; i < partitioners_.size(); ++i) {
    if (!partitioners_[i].prepares) continue;
    SPartition& own = scratch.own[i];
    own.groups.clear();
    partitioners_[i].meshOperator->PreparePartition(ring, partitionType_, own, scratch.memory);
    if (combined) {
      scratch.refined.GroupBy(count, [&](uint32_t corner) {
        return std::pair(combined->groupOfCorner[corner], own.groupOfCorner[corner]);
      });
      std::swap(scratch.combined, scratch.refined);
    }
    combined = combined ? &scratch.combined : &own;
  }
  if (partitionType_ == EPartitionType::Corners) {
    scratch.combined.MakeSingleGroups(count);
  } else if (!combined) {
    scratch.combined.GroupBy(count, [](uint32_t) { return 0; });
  } else {
    return *combined;
  }
  return scratch.combined;
}

bool CConversion::ProcessOneRings(bool generateDuplicateTable) {
  if (partitionType_ == EPartitionType::None && partitioners_.empty()) return true;
  tbb::enumerable_thread_specific<SScratch> scratch(createScratch());
  if (isUpdate_) return !connectivity_.IsEmpty() && updateOneRings(scratch.local());
  connectivity_.Update(mesh_.GetIndices(), vertexCount_);
  splitVertices(scratch, generateDuplicateTable);
  return true;
}

// First counts the groups around each vertex, so that all threads then know where the copies of their vertices go.
void CConversion::splitVertices(tbb::enumerable_thread_specific<SScratch>& scratch, bool generateDuplicateTable) {
  std::vector<uint32_t> firstDuplicates(size_t{vertexCount_} + 1);
  ForEachBlock(vertexCount_, [&](uint32_t begin, uint32_t end) {
    SScratch& local = scratch.local();
    for (uint32_t vertex = begin; vertex < end; ++vertex) {
      const SOneRing ring = getOneRing(vertex);
      if (!ring.corners.empty()) {
        firstDuplicates[vertex] = static_cast<uint32_t>(groupCorners(ring, local).groups.size() - 1);
      }
    }
  });
  std::exclusive_scan(firstDuplicates.begin(), firstDuplicates.end(), firstDuplicates.begin(), vertexCount_);
  GrowVertexCount(firstDuplicates.back());

  ForEachBlock(vertexCount_, [&](uint32_t begin, uint32_t end) {
    SScratch& local = scratch.local();
    for (uint32_t vertex = begin; vertex < end; ++vertex) {
      const SOneRing ring = getOneRing(vertex);
      if (ring.corners.empty()) continue;
      const SPartition& combined = groupCorners(ring, local);
      KvMeshVertexBuffer& vertices = mesh_.GetVertexBuffer();
      for (uint32_t i = firstDuplicates[vertex]; i < firstDuplicates[vertex + 1]; ++i) {
        std::memcpy(vertices.GetVertex(i), vertices.GetVertex(vertex), vertices.GetVertexSize());
      }
      for (size_t i = 0; i < ring.corners.size(); ++i) {
        const uint32_t group = combined.groupOfCorner[i];
        if (group == 0) continue;  // keeps the vertex itself
        mesh_.GetIndices()[3 * size_t{ring.corners[i].GetTriangle()} + ring.corners[i].GetCorner()] =
            firstDuplicates[vertex] + group - 1;
      }
      finishOneRing(ring, combined, firstDuplicates[vertex], local);
    }
  });

  if (generateDuplicateTable) {
    mesh_.GetDuplicateTable().filledCount = static_cast<uint32_t>(firstDuplicates.size());
    mesh_.GetDuplicateTable().offsets = std::move(firstDuplicates);
  }
}

bool CConversion::updateOneRings(SScratch& scratch) {
  for (uint32_t vertex = 0; vertex < vertexCount_; ++vertex) {
    const SOneRing ring = getOneRing(vertex);
    if (ring.corners.empty() || !mesh_.GetDirtyVertexBits().Get(vertex)) continue;
    const KvMeshRange duplicates = mesh_.GetDuplicateTable().GetDuplicates(vertex);
    const SPartition& combined = groupCorners(ring, scratch);
    if (combined.groups.size() != size_t{duplicates.count} + 1) return false;
    finishOneRing(ring, combined, duplicates.start, scratch);
  }
  return true;
}

void CConversion::finishOneRing(const SOneRing& ring, const SPartition& combined, uint32_t firstDuplicate,
                                SScratch& scratch) {
  scratch.vertices.resize(combined.groups.size());
  std::iota(scratch.vertices.begin(), scratch.vertices.end(), firstDuplicate - 1);
  scratch.vertices.front() = ring.vertex;
  for (size_t i = 0; i < partitioners_.size(); ++i) {
    if (!partitioners_[i].finishes) continue;
    partitioners_[i].meshOperator->FinishPartition(ring, scratch.own[i], combined, scratch.vertices, scratch.memory);
  }
}

void CConversion::GrowVertexCount(uint32_t count) {
  KvMeshVertexBuffer& vertices = mesh_.GetVertexBuffer();
  if (count <= vertices.GetEntryCount()) return;
  vertices.Reallocate(count);
  updateElementPointers();
}

void CConversion::Finalize() {
  for (const auto& each : operators_) each->Finalize(*this);
}

// Whether the mesh still has the triangles of the triangulation and knows which vertices were split.
bool IsUpdatePossible(const KvMesh& mesh, const Geometry::CTriangulation& triangulation) {
  if (!mesh.HasDuplicateTable() || !mesh.HasDirtyVertexBits()) return false;
  const KvMeshVertexDuplicateTable& table = mesh.GetDuplicateTable();
  const size_t builtVertexCount = table.filledCount ? table.offsets[table.filledCount - 1] : table.offsets.size() - 1;
  return table.offsets.size() == size_t{triangulation.GetVertexCount()} + 1 &&
         builtVertexCount == mesh.GetVertexCount() && mesh.GetTriangleCount() == triangulation.GetTriangleCount() &&
         mesh.GetDirtyVertexBits().GetBitCount() >= mesh.GetVertexCount();
}

}  // namespace

// Connectivity

void KvMpTriangulationToMesh::KvConnectivityCache::Update(const std::vector<uint32_t>& indices, uint32_t vertexCount) {
  const std::array<uint64_t, 2> checksum = Hash128(std::as_bytes(std::span(indices)));
  if (checksum == checksum_ && first_.size() == size_t{vertexCount} + 1) return;
  checksum_ = checksum;
  first_.assign(size_t{vertexCount} + 1, 0);
  for (const uint32_t vertex : indices) ++first_[vertex];
  // After the scan each entry is the end of its vertex's range; filling backwards moves it to the start.
  std::inclusive_scan(first_.begin(), first_.end(), first_.begin());
  corners_.resize(indices.size());
  for (size_t i = indices.size(); i-- > 0;) {
    corners_[--first_[indices[i]]] = CCorner(static_cast<uint32_t>(i / 3), static_cast<uint32_t>(i % 3));
  }
}

// Conversion

void KvMpTriangulationToMesh::SetInput(EMeshUpdateMode mode, const Geometry::CTriangulation& triangulation,
                                       const Graphics::CVertexDeclarationBuilderDynamic& builder,
                                       const OperatorList& operators, KvMesh& mesh) {
  mode_ = mode;
  triangulation_ = &triangulation;
  builder_ = &builder;
  operators_ = &operators;
  mesh_ = &mesh;
}

bool KvMpTriangulationToMesh::checkPreConditions() const {
  if (!triangulation_ || !mesh_ || !operators_ || operators_->empty()) return false;
  return mode_ != EMeshUpdateMode::Update || (!generateDuplicateTable_ && IsUpdatePossible(*mesh_, *triangulation_));
}

bool KvMpTriangulationToMesh::convert() {
  const bool isUpdate = mode_ == EMeshUpdateMode::Update;
  if (triangulation_->GetVertexCount() == 0 || triangulation_->IsEmpty()) {
    mesh_->RemoveAll();
    return true;
  }

  KvConnectivityCache temporary;
  CConversion conversion(mode_, *triangulation_, *mesh_, cache_ ? *cache_ : temporary);
  if (!isUpdate) mesh_->Reset();
  if (!conversion.SetUpOperators(*operators_, *builder_)) return false;
  if (mesh_->GetVertexBuffer().GetVertexSize() == 0) return true;
  if (!isUpdate) {
    if (generateDuplicateTable_) mesh_->CreateDuplicateTable(triangulation_->GetVertexCount());
    conversion.AllocateMesh();
  }
  conversion.ProcessVertices();
  if (!isUpdate) conversion.ProcessTriangles();
  const bool isComplete = conversion.ProcessOneRings(generateDuplicateTable_);
  conversion.Finalize();
  return isComplete;
}
