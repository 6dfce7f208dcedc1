#include "view3d/scenegraph/SceneControl.h"

#include <algorithm>
#include <cmath>

const CbRTTI KvSceneControl::RTTI{
    "KvSceneControl", {&KvSceneObjectBase::RTTI, &KvAnimatedObject::RTTI}, CreateObject<KvSceneControl>};

KvSceneControl::~KvSceneControl() {
  NotifyDestroyed();
  if (parent_) parent_->onChildDestroyed(*this);
}

void KvSceneControl::SetPosition(const QPoint& position) {
  position_ = position;
  onReposition();
  NotifyObservers(EMessage::Moved);
}

QPoint KvSceneControl::GetAbsolutePosition() const {
  QPoint position = position_;
  for (const KvSceneControl* parent = parent_; parent; parent = parent->parent_) position += parent->position_;
  return position;
}

void KvSceneControl::SetSize(const QSize& size) {
  size_ = size;
  onResize();
  NotifyObservers(EMessage::Resized);
}

void KvSceneControl::SetRotation(float angle) {
  rotation_ = angle;
  NotifyObservers(EMessage::Resized);
}

void KvSceneControl::SetZIndex(int zIndex) {
  zIndex_ = zIndex;
  NotifyObservers(EMessage::ZOrder);
}

KvColorRGBA KvSceneControl::GetColor() const {
  const auto alpha = static_cast<uint32_t>(static_cast<float>(color_.GetAlpha()) * relativeOpacity_);
  return {(color_.value & 0x00FFFFFF) | alpha << 24};
}

void KvSceneControl::SetRelOpacity(float opacity) { relativeOpacity_ = std::clamp(opacity, 0.0f, 1.0f); }

float KvSceneControl::GetParentRelativeOpacity() const {
  float opacity = relativeOpacity_;
  for (const KvSceneControl* parent = parent_; parent; parent = parent->parent_) opacity *= parent->relativeOpacity_;
  return opacity;
}

KvColorRGBA KvSceneControl::WithParentOpacity(KvColorRGBA color) const {
  const uint32_t alpha = KvColorRGBA::ConvertToUInt8(color.GetFloats()[3] * GetParentRelativeOpacity());
  return {(color.value & 0x00FFFFFF) | alpha << 24};
}

bool KvSceneControl::IsChildOf(const KvSceneControl& ancestor) const {
  const KvSceneControl* parent = parent_;
  while (parent && parent != &ancestor) parent = parent->parent_;
  return parent != nullptr;
}

CbVector2f KvSceneControl::GetRotationCenterInPixels() const {
  return rotationCenter_ * CbVector2f{static_cast<float>(size_.width()), static_cast<float>(size_.height())};
}

CbVector2f KvSceneControl::toLocal(const QPoint& point) const {
  const QPoint fromCorner = point - GetAbsolutePosition();
  const CbVector2f centre = GetRotationCenterInPixels();
  const CbVector2f d = CbVector2f{static_cast<float>(fromCorner.x()), static_cast<float>(fromCorner.y())} - centre;
  const float cosine = std::cos(rotation_), sine = std::sin(rotation_);
  return CbVector2f{d.x * cosine + d.y * sine, d.y * cosine - d.x * sine} + centre;
}

KvSceneControl* KvSceneControl::IsOverControl(const QPoint& point) {
  if (!IsVisible() || !IsPickable() || size_.isEmpty()) return nullptr;
  const CbVector2f place = toLocal(point);
  const CbVector2f uv{place.x / static_cast<float>(size_.width()), place.y / static_cast<float>(size_.height())};
  if (uv.x < 0 || uv.y < 0 || uv.x >= 1 || uv.y >= 1) return nullptr;
  return ignoresTransparency_ || !isPixelTransparent(uv.x, uv.y) ? this : nullptr;
}

void KvSceneControl::SetForceInit(bool force) {
  KvSceneObjectBase::SetForceInit(force);
  if (force && parent_) parent_->SetForceInit(true);
}
