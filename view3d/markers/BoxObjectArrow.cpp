#include "view3d/markers/BoxObjectArrow.h"

#include <memory>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/render/RenderStates.h"

const CbRTTI KvBoxObjectArrow::RTTI{"KvBoxObjectArrow", {&KvBoxObject::RTTI}, CreateObject<KvBoxObjectArrow>};

namespace {

std::unique_ptr<KvGlyphObject> MakeArrows() {
  auto arrows = std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::FlatArrow);
  // A flat shape takes light on one side only, and these are seen from both: each side gets faces of its own.
  const auto shape = arrows->GetScopedAccessWrite();
  Geometry::CTriangulation reverse = *shape;
  reverse.FlipTriangles();
  Geometry::Append(*shape, reverse);
  Geometry::ComputeNormals(*shape);
  arrows->GetRenderStates().GetRasterizerState().SetCullMode(Graphics::ECullMode::Back);
  for (const KvBoxObject::ESide side : KvBoxObject::c_sides) arrows->AddGlyphInstance({CbMatrix4Rf(), uint32_t(side)});
  return arrows;
}

}  // namespace

void KvBoxObjectArrow::setUpArrows() {
  findOrMakeMember(arrows_, "arrows", MakeArrows);
  for (const ESide side : c_sides) useProperty(*arrows_, uint32_t(side), side);
}

void KvBoxObjectArrow::SetArrowVisible(ESide side, bool visible) {
  if (!isMember(arrows_)) return;
  for (KvGlyph& arrow : arrows_->GetGlyphList()) {
    if (arrow.GetAttribute() == uint32_t(side)) arrow.SetVisible(visible);
  }
}

int32_t KvBoxObjectArrow::BeginDraw(Graphics::CDevice& device) {
  const int32_t status = KvBoxObject::BeginDraw(device);
  if (status != 0 || !isMember(arrows_)) return status;
  const KvBoundingBox3D box = measureForMarkers();
  showMember(device, *arrows_, box.IsValid());
  if (!box.IsValid()) return 0;
  const CbMatrix4Rf scaling = CbMatrix4Rf::CreateScaling(CbVector3f{1, 1, 1} * arrowScaling_);
  for (KvGlyph& arrow : arrows_->GetGlyphList()) {
    arrow.SetTransformationMatrix(scaling * getSideFrame(ESide(arrow.GetAttribute()), box));
  }
  setBoundingBox(box);  // last, because moving a marker makes the bounds stale
  return 0;
}
