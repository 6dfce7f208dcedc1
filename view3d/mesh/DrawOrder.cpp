#include "view3d/mesh/DrawOrder.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "foundation/shapes/BoundingBox3D.h"
#include "view3d/mesh/Mesh.h"

namespace {

constexpr uint32_t c_fewTriangles = 500;

/// Puts two zeros before each of the lowest 10 bits.
uint32_t Spread(uint32_t x) {
  x = (x | x << 16) & 0x030000FF;
  x = (x | x << 8) & 0x0300F00F;
  x = (x | x << 4) & 0x030C30C3;
  return (x | x << 2) & 0x09249249;
}

/// Sorts triangles along a curve that fills space without leaving a neighbourhood before it is done (Morton order).
class CNeighbourhoods {
 public:
  explicit CNeighbourhoods(const KvMesh& mesh) : mesh_(mesh) {
    for (uint32_t i = 0; i < mesh.GetVertexCount(); ++i) box_.Extend(getPosition(i));
    const CbVector3f size = box_.GetSize();
    const float largest = std::max({size.x, size.y, size.z});
    scale_ = largest > 0 ? 1023 / largest : 0;
  }

  void Sort(std::span<uint32_t> triangles) const {
    std::vector<uint64_t> keys;  // place on the curve, then the triangle
    keys.reserve(triangles.size());
    for (const uint32_t triangle : triangles) keys.push_back(uint64_t{getPlace(triangle)} << 32 | triangle);
    std::ranges::sort(keys);
    std::ranges::transform(keys, triangles.begin(), [](uint64_t key) { return static_cast<uint32_t>(key); });
  }

 private:
  CbVector3f getPosition(uint32_t vertex) const {
    CbVector3f position;  // the first element
    std::memcpy(&position, mesh_.GetVertexBuffer().GetVertex(vertex), sizeof position);
    return position;
  }
  uint32_t getPlace(uint32_t triangle) const {
    const uint32_t* const corners = &mesh_.GetIndices()[3 * size_t{triangle}];
    const CbVector3f middle = (getPosition(corners[0]) + getPosition(corners[1]) + getPosition(corners[2])) / 3;
    const CbVector3f cell = (middle - box_.GetMin()) * scale_;
    const auto spread = [](float f) { return Spread(static_cast<uint32_t>(std::clamp(f, 0.0f, 1023.0f))); };
    return spread(cell.x) | spread(cell.y) << 1 | spread(cell.z) << 2;
  }

  const KvMesh& mesh_;
  KvBoundingBox3D box_;
  float scale_ = 0;
};

}  // namespace

KvDrawOrder::KvDrawOrder(const KvMesh& mesh) {
  std::vector<uint32_t> triangles = mesh.GetAttributes().GetInverseTriangleMap();
  if (triangles.empty()) {
    triangles.resize(mesh.GetTriangleCount());
    std::iota(triangles.begin(), triangles.end(), 0u);
  }
  const Graphics::CVertexDeclaration& declaration = mesh.GetVertexBuffer().GetVertexDeclaration();
  if (triangles.size() > c_fewTriangles && declaration.GetOffset(Graphics::VertexUsage::Position) == 0) {
    const CNeighbourhoods neighbourhoods(mesh);
    for (const KvMeshRange& range : mesh.GetAttributes().GetRanges()) {
      neighbourhoods.Sort(std::span(triangles).subspan(range.start, range.count));
    }
  }

  constexpr uint32_t c_new = 0xFFFFFFFF;
  std::vector<uint32_t> numbers(mesh.GetVertexCount(), c_new);
  indices.reserve(3 * triangles.size());
  vertices.reserve(mesh.GetVertexCount());
  for (const uint32_t triangle : triangles) {
    for (uint32_t corner = 0; corner < 3; ++corner) {
      const uint32_t vertex = mesh.GetIndices()[3 * size_t{triangle} + corner];
      if (numbers[vertex] == c_new) {
        numbers[vertex] = static_cast<uint32_t>(vertices.size());
        vertices.push_back(vertex);
      }
      indices.push_back(numbers[vertex]);
    }
  }
}
