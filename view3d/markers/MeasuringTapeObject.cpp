#include "view3d/markers/MeasuringTapeObject.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/base/NumberFormat.h"
#include "view3d/markers/MarkerProperties.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvMeasuringTapeObject::RTTI{
    "KvMeasuringTapeObject", {&KvGroupObject::RTTI}, CreateObject<KvMeasuringTapeObject>};

namespace {

constexpr const char *c_startName = "start cursor", *c_endName = "end cursor", *c_lineName = "line object";
constexpr KvColorRGBA c_color = KvColorRGBA::ConvertToUInt32(1, 1, 0.5f, 1);
constexpr KvColorRGBA c_highlightColor = KvColorRGBA::ConvertToUInt32(1, 0.5f, 0.5f, 1);
constexpr float c_cursorDepth = 1e-5f, c_lineDepth = 2e-5f;
constexpr float c_fontSize = 20, c_textMargin = 30;

/// Dashed, so that the segment between its two strokes is left out.
std::unique_ptr<KvMarkerLine> MakeCursor() {
  auto cursor = std::make_unique<KvMarkerLine>(c_color);
  cursor->SetStyle(KvLineObject::eS_Dashed);
  GetPhongProperty(*cursor, KvSceneObject::eOS_Selected).SetColorDiffuse(c_highlightColor);
  return cursor;
}

std::vector<CbVector3f> MakeCross(const CbVector2f& centre, float radius) {
  const auto [x, y] = centre;
  return {{x - radius, y, c_cursorDepth},
          {x + radius, y, c_cursorDepth},
          {x, y - radius, c_cursorDepth},
          {x, y + radius, c_cursorDepth}};
}

bool IsHighlighted(const KvSceneObject* cursor) {
  return cursor && cursor->GetCurrentState() == KvSceneObject::eOS_Selected;
}

bool Highlight(KvSceneObject& cursor, bool on) {
  if (IsHighlighted(&cursor) == on) return false;
  cursor.SetCurrentState(on ? KvSceneObject::eOS_Selected : KvSceneObject::eOS_Normal);
  return true;
}

QPoint ToPixel(const KvCamera& camera, const CbVector3f& point) {
  QPoint pixel;
  camera.GetDeviceCoordinates(point, pixel);
  return pixel;
}

/// How far the point lies beyond the near plane. Only a perspective mirrors what is behind the eye, so in an
/// orthographic view all points count as beyond it.
float GetClearance(const KvCamera& camera, const CbVector3f& point) {
  return camera.IsPerspective() ? camera.GetViewMatrix().TransformPoint(point).z - camera.GetNearPlane() : 0;
}

/// Where a ray from the middle of a text leaves its margin, from the text's bottom left corner.
CbVector2f FindAnchor(const CbVector2f& textSize, const CbVector2f& direction) {
  const CbVector2f reach = textSize / 2 + CbVector2f{c_textMargin, c_textMargin};
  const float steps = std::max(std::abs(direction.x) / reach.x, std::abs(direction.y) / reach.y);
  return steps > 0 ? textSize / 2 + direction / steps : reach;
}

}  // namespace

KvMeasuringTapeObject::KvMeasuringTapeObject() {
  SetName("measuring tape");
  addOwnLight({0, 0, -1});
}

QPoint KvMeasuringTapeObject::GetStartDeviceCoordinates(const KvCamera& camera) const {
  return ToPixel(camera, start_);
}

QPoint KvMeasuringTapeObject::GetEndDeviceCoordinates(const KvCamera& camera) const { return ToPixel(camera, end_); }

QString KvMeasuringTapeObject::GetText() const {
  const CbVector3f way = (end_ - start_) * unitFactor_;
  return FormatNumbers(format_, "%.2f [%.2f, %.2f, %.2f] px", {way.Length(), way.x, way.y, way.z});
}

bool KvMeasuringTapeObject::HighLightStart(bool on) {
  assertLinesCreated();
  return Highlight(*startCursor_, on);
}

bool KvMeasuringTapeObject::HighLightEnd(bool on) {
  assertLinesCreated();
  return Highlight(*endCursor_, on);
}

bool KvMeasuringTapeObject::IsStartCursorHighlighted() const { return IsHighlighted(startCursor_.Get()); }

bool KvMeasuringTapeObject::IsEndCursorHighlighted() const { return IsHighlighted(endCursor_.Get()); }

void KvMeasuringTapeObject::assertLinesCreated() {
  findOrMakeMember(startCursor_, c_startName, MakeCursor);
  findOrMakeMember(endCursor_, c_endName, MakeCursor);
  findOrMakeMember(line_, c_lineName, [] { return std::make_unique<KvMarkerLine>(c_color); });
}

void KvMeasuringTapeObject::onMembersRead() {
  for (const char* name : {c_startName, c_endName, c_lineName}) removeMember(name);
}

int32_t KvMeasuringTapeObject::Init(Graphics::CDevice& device) {
  assertLinesCreated();
  if (!writer_) writer_.emplace(c_fontSize);
  return KvMarkerGroup::Init(device);
}

int32_t KvMeasuringTapeObject::Release() {
  writer_.reset();
  return KvMarkerGroup::Release();
}

int32_t KvMeasuringTapeObject::BeginDraw(Graphics::CDevice& device) {
  const int32_t status = KvMarkerGroup::BeginDraw(device);
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (!camera) return status;
  assertLinesCreated();
  frame_.emplace(device, *GetSceneGraph(), *camera);
  placeLines(device, *camera);
  return status;
}

void KvMeasuringTapeObject::placeLines(Graphics::CDevice& device, const KvCamera& camera) {
  const float atStart = GetClearance(camera, start_), atEnd = GetClearance(camera, end_);
  const bool showsStart = atStart >= 0;
  showsEnd_ = atEnd >= 0;
  std::vector<CbVector3f> line;
  if (showsStart || showsEnd_) {
    const auto findCut = [&] { return start_ + (end_ - start_) * (atStart / (atStart - atEnd)); };
    shownStart_ = frame_->Project(showsStart ? start_ : findCut());
    shownEnd_ = frame_->Project(showsEnd_ ? end_ : findCut());
    line = {{shownStart_.x, shownStart_.y, c_lineDepth}, {shownEnd_.x, shownEnd_.y, c_lineDepth}};
  }
  startCursor_->Place(device, showsStart ? MakeCross(shownStart_, cursorRadius_) : std::vector<CbVector3f>());
  endCursor_->Place(device, showsEnd_ ? MakeCross(shownEnd_, cursorRadius_) : std::vector<CbVector3f>());
  line_->Place(device, line);
}

int32_t KvMeasuringTapeObject::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!frame_ || !writer_) return 0;
  const int32_t status = KvMarkerGroup::Draw(device, transparentPass);
  if (status < 0 || transparentPass || !showsEnd_) return status;
  const QString text = GetText();
  const CbVector2f size = writer_->Measure(text);
  const CbVector2f bottomLeft = shownEnd_ - FindAnchor(size, (shownStart_ - shownEnd_).GetNormalized());
  writer_->Write(device, {{text, frame_->ToWindow(bottomLeft + CbVector2f{0, size.y}), c_color}});
  return status;
}

int32_t KvMeasuringTapeObject::EndDraw(Graphics::CDevice& device) {
  frame_.reset();
  return KvMarkerGroup::EndDraw(device);
}
