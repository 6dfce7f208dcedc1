#include "interaction/SceneWidget.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>
#include <cmath>

#include "interaction/D3DSceneInteractive.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

int GetModifiers(const QInputEvent& event) {
  int modifiers = 0;
  if (event.modifiers() & Qt::ControlModifier) modifiers |= EventManager::Ctrl;
  if (event.modifiers() & Qt::ShiftModifier) modifiers |= EventManager::Shift;
  return modifiers;
}

QCursor ToQCursor(const SCursor& cursor) {
  if (cursor.picture.isNull()) return cursor.shape;
  return QCursor(QPixmap::fromImage(cursor.picture), cursor.hotSpot.x(), cursor.hotSpot.y());
}

}  // namespace

KvSceneWidget::KvSceneWidget(KvD3DSceneInteractive& scene, QWidget* parent) : QWidget(parent), scene_(&scene) {
  setAttribute(Qt::WA_OpaquePaintEvent);
  setMouseTracking(true);
  setFocusPolicy(Qt::StrongFocus);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  setCursor(ToQCursor(scene.GetCursor()));
  connections_.push_back(scene.CursorChanged.Connect([this](const SCursor& cursor) { setCursor(ToQCursor(cursor)); }));
  connections_.push_back(scene.GetSceneGraph().EndOfFrame.Connect([this] {
    if (!isPainting_) update();
  }));
  const QSize pixels = getSizeInPixels();
  scene.pixelRatio = static_cast<float>(devicePixelRatioF());
  if (!scene.IsCreated()) scene.Create(static_cast<uint32_t>(pixels.width()), static_cast<uint32_t>(pixels.height()));
}

KvSceneWidget::~KvSceneWidget() { hideScene(); }

QSize KvSceneWidget::getSizeInPixels() const { return (QSizeF(size()) * devicePixelRatioF()).toSize(); }

QPoint KvSceneWidget::toPixel(const QPointF& position) const {
  const QPointF pixel = position * devicePixelRatioF();
  return {static_cast<int>(std::floor(pixel.x())), static_cast<int>(std::floor(pixel.y()))};
}

QPoint KvSceneWidget::GetCursorPosition() const { return ScreenToClient(QCursor::pos(screen())); }

void KvSceneWidget::SetCursorPosition(QPoint point) { QCursor::setPos(screen(), ClientToScreen(point)); }

QPoint KvSceneWidget::ClientToScreen(QPoint point) const {
  return mapToGlobal(QPointF(point) / devicePixelRatioF()).toPoint();
}

QPoint KvSceneWidget::ScreenToClient(QPoint point) const { return toPixel(mapFromGlobal(QPointF(point))); }

void KvSceneWidget::hideScene() {
  if (!scene_) return;
  scene_->OnCaptureLost();
  scene_->SetWindowVisible(false);
}

/// Passes an event to the scene, and schedules a repaint when the scene has changed.
template <class F>
void KvSceneWidget::pass(QEvent& event, F call) {
  if (!scene_) return;
  event.setAccepted(call(*scene_));
  if (scene_ && scene_->IsRenderingInitiated()) update();
}

void KvSceneWidget::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  if (scene_) {
    isPainting_ = true;
    resizeScene();  // a move to a screen with another pixel ratio brings no resize event
    if (scene_->IsRenderingInitiated()) scene_->Render();
    isPainting_ = false;
  }
  if (scene_ && !scene_->GetPicture().isNull()) {
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(rect(), scene_->GetPicture());
  } else {
    painter.fillRect(rect(), palette().window());
  }
}

void KvSceneWidget::resizeScene() {
  const QSize pixels = getSizeInPixels();
  scene_->pixelRatio = static_cast<float>(devicePixelRatioF());
  scene_->OnSize(static_cast<uint32_t>(pixels.width()), static_cast<uint32_t>(pixels.height()));
}

/// The scene's owner may place the camera before the first picture.
void KvSceneWidget::resizeEvent(QResizeEvent*) {
  if (scene_) resizeScene();
}

void KvSceneWidget::showEvent(QShowEvent*) {
  if (scene_) scene_->SetWindowVisible(true);
}

void KvSceneWidget::hideEvent(QHideEvent*) { hideScene(); }

void KvSceneWidget::focusOutEvent(QFocusEvent* event) {
  pass(*event, [](KvD3DSceneInteractive& scene) { return scene.OnCaptureLost(), true; });
}

void KvSceneWidget::leaveEvent(QEvent* event) {
  pass(*event, [](KvD3DSceneInteractive& scene) { return scene.OnMouseLeave(), true; });
}

void KvSceneWidget::mousePressEvent(QMouseEvent* event) {
  const EventManager::SClick click{event->button(), GetModifiers(*event)};
  pass(*event, [&](auto& scene) { return scene.OnMousePress(click, toPixel(event->position())); });
}

void KvSceneWidget::mouseMoveEvent(QMouseEvent* event) {
  pass(*event, [&](auto& scene) { return scene.OnMouseMove(toPixel(event->position()), event->buttons()); });
}

void KvSceneWidget::mouseReleaseEvent(QMouseEvent* event) {
  pass(*event, [&](auto& scene) { return scene.OnMouseRelease(event->button(), toPixel(event->position())); });
}

void KvSceneWidget::wheelEvent(QWheelEvent* event) {
  const auto flags = static_cast<uint32_t>(GetModifiers(*event));
  pass(*event,
       [&](auto& scene) { return scene.OnMouseWheel(flags, event->angleDelta().y(), toPixel(event->position())); });
}
