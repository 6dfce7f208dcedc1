#include "view3d/lines/LineObjectTubeRenderer.h"

#include <QScopeGuard>
#include <algorithm>
#include <map>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/lines/LineObject.h"
#include "view3d/mesh/PolylineToTubeMesh.h"
#include "view3d/render/RenderStates.h"
#include "view3d/render/ShaderProperty.h"

namespace {

/// Rings that are closer than this part of the radius add nothing to the picture.
constexpr float c_shortestSegment = 1.0f / 16;
/// More look no rounder, and caps grow with their square: a damaged record could ask for gigabytes.
constexpr uint32_t c_mostTubeSegments = 256;

}  // namespace

void KvLineObjectTubeRenderer::Init(Graphics::CDevice& device, const KvPolyline3D& polyline,
                                    const std::vector<SHighlightRegion>& regions,
                                    const std::vector<SHighlightDot>& dots) {
  const KvLineObject& object = GetLineObject();
  const SLineData line = extractLineData(polyline, object.GetLineWidth() * c_shortestSegment);
  KvPolyline3D thinned;
  thinned.SetClosed(line.isClosed);
  thinned.SetHasColors(!line.colors.empty());
  for (size_t i = 0; i < line.vertices.size(); ++i) {
    KvPolylineVertex& vertex = thinned.AppendVertexTail(line.vertices[i].position);
    if (thinned.HasColors()) vertex.color = line.colors[i];
  }
  std::vector<bool> shown;
  for (uint32_t i = 0; i < line.GetSegmentCount(); ++i) shown.push_back(isShown(i));

  KvMesh mesh;
  std::vector<KvMeshRange> ranges;
  KvMpPolylineToTubeMesh tube;
  tube.SetInput(thinned, mesh, ranges);
  tube.SetParameters(object.GetLineWidth(), std::min<uint32_t>(object.GetTubeSegments(), c_mostTubeSegments));
  tube.SetParameters(std::move(shown));
  // A loop that thins to a point leaves the mesh empty: nothing of the line before it may stay.
  if (object.GetLineWidth() > 0 && tube.Compute()) initAttributes(mesh, line, regions, ranges);
  upload(device, mesh);
  initHighlightDots(device, dots);
}

void KvLineObjectTubeRenderer::initHighlightDots(Graphics::CDevice& device, const std::vector<SHighlightDot>& dots) {
  dots_ = nullptr;
  dotSizes_.clear();
  dotDiameter_.reset();
  if (dots.empty()) return;
  dots_ = std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Sphere, Geometry::KvPrimitiveConfiguration{});
  std::map<uint32_t, uint32_t> attributes;  // by colour
  for (const SHighlightDot& dot : dots) {
    const auto [entry, isNew] = attributes.try_emplace(dot.color.value, static_cast<uint32_t>(attributes.size()));
    if (isNew) {
      const auto property = std::make_shared<KvPropertyPhong>();
      property->SetColorDiffuse(dot.color);
      dots_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(entry->second, property);
    }
    dots_->AddGlyphInstance({CbMatrix4Rf::CreateTranslation(dot.position), entry->second});
    dotSizes_.push_back(dot.size);
  }
  dots_->Init(device);
}

void KvLineObjectTubeRenderer::OnBeforeDraw() {
  effect_.SetLineWidth(GetLineObject().GetLineWidth());
  effect_.SetLineWidthMultiplier(GetLineObject().GetLineWidthMultiplier());
  useEffect(effect_, effect_);
}

void KvLineObjectTubeRenderer::DrawDots(Graphics::CDevice& device, bool transparentPass) {
  KvLineObject& line = GetLineObject();
  if (!dots_ || line.GetForceInit()) return;
  if (dotDiameter_ != 2 * line.GetLineWidth() * line.GetLineWidthMultiplier()) {
    dotDiameter_ = 2 * line.GetLineWidth() * line.GetLineWidthMultiplier();
    auto size = dotSizes_.begin();
    for (KvGlyph& glyph : dots_->GetGlyphList()) glyph.SetScaling(*dotDiameter_ * *size++);
  }
  dots_->GetRenderStates() = line.GetRenderStates();
  dots_->GetClipPlaneAttributes() = line.GetClipPlaneAttributes();
  dots_->SetSceneGraph(line.GetSceneGraph());
  dots_->SetFather(line.GetFather());  // for its lights, and only now: the line may go to another group
  const auto leave = qScopeGuard([&] { dots_->SetFather(nullptr); });

  const Graphics::CViewSnapshot view(device);
  const CbMatrix4Rf projection = device.GetTransform(Graphics::ETransform::Projection);
  device.SetTransform(Graphics::ETransform::Projection,
                      projection * CbMatrix4Rf::CreateScaling({1, 1, line.GetDepthShiftNormal()}));
  dots_->DrawAll(device, transparentPass);
}
