#include "builder/reactivemfc/PaneCaption.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDockWidget>
#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QWindow>

#include "builder/reactivemfc/Desktop.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

using EButton = CPaneCaption::EButton;

constexpr int c_iconSide = 16, c_buttonSide = 18;
constexpr QColor c_activeColor(0, 120, 215), c_inactiveColor(204, 204, 204), c_darkInactiveColor(80, 84, 88);
constexpr QColor c_hoverColor(128, 128, 128, 90);

bool IsActive(const QWidget& caption) { return caption.parentWidget()->isAncestorOf(QApplication::focusWidget()); }

QColor GetTextColor(const QWidget& caption) {
  return IsActive(caption) || IsDark(caption.palette()) ? Qt::white : Qt::black;
}

const char* GetName(EButton kind) {
  switch (kind) {
    case EButton::Float:
      return "Float or Dock";
    case EButton::AutoHide:
      return "Auto Hide";
    case EButton::Dock:
      return "Dock";
    default:
      return "Close";
  }
}

/// A window, a pin that stands or lies, or a cross, around the origin.
void DrawSign(QPainter& painter, EButton kind) {
  switch (kind) {
    case EButton::Float:
      return painter.drawRect(-3, -3, 6, 6);
    case EButton::Dock:
      painter.rotate(90);
      [[fallthrough]];
    case EButton::AutoHide:
      painter.drawRect(-2, -5, 4, 6);
      return painter.drawLines(QList<QLine>{{-4, 1, 4, 1}, {0, 1, 0, 5}});
    case EButton::Close:
      return painter.drawLines(QList<QLine>{{-3, -3, 3, 3}, {-3, 3, 3, -3}});
  }
}

class CCaptionButton : public QAbstractButton {
 public:
  explicit CCaptionButton(EButton kind) : kind_(kind) {
    setFixedSize(c_buttonSide, c_buttonSide);
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_Hover);
    setToolTip(GetName(kind));
    setAccessibleName(GetName(kind));
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    if (underMouse()) painter.fillRect(rect(), c_hoverColor);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(GetTextColor(*parentWidget()), 1.2));
    painter.translate(QRectF(rect()).center() - QPointF(0.5, 0.5));  // lines run through the middle of pixels
    DrawSign(painter, kind_);
  }

 private:
  const EButton kind_;
};

}  // namespace

CPaneCaption::CPaneCaption(const QDockWidget& pane) : pane_(pane) {
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  auto* const row = new QHBoxLayout(this);
  row->setContentsMargins(c_iconSide + 2 * c_textPadding, 0, c_textPadding / 2, 0);
  row->setSpacing(0);
  row->addStretch();  // the name is drawn here
  connect(qApp, &QApplication::focusChanged, this, [this] { update(); });
}

QAbstractButton& CPaneCaption::AddButton(EButton kind, std::function<void()> onClick) {
  auto* const button = new CCaptionButton(kind);
  layout()->addWidget(button);
  connect(button, &QAbstractButton::clicked, this, std::move(onClick));
  return *button;
}

QSize CPaneCaption::sizeHint() const {
  return {layout()->minimumSize().width(), std::max(c_buttonSide, fontMetrics().height()) + c_textPadding};
}

// What is ignored here goes to the pane, which moves itself and docks on a double click.
void CPaneCaption::mousePressEvent(QMouseEvent* event) {
  const bool isSingleLeft = event->type() == QEvent::MouseButtonPress && event->button() == Qt::LeftButton;
  pressed_.reset();
  if (isSingleLeft && window() == &pane_ && !CanPlaceWindows()) pressed_ = event->pos();
  event->setAccepted(pressed_.has_value());
}

void CPaneCaption::mouseMoveEvent(QMouseEvent* event) {
  event->setAccepted(pressed_.has_value());
  // Not at the press: the desktop takes the mouse, and a double click would be lost.
  if (!pressed_ || (event->pos() - *pressed_).manhattanLength() < QApplication::startDragDistance()) return;
  pressed_.reset();
  window()->windowHandle()->startSystemMove();
}

void CPaneCaption::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), IsActive(*this) ? c_activeColor : IsDark(palette()) ? c_darkInactiveColor : c_inactiveColor);
  const QRect icon(c_textPadding, (height() - c_iconSide) / 2, c_iconSide, c_iconSide);
  if (IsActive(*this)) painter.fillRect(icon.adjusted(-1, -1, 1, 1), palette().window());  // the icons are blue too
  pane_.windowIcon().paint(&painter, icon);
  const QRect room = layout()->itemAt(0)->geometry();
  painter.setPen(GetTextColor(*this));
  painter.drawText(QRect(room.left(), 0, room.width(), height()), Qt::AlignVCenter | Qt::TextSingleLine,
                   fontMetrics().elidedText(pane_.windowTitle(), Qt::ElideRight, room.width()));
}

}  // namespace ReactiveMFC
