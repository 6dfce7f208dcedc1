#include "view3d/lines/LineObjectWideLineRenderer.h"

#include <array>
#include <cstring>

#include "foundation/shapes/Polyline3D.h"
#include "view3d/lines/LineObject.h"

namespace {

struct SVertex {
  CbVector3f corner, start, end;
};
struct SColoredVertex : SVertex {
  KvColorRGBA startColor, endColor;
};
static_assert(sizeof(SVertex) == 36 && sizeof(SColoredVertex) == 44);

// Which end of the segment, cap or middle part, which side.
constexpr CbVector3f c_corners[8] = {{-1, -1, -1}, {-1, -1, 1}, {-1, 1, -1}, {-1, 1, 1},
                                     {1, -1, -1},  {1, -1, 1},  {1, 1, -1},  {1, 1, 1}};
constexpr uint32_t c_indices[18] = {0, 3, 1, 0, 2, 3, 2, 7, 3, 2, 6, 7, 6, 5, 7, 6, 4, 5};

}  // namespace

std::vector<KvMeshRange> KvLineObjectWideLineRenderer::createWideLineMesh(KvMesh& mesh, const SLineData& line) const {
  if (line.vertices.size() < 2) return {};
  const uint32_t segmentCount = line.GetSegmentCount();
  uint32_t visibleCount = 0;
  for (uint32_t i = 0; i < segmentCount; ++i) visibleCount += isShown(i);

  using namespace Graphics;
  const bool hasColors = line.colors.size() == line.vertices.size();
  KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
  CVertexDeclaration& declaration = vertices.GetVertexDeclaration();
  declaration = {{VertexUsage::Position, 0, VertexFormat::Float3},
                 {VertexUsage::Position, 1, VertexFormat::Float3},
                 {VertexUsage::Position, 2, VertexFormat::Float3}};
  if (hasColors) {
    declaration.Append({VertexUsage::Color, 0, VertexFormat::Color});
    declaration.Append({VertexUsage::Color, 1, VertexFormat::Color});
  }
  vertices.Allocate(8 * visibleCount);
  mesh.GetIndices().reserve(std::size(c_indices) * visibleCount);

  std::vector<KvMeshRange> ranges;
  uint32_t vertexCount = 0;
  for (uint32_t i = 0; i < segmentCount; ++i) {
    const uint32_t triangleCount = mesh.GetTriangleCount();
    ranges.push_back({triangleCount, isShown(i) ? 6u : 0u});
    if (!isShown(i)) continue;
    const size_t next = (i + 1) % line.vertices.size();
    for (const uint32_t index : c_indices) mesh.GetIndices().push_back(vertexCount + index);
    for (const CbVector3f& corner : c_corners) {
      SColoredVertex vertex{{corner, line.vertices[i].position, line.vertices[next].position}, {}, {}};
      if (hasColors) {
        vertex.startColor = line.colors[i];
        vertex.endColor = line.colors[next];
      }
      std::memcpy(vertices.GetVertex(vertexCount++), &vertex, vertices.GetVertexSize());
    }
  }
  return ranges;
}

void KvLineObjectWideLineRenderer::Init(Graphics::CDevice& device, const KvPolyline3D& polyline,
                                        const std::vector<SHighlightRegion>& regions,
                                        const std::vector<SHighlightDot>& /*dots*/) {
  const SLineData line = extractLineData(polyline);
  KvMesh mesh;
  const std::vector<KvMeshRange> ranges = createWideLineMesh(mesh, line);
  initAttributes(mesh, line, regions, ranges);
  upload(device, mesh);
}

void KvLineObjectWideLineRenderer::OnBeforeDraw() {
  effect_.SetLineRadius(GetLineObject().GetLineWidth() * GetLineObject().GetLineWidthMultiplier());
  useEffect(effect_, effect_);
}
