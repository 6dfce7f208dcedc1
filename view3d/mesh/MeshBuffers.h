#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/graphics/Device.h"
#include "view3d/mesh/Mesh.h"

/// The copy of a mesh on the device, drawn with one call for each attribute id.
///
/// A mesh beyond the device's limits, or beyond 1,048,576 vertices or triangles, is cut into parts with buffers of
/// their own, and takes more calls. Indices have 16 bits when every vertex part allows it.
class KvMeshDeviceBuffers {
 public:
  /// All that an upload needs of a device.
  class IDeviceWrapper {
   public:
    virtual ~IDeviceWrapper() = default;
    virtual uint32_t GetMaxVertexIndex() const = 0;
    virtual uint32_t GetMaxPrimitiveCount() const = 0;
    virtual std::shared_ptr<Graphics::CBuffer> CreateVertexBuffer(const Graphics::CVertexDeclaration& declaration,
                                                                  uint32_t count) = 0;
    virtual std::shared_ptr<Graphics::CBuffer> CreateIndexBuffer(Graphics::EIndexFormat format, uint32_t count) = 0;
    virtual void* Map(Graphics::CBuffer& part, Graphics::EMap map) = 0;
    virtual void Unmap(Graphics::CBuffer& part) = 0;
  };

  class CDeviceWrapper : public IDeviceWrapper {
   public:
    explicit CDeviceWrapper(Graphics::CDevice& device) : device_(device) {}
    uint32_t GetMaxVertexIndex() const override;
    uint32_t GetMaxPrimitiveCount() const override;
    std::shared_ptr<Graphics::CBuffer> CreateVertexBuffer(const Graphics::CVertexDeclaration& declaration,
                                                          uint32_t count) override;
    std::shared_ptr<Graphics::CBuffer> CreateIndexBuffer(Graphics::EIndexFormat format, uint32_t count) override;
    void* Map(Graphics::CBuffer& part, Graphics::EMap map) override { return device_.Map(part, map); }
    void Unmap(Graphics::CBuffer& part) override { device_.Unmap(part); }

   private:
    Graphics::CDevice& device_;
  };

  /// One draw call.
  struct STriangleList {
    uint32_t attributeId, indexPart, vertexPart;
    uint32_t first, count;  ///< triangles of the index part
    bool operator==(const STriangleList&) const = default;
  };

  KvMeshDeviceBuffers() = default;
  KvMeshDeviceBuffers(const KvMeshDeviceBuffers&) = delete;
  KvMeshDeviceBuffers& operator=(const KvMeshDeviceBuffers&) = delete;

  /// The most that a part may hold from the next full update on; 0 leaves it to the device. A part always has room for
  /// one triangle.
  void SetVertexLimit(uint32_t count) { vertexLimit_ = count; }
  void SetTriangleLimit(uint32_t count) { triangleLimit_ = count; }

  /// Uploads the mesh anew. An empty mesh, or one whose triangle map is not up to date, leaves nothing to draw.
  void Update(Graphics::CDevice& device, const KvMesh& mesh, bool keepCache);
  void Update(IDeviceWrapper& device, const KvMesh& mesh, bool keepCache);
  /// Uploads vertices only: all of them, or of a mesh in several vertex parts those that it marks as dirty. Throws
  /// CbException unless the last full update kept a cache, the mesh still has as many vertices of the same layout, and
  /// it has the marks that are needed.
  void CachedUpdate(Graphics::CDevice& device, const KvMesh& mesh);
  void CachedUpdate(IDeviceWrapper& device, const KvMesh& mesh);
  bool HasUpdateCache() const { return hasUpdateCache_; }

  const std::vector<STriangleList>& GetTriangleLists() const { return lists_; }
  void DrawTriangleLists(Graphics::CDevice& device) const;
  void DrawTriangleLists(Graphics::CDevice& device, uint32_t attributeId) const;
  void ReleaseAll();  ///< the limits stay

 private:
  struct SVertexPart {
    std::shared_ptr<Graphics::CBuffer> buffer;
    std::vector<uint32_t> vertices;  // the mesh's, as they stand in the buffer; kept only as the update cache
  };

  void upload(IDeviceWrapper& device, const KvMesh& mesh);
  void draw(Graphics::CDevice& device, const STriangleList& list) const;

  uint32_t vertexLimit_ = 0, triangleLimit_ = 0;
  std::vector<SVertexPart> vertexParts_;
  std::vector<std::shared_ptr<Graphics::CBuffer>> indexParts_;
  std::vector<STriangleList> lists_;
  std::unordered_map<uint32_t, KvMeshRange> listsOfId_;
  uint32_t meshVertexCount_ = 0;
  bool hasUpdateCache_ = false;
};
