#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/base/RTTI.h"
#include "foundation/graphics/VertexDeclaration.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
class KvMesh;

namespace Geometry {
class CTriangulation;
}
namespace Kv3DView {
enum class EMeshUpdateMode : uint32_t { FullBuild = 0, Update = 1 };
}

/// Scratch memory for the triangles around one vertex: each slot has room for as many elements as there are triangles.
class KvMeshOperatorMemory {
 public:
  /// Returns the index of the slot.
  uint32_t AddSlot(uint32_t elementSize);
  template <class T>
  T* GetSlotData(uint32_t slot) {
    return reinterpret_cast<T*>(slots_[slot].data.data());
  }
  void Reserve(uint32_t count);
  /// Old content is lost when the slots have to grow.
  void SetEntryCount(uint32_t count);
  uint32_t GetEntryCount() const { return entryCount_; }
  uint32_t GetReserveCount() const { return reserveCount_; }
  void Reset();

 private:
  struct SSlot {
    uint32_t elementSize;
    std::vector<std::byte> data;
  };
  std::vector<SSlot> slots_;
  uint32_t entryCount_ = 0;
  uint32_t reserveCount_ = 0;
};

/// Fills some elements of a mesh's vertices from a triangulation, step by step as KvMpTriangulationToMesh calls it.
///
/// An operator names the elements that it reads and writes, says in which stages it takes part, and overrides the
/// functions of these stages. Whoever writes one must know:
///
/// - ProcessVertex, ProcessTriangle, PreparePartition and FinishPartition run on several threads at once, for different
///   vertices or triangles and in any order. They may write only what belongs to their own vertex or triangle; members
///   that all of them need are computed in Prepare. Scratch memory comes from KvMeshOperatorMemory, which each thread
///   has for itself.
/// - A full build calls PreparePartition twice for each vertex: first to count the copies of split vertices, then again
///   right before FinishPartition. Both calls must make the same groups, and neither may count or append anything.
/// - Sibling objects are converted side by side, so one operator serves one object and takes no data lock by waiting.
class KvMeshOperator : public IObject {
 public:
  enum class EAccessType : uint32_t { Read = 0, Write = 1 };
  enum class EPipelineStage { Vertex, Triangle, PreparePartition, FinishPartition };
  enum class EPartitionType {
    None,
    Corners,  ///< every triangle gets vertices of its own
    Groups    ///< vertices are split where operators put the triangles around them into different groups
  };

  struct SElementAccess {
    EAccessType type;
    Graphics::CVertexElement element;
  };

  /// A corner of a triangle, in one word.
  class CCorner {
   public:
    CCorner() = default;
    CCorner(uint32_t triangle, uint32_t corner) : value_(4 * triangle + corner) {}
    uint32_t GetTriangle() const { return value_ / 4; }
    uint32_t GetCorner() const { return value_ % 4; }
    bool operator==(const CCorner&) const = default;

   private:
    uint32_t value_;
  };
  /// The triangles around a vertex, by rising index.
  struct SOneRing {
    uint32_t vertex;
    std::span<const CCorner> corners;
  };
  /// The corners of a ring in groups, which stand in the order of their first corner.
  struct SPartition {
    struct SGroup {
      uint32_t count;
      uint32_t first;  ///< index in the ring
    };
    std::vector<SGroup> groups;
    std::vector<uint32_t> groupOfCorner;

    void MakeSingleGroups(size_t cornerCount);
    /// Corners with equal keys share a group; getKey takes an index in the ring.
    template <class TGetKey>
    void GroupBy(size_t cornerCount, TGetKey getKey) {
      groups.clear();
      groupOfCorner.resize(cornerCount);
      for (uint32_t i = 0; i < cornerCount; ++i) {
        const auto key = getKey(i);
        uint32_t group = 0;
        while (group < groups.size() && getKey(groups[group].first) != key) ++group;
        if (group == groups.size()) groups.push_back({0, i});
        ++groups[group].count;
        groupOfCorner[i] = group;
      }
    }
  };
  /// What Finalize may do to the mesh as a whole.
  struct IFinalizeContext {
    virtual ~IFinalizeContext() = default;
    virtual KvMesh& GetMesh() = 0;
    /// Keeps the vertices there are. Element pointers of all operators move along.
    virtual void GrowVertexCount(uint32_t count) = 0;
  };

  static const CbRTTI RTTI;

  const std::vector<SElementAccess>& GetElementAccesses() const { return accesses_; }
  bool IsWriting(const Graphics::CVertexElementUsage& usage) const;

  /// The triangulation and the mesh must stay until Finalize.
  void SetInput(const Geometry::CTriangulation& triangulation, KvMesh& mesh, Kv3DView::EMeshUpdateMode mode);
  /// Finds the elements in the vertices again, after these moved.
  void UpdateElementPointers();

  /// False: the operator takes no part in this conversion.
  virtual bool Initialize() { return true; }
  virtual bool HasPipelineStage(EPipelineStage) const { return false; }
  virtual EPartitionType GetRequiredPartitionType() const { return EPartitionType::None; }
  virtual void RegisterOneRingMemory(KvMeshOperatorMemory&) {}
  virtual void Prepare() {}
  virtual void ProcessVertex(uint32_t /*vertex*/) {}
  virtual void ProcessTriangle(uint32_t /*triangle*/) {}
  /// Puts the corners of the ring into groups. Called twice for a vertex in a full build, see above.
  virtual void PreparePartition(const SOneRing&, EPartitionType, SPartition&, KvMeshOperatorMemory&) {}
  /// Writes what differs between the groups. `own` is what PreparePartition made; each group of the combined partition
  /// has the mesh vertex of the same index.
  virtual void FinishPartition(const SOneRing&, const SPartition& /*own*/, const SPartition& /*combined*/,
                               std::span<const uint32_t> /*vertices*/, KvMeshOperatorMemory&) {}
  virtual void Finalize(IFinalizeContext&) {}

  virtual void Serialize(CbStreamWriteBinary& stream) const;
  virtual void Serialize(CbStreamReadBinary& stream);

 protected:
  void addElementAccess(EAccessType type, const Graphics::CVertexElement& element);
  /// For operators that write values of one size into one element: throws CbException when the element has another.
  void checkElementSize(size_t size) const;
  /// For values that depend on all triangles around their vertex: in an update, every vertex that shares a triangle
  /// with a changed one counts as changed too.
  void growDirtyVertices() const;
  const Geometry::CTriangulation& getTriangulation() const { return *triangulation_; }
  KvMesh& getMesh() const { return *mesh_; }
  Kv3DView::EMeshUpdateMode getUpdateMode() const { return updateMode_; }
  std::byte* getElement(uint32_t vertex, size_t access = 0) const {
    return elements_[access] + size_t{vertex} * vertexSize_;
  }

 private:
  std::vector<SElementAccess> accesses_;
  std::vector<std::byte*> elements_;  // of vertex 0, one for each access
  size_t vertexSize_ = 0;
  const Geometry::CTriangulation* triangulation_ = nullptr;
  KvMesh* mesh_ = nullptr;
  Kv3DView::EMeshUpdateMode updateMode_ = Kv3DView::EMeshUpdateMode::FullBuild;
};

/// Writes one value into an element of every vertex.
class KvMeshOperatorConstant : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorConstant() = default;
  /// Throws CbException unless the value has the element's size.
  KvMeshOperatorConstant(const Graphics::CVertexElement& element, std::span<const std::byte> value);

  bool Initialize() override { return !GetElementAccesses().empty(); }
  bool HasPipelineStage(EPipelineStage stage) const override { return stage == EPipelineStage::Vertex; }
  void ProcessVertex(uint32_t vertex) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  std::vector<std::byte> value_;
};

class KvMeshOperatorPosition : public KvMeshOperator {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvMeshOperatorPosition() = default;
  explicit KvMeshOperatorPosition(const Graphics::CVertexElement& element);

  bool Initialize() override { return !GetElementAccesses().empty(); }
  bool HasPipelineStage(EPipelineStage stage) const override { return stage == EPipelineStage::Vertex; }
  void ProcessVertex(uint32_t vertex) override;
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;
};
