#include "view3d/controls/SceneControlStatic.h"

#include <cmath>
#include <cstdlib>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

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

void KvSceneControlStatic::SetTextBackgroundTexture(const QImage& picture) {
  background_ = picture;
  backgroundTexture_.reset();
}

int32_t KvSceneControlStatic::Init(Graphics::CDevice& device) {
  sprites_ = std::make_unique<Graphics::CSpriteBatch>();
  return KvSceneControl::Init(device);
}

int32_t KvSceneControlStatic::BeginDraw(Graphics::CDevice& device) {
  if (!background_.isNull() && !backgroundTexture_) backgroundTexture_ = device.CreateTexture(background_);
  sprites_->Begin(device);
  return 0;
}

int32_t KvSceneControlStatic::EndDraw(Graphics::CDevice&) {
  sprites_->End();
  return 0;
}

int32_t KvSceneControlStatic::Release() {
  sprites_.reset();
  backgroundTexture_.reset();
  return KvSceneControl::Release();
}

int32_t KvSceneControlStatic::Draw(Graphics::CDevice&, bool) {
  sizeToTextIfPending();
  if (backgroundTexture_) drawBackground();
  if (text_.isEmpty()) return 0;

  const auto drawText = [&](const QPoint& corner, KvColorRGBA color) {
    const KvRect rectangle{corner.x(), corner.x() + GetSize().width(), corner.y(), corner.y() + GetSize().height()};
    sprites_->DrawText(text_, rectangle, alignment_, withParentOpacity(color), GetDepth(), format_);
  };
  const QPoint corner = GetAbsolutePosition() + textOffset_;
  if (shadow_) drawText(corner + shadowOffset_, shadowColor_);
  drawText(corner, textColor_);
  return 0;
}

void KvSceneControlStatic::drawBackground() {
  const QPoint corner = GetAbsolutePosition();
  const QSize size = GetSize();
  const KvRect whole{0, size.width(), 0, size.height()};
  const KvRect& place = backgroundRect_.IsEmpty() ? whole : backgroundRect_;
  const CbVector2f centre =
      GetRotationCenter() * CbVector2f{static_cast<float>(size.width()), static_cast<float>(size.height())};
  const CbVector2f scale{static_cast<float>(place.GetWidth()) / static_cast<float>(backgroundTexture_->GetWidth()),
                         static_cast<float>(place.GetHeight()) / static_cast<float>(backgroundTexture_->GetHeight())};
  auto transformation = Graphics::CSpriteTransformation::CreateScalingRotation(centre, scale, GetRotation());
  transformation.Translate({static_cast<float>(corner.x() + place.left), static_cast<float>(corner.y() + place.top)});
  sprites_->DrawTexture(*backgroundTexture_, transformation, withParentOpacity(GetColor()), GetDepth());
}

// At an edge or a corner, or in the middle

void KvSceneControlStaticAutoPositioning::SetReferencePosition(EReferencePosition position,
                                                               bool relativeToFocusRegion) {
  reference_ = position;
  relativeToFocusRegion_ = relativeToFocusRegion;
}

KvRect KvSceneControlStaticAutoPositioning::getArea() const {
  const KvCameraObject* cameraObject = GetSceneGraph()->GetActiveCameraObject();
  if (!cameraObject) return {};
  const KvCamera& camera = cameraObject->GetCamera();
  if (relativeToFocusRegion_ && !camera.GetFocusRegion().IsEmpty()) return camera.GetFocusRegion();
  return {0, static_cast<int>(camera.GetWidth()), 0, static_cast<int>(camera.GetHeight())};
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
