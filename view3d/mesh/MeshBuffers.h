#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "foundation/graphics/Device.h"
#include "view3d/mesh/Mesh.h"

/// The copy of a mesh on the device, drawn with one call for each attribute id.
class KvMeshDeviceBuffers {
 public:
  KvMeshDeviceBuffers() = default;
  KvMeshDeviceBuffers(const KvMeshDeviceBuffers&) = delete;
  KvMeshDeviceBuffers& operator=(const KvMeshDeviceBuffers&) = delete;

  /// Uploads the mesh anew. An empty mesh, or one whose triangle map is not up to date, leaves nothing to draw.
  void Update(Graphics::CDevice& device, const KvMesh& mesh, bool keepCache);
  /// Uploads the vertices only. Throws CbException unless the last full update kept a cache and the mesh still has as
  /// many vertices of the same layout.
  void CachedUpdate(Graphics::CDevice& device, const KvMesh& mesh);
  bool HasUpdateCache() const { return hasUpdateCache_; }

  void DrawTriangleLists(Graphics::CDevice& device) const;
  void DrawTriangleLists(Graphics::CDevice& device, uint32_t attributeId) const;
  void ReleaseAll();

 private:
  /// Returns the mesh's vertices in the order they were uploaded.
  std::vector<uint32_t> upload(Graphics::CDevice& device, const KvMesh& mesh);

  std::shared_ptr<Graphics::CBuffer> vertices_;
  std::shared_ptr<Graphics::CBuffer> indices_;
  Graphics::CVertexDeclaration declaration_;
  uint32_t vertexCount_ = 0;
  uint32_t triangleCount_ = 0;
  std::unordered_map<uint32_t, KvMeshRange> triangleLists_;  // per attribute id
  std::vector<uint32_t> vertexOrder_;                        // with a cache: the mesh's vertices as they were uploaded
  bool hasUpdateCache_ = false;
};
