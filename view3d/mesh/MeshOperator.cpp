#include "view3d/mesh/MeshOperator.h"

#include <algorithm>
#include <cstring>

#include "foundation/base/StreamChecks.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/Mesh.h"

const CbRTTI KvMeshOperator::RTTI{"KvMeshOperator"};
const CbRTTI KvMeshOperatorConstant::RTTI{
    "KvMeshOperatorConstant", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorConstant>};
const CbRTTI KvMeshOperatorPosition::RTTI{
    "KvMeshOperatorPosition", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorPosition>};

// Scratch memory

uint32_t KvMeshOperatorMemory::AddSlot(uint32_t elementSize) {
  slots_.push_back({elementSize, {}});
  return static_cast<uint32_t>(slots_.size() - 1);
}

void KvMeshOperatorMemory::Reserve(uint32_t count) {
  if (slots_.empty() || count <= reserveCount_) return;
  for (SSlot& slot : slots_) slot.data.resize(size_t{count} * slot.elementSize);
  reserveCount_ = count;
}

void KvMeshOperatorMemory::SetEntryCount(uint32_t count) {
  if (count > reserveCount_) Reserve(count <= 3 ? count + 1 : count + count / 2);
  entryCount_ = count;
}

void KvMeshOperatorMemory::Reset() { *this = {}; }

// All operators

void KvMeshOperator::SPartition::MakeSingleGroups(size_t cornerCount) {
  groups.resize(cornerCount);
  groupOfCorner.resize(cornerCount);
  for (uint32_t i = 0; i < cornerCount; ++i) {
    groups[i] = {1, i};
    groupOfCorner[i] = i;
  }
}

bool KvMeshOperator::IsWriting(const Graphics::CVertexElementUsage& usage) const {
  return std::ranges::any_of(accesses_, [&](const SElementAccess& access) {
    return access.type == EAccessType::Write && access.element.GetUsage() == usage;
  });
}

void KvMeshOperator::SetInput(const Geometry::CTriangulation& triangulation, KvMesh& mesh,
                              Kv3DView::EMeshUpdateMode mode) {
  triangulation_ = &triangulation;
  mesh_ = &mesh;
  updateMode_ = mode;
}

void KvMeshOperator::UpdateElementPointers() {
  KvMeshVertexBuffer& vertices = mesh_->GetVertexBuffer();
  vertexSize_ = vertices.GetVertexSize();
  elements_.clear();
  for (const SElementAccess& access : accesses_) {
    elements_.push_back(vertices.GetData() +
                        vertices.GetVertexDeclaration().GetOffset(access.element.usage, access.element.index));
  }
}

void KvMeshOperator::addElementAccess(EAccessType type, const Graphics::CVertexElement& element) {
  accesses_.push_back({type, element});
}

void KvMeshOperator::checkElementSize(size_t size) const {
  for (const SElementAccess& access : accesses_) {
    if (access.element.GetSize() != size) throw CbException("A vertex element has another size than its values.");
  }
}

void KvMeshOperator::growDirtyVertices() const {
  if (getUpdateMode() != Kv3DView::EMeshUpdateMode::Update) return;
  KvMeshVertexBitArray& dirty = getMesh().GetDirtyVertexBits();
  const KvMeshVertexBitArray before = dirty;
  for (const auto& [a, b, c] : getTriangulation().GetTriangles()) {
    if (!before.Get(a) && !before.Get(b) && !before.Get(c)) continue;
    dirty.Set(a);
    dirty.Set(b);
    dirty.Set(c);
  }
}

void KvMeshOperator::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(static_cast<uint32_t>(accesses_.size()));
  for (const SElementAccess& access : accesses_) {
    stream.Write(static_cast<uint32_t>(access.type));
    stream.Write(access.element.format);
    stream.Write(access.element.usage);
    stream.Write(access.element.index);
  }
}

void KvMeshOperator::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  const auto count = stream.Read<uint32_t>();
  for (uint32_t i = 0; i < count; ++i) {
    const auto type = static_cast<EAccessType>(stream.Read<uint32_t>());
    Graphics::CVertexElement element{};
    element.format = ReadInRange<uint32_t>(stream, Graphics::VertexFormat::Color, Graphics::VertexFormat::Float4,
                                           "A stored vertex element has an unknown format.");
    element.usage = stream.Read<uint32_t>();
    element.index = stream.Read<uint8_t>();
    addElementAccess(type, element);
  }
}

// Constant

KvMeshOperatorConstant::KvMeshOperatorConstant(const Graphics::CVertexElement& element,
                                               std::span<const std::byte> value)
    : value_(value.begin(), value.end()) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(value_.size());
}

void KvMeshOperatorConstant::ProcessVertex(uint32_t vertex) {
  std::memcpy(getElement(vertex), value_.data(), value_.size());
}

void KvMeshOperatorConstant::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
  stream.Write(0xFFFFFFFFu);  // marks the versioned form: the oldest records have the size here
  stream.WriteVersion(1);
  stream.Write(static_cast<uint32_t>(value_.size()));
  stream.Write(uint32_t{1});
  stream.WriteBuffer(value_.data(), value_.size());
}

void KvMeshOperatorConstant::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  auto size = stream.Read<uint32_t>();
  if (size == 0xFFFFFFFF) {
    stream.ReadAndCompareVersion(1);
    size = stream.Read<uint32_t>();
  }
  const auto count = stream.Read<uint32_t>();
  constexpr uint32_t c_largestElement = 16;
  if (size > c_largestElement || count != 1) {
    throw CbExceptionWrongFileVersion("A constant vertex element is stored in an unknown form.");
  }
  checkElementSize(size);
  value_.resize(size);
  stream.ReadBuffer(value_.data(), size);
}

// Position

KvMeshOperatorPosition::KvMeshOperatorPosition(const Graphics::CVertexElement& element) {
  addElementAccess(EAccessType::Write, element);
  checkElementSize(sizeof(CbVector3f));
}

void KvMeshOperatorPosition::ProcessVertex(uint32_t vertex) {
  std::memcpy(getElement(vertex), &getTriangulation().GetPositions()[vertex], sizeof(CbVector3f));
}

void KvMeshOperatorPosition::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
}

void KvMeshOperatorPosition::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(CbVector3f));
}
