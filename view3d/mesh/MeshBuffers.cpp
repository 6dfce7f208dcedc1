#include "view3d/mesh/MeshBuffers.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>
#include <utility>

#include "foundation/base/Exception.h"
#include "foundation/graphics/Resources.h"
#include "view3d/mesh/DrawOrder.h"

using Graphics::CBuffer;
using Graphics::EIndexFormat;
using Graphics::EMap;
using IDeviceWrapper = KvMeshDeviceBuffers::IDeviceWrapper;
using STriangleList = KvMeshDeviceBuffers::STriangleList;

namespace {

constexpr uint32_t c_shortIndexRange = 0x10000;

/// The most vertices and triangles of a part.
struct SCaps {
  uint32_t vertices, triangles;
};

SCaps GetCaps(const IDeviceWrapper& device, const SCaps& limits) {
  constexpr uint32_t c_ofSmallDevices = 65000, c_ofLargeDevices = 0x100000;
  const uint32_t most = device.GetMaxVertexIndex() < c_shortIndexRange ? c_ofSmallDevices : c_ofLargeDevices;
  const auto getCap = [&](uint32_t ofDevice, uint32_t limit, uint32_t least) {
    return std::max(std::min({most, ofDevice, limit > 0 ? limit : most}), least);
  };
  return {.vertices = getCap(device.GetMaxVertexIndex(), limits.vertices, 3),
          .triangles = getCap(device.GetMaxPrimitiveCount(), limits.triangles, 1)};
}

bool IsDrawable(const KvMesh& mesh) {
  uint32_t mapped = 0;
  for (const KvMeshRange& range : mesh.GetAttributes().GetRanges()) mapped += range.count;
  // A triangle map without entries stands for all triangles.
  const std::vector<uint32_t>& map = mesh.GetAttributes().GetInverseTriangleMap();
  const bool isMapValid =
      map.empty() ? mapped == mesh.GetTriangleCount() : std::ranges::max(map) < mesh.GetTriangleCount();
  return mesh.GetVertexCount() > 0 && mapped > 0 && isMapValid;
}

/// One list per id, cut wherever an index part is full. All but the last part hold exactly `cap` triangles.
std::vector<STriangleList> CutIntoIndexParts(const KvMeshAttributes& attributes, uint32_t cap) {
  std::vector<STriangleList> lists;
  for (size_t i = 0; i < attributes.GetIDs().size(); ++i) {
    const KvMeshRange& range = attributes.GetRanges()[i];
    for (uint32_t at = range.start, end = range.start + range.count; at < end; at += lists.back().count) {
      lists.push_back({.attributeId = attributes.GetIDs()[i],
                       .indexPart = at / cap,
                       .vertexPart = 0,
                       .first = at % cap,
                       .count = std::min(end - at, cap - at % cap)});
    }
  }
  return lists;
}

/// Cuts the lists again wherever a vertex part may have no room for another triangle, and renumbers the indices to
/// count within their part. Returns the mesh's vertices of each part.
std::vector<std::vector<uint32_t>> CutIntoVertexParts(KvDrawOrder& order, std::vector<STriangleList>& lists,
                                                      uint32_t cap) {
  struct SPlace {
    uint32_t part = std::numeric_limits<uint32_t>::max(), index = 0;
  };
  std::vector<SPlace> places(order.vertices.size());  // where each vertex was put last
  std::vector<std::vector<uint32_t>> parts(1);
  auto index = order.indices.begin();
  for (const STriangleList& planned : std::exchange(lists, {})) {
    for (uint32_t i = 0; i < planned.count; ++i) {
      const bool isFull = parts.back().size() + 3 > cap;
      if (isFull) parts.emplace_back();
      const auto part = static_cast<uint32_t>(parts.size() - 1);
      if (isFull || i == 0) lists.push_back({planned.attributeId, planned.indexPart, part, planned.first + i, 0});
      ++lists.back().count;
      for (int corner = 0; corner < 3; ++corner, ++index) {
        SPlace& place = places[*index];
        if (place.part != part) {
          place = {part, static_cast<uint32_t>(parts.back().size())};
          parts.back().push_back(order.vertices[*index]);
        }
        *index = place.index;
      }
    }
  }
  return parts;
}

std::shared_ptr<CBuffer> UploadIndices(IDeviceWrapper& device, std::span<const uint32_t> indices, EIndexFormat format) {
  std::shared_ptr<CBuffer> buffer = device.CreateIndexBuffer(format, static_cast<uint32_t>(indices.size()));
  void* const out = device.Map(*buffer, EMap::WriteAll);
  if (format == EIndexFormat::UInt16) {
    std::ranges::transform(indices, static_cast<uint16_t*>(out),
                           [](uint32_t index) { return static_cast<uint16_t>(index); });
  } else {
    std::ranges::copy(indices, static_cast<uint32_t*>(out));
  }
  device.Unmap(*buffer);
  return buffer;
}

/// All vertices of a part, or only the dirty ones. A part without any is not even mapped.
void WriteVertices(IDeviceWrapper& device, CBuffer& buffer, const KvMeshVertexBuffer& source,
                   const std::vector<uint32_t>& vertices, const KvMeshVertexBitArray* dirty = nullptr) {
  const size_t size = source.GetVertexSize();
  std::byte* out = nullptr;
  for (size_t i = 0; i < vertices.size(); ++i) {
    if (dirty && !(vertices[i] < dirty->GetBitCount() && dirty->Get(vertices[i]))) continue;
    if (!out) out = static_cast<std::byte*>(device.Map(buffer, dirty ? EMap::WriteSome : EMap::WriteAll));
    std::memcpy(out + i * size, source.GetData() + vertices[i] * size, size);
  }
  if (out) device.Unmap(buffer);
}

}  // namespace

// OpenGL sets no limits of its own.
uint32_t KvMeshDeviceBuffers::CDeviceWrapper::GetMaxVertexIndex() const { return std::numeric_limits<uint32_t>::max(); }

uint32_t KvMeshDeviceBuffers::CDeviceWrapper::GetMaxPrimitiveCount() const {
  return std::numeric_limits<uint32_t>::max();
}

std::shared_ptr<CBuffer> KvMeshDeviceBuffers::CDeviceWrapper::CreateVertexBuffer(
    const Graphics::CVertexDeclaration& declaration, uint32_t count) {
  return device_.CreateVertexBuffer(declaration, count);
}

std::shared_ptr<CBuffer> KvMeshDeviceBuffers::CDeviceWrapper::CreateIndexBuffer(EIndexFormat format, uint32_t count) {
  return device_.CreateIndexBuffer(format, count);
}

void KvMeshDeviceBuffers::ReleaseAll() {
  vertexParts_.clear();
  indexParts_.clear();
  lists_.clear();
  listsOfId_.clear();
  hasUpdateCache_ = false;
}

// Uploading

void KvMeshDeviceBuffers::Update(Graphics::CDevice& device, const KvMesh& mesh, bool keepCache) {
  CDeviceWrapper wrapper(device);
  Update(wrapper, mesh, keepCache);
}

void KvMeshDeviceBuffers::Update(IDeviceWrapper& device, const KvMesh& mesh, bool keepCache) {
  ReleaseAll();
  if (IsDrawable(mesh)) upload(device, mesh);
  hasUpdateCache_ = keepCache;
  if (keepCache) return;
  for (SVertexPart& part : vertexParts_) part.vertices = std::vector<uint32_t>();
}

void KvMeshDeviceBuffers::upload(IDeviceWrapper& device, const KvMesh& mesh) {
  const SCaps caps = GetCaps(device, {.vertices = vertexLimit_, .triangles = triangleLimit_});
  KvDrawOrder order(mesh);
  std::vector<STriangleList> lists = CutIntoIndexParts(mesh.GetAttributes(), caps.triangles);
  std::vector<std::vector<uint32_t>> parts;
  if (order.vertices.size() > caps.vertices) {
    parts = CutIntoVertexParts(order, lists, caps.vertices);
  } else {
    parts.push_back(std::move(order.vertices));
  }

  const bool isShort = std::ranges::all_of(parts, [](const auto& part) { return part.size() <= c_shortIndexRange; });
  for (std::span<const uint32_t> rest = order.indices; !rest.empty();) {
    const size_t count = std::min(rest.size(), size_t{3} * caps.triangles);
    indexParts_.push_back(
        UploadIndices(device, rest.first(count), isShort ? EIndexFormat::UInt16 : EIndexFormat::UInt32));
    rest = rest.subspan(count);
  }
  const KvMeshVertexBuffer& source = mesh.GetVertexBuffer();
  for (std::vector<uint32_t>& vertices : parts) {
    const auto buffer =
        device.CreateVertexBuffer(source.GetVertexDeclaration(), static_cast<uint32_t>(vertices.size()));
    WriteVertices(device, *buffer, source, vertices);
    vertexParts_.push_back({buffer, std::move(vertices)});
  }
  meshVertexCount_ = mesh.GetVertexCount();

  lists_ = std::move(lists);  // last: after a failed upload nothing is drawn
  for (uint32_t i = 0; i < lists_.size(); ++i) {
    ++listsOfId_.try_emplace(lists_[i].attributeId, KvMeshRange{i, 0}).first->second.count;
  }
}

void KvMeshDeviceBuffers::CachedUpdate(Graphics::CDevice& device, const KvMesh& mesh) {
  const bool areOfAnotherDevice = hasUpdateCache_ && !indexParts_.empty() && !device.IsOwner(*indexParts_.front());
  CDeviceWrapper wrapper(device);
  if (areOfAnotherDevice) {
    Update(wrapper, mesh, true);
  } else {
    CachedUpdate(wrapper, mesh);
  }
}

void KvMeshDeviceBuffers::CachedUpdate(IDeviceWrapper& device, const KvMesh& mesh) {
  if (!hasUpdateCache_) throw CbException("The mesh was uploaded without means to update it.");
  if (vertexParts_.empty()) return;
  const KvMeshVertexBuffer& source = mesh.GetVertexBuffer();
  if (mesh.GetVertexCount() != meshVertexCount_ ||
      source.GetVertexDeclaration() != vertexParts_.front().buffer->GetVertexDeclaration()) {
    throw CbException("The mesh has other vertices than were uploaded.");
  }
  const bool isCut = vertexParts_.size() > 1;
  if (isCut && !mesh.HasDirtyVertexBits()) throw CbException("The mesh does not say which vertices changed.");
  for (const SVertexPart& part : vertexParts_) {
    WriteVertices(device, *part.buffer, source, part.vertices, isCut ? &mesh.GetDirtyVertexBits() : nullptr);
  }
}

// Drawing

void KvMeshDeviceBuffers::draw(Graphics::CDevice& device, const STriangleList& list) const {
  device.DrawIndexed(Graphics::ETopology::Triangles, *vertexParts_[list.vertexPart].buffer,
                     *indexParts_[list.indexPart], 3 * list.count, 3 * list.first);
}

void KvMeshDeviceBuffers::DrawTriangleLists(Graphics::CDevice& device) const {
  for (const STriangleList& list : lists_) draw(device, list);
}

void KvMeshDeviceBuffers::DrawTriangleLists(Graphics::CDevice& device, uint32_t attributeId) const {
  const auto found = listsOfId_.find(attributeId);
  if (found == listsOfId_.end()) return;
  for (const STriangleList& list : std::span(lists_).subspan(found->second.start, found->second.count))
    draw(device, list);
}
