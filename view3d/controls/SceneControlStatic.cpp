#include "view3d/controls/SceneControlStatic.h"

#include <cmath>
#include <cstdlib>

#include "view3d/controls/ControlSprite.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/textures/Texture2DObject.h"

const CbRTTI KvSceneControlStatic::RTTI{
    "KvSceneControlStatic", {&KvSceneControl::RTTI}, CreateObject<KvSceneControlStatic>};
const CbRTTI KvSceneControlStaticAutoPositioning::RTTI{"KvSceneControlStaticAutoPositioning",
                                                       {&KvSceneControlStatic::RTTI},
                                                       CreateObject<KvSceneControlStaticAutoPositioning>};

void KvSceneControlStatic::SetText(const QString& text) {
  text_ = text;
  if (autoSize_ && !text_.isEmpty()) SizeToText();
}

void KvSceneControlStatic::SetAutoSizeToTextSize(bool autoSize) {
  autoSize_ = autoSize;
  if (autoSize_ && !text_.isEmpty()) SizeToText();
}

void KvSceneControlStatic::SizeToText() {
  sizePending_ = !sprites_;
  if (sizePending_) return;
  const CbVector2f measured = sprites_->Measure(text_, format_);
  QSize size(static_cast<int>(std::ceil(measured.x)), static_cast<int>(std::ceil(measured.y)));
  if (shadow_) size += QSize(std::abs(shadowOffset_.x()), std::abs(shadowOffset_.y()));
  size += 2 * QSize(std::abs(textOffset_.x()), std::abs(textOffset_.y()));
  SetSize(size);
}

void KvSceneControlStatic::sizeToTextIfPending() {
  if (sizePending_ && !text_.isEmpty()) SizeToText();
}

void KvSceneControlStatic::SetTextBackgroundTexture(KvTexture2DObject* texture) { background_ = texture; }

int32_t KvSceneControlStatic::Init(Graphics::CDevice& device) {
  sprites_ = std::make_unique<Graphics::CSpriteBatch>();
  return KvSceneControl::Init(device);
}

int32_t KvSceneControlStatic::BeginDraw(Graphics::CDevice& device) {
  sprites_->Begin(device);
  return 0;
}

int32_t KvSceneControlStatic::EndDraw(Graphics::CDevice&) {
  sprites_->End();
  return 0;
}

int32_t KvSceneControlStatic::Release() {
  sprites_.reset();
  return KvSceneControl::Release();
}

int32_t KvSceneControlStatic::Draw(Graphics::CDevice& device, bool) {
  sizeToTextIfPending();
  if (background_) drawBackground(device);
  if (text_.isEmpty()) return 0;

  const auto drawText = [&](const QPoint& corner, KvColorRGBA color) {
    const KvRect rectangle{corner.x(), corner.x() + GetSize().width(), corner.y(), corner.y() + GetSize().height()};
    sprites_->DrawText(text_, rectangle, alignment_, WithParentOpacity(color), GetDepth(), format_);
  };
  const QPoint corner = GetAbsolutePosition() + textOffset_;
  if (shadow_) drawText(corner + shadowOffset_, shadowColor_);
  drawText(corner, textColor_);
  return 0;
}

void KvSceneControlStatic::drawBackground(Graphics::CDevice& device) {
  const KvRect place =
      backgroundRect_.IsEmpty() ? KvRect{0, GetSize().width(), 0, GetSize().height()} : backgroundRect_;
  SControlSprite{.texture = *background_,
                 .offset = QPoint(place.left, place.top),
                 .size = QSize(place.GetWidth(), place.GetHeight())}
      .Draw(device, *sprites_, *this);
}

// At an edge or a corner, or in the middle

void KvSceneControlStaticAutoPositioning::SetReferencePosition(EReferencePosition position,
                                                               bool relativeToFocusRegion) {
  reference_ = position;
  relativeToFocusRegion_ = relativeToFocusRegion;
}

KvRect KvSceneControlStaticAutoPositioning::getArea() const {
  const KvCamera* const camera = GetSceneGraph()->GetActiveCamera();
  if (!camera) return {};
  if (relativeToFocusRegion_ && !camera->GetFocusRegion().IsEmpty()) return camera->GetFocusRegion();
  return {0, static_cast<int>(camera->GetWidth()), 0, static_cast<int>(camera->GetHeight())};
}

int32_t KvSceneControlStaticAutoPositioning::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!GetText().isEmpty()) {
    sizeToTextIfPending();
    // Halves of the room that is left: none, one or both.
    static constexpr QPoint c_halves[] = {{0, 0}, {2, 0}, {0, 2}, {2, 2}, {2, 1}, {0, 1}, {1, 0}, {1, 2}, {1, 1}};
    const QPoint halves = c_halves[static_cast<uint32_t>(reference_)];
    const KvRect area = getArea();
    const QPoint room(area.GetWidth() - GetSize().width(), area.GetHeight() - GetSize().height());
    const QPoint corner(area.left + room.x() * halves.x() / 2, area.top + room.y() * halves.y() / 2);
    if (corner + offset_ != GetPosition()) SetPosition(corner + offset_);
  }
  return KvSceneControlStatic::Draw(device, transparentPass);
}
