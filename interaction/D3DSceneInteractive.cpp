#include "interaction/D3DSceneInteractive.h"

#include "view3d/controls/SceneControlButton.h"
#include "view3d/scenegraph/SceneControl.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr QPoint c_outside{-1, -1};

bool IsDisabled(const KvSceneControl& control) {
  const auto* const button = dynamic_cast<const KvSceneControlButton*>(&control);
  return button && button->IsDisabled();
}

}  // namespace

KvD3DSceneInteractive::KvD3DSceneInteractive(std::unique_ptr<IMessageDisplayer> displayer, const QString& name)
    : KvD3DScene(std::move(displayer), name), viewModes_(*this) {}

// 3D mouse

bool KvD3DSceneInteractive::IsSpaceballAvailable(bool open) {
  if (open) SpaceballDevice().Open();
  return SpaceballDevice().IsPresent();
}

int KvD3DSceneInteractive::OnIdle(int) {
  using EPhase = KvViewModeManager::ESpaceballPhase;
  const std::optional<SSpaceballMotion> motion =
      spaceballEnabled && hasSpaceballFocus ? SpaceballDevice().Read() : std::nullopt;
  if (motion) {
    viewModes_.OnSpaceball(spaceballMoves_ ? EPhase::Move : EPhase::Begin, *motion);
  } else if (spaceballMoves_) {
    viewModes_.OnSpaceball(EPhase::End, {});
  }
  spaceballMoves_ = motion.has_value();
  return spaceballMoves_;
}

int KvD3DSceneInteractive::OnIdleRender(int count) {
  const int wantsMore = OnIdle(count);
  if (IsRenderingInitiated()) Render();
  return wantsMore;
}

// Mouse

bool KvD3DSceneInteractive::OnMousePress(EventManager::SClick click, QPoint point) {
  if (pressedButton_ != Qt::NoButton) return true;
  KvSceneControl* control = viewModes_.IsDragging() ? nullptr : findControl(point);
  if (!control) return viewModes_.OnPress(click, point);

  pressed_ = control;
  pressedButton_ = click.button;
  if (click.button == Qt::LeftButton) control->ShowSelected();
  if (click.button == Qt::LeftButton && pressed_) pressed_->OnBeginDrag(point);
  if (click.button == Qt::MiddleButton) control->ShowMouseMDown();
  if (click.button == Qt::RightButton) control->ShowMouseRDown();
  InitiateRendering();
  return true;
}

bool KvD3DSceneInteractive::OnMouseMove(QPoint point, Qt::MouseButtons pressed) {
  if (pressed == Qt::NoButton) OnCaptureLost();  // a release that went elsewhere
  if (pressedButton_ == Qt::LeftButton && pressed_) {
    pressed_->OnDrag(point);
    InitiateRendering();
  }
  if (pressedButton_ != Qt::NoButton) return true;
  if (viewModes_.IsDragging()) return viewModes_.OnMove(point);
  if (pressed != Qt::NoButton) return false;

  if (!mouse_) viewModes_.OnEnter(point);
  mouse_ = point;
  hover(findControl(point));
  return hovered_ || viewModes_.OnMove(point);
}

bool KvD3DSceneInteractive::OnMouseRelease(Qt::MouseButton button, QPoint point) {
  if (pressedButton_ == Qt::NoButton) return viewModes_.OnRelease(button, point);
  if (pressedButton_ == button) releaseControl(point);
  return true;
}

bool KvD3DSceneInteractive::OnMouseWheel(uint32_t flags, int delta, QPoint point) {
  return viewModes_.OnWheel(flags, delta, point);
}

void KvD3DSceneInteractive::OnMouseLeave() {
  if (!mouse_) return;
  hover(nullptr);
  viewModes_.OnLeave(*std::exchange(mouse_, {}));
}

void KvD3DSceneInteractive::OnCaptureLost() {
  if (pressedButton_ != Qt::NoButton) releaseControl(c_outside);
  viewModes_.BreakDrag();
}

// Overlay controls

KvSceneControl* KvD3DSceneInteractive::findControl(QPoint point) { return GetSceneGraph().IsOverControl(point); }

void KvD3DSceneInteractive::hover(KvSceneControl* control) {
  if (hovered_ == control) return;
  if (hovered_) hovered_->ShowNormal();
  hovered_ = control;
  if (control) control->ShowMouseOver();
  InitiateRendering();
}

void KvD3DSceneInteractive::releaseControl(QPoint point) {
  const bool isLeft = std::exchange(pressedButton_, Qt::NoButton) == Qt::LeftButton;
  const auto isOver = [&] { return pressed_ && findControl(point) == pressed_.Get(); };
  if (isLeft && pressed_) pressed_->OnReleaseSelection();
  if (isLeft && isOver() && !IsDisabled(*pressed_)) pressed_->OnLeftClick(1);
  if (pressed_) pressed_->ShowNormal();
  pressed_ = nullptr;
  hovered_ = nullptr;
  hover(findControl(point));
  InitiateRendering();
}
