#pragma once

#include <QWidget>
#include <vector>

#include "foundation/base/Observable.h"
#include "foundation/base/Signal.h"

class KvD3DSceneInteractive;

/// Shows an interactive scene in a tab, a dock or a dialog, and gives it the input of the mouse.
///
/// The first widget of a scene creates it: `scene.IsCreated()` then tells whether that worked. The scene may be
/// destroyed before the widget. Whoever changes a scene calls its InitiateRendering; it is drawn when the widget is
/// next painted, or earlier by its owner's idle work.
class KvSceneWidget : public QWidget {
 public:
  explicit KvSceneWidget(KvD3DSceneInteractive& scene, QWidget* parent = nullptr);
  ~KvSceneWidget() override;

  // The mouse cursor. Client points are pixels of the picture, screen points units of the window system

  QPoint GetCursorPosition() const;
  void SetCursorPosition(QPoint point);
  QPoint ClientToScreen(QPoint point) const;
  QPoint ScreenToClient(QPoint point) const;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void leaveEvent(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  QSize getSizeInPixels() const;
  QPoint toPixel(const QPointF& position) const;
  void resizeScene();
  void hideScene();
  template <class F>
  void pass(QEvent& event, F call);

  KvObservablePointerWeak<KvD3DSceneInteractive> scene_;
  std::vector<CConnection> connections_;
  bool isPainting_ = false;
};
