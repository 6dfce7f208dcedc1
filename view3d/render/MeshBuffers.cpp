#include "view3d/render/MeshBuffers.h"

#include <cstring>

#include "foundation/base/Exception.h"

namespace {

// 16 bits reach up to vertex 65535.
Graphics::EIndexFormat getIndexFormat(const KvMesh& mesh) {
  return mesh.GetVertexCount() <= 0x10000 ? Graphics::EIndexFormat::UInt16 : Graphics::EIndexFormat::UInt32;
}

// The corners of the drawn triangles, one group of triangles after the other.
template <class TIndex>
void writeIndices(const KvMesh& mesh, void* target) {
  const std::vector<uint32_t>& indices = mesh.GetIndices();
  const std::vector<uint32_t>& map = mesh.GetAttributes().GetInverseTriangleMap();
  auto* out = static_cast<TIndex*>(target);
  const auto write = [&](size_t triangle) {
    for (size_t corner = 0; corner < 3; ++corner) *out++ = static_cast<TIndex>(indices[3 * triangle + corner]);
  };
  if (map.empty()) {
    for (size_t triangle = 0; triangle < mesh.GetTriangleCount(); ++triangle) write(triangle);
  } else {
    for (const uint32_t triangle : map) write(triangle);
  }
}

void writeVertices(Graphics::CDevice& device, Graphics::CBuffer& buffer, const KvMeshVertexBuffer& vertices) {
  std::memcpy(device.Map(buffer, Graphics::EMap::WriteAll), vertices.GetData(),
              size_t{vertices.GetEntryCount()} * vertices.GetVertexSize());
  device.Unmap(buffer);
}

}  // namespace

void KvMeshDeviceBuffers::ReleaseAll() {
  vertices_.reset();
  indices_.reset();
  declaration_.Reset();
  vertexCount_ = triangleCount_ = 0;
  triangleLists_.clear();
  hasUpdateCache_ = false;
}

void KvMeshDeviceBuffers::Update(Graphics::CDevice& device, const KvMesh& mesh, bool keepCache) {
  ReleaseAll();
  hasUpdateCache_ = keepCache;
  const KvMeshAttributes& attributes = mesh.GetAttributes();
  for (size_t i = 0; i < attributes.GetIDs().size(); ++i) {
    const KvMeshRange& range = attributes.GetRanges()[i];
    triangleLists_[attributes.GetIDs()[i]] = range;
    triangleCount_ += range.count;
  }
  // A triangle map without entries stands for all triangles.
  const size_t mapped = attributes.GetInverseTriangleMap().size();
  const bool isMapValid = mapped ? mapped <= mesh.GetTriangleCount() : triangleCount_ == mesh.GetTriangleCount();
  if (mesh.GetVertexCount() == 0 || triangleCount_ == 0 || !isMapValid) return;

  const Graphics::EIndexFormat format = getIndexFormat(mesh);
  indices_ = device.CreateIndexBuffer(format, 3 * triangleCount_);
  void* indices = device.Map(*indices_, Graphics::EMap::WriteAll);
  format == Graphics::EIndexFormat::UInt16 ? writeIndices<uint16_t>(mesh, indices)
                                           : writeIndices<uint32_t>(mesh, indices);
  device.Unmap(*indices_);

  const KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
  declaration_ = vertices.GetVertexDeclaration();
  vertexCount_ = vertices.GetEntryCount();
  vertices_ = device.CreateVertexBuffer(declaration_, vertexCount_);
  writeVertices(device, *vertices_, vertices);
}

void KvMeshDeviceBuffers::CachedUpdate(Graphics::CDevice& device, const KvMesh& mesh) {
  if (!hasUpdateCache_) throw CbException("The mesh was uploaded without means to update it.");
  if (!vertices_) return;
  if (mesh.GetVertexCount() != vertexCount_ || mesh.GetVertexBuffer().GetVertexDeclaration() != declaration_) {
    throw CbException("The mesh has other vertices than were uploaded.");
  }
  writeVertices(device, *vertices_, mesh.GetVertexBuffer());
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
