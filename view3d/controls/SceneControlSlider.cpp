#include "view3d/controls/SceneControlSlider.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "view3d/controls/ControlSprite.h"
#include "view3d/textures/Texture2DObject.h"

const CbRTTI KvSceneControlSlider::RTTI{
    "KvSceneControlSlider", {&KvSceneControl::RTTI}, CreateObject<KvSceneControlSlider>};

KvSceneControlSlider::KvSceneControlSlider() = default;

KvSceneControlSlider::~KvSceneControlSlider() { SetSliderHandle(nullptr); }

void KvSceneControlSlider::SetSliderHandle(std::unique_ptr<KvSceneControlButton> handle) {
  if (handle_) handle_->SetParent(nullptr);
  handle_ = std::move(handle);
  if (!handle_) return;
  handle_->SetParent(this);
  handle_->SetSceneGraph(GetSceneGraph());
  handle_->SetRotationCenter({0.5f, 0.5f});  // so that it stays on the track when it turns
  SetForceInit(true);
}

void KvSceneControlSlider::onChildDestroyed(KvSceneControl&) { std::ignore = handle_.release(); }

void KvSceneControlSlider::SetSliderTexture(KvTexture2DObject* texture) { track_ = texture; }

void KvSceneControlSlider::SetSliderEndTextures(KvTexture2DObject* first, KvTexture2DObject* second) {
  first_.texture = first;
  second_.texture = second;
}

void KvSceneControlSlider::SetSliderEndTextureSizes(const QSize& first, const QSize& second) {
  first_.size = first;
  second_.size = second;
}

void KvSceneControlSlider::SetSliderEndTextureOffsets(const QPoint& first, const QPoint& second) {
  first_.offset = first;
  second_.offset = second;
}

// The handle's place

float KvSceneControlSlider::getHandleCenter() const {
  return (alongTrack(GetSize()) - getHandleLength()) * value_ + getHandleLength() / 2;
}

void KvSceneControlSlider::moveHandleCenter(float center) {
  const float travel = alongTrack(GetSize()) - getHandleLength();
  value_ = travel > 0 ? std::clamp((center - getHandleLength() / 2) / travel, 0.0f, 1.0f) : 0;
}

float KvSceneControlSlider::SetSliderPosition(const QPoint& point) {
  const QPoint fromCorner = point - GetAbsolutePosition();
  moveHandleCenter(static_cast<float>(isHorizontal() ? fromCorner.x() : fromCorner.y()));
  return value_;
}

void KvSceneControlSlider::placeHandle() {
  const auto half = [](int pixels) { return static_cast<float>(pixels) / 2; };
  const CbVector2f onTrack = isHorizontal() ? CbVector2f{getHandleCenter(), half(GetSize().height())}
                                            : CbVector2f{half(GetSize().width()), getHandleCenter()};
  const CbVector2f centre =
      Graphics::CSpriteTransformation::CreateScalingRotation(GetRotationCenterInPixels(), {1, 1}, GetRotation())
          .Transform(onTrack);
  handle_->SetRotation(GetRotation());
  handle_->SetPosition({static_cast<int>(centre.x - half(handle_->GetSize().width())),
                        static_cast<int>(centre.y - half(handle_->GetSize().height()))});
}

// Mouse

KvSceneControl* KvSceneControlSlider::IsOverControl(const QPoint& point) {
  if (!IsVisible() || !handle_) return nullptr;
  placeHandle();
  return handle_->IsOverControl(point) ? this : nullptr;
}

void KvSceneControlSlider::ShowMouseOver() {
  if (handle_ && !dragging_) handle_->ShowMouseOver();
}

void KvSceneControlSlider::ShowNormal() {
  if (handle_ && !dragging_) handle_->ShowNormal();
}

void KvSceneControlSlider::ShowSelected() {
  dragging_ = true;
  if (handle_) handle_->ShowSelected();
}

void KvSceneControlSlider::OnBeginDrag(const QPoint& point) { grip_ = alongTrack(toLocal(point)) - getHandleCenter(); }

void KvSceneControlSlider::OnDrag(const QPoint& point) {
  if (!handle_ || handle_->IsDisabled()) return;
  const float before = value_;
  moveHandleCenter(alongTrack(toLocal(point)) - grip_);
  if (value_ != before) NotifyObservers(EMessage::Changed);
}

// Drawing

void KvSceneControlSlider::SetSceneGraph(KvSceneGraph* graph) {
  KvSceneControl::SetSceneGraph(graph);
  if (handle_) handle_->SetSceneGraph(graph);
}

int32_t KvSceneControlSlider::Init(Graphics::CDevice& device) {
  if (handle_ && handle_->Init(device) < 0) return E_FAIL;
  sprites_ = std::make_unique<Graphics::CSpriteBatch>();
  return KvSceneControl::Init(device);
}

int32_t KvSceneControlSlider::Release() {
  if (handle_) handle_->Release();
  sprites_.reset();
  return KvSceneControl::Release();
}

int32_t KvSceneControlSlider::Draw(Graphics::CDevice& device, bool transparentPass) {
  if (!handle_ || !track_) return 0;
  sprites_->Begin(device);
  SControlSprite{.texture = *track_, .size = GetSize()}.Draw(device, *sprites_, *this);
  drawEnd(device, first_, 0);
  drawEnd(device, second_, GetSize().height());
  sprites_->End();

  placeHandle();
  handle_->DrawAll(device, transparentPass);
  return 0;
}

void KvSceneControlSlider::drawEnd(Graphics::CDevice& device, const SEnd& end, int y) {
  if (!end.texture) return;
  const QPoint corner(GetSize().width() / 2 - end.size.width() / 2, y - end.size.height() / 2);
  SControlSprite{.texture = *end.texture, .offset = corner + end.offset, .size = end.size, .turns = false}.Draw(
      device, *sprites_, *this);
}
