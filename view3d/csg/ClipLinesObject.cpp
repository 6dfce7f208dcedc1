#include "view3d/csg/ClipLinesObject.h"

#include "view3d/lines/PolylineObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvClipLinesObject::RTTI{"KvClipLinesObject", {&KvGroupObject::RTTI}, CreateObject<KvClipLinesObject>};

namespace {

constexpr char c_contourName[] = "ContourLine_";

void Show(KvPolylineObject& contour, const KvPolyline3D& polyline, const CbMatrix4Rf& matrix) {
  const auto shown = contour.GetScopedAccessWrite();
  if (!shown) throw CbException("A contour line cannot be changed.");
  if (shown->GetVertexCount() == 0 && polyline.GetVertexCount() == 0) return;
  *shown = polyline;
  shown->TransformVertices(matrix);
  contour.Update();
}

}  // namespace

KvClipLinesObject::KvClipLinesObject() : property_(std::make_shared<KvPropertyPhong>()) {
  property_->SetColorDiffuse(KvColorRGBA::c_BLACK);
  property_->SetColorAmbient(KvColorRGBA::c_BLACK);
  property_->SetColorSpecular(KvColorRGBA::c_BLACK);
  property_->SetColorEmissive(KvColorRGBA::c_BLACK);
}

std::vector<KvPolylineObject*> KvClipLinesObject::getContours() const {
  std::vector<KvPolylineObject*> contours;
  for (KvSceneObject* const member : GetObjectList()) {
    auto* const line = dynamic_cast<KvPolylineObject*>(member);
    if (line && line->GetName().startsWith(c_contourName)) contours.push_back(line);
  }
  return contours;
}

void KvClipLinesObject::addContour(size_t index) {
  auto contour = std::make_unique<KvPolylineObject>();
  contour->SetPickable(false);
  contour->SetName(c_contourName + QString::number(index));
  contour->SetLineWidth(width_);
  contour->GetMaterial(eOS_Normal).SetProperty(0, property_);
  AppendItem(std::move(contour));
}

void KvClipLinesObject::onMembersRead() {
  for (KvPolylineObject* const contour : getContours()) contour->GetMaterial(eOS_Normal).SetProperty(0, property_);
}

void KvClipLinesObject::AssertPolylines(std::span<const KvPolyline3D> polylines, const CbMatrix4Rf& matrix,
                                        const CbVector3f& direction) {
  if (polylines.size() < getContours().size()) ResetPolylines();
  for (size_t i = getContours().size(); i < polylines.size(); ++i) addContour(i);
  const CbMatrix4Rf shifted = matrix * CbMatrix4Rf::CreateTranslation(direction * zShift_);
  const std::vector<KvPolylineObject*> contours = getContours();
  for (size_t i = 0; i < polylines.size(); ++i) Show(*contours[i], polylines[i], shifted);
}

void KvClipLinesObject::ResetPolylines() {
  const std::vector<KvPolylineObject*> contours = getContours();
  if (contours.empty()) return;
  for (size_t i = 1; i < contours.size(); ++i) RemoveItem(*contours[i]);
  Show(*contours.front(), {}, {});
}

void KvClipLinesObject::SetColor(KvColorRGBA color) { property_->SetColorDiffuse(color); }

void KvClipLinesObject::SetWidth(float width) {
  if (width == width_) return;
  width_ = width;
  for (KvPolylineObject* const contour : getContours()) {
    contour->SetLineWidth(width);
    contour->Update();
  }
}

int32_t KvClipLinesObject::BeginDraw(Graphics::CDevice& device) {
  const KvGroupObject* const group = clippedObject_ ? clippedObject_->GetFather() : nullptr;
  if (group && group->GetLocalXform() != GetLocalXform()) SetTransformation(group->GetTransformation());
  return KvGroupObject::BeginDraw(device);
}

int32_t KvClipLinesObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  const bool isShown = clippedObject_ && clippedObject_->GetFather() && clippedObject_->IsVisible();
  return isShown ? KvGroupObject::Draw(device, transparentPass) : 0;
}
