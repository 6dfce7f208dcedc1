#include "view3d/mesh/MeshOperatorParameters.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "view3d/mesh/Mesh.h"

using Geometry::c_none;
using EClass = KvParametrizationBase::EClass;

const CbRTTI KvMeshOperatorParametersUnfold::RTTI{
    "KvMeshOperatorParametersUnfold", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorParametersUnfold>};
const CbRTTI KvMeshOperatorTriangleParameters::RTTI{
    "KvMeshOperatorTriangleParameters", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorTriangleParameters>};

// Unfolding

KvMeshOperatorParametersUnfold::KvMeshOperatorParametersUnfold(const Graphics::CVertexElement& element) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(sizeof(CbVector2f));
}

bool KvMeshOperatorParametersUnfold::Initialize() {
  parameters_ = getTriangulation().Find(Geometry::Attributes::Parameters);
  return !GetElementAccesses().empty() && parameters_ && getTriangulation().GetParametrization();
}

void KvMeshOperatorParametersUnfold::RegisterOneRingMemory(KvMeshOperatorMemory& memory) {
  nextSlot_ = memory.AddSlot(sizeof(uint32_t));
  keySlot_ = memory.AddSlot(sizeof(uint32_t));
}

void KvMeshOperatorParametersUnfold::Prepare() {
  const KvParametrizationBase& parametrization = *getTriangulation().GetParametrization();
  classes_.resize(parameters_->size());
  std::ranges::transform(*parameters_, classes_.begin(),
                         [&](CbVector2f pair) { return parametrization.Classify(pair); });
}

void KvMeshOperatorParametersUnfold::ProcessVertex(uint32_t vertex) {
  std::memcpy(getElement(vertex), &(*parameters_)[vertex], sizeof(CbVector2f));
}

bool KvMeshOperatorParametersUnfold::isSplitVertex(uint32_t vertex) const {
  const EClass kind = classes_[vertex];
  return kind == EClass::FirstSeam || kind == EClass::SecondSeam || kind == EClass::TwinSeam;
}

uint32_t KvMeshOperatorParametersUnfold::getVertex(CCorner corner, uint32_t further) const {
  return getTriangulation().GetTriangles()[corner.GetTriangle()][(corner.GetCorner() + further) % 3];
}

// The triangles between two edges of the seam form a group: walking around the vertex, all end in the same triangle.
void KvMeshOperatorParametersUnfold::PreparePartition(const SOneRing& ring, EPartitionType, SPartition& partition,
                                                      KvMeshOperatorMemory& memory) {
  const auto count = static_cast<uint32_t>(ring.corners.size());
  if (!isSplitVertex(ring.vertex)) return partition.GroupBy(count, [](uint32_t) { return 0; });

  uint32_t* const next = memory.GetSlotData<uint32_t>(nextSlot_);
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t edgeEnd = getVertex(ring.corners[i], 1);
    const auto across = std::ranges::find(ring.corners, edgeEnd, [&](CCorner other) { return getVertex(other, 2); });
    const bool endsHere = isSplitVertex(edgeEnd) || across == ring.corners.end();
    next[i] = endsHere ? c_none : static_cast<uint32_t>(across - ring.corners.begin());
  }
  uint32_t* const keys = memory.GetSlotData<uint32_t>(keySlot_);
  for (uint32_t start = 0; start < count; ++start) {
    uint32_t last = start;
    // Counted, because where more than two triangles share an edge a walk may never come back to its start.
    for (uint32_t steps = 0; steps < count && next[last] != c_none && next[last] != start; ++steps) last = next[last];
    keys[start] = last;
  }
  partition.GroupBy(count, [&](uint32_t i) { return keys[i]; });
}

// Corners on the seam say nothing: they may hold the u of either side.
bool KvMeshOperatorParametersUnfold::isFirstGroupLower(const SOneRing& ring, const SPartition& sides) const {
  const float middle = getTriangulation().GetParametrization()->GetSecondSeamU() / 2;
  for (size_t i = 0; i < ring.corners.size(); ++i) {
    for (const uint32_t further : {1u, 2u}) {
      const uint32_t vertex = getVertex(ring.corners[i], further);
      if (!isSplitVertex(vertex)) return ((*parameters_)[vertex].x < middle) == (sides.groupOfCorner[i] == 0);
    }
  }
  return true;
}

void KvMeshOperatorParametersUnfold::FinishPartition(const SOneRing& ring, const SPartition& own,
                                                     const SPartition& combined, std::span<const uint32_t> vertices,
                                                     KvMeshOperatorMemory&) {
  if (own.groups.size() != 2) return;
  const KvParametrizationBase& parametrization = *getTriangulation().GetParametrization();
  const CbVector2f pair = (*parameters_)[ring.vertex];
  std::array<CbVector2f, 2> sides{
      {{parametrization.GetFirstSeamU(), pair.y}, {parametrization.GetSecondSeamU(), pair.y}}};
  if (classes_[ring.vertex] == EClass::TwinSeam) sides = {pair, parametrization.GetTwin(pair)};
  if (!isFirstGroupLower(ring, own)) std::swap(sides[0], sides[1]);
  for (size_t group = 0; group < combined.groups.size(); ++group) {
    std::memcpy(getElement(vertices[group]), &sides[own.groupOfCorner[combined.groups[group].first]],
                sizeof(CbVector2f));
  }
}

void KvMeshOperatorParametersUnfold::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
}

void KvMeshOperatorParametersUnfold::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(CbVector2f));
}

// Pairs of corners

KvMeshOperatorTriangleParameters::KvMeshOperatorTriangleParameters(const Graphics::CVertexElement& element) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(sizeof(CbVector2f));
}

bool KvMeshOperatorTriangleParameters::Initialize() {
  return !GetElementAccesses().empty() && getTriangulation().Find(Geometry::Attributes::TriangleParameters);
}

void KvMeshOperatorTriangleParameters::Finalize(IFinalizeContext& context) {
  const uint32_t* vertex = context.GetMesh().GetIndices().data();
  for (const auto& pairs : *getTriangulation().Find(Geometry::Attributes::TriangleParameters)) {
    for (const CbVector2f& pair : pairs) std::memcpy(getElement(*vertex++), &pair, sizeof pair);
  }
}

void KvMeshOperatorTriangleParameters::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
}

void KvMeshOperatorTriangleParameters::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(CbVector2f));
}
