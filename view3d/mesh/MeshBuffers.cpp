#include "view3d/mesh/MeshBuffers.h"

#include <algorithm>
#include <cstring>

#include "foundation/base/Exception.h"
#include "view3d/mesh/DrawOrder.h"

namespace {

void WriteVertices(Graphics::CDevice& device, Graphics::CBuffer& buffer, const KvMeshVertexBuffer& vertices,
                   const std::vector<uint32_t>& order) {
  const size_t size = vertices.GetVertexSize();
  auto* out = static_cast<std::byte*>(device.Map(buffer, Graphics::EMap::WriteAll));
  for (const uint32_t vertex : order) {
    std::memcpy(out, vertices.GetVertex(vertex), size);
    out += size;
  }
  device.Unmap(buffer);
}

}  // namespace

void KvMeshDeviceBuffers::ReleaseAll() {
  vertices_.reset();
  indices_.reset();
  declaration_.Reset();
  vertexCount_ = triangleCount_ = 0;
  triangleLists_.clear();
  vertexOrder_.clear();
  hasUpdateCache_ = false;
}

void KvMeshDeviceBuffers::Update(Graphics::CDevice& device, const KvMesh& mesh, bool keepCache) {
  ReleaseAll();
  std::vector<uint32_t> order = upload(device, mesh);
  if (keepCache) vertexOrder_ = std::move(order);
  hasUpdateCache_ = keepCache;
}

std::vector<uint32_t> KvMeshDeviceBuffers::upload(Graphics::CDevice& device, const KvMesh& mesh) {
  const KvMeshAttributes& attributes = mesh.GetAttributes();
  for (size_t i = 0; i < attributes.GetIDs().size(); ++i) {
    const KvMeshRange& range = attributes.GetRanges()[i];
    triangleLists_[attributes.GetIDs()[i]] = range;
    triangleCount_ += range.count;
  }
  // A triangle map without entries stands for all triangles.
  const std::vector<uint32_t>& map = attributes.GetInverseTriangleMap();
  const bool isMapValid =
      map.empty() ? triangleCount_ == mesh.GetTriangleCount() : std::ranges::max(map) < mesh.GetTriangleCount();
  if (mesh.GetVertexCount() == 0 || triangleCount_ == 0 || !isMapValid) return {};

  KvDrawOrder order(mesh);
  // 16 bits reach up to vertex 65535.
  const bool isShort = order.vertices.size() <= 0x10000;
  indices_ = device.CreateIndexBuffer(isShort ? Graphics::EIndexFormat::UInt16 : Graphics::EIndexFormat::UInt32,
                                      3 * triangleCount_);
  void* const indices = device.Map(*indices_, Graphics::EMap::WriteAll);
  if (isShort) {
    std::ranges::transform(order.indices, static_cast<uint16_t*>(indices),
                           [](uint32_t index) { return static_cast<uint16_t>(index); });
  } else {
    std::ranges::copy(order.indices, static_cast<uint32_t*>(indices));
  }
  device.Unmap(*indices_);

  const KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
  declaration_ = vertices.GetVertexDeclaration();
  vertexCount_ = vertices.GetEntryCount();
  vertices_ = device.CreateVertexBuffer(declaration_, static_cast<uint32_t>(order.vertices.size()));
  WriteVertices(device, *vertices_, vertices, order.vertices);
  return std::move(order.vertices);
}

void KvMeshDeviceBuffers::CachedUpdate(Graphics::CDevice& device, const KvMesh& mesh) {
  if (!hasUpdateCache_) throw CbException("The mesh was uploaded without means to update it.");
  if (!vertices_) return;
  if (!device.IsOwner(*vertices_)) return Update(device, mesh, true);  // they went with their device
  if (mesh.GetVertexCount() != vertexCount_ || mesh.GetVertexBuffer().GetVertexDeclaration() != declaration_) {
    throw CbException("The mesh has other vertices than were uploaded.");
  }
  WriteVertices(device, *vertices_, mesh.GetVertexBuffer(), vertexOrder_);
}

void KvMeshDeviceBuffers::DrawTriangleLists(Graphics::CDevice& device) const {
  if (vertices_) device.DrawIndexed(Graphics::ETopology::Triangles, *vertices_, *indices_, 3 * triangleCount_);
}

void KvMeshDeviceBuffers::DrawTriangleLists(Graphics::CDevice& device, uint32_t attributeId) const {
  const auto list = triangleLists_.find(attributeId);
  if (!vertices_ || list == triangleLists_.end()) return;
  device.DrawIndexed(Graphics::ETopology::Triangles, *vertices_, *indices_, 3 * list->second.count,
                     3 * list->second.start);
}
