#include "view3d/mesh/Mesh.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "foundation/base/Exception.h"

// Vertices

KvMeshVertexBuffer::KvMeshVertexBuffer(const KvMeshVertexBuffer& other)
    : declaration_(other.declaration_),
      data_(other.byteCapacity_ ? new std::byte[other.byteCapacity_] : nullptr),
      byteCapacity_(other.byteCapacity_),
      entryCount_(other.entryCount_),
      allocatedCount_(other.allocatedCount_) {
  if (data_) std::memcpy(data_.get(), other.data_.get(), byteCapacity_);
}

KvMeshVertexBuffer::KvMeshVertexBuffer(KvMeshVertexBuffer&& other) noexcept
    : declaration_(std::exchange(other.declaration_, {})),
      data_(std::move(other.data_)),
      byteCapacity_(std::exchange(other.byteCapacity_, 0)),
      entryCount_(std::exchange(other.entryCount_, 0)),
      allocatedCount_(std::exchange(other.allocatedCount_, 0)) {}

KvMeshVertexBuffer& KvMeshVertexBuffer::operator=(KvMeshVertexBuffer other) noexcept {
  std::swap(declaration_, other.declaration_);
  std::swap(data_, other.data_);
  std::swap(byteCapacity_, other.byteCapacity_);
  std::swap(entryCount_, other.entryCount_);
  std::swap(allocatedCount_, other.allocatedCount_);
  return *this;
}

uint32_t KvMeshVertexBuffer::GetElementOffset(uint32_t element) const {
  const Graphics::CVertexElement& found = declaration_.GetElements().at(element);
  return declaration_.GetOffset(found.usage, found.index);
}

void KvMeshVertexBuffer::SetEntryCount(uint32_t count) {
  // The declaration may have changed since the block was allocated.
  if (count > allocatedCount_ || size_t{count} * GetVertexSize() > byteCapacity_) {
    throw CbException("There is no room for so many vertices.");
  }
  entryCount_ = count;
}

void KvMeshVertexBuffer::allocate(uint32_t capacity, uint32_t count, bool keep) {
  const size_t vertexSize = GetVertexSize();
  if (vertexSize == 0) throw CbException("Vertices need a declaration.");
  if (capacity < count) throw CbException("There is no room for so many vertices.");
  const size_t bytes = capacity * vertexSize;
  if (bytes > byteCapacity_) {
    std::unique_ptr<std::byte[]> data(new std::byte[bytes]);
    if (keep && data_) std::memcpy(data.get(), data_.get(), std::min(entryCount_ * vertexSize, byteCapacity_));
    data_ = std::move(data);
    byteCapacity_ = bytes;
  }
  allocatedCount_ = std::max(allocatedCount_, capacity);
  entryCount_ = count;
}

void KvMeshVertexBuffer::Deallocate() {
  data_.reset();
  byteCapacity_ = 0;
  RemoveAll();
}

void KvMeshVertexBuffer::RemoveAll() { entryCount_ = allocatedCount_ = 0; }

void KvMeshVertexBuffer::Reset() {
  declaration_.Reset();
  RemoveAll();
}

uint32_t KvMeshVertexBuffer::ComputeEnlargedCount(uint32_t count, double factor) {
  return factor > 1 ? static_cast<uint32_t>(count * factor) : 0;
}

void KvMeshVertexBitArray::Resize(uint32_t bitCount) {
  bitCount_ = bitCount;
  words_.resize((size_t{bitCount} + 63) / 64);
}

// Attributes

void KvMeshAttributes::clearTriangleMap() {
  inverseTriangleMap_.clear();
  ids_.clear();
  ranges_.clear();
  rangeMap_.clear();
}

void KvMeshAttributes::RemoveAll() {
  idBuffer_.clear();
  clearTriangleMap();
}

void KvMeshAttributes::UpdateTriangleMap(uint32_t defaultId, uint32_t triangleCount) {
  clearTriangleMap();
  const bool hasIds = !idBuffer_.empty();
  const bool hasFlags = !triangleFlags_.empty();
  if ((hasIds && idBuffer_.size() != triangleCount) || (hasFlags && triangleFlags_.size() != triangleCount)) {
    throw CbException("Attributes or flags don't fit the triangles of the mesh.");
  }
  if (!hasIds && !hasFlags) {
    ids_ = {defaultId};
    ranges_ = {{0, triangleCount}};
    rangeMap_ = {{defaultId, 0}};
    return;
  }

  const auto getId = [&](uint32_t triangle) { return hasIds ? idBuffer_[triangle] : defaultId; };
  // Calls the function with each triangle that is drawn and the index of its range. Neighbours mostly have equal ids.
  const auto forEachTriangle = [&](auto function) {
    uint32_t range = 0;
    for (uint32_t triangle = 0; triangle < triangleCount; ++triangle) {
      if (IsHidden(triangle)) continue;
      const uint32_t id = getId(triangle);
      if (range >= ids_.size() || ids_[range] != id) {
        const auto [entry, isNew] = rangeMap_.try_emplace(id, static_cast<uint32_t>(ids_.size()));
        if (isNew) {
          ids_.push_back(id);
          ranges_.emplace_back();
        }
        range = entry->second;
      }
      function(triangle, ranges_[range]);
    }
  };
  forEachTriangle([](uint32_t, KvMeshRange& range) { ++range.count; });
  uint32_t start = 0;
  for (KvMeshRange& range : ranges_) {
    range.start = start;
    start += std::exchange(range.count, 0);
  }
  inverseTriangleMap_.resize(start);
  forEachTriangle(
      [&](uint32_t triangle, KvMeshRange& range) { inverseTriangleMap_[range.start + range.count++] = triangle; });
}

// Mesh

void KvMesh::RemoveAll() {
  vertexBuffer_.RemoveAll();
  indices_.clear();
  attributes_.RemoveAll();
  duplicateTable_.reset();
  dirtyVertexBits_.reset();
  usages_.clear();
}

void KvMesh::Reset() {
  RemoveAll();
  vertexBuffer_.Reset();
}

void KvMesh::AddDirtyVertexBits(const KvMeshVertexBitArray& bits, bool reset) {
  if (reset) dirtyVertexBits_ = std::make_unique<KvMeshVertexBitArray>(GetVertexCount());
  std::vector<uint64_t>& words = dirtyVertexBits_->GetWords();
  const size_t count = std::min(words.size(), bits.GetWords().size());
  for (size_t i = 0; i < count; ++i) words[i] |= bits.GetWords()[i];
}

void KvMesh::AddVertexElementUsages(const std::vector<Graphics::CVertexElementUsage>* usages, bool replace) {
  if (!usages) {
    usages_.clear();
  } else if (replace) {
    usages_ = *usages;
  } else {
    for (const auto& usage : *usages) {
      if (std::ranges::find(usages_, usage) == usages_.end()) usages_.push_back(usage);
    }
  }
}

std::vector<KvMeshRange> KvMesh::GetVertexDataCopyRanges() const {
  if (usages_.empty()) return {{0, vertexBuffer_.GetVertexSize()}};
  std::vector<KvMeshRange> ranges;
  uint32_t offset = 0;
  for (const Graphics::CVertexElement& element : vertexBuffer_.GetVertexDeclaration().GetElements()) {
    const uint32_t size = element.GetSize();
    if (std::ranges::find(usages_, element.GetUsage()) != usages_.end()) {
      const bool continues = !ranges.empty() && ranges.back().start + ranges.back().count == offset;
      if (!continues) ranges.push_back({offset, 0});
      ranges.back().count += size;
    }
    offset += size;
  }
  return ranges;
}

void KvMesh::CreateDuplicateTable(uint32_t sourceVertexCount) {
  duplicateTable_ = std::make_unique<KvMeshVertexDuplicateTable>();
  duplicateTable_->offsets.resize(size_t{sourceVertexCount} + 1);
}
