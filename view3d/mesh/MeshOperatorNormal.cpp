#include "view3d/mesh/MeshOperatorNormal.h"

#include <tbb/parallel_for.h>

#include <cstring>
#include <utility>

#include "foundation/base/StreamChecks.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/Mesh.h"

const CbRTTI KvMeshOperatorNormal::RTTI{
    "KvMeshOperatorNormal", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorNormal>};

KvMeshOperatorNormal::KvMeshOperatorNormal(const Graphics::CVertexElement& element, uint32_t smoothNormalsIterations,
                                           bool flat)
    : flat_(flat), smoothingIterations_(smoothNormalsIterations) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(sizeof(CbVector3f));
}

bool KvMeshOperatorNormal::Initialize() {
  normalSets_ = flat_ ? nullptr : getTriangulation().Find(Geometry::Attributes::NormalSet);
  mode_ = flat_ ? EMode::Flat : normalSets_ ? EMode::NormalSets : EMode::Smooth;
  return !GetElementAccesses().empty();
}

bool KvMeshOperatorNormal::HasPipelineStage(EPipelineStage stage) const {
  if (stage == EPipelineStage::Triangle) return false;
  return (stage == EPipelineStage::Vertex) == (mode_ == EMode::Smooth);
}

KvMeshOperator::EPartitionType KvMeshOperatorNormal::GetRequiredPartitionType() const {
  switch (mode_) {
    case EMode::Flat:
      return EPartitionType::Corners;
    case EMode::NormalSets:
      return EPartitionType::Groups;
    default:
      return EPartitionType::None;
  }
}

void KvMeshOperatorNormal::RegisterOneRingMemory(KvMeshOperatorMemory& memory) {
  memorySlot_ = memory.AddSlot(sizeof(CbVector3f));
}

// Normals of the whole mesh

void KvMeshOperatorNormal::Prepare() {
  storedNormals_ = nullptr;
  if (mode_ == EMode::Smooth) {
    storedNormals_ = getTriangulation().Find(Geometry::Attributes::Normal);
    if (!storedNormals_) computeVertexNormals();
    if (smoothingIterations_ > 0) {
      if (storedNormals_) vertexNormals_ = *std::exchange(storedNormals_, nullptr);
      for (uint32_t i = 0; i < smoothingIterations_; ++i) smoothVertexNormals();
    }
    return;
  }
  computeFaceNormals();
  growDirtyVertices();
  if (mode_ == EMode::NormalSets && smoothingIterations_ > 0) smoothFaceNormals();
  partitions_.assign(getTriangulation().GetVertexCount(), nullptr);
}

void KvMeshOperatorNormal::computeFaceNormals() {
  const auto positions = getTriangulation().GetPositions();
  const auto triangles = getTriangulation().GetTriangles();
  faceNormals_.resize(triangles.size());
  tbb::parallel_for(size_t{0}, triangles.size(), [&](size_t i) {
    const auto [a, b, c] = triangles[i];
    faceNormals_[i] = Cross(positions[b] - positions[a], positions[c] - positions[a]);
  });
}

void KvMeshOperatorNormal::computeVertexNormals() {
  vertexNormals_ = Geometry::ComputeNormals(getTriangulation(), getTriangulation().GetPositions());
  growDirtyVertices();
}

void KvMeshOperatorNormal::smoothVertexNormals() {
  Geometry::SmoothNormals(getTriangulation(), vertexNormals_);
  growDirtyVertices();
}

// Each triangle takes the mean of itself and its neighbours in the same set, weighted by their lengths.
void KvMeshOperatorNormal::smoothFaceNormals() {
  const Geometry::CAdjacency adjacency(getTriangulation());
  const auto triangles = getTriangulation().GetTriangles();
  for (uint32_t iteration = 0; iteration < smoothingIterations_; ++iteration) {
    std::vector<CbVector3f> smoothed(faceNormals_.size());
    for (uint32_t i = 0; i < smoothed.size(); ++i) {
      CbVector3f sum = faceNormals_[i];
      float weight = sum.Length();
      for (const uint32_t neighbour : adjacency.GetNeighbours(i)) {
        if (neighbour == Geometry::c_none || (*normalSets_)[neighbour] != (*normalSets_)[i]) continue;
        sum += faceNormals_[neighbour];
        weight += faceNormals_[neighbour].Length();
      }
      if (weight > 0) smoothed[i] = sum / weight;
    }
    faceNormals_ = std::move(smoothed);
    growDirtyVertices();
  }
}

// Normals of one vertex

void KvMeshOperatorNormal::writeNormal(uint32_t vertex, const CbVector3f& normal) const {
  std::memcpy(getElement(vertex), &normal, sizeof normal);
}

void KvMeshOperatorNormal::ProcessVertex(uint32_t vertex) {
  writeNormal(vertex, storedNormals_ ? (*storedNormals_)[vertex] : vertexNormals_[vertex]);
}

void KvMeshOperatorNormal::PreparePartition(const SOneRing& ring, EPartitionType, SPartition& partition,
                                            KvMeshOperatorMemory&) {
  if (mode_ == EMode::Flat) {
    partition.MakeSingleGroups(ring.corners.size());
  } else {
    partition.GroupBy(ring.corners.size(), [&](uint32_t i) { return (*normalSets_)[ring.corners[i].GetTriangle()]; });
  }
  partitions_[ring.vertex] = &partition;
}

void KvMeshOperatorNormal::FinishPartition(const SOneRing& ring, const SPartition& own, const SPartition& combined,
                                           std::span<const uint32_t> vertices, KvMeshOperatorMemory& memory) {
  auto* normals = memory.GetSlotData<CbVector3f>(memorySlot_);
  for (size_t group = 0; group < own.groups.size(); ++group) normals[group] = {};
  for (size_t i = 0; i < ring.corners.size(); ++i) {
    normals[own.groupOfCorner[i]] += faceNormals_[ring.corners[i].GetTriangle()];
  }
  for (size_t group = 0; group < combined.groups.size(); ++group) {
    writeNormal(vertices[group], normals[own.groupOfCorner[combined.groups[group].first]].GetNormalized());
  }
}

void KvMeshOperatorNormal::Finalize(IFinalizeContext&) {
  // The operator lives as long as its object: give the memory back, which clearing would keep.
  vertexNormals_ = std::vector<CbVector3f>();
  faceNormals_ = std::vector<CbVector3f>();
  partitions_ = std::vector<const SPartition*>();
}

// Stored form

void KvMeshOperatorNormal::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
  stream.Write(smoothingIterations_);
}

void KvMeshOperatorNormal::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(CbVector3f));
  smoothingIterations_ = ReadSmoothNormalsIterations(stream);
}

uint32_t KvMeshOperatorNormal::ReadSmoothNormalsIterations(CbStreamReadBinary& stream) {
  constexpr uint32_t c_most = 1000;
  return ReadAtMost(stream, c_most, "The normals of a stored mesh are smoothed too often.");
}
