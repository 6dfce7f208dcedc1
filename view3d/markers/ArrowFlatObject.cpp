#include "view3d/markers/ArrowFlatObject.h"

#include <algorithm>
#include <utility>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/render/Material.h"

using Graphics::ETransform;

const CbRTTI KvArrowFlatObject::RTTI{"KvArrowFlatObject", {&KvSceneObject::RTTI}, CreateObject<KvArrowFlatObject>};

namespace {

constexpr const char* c_lineName = "arrow flat object";

}  // namespace

KvArrowFlatObject::KvArrowFlatObject(std::shared_ptr<KvPolyline3D> polyline)
    : polyline_(polyline ? std::move(polyline) : std::make_shared<KvPolyline3D>()),
      lineProperty_(std::make_shared<KvPropertyPhong>()),
      headProperty_(MakeMatteProperty(KvColorRGBA::c_BLACK)) {
  headProperty_->SetPower(0);
  SetColor(KvColorRGBA::ConvertToUInt32(1, 0.75f, 0, 1));
  setUpMembers();
}

void KvArrowFlatObject::setUpMembers() {
  KvPolylineObject& line = findOrMakeMember(line_, c_lineName);
  line.SetData(polyline_);
  line.SetDepthShiftNormal(0);
  line.GetMaterial(eOS_Normal).SetProperty(0, lineProperty_);
  line.SetPickable(false);

  KvGlyphObject& head = findOrMakeMember(head_, "glyph object", [] {
    auto cone = std::make_unique<KvGlyphObject>(Geometry::EPrimitiveType::Cone,
                                                Geometry::KvPrimitiveConfiguration{.isConeTipAtOrigin = false});
    cone->EnableAutoSize(true);
    cone->AddGlyphInstance(CbMatrix4Rf());
    return cone;
  });
  head.GetMaterial(eOS_Normal).SetProperty(0, headProperty_);
  head.SetPickable(false);
  SetLineWidth(lineWidth_);
}

void KvArrowFlatObject::onMembersRead() {
  // A polyline that only the arrow holds gives way to the stored one.
  const auto* const stored = dynamic_cast<KvPolylineObject*>(findMember(c_lineName));
  if (stored && polyline_.use_count() == 1) {
    polyline_ = stored->GetData();
    lineWidth_ = stored->GetLineWidth();
  }
  setUpMembers();
}

void KvArrowFlatObject::SetColor(KvColorRGBA color) {
  lineProperty_->SetColorDiffuse(color);
  headProperty_->SetColorEmissive(color);
}

void KvArrowFlatObject::SetLineWidth(float width) {
  constexpr float c_headSizePerWidth = 4;
  lineWidth_ = width;
  if (head_) head_->SetAutoSize(c_headSizePerWidth * width);
  if (line_) line_->SetLineWidth(width);
}

int32_t KvArrowFlatObject::BeginDraw(Graphics::CDevice& device) {
  if (isMember(line_) && !std::ranges::equal(polyline_->GetVertices(), shownPoints_, {}, &KvPolylineVertex::position)) {
    shownPoints_.clear();
    for (const KvPolylineVertex& vertex : polyline_->GetVertices()) shownPoints_.push_back(vertex.position);
    line_->InvalidateBounds();
    line_->Init(device);
  }
  if (isMember(head_) && hasSegment()) {
    const auto tail = polyline_->GetVertices().rbegin();
    const CbVector3f direction = (tail->position - std::next(tail)->position).GetNormalized();
    head_->SetRotation(CbMatrix4Rf::CreateRotationFromTo({0, 0, 1}, direction));
    head_->SetTranslation(tail->position);
  }
  return KvGroupObject::BeginDraw(device);
}

int32_t KvArrowFlatObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!hasSegment()) return 0;
  const Graphics::CViewSnapshot snapshot(device);
  // In perspective the depth must keep its sign: by it the line is cut before it passes the eye.
  constexpr float c_traceOfDepth = 1e-9f;
  const CbMatrix4Rf projection = device.GetTransform(ETransform::Projection);
  const bool isPerspective = projection.m[2][3] != 0;
  const CbMatrix4Rf ontoNearPlane = CbMatrix4Rf::CreateScaling({1, 1, isPerspective ? c_traceOfDepth : 0});
  device.SetTransform(ETransform::Projection, projection * ontoNearPlane);
  return KvGroupObject::Draw(device, transparentPass);
}
