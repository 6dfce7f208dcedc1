#include "view3d/lines/LineObjectMeshRenderer.h"

#include <algorithm>

#include "view3d/effects/DepthMultipliers.h"
#include "view3d/lines/LineObject.h"
#include "view3d/render/Effect.h"

uint32_t KvLineObjectMeshRenderer::SLineData::GetSegmentCount() const {
  const auto count = static_cast<uint32_t>(vertices.size());
  return isClosed || count == 0 ? count : count - 1;
}

KvLineObjectMeshRenderer::SLineData KvLineObjectMeshRenderer::extractLineData(const KvPolyline3D& polyline,
                                                                              std::optional<float> shortestSegment) {
  SLineData line;
  line.isClosed = polyline.IsClosed();
  double length = 0;
  const KvPolylineVertex* previous = nullptr;
  for (const KvPolylineVertex& vertex : polyline.GetVertices()) {
    if (previous) length += (vertex.position - previous->position).Length();
    previous = &vertex;
    const bool isEnd = line.vertices.empty() || (polyline.IsOpen() && &vertex == &polyline.GetVertices().back());
    if (shortestSegment && !isEnd && (vertex.position - line.vertices.back().position).Length() <= *shortestSegment) {
      continue;
    }
    line.vertices.push_back({vertex.position, static_cast<float>(length)});
    if (polyline.HasColors()) line.colors.push_back(vertex.color);
  }
  return line;
}

bool KvLineObjectMeshRenderer::isShown(uint32_t segment) const {
  return line_.GetStyle() != KvLineObject::eS_Dashed || segment % 2 == 0;
}

void KvLineObjectMeshRenderer::useEffect(KvEffect& effect, KvDepthMultipliers& multipliers) {
  effect.SetSceneGraph(line_.GetSceneGraph());
  multipliers.ClearDepthMultipliers();
  for (const uint32_t attribute : line_.GetAttributes().GetAttributeList()) {
    multipliers.SetDepthMultiplier(attribute, line_.GetDepthShiftHighlighted());
  }
  multipliers.SetDepthMultiplier(0, line_.GetDepthShiftNormal());

  KvMaterial& material = line_.GetCurrentMaterial();
  savedMaterial_ = material;
  for (const auto& [attribute, shader] : savedMaterial_.GetShaderMap()) material.SetShader(attribute, &effect);
  material.SetShader(material.GetDefaultAttribute(), &effect);
}

void KvLineObjectMeshRenderer::OnAfterDraw() {
  line_.GetCurrentMaterial() = savedMaterial_;
  savedMaterial_ = {};
}

void KvLineObjectMeshRenderer::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) const {
  buffers_.DrawTriangleLists(device, attribute);
}

void KvLineObjectMeshRenderer::upload(Graphics::CDevice& device, const KvMesh& mesh) {
  buffers_.Update(device, mesh, false);
  hasVertexColors_ = mesh.GetVertexBuffer().GetVertexDeclaration().FindUsage(Graphics::VertexUsage::Color) != nullptr;
}

void KvLineObjectMeshRenderer::initAttributes(KvMesh& mesh, const SLineData& line,
                                              const std::vector<SHighlightRegion>& regions,
                                              const std::vector<KvMeshRange>& ranges) const {
  std::vector<uint32_t>& ids = mesh.GetAttributes().GetIDBuffer();
  ids.clear();
  if (line_.GetHighlighting()) {
    ids.resize(mesh.GetTriangleCount());
    const auto contains = [](const SHighlightRegion& region, float place) {
      return region.from <= place && place <= region.to;
    };
    const SHighlightRegion* current = nullptr;
    for (uint32_t i = 0; i < line.GetSegmentCount() && i < ranges.size(); ++i) {
      const SLineData::SVertex &from = line.vertices[i], &to = line.vertices[(i + 1) % line.vertices.size()];
      const bool closesLine = i + 1 == line.vertices.size();
      const float length = closesLine ? (to.position - from.position).Length() : to.parameter - from.parameter;
      const float middle = from.parameter + length / 2;
      // A region holds until the line has left it, even where others overlap it.
      if (!current || middle > current->to) {
        const auto found = std::ranges::find_if(regions, [&](const auto& region) { return contains(region, middle); });
        current = found == regions.end() ? nullptr : &*found;
      }
      std::fill_n(ids.begin() + ranges[i].start, ranges[i].count, current ? current->attribute : 0);
    }
  }
  mesh.GetAttributes().UpdateTriangleMap(0, mesh.GetTriangleCount());
}
