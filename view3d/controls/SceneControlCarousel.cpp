#include "view3d/controls/SceneControlCarousel.h"

#include <algorithm>
#include <cmath>
#include <ranges>

const CbRTTI KvSceneControlCarousel::RTTI{
    "KvSceneControlCarousel", {&KvSceneControl::RTTI}, CreateObject<KvSceneControlCarousel>};

namespace {

/// Without the fraction. A value that rounding errors left just below a whole number counts as that number.
int Truncate(float pixels) {
  constexpr float c_roundingError = 1e-3f;
  return static_cast<int>(pixels + std::copysign(c_roundingError, pixels));
}

/// Strictly between the limits, and not by a rounding error alone.
bool IsBetween(float angle, float low, float high) {
  constexpr float c_roundingError = 1e-5f;
  return angle > low + c_roundingError && angle < high - c_roundingError;
}

void SetOpacity(KvSceneControl& card, float opacity) {
  constexpr uint32_t c_colorBits = 0x00FFFFFF, c_alphaShift = 24;
  card.SetColor({(card.GetColor().value & c_colorBits) | static_cast<uint32_t>(opacity * 255) << c_alphaShift});
  card.SetRelOpacity(opacity);
}

}  // namespace

KvSceneControlCarousel::~KvSceneControlCarousel() {
  for (KvSceneControl* card : cards_) {
    card->SetParent(nullptr);
    delete card;
  }
}

// Cards

void KvSceneControlCarousel::add(std::unique_ptr<KvSceneControl> control) {
  control->SetSceneGraph(GetSceneGraph());
  control->SetParent(this);
  cards_.push_back(control.get());
  control.release();  // NOLINT: the list owns it now
  SetForceInit(true);
  NotifyObservers(EMessage::Visibility);
  UpdateLayout();
}

void KvSceneControlCarousel::unlink(KvSceneControl& control) {
  std::erase(cards_, &control);
  keepPositionInRange();
  UpdateLayout();
}

std::unique_ptr<KvSceneControl> KvSceneControlCarousel::RemoveControl(KvSceneControl& control) {
  if (control.GetParent() != this) return nullptr;
  unlink(control);
  control.SetSceneGraph(nullptr);
  control.SetParent(nullptr);
  control.Release();
  SetOpacity(control, 1);
  return std::unique_ptr<KvSceneControl>(&control);
}

bool KvSceneControlCarousel::Exists(const KvSceneControl& control) const {
  return &control == this || control.IsChildOf(*this);
}

bool KvSceneControlCarousel::IsControlVisible(const KvSceneControl& control) const {
  const auto card = std::ranges::find(cards_, &control);
  if (card == cards_.end()) return false;
  const float angle = getAngle(static_cast<size_t>(card - cards_.begin()));
  const float widest =
      appearance_ == EAppearance::Arc ? c_pi : step_ * static_cast<float>(std::max(getSlotCount() - 1, 1));
  return angle >= 0 && angle <= widest;
}

KvSceneControl* KvSceneControlCarousel::GetControl(const QPoint& point) const {
  for (const SDrawn& each : drawn_ | std::views::reverse) {
    if (KvSceneControl* hit = each.card->IsOverControl(point)) return hit;
  }
  return nullptr;
}

// Turning

int KvSceneControlCarousel::getSlotCount() const {
  const int width = Truncate(frontWidth_);
  return std::max(GetSize().width() - width, 0) / std::max(width + gap_, 1) + 1;
}

int KvSceneControlCarousel::getLastPosition() const {
  return std::max(static_cast<int>(cards_.size()) - (appearance_ == EAppearance::Flat ? getSlotCount() : 1), 0);
}

void KvSceneControlCarousel::keepPositionInRange() {
  if (position_ <= getLastPosition()) return;
  position_ = getLastPosition();
  shown_ = start_ = static_cast<float>(position_);
}

bool KvSceneControlCarousel::turnTo(int64_t position) {
  start_ = shown_;
  position_ = static_cast<int>(std::clamp<int64_t>(position, 0, getLastPosition()));
  shown_ = static_cast<float>(position_);
  if (IsAnimationRunning()) ResetAnimation();  // a turn during a turn takes its whole time, from where the cards are
  UpdateLayout();
  return IsAnimated();
}

void KvSceneControlCarousel::continueAnimation(float t) {
  shown_ = std::lerp(start_, static_cast<float>(position_), std::sin(t * c_pi / 2));
  UpdateLayout();
}

// Layout

void KvSceneControlCarousel::UpdateLayout() {
  drawn_.clear();
  if (appearance_ == EAppearance::Flat) {
    keepPositionInRange();
    if (GetSize().width() < Truncate(frontWidth_)) return;
  }
  for (size_t i = 0; i < cards_.size(); ++i) {
    if (appearance_ == EAppearance::Arc) placeOnArc(*cards_[i], getAngle(i));
    if (appearance_ == EAppearance::Flat) placeOnStrip(*cards_[i], getAngle(i));
  }
  std::ranges::stable_sort(drawn_, {}, &SDrawn::key);
}

// The arc runs from 0 at the left end to pi at the right one; the cards that follow the front one stand on its left.
void KvSceneControlCarousel::placeOnArc(KvSceneControl& card, float angle) {
  constexpr float c_endTolerance = 1e-6f, c_behindAll = -1;
  const float place = c_pi / 2 - angle;
  card.SetVisible(IsBetween(place, -step_, c_pi + step_));
  if (!card.IsVisible()) return;

  const float onArc = std::clamp(place, 0.0f, c_pi);
  const float nearness = std::pow(std::max(std::sin(onArc), 0.0f), 3.0f);
  const float width = std::lerp(backWidth_, frontWidth_, nearness);
  const QSize size(Truncate(width), frontWidth_ > 0 ? Truncate(width / frontWidth_ * frontHeight_) : 0);
  const int margin = Truncate(backWidth_) / 2;
  const float radius = static_cast<float>(GetSize().width() - 2 * margin) / 2;
  const int centre = Truncate((1 - std::cos(onArc)) * radius + 0.5f) + margin;
  card.SetSize(size);
  card.SetPosition({centre - size.width() / 2, GetSize().height() - size.height()});
  drawn_.push_back({&card, std::abs(place - onArc) > c_endTolerance ? c_behindAll : nearness});
}

// Each step of the angle is one slot. Before the first slot and behind the last a card shrinks in that slot.
void KvSceneControlCarousel::placeOnStrip(KvSceneControl& card, float angle) {
  constexpr float c_slotTolerance = 0.005f, c_smallestScale = 0.05f;
  const int lastSlot = getSlotCount() - 1, pitch = Truncate(frontWidth_) + gap_;
  const float lastAngle = static_cast<float>(lastSlot) * step_;
  card.SetVisible(IsBetween(angle, -step_, lastAngle + step_));
  if (!card.IsVisible()) return;

  const bool isBefore = angle<-c_slotTolerance, isBehind = angle> lastAngle + c_slotTolerance;
  const float opacity = isBefore ? 1 + angle / step_ : isBehind ? 1 - (angle - lastAngle) / step_ : 1;
  const float scale = std::max(opacity, c_smallestScale);
  const QSize size(Truncate(frontWidth_ * scale), Truncate(frontHeight_ * scale));
  const int top = GetSize().height() - Truncate(frontHeight_);
  if (isBefore || isBehind) {
    const int middle = GetSize().height() - Truncate(frontHeight_) / 2;
    card.SetPosition(
        {(isBehind ? pitch * lastSlot : 0) + Truncate(frontWidth_ * (1 - scale) / 2), middle - size.height() / 2});
  } else {
    card.SetPosition({lastSlot == 0 ? 0 : Truncate(static_cast<float>(pitch) * angle / step_), top});
  }
  card.SetSize(size);
  SetOpacity(card, opacity);
  drawn_.push_back({&card, isBefore ? opacity : 1});
}

// Drawing

void KvSceneControlCarousel::SetSceneGraph(KvSceneGraph* graph) {
  KvSceneControl::SetSceneGraph(graph);
  for (KvSceneControl* card : cards_) card->SetSceneGraph(graph);
}

int32_t KvSceneControlCarousel::Init(Graphics::CDevice& device) {
  for (KvSceneControl* card : cards_) {
    if (card->GetForceInit() && card->Init(device) < 0) return E_FAIL;
  }
  return KvSceneControl::Init(device);
}

int32_t KvSceneControlCarousel::Draw(Graphics::CDevice& device, bool transparentPass) {
  int32_t status = 0;
  for (const SDrawn& each : drawn_) {
    if (each.card->IsVisible()) status = each.card->DrawAll(device, transparentPass);
    if (status < 0) break;
  }
  return status;
}

void KvSceneControlCarousel::OnBeforeResizeBuffers(Graphics::CDevice& device) {
  for (KvSceneControl* card : cards_) card->OnBeforeResizeBuffers(device);
}

int32_t KvSceneControlCarousel::Release() {
  bool failed = false;
  for (KvSceneControl* card : cards_) failed |= card->Release() < 0;
  KvSceneControl::Release();
  return failed ? E_FAIL : 0;
}
