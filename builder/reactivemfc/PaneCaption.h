#pragma once

#include <QWidget>
#include <functional>
#include <optional>

class QAbstractButton;
class QDockWidget;

namespace ReactiveMFC {

/// The bar above a pane: its icon, its name and some buttons. It is blue while the focus is inside its parent, else
/// grey.
class CPaneCaption : public QWidget {
 public:
  enum class EButton { Float, AutoHide, Dock, Close };

  explicit CPaneCaption(const QDockWidget& pane);

  /// To the right of those that are there.
  QAbstractButton& AddButton(EButton kind, std::function<void()> onClick);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseMoveEvent(QMouseEvent*) override;

 private:
  const QDockWidget& pane_;
  std::optional<QPoint> pressed_;  // where a drag began that the desktop is to carry out
};

}  // namespace ReactiveMFC
