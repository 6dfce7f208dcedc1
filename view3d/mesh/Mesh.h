#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "foundation/graphics/VertexDeclaration.h"

/// Part of a list, or of the bytes of one vertex.
struct KvMeshRange {
  uint32_t start = 0;
  uint32_t count = 0;
  bool operator==(const KvMeshRange&) const = default;
};

/// Interleaved vertices in one block, laid out by a declaration that the owner fills before it allocates.
class KvMeshVertexBuffer {
 public:
  KvMeshVertexBuffer() = default;
  KvMeshVertexBuffer(const KvMeshVertexBuffer&);
  KvMeshVertexBuffer(KvMeshVertexBuffer&&) noexcept;
  KvMeshVertexBuffer& operator=(KvMeshVertexBuffer) noexcept;
  ~KvMeshVertexBuffer() = default;

  const Graphics::CVertexDeclaration& GetVertexDeclaration() const { return declaration_; }
  Graphics::CVertexDeclaration& GetVertexDeclaration() { return declaration_; }
  uint32_t GetVertexSize() const { return declaration_.GetVertexSize(); }
  /// Byte offset, in a vertex, of the element at that place in the declaration.
  uint32_t GetElementOffset(uint32_t element) const;
  const std::byte* GetData() const { return data_.get(); }
  std::byte* GetData() { return data_.get(); }
  const std::byte* GetVertex(uint32_t i) const { return data_.get() + size_t{i} * GetVertexSize(); }
  std::byte* GetVertex(uint32_t i) { return data_.get() + size_t{i} * GetVertexSize(); }

  uint32_t GetEntryCount() const { return entryCount_; }
  uint32_t GetAllocatedCount() const { return allocatedCount_; }
  /// Throws CbException above the allocated count; never moves the vertices.
  void SetEntryCount(uint32_t count);
  /// The old content is lost. Throws CbException for an empty declaration or a capacity below the count.
  void Allocate(uint32_t count) { allocate(count, count, false); }
  void Allocate(uint32_t capacity, uint32_t count) { allocate(capacity, count, false); }
  /// Keeps the vertices.
  void Reallocate(uint32_t count) { allocate(count, count, true); }
  void Reallocate(uint32_t capacity, uint32_t count) { allocate(capacity, count, true); }
  void Deallocate();
  void RemoveAll();  ///< keeps memory and declaration
  void Reset();      ///< keeps memory only

  static double GetDefaultGrowthFactor() { return 1.5651; }
  /// count x factor rounded down, 0 for factors that don't enlarge.
  static uint32_t ComputeEnlargedCount(uint32_t count, double factor);

 private:
  void allocate(uint32_t capacity, uint32_t count, bool keep);

  Graphics::CVertexDeclaration declaration_;
  std::unique_ptr<std::byte[]> data_;  // new aligns to 16 bytes
  size_t byteCapacity_ = 0;
  uint32_t entryCount_ = 0;
  uint32_t allocatedCount_ = 0;
};

/// One bit per vertex: the vertices that changed.
class KvMeshVertexBitArray {
 public:
  KvMeshVertexBitArray() = default;
  explicit KvMeshVertexBitArray(uint32_t bitCount) { Resize(bitCount); }

  void Resize(uint32_t bitCount);  ///< new bits are 0
  uint32_t GetBitCount() const { return bitCount_; }
  bool Get(uint32_t bit) const { return words_[bit / 64] >> (bit % 64) & 1; }
  void Set(uint32_t bit) { words_[bit / 64] |= uint64_t{1} << (bit % 64); }
  const std::vector<uint64_t>& GetWords() const { return words_; }
  std::vector<uint64_t>& GetWords() { return words_; }

 private:
  uint32_t bitCount_ = 0;
  std::vector<uint64_t> words_;
};

/// Where the copies are that a mesh builder made of a source vertex: all copies stand behind the source vertices, those
/// of vertex v from offsets[v] to offsets[v + 1].
struct KvMeshVertexDuplicateTable {
  std::vector<uint32_t> offsets;
  uint32_t filledCount = 0;  ///< offsets written so far

  KvMeshRange GetDuplicates(uint32_t vertex) const {
    return vertex + 1 < filledCount ? KvMeshRange{offsets[vertex], offsets[vertex + 1] - offsets[vertex]}
                                    : KvMeshRange{};
  }
};

/// Which triangles are drawn with which attribute id. Fill ids and flags (both may stay empty), then update the map.
class KvMeshAttributes {
 public:
  enum ETriangleFlags : uint8_t { Hidden = 1 };

  const std::vector<uint32_t>& GetIDBuffer() const { return idBuffer_; }
  std::vector<uint32_t>& GetIDBuffer() { return idBuffer_; }
  const std::vector<uint8_t>& GetTriangleFlags() const { return triangleFlags_; }
  std::vector<uint8_t>& GetTriangleFlags() { return triangleFlags_; }
  bool IsHidden(uint32_t triangle) const { return !triangleFlags_.empty() && triangleFlags_[triangle] & Hidden; }

  /// Throws CbException when ids or flags are there, but not one for each triangle; nothing is drawn then.
  void UpdateTriangleMap(uint32_t defaultId, uint32_t triangleCount);
  /// The triangles that are drawn, grouped by id and rising within a group; empty when all are, as they stand.
  const std::vector<uint32_t>& GetInverseTriangleMap() const { return inverseTriangleMap_; }
  /// The ids in the order of their first triangle, and their groups in the inverse triangle map.
  const std::vector<uint32_t>& GetIDs() const { return ids_; }
  const std::vector<KvMeshRange>& GetRanges() const { return ranges_; }
  /// From an id to its place in both.
  const std::unordered_map<uint32_t, uint32_t>& GetRangeMap() const { return rangeMap_; }

  void RemoveAll();  ///< the flags stay: they belong to whoever hides triangles

 private:
  void clearTriangleMap();

  std::vector<uint32_t> idBuffer_;
  std::vector<uint8_t> triangleFlags_;
  std::vector<uint32_t> inverseTriangleMap_;
  std::vector<uint32_t> ids_;
  std::vector<KvMeshRange> ranges_;
  std::unordered_map<uint32_t, uint32_t> rangeMap_;
};

/// A triangle mesh as the device takes it, and what changed in it since it was last uploaded. Does no device work.
class KvMesh {
 public:
  KvMesh() = default;
  KvMesh(KvMesh&&) = default;  ///< leaves the source empty
  KvMesh& operator=(KvMesh&&) = default;

  const KvMeshVertexBuffer& GetVertexBuffer() const { return vertexBuffer_; }
  KvMeshVertexBuffer& GetVertexBuffer() { return vertexBuffer_; }
  /// Three per triangle.
  const std::vector<uint32_t>& GetIndices() const { return indices_; }
  std::vector<uint32_t>& GetIndices() { return indices_; }
  const KvMeshAttributes& GetAttributes() const { return attributes_; }
  KvMeshAttributes& GetAttributes() { return attributes_; }
  uint32_t GetVertexCount() const { return vertexBuffer_.GetEntryCount(); }
  uint32_t GetTriangleCount() const { return static_cast<uint32_t>(indices_.size() / 3); }
  void RemoveAll();  ///< keeps memory, declaration and triangle flags
  void Reset();      ///< keeps memory and triangle flags

  void CreateDirtyVertexBits() { dirtyVertexBits_ = std::make_unique<KvMeshVertexBitArray>(); }
  void DeleteDirtyVertexBits() { dirtyVertexBits_.reset(); }
  bool HasDirtyVertexBits() const { return dirtyVertexBits_ != nullptr; }
  const KvMeshVertexBitArray& GetDirtyVertexBits() const { return *dirtyVertexBits_; }
  KvMeshVertexBitArray& GetDirtyVertexBits() { return *dirtyVertexBits_; }
  /// Marks more vertices; with reset only these.
  void AddDirtyVertexBits(const KvMeshVertexBitArray& bits, bool reset);

  /// Notes which elements of the marked vertices changed; null stands for all of them.
  void AddVertexElementUsages(const std::vector<Graphics::CVertexElementUsage>* usages, bool replace);
  const std::vector<Graphics::CVertexElementUsage>& GetVertexElementUsages() const { return usages_; }
  /// The bytes of a vertex that hold changed elements.
  std::vector<KvMeshRange> GetVertexDataCopyRanges() const;

  void CreateDuplicateTable(uint32_t sourceVertexCount);
  void DeleteDuplicateTable() { duplicateTable_.reset(); }
  bool HasDuplicateTable() const { return duplicateTable_ != nullptr; }
  const KvMeshVertexDuplicateTable& GetDuplicateTable() const { return *duplicateTable_; }
  KvMeshVertexDuplicateTable& GetDuplicateTable() { return *duplicateTable_; }

 private:
  KvMeshVertexBuffer vertexBuffer_;
  std::vector<uint32_t> indices_;
  KvMeshAttributes attributes_;
  std::unique_ptr<KvMeshVertexDuplicateTable> duplicateTable_;
  std::unique_ptr<KvMeshVertexBitArray> dirtyVertexBits_;
  std::vector<Graphics::CVertexElementUsage> usages_;
};
