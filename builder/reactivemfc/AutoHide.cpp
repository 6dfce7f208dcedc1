#include "builder/reactivemfc/AutoHide.h"

#include <QAbstractButton>
#include <QApplication>
#include <QBoxLayout>
#include <QMainWindow>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <QWindow>
#include <chrono>

#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/PaneCaption.h"
#include "builder/reactivemfc/VisualManager.h"

namespace ReactiveMFC {

namespace {

/// How long the mouse rests on a button before its pane opens, and how often an open pane looks for it.
constexpr std::chrono::milliseconds c_delay(400);
constexpr int c_iconSide = 16;
constexpr int c_gripWidth = 5;
constexpr int c_leastExtent = 120;

bool IsSideways(Qt::DockWidgetArea side) { return side == Qt::LeftDockWidgetArea || side == Qt::RightDockWidgetArea; }

bool IsUnderCursor(const QWidget& widget) { return widget.rect().contains(widget.mapFromGlobal(QCursor::pos())); }

/// Icon and name of a pane. At the left and right they read downwards.
class CStripButton : public QAbstractButton {
 public:
  CStripButton(const QDockWidget& pane, bool isUpright) : isUpright_(isUpright) {
    setText(pane.windowTitle());
    setIcon(pane.windowIcon());
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  }

  QSize sizeHint() const override {
    const QSize size(c_iconSide + fontMetrics().horizontalAdvance(text()) + 4 * c_textPadding,
                     std::max(c_iconSide, fontMetrics().height()) + 2 * c_textPadding);
    return isUpright_ ? size.transposed() : size;
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(hasFocus() ? palette().color(QPalette::Highlight) : GetFrameColor(palette()));
    painter.setBrush(palette().brush(underMouse() ? QPalette::Base : QPalette::Button));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);

    const QSize size = isUpright_ ? this->size().transposed() : this->size();
    const QPoint corner(c_textPadding, (size.height() - c_iconSide) / 2);
    icon().paint(&painter, {isUpright_ ? corner.transposed() : corner, QSize(c_iconSide, c_iconSide)});
    if (isUpright_) painter.setTransform(QTransform().translate(width(), 0).rotate(90));
    painter.setPen(palette().color(QPalette::ButtonText));
    painter.drawText(QRect({}, size).adjusted(c_iconSide + 2 * c_textPadding, 0, 0, 0), Qt::AlignVCenter, text());
  }

 private:
  const bool isUpright_;
};

/// The edge by which an open pane is sized.
class CGrip : public QWidget {
 public:
  CGrip(bool isUpright, std::function<void(QPoint global)> onDrag) : onDrag_(std::move(onDrag)) {
    if (isUpright) {
      setFixedWidth(c_gripWidth);
    } else {
      setFixedHeight(c_gripWidth);
    }
    setCursor(isUpright ? Qt::SplitHCursor : Qt::SplitVCursor);
  }

 protected:
  void mousePressEvent(QMouseEvent* event) override { event->accept(); }
  void mouseMoveEvent(QMouseEvent* event) override { onDrag_(event->globalPosition().toPoint()); }
  void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), GetFrameColor(palette())); }

 private:
  const std::function<void(QPoint)> onDrag_;
};

QBoxLayout::Direction GetInwardDirection(Qt::DockWidgetArea side) {
  switch (side) {
    case Qt::LeftDockWidgetArea:
      return QBoxLayout::LeftToRight;
    case Qt::RightDockWidgetArea:
      return QBoxLayout::RightToLeft;
    case Qt::TopDockWidgetArea:
      return QBoxLayout::TopToBottom;
    default:
      return QBoxLayout::BottomToTop;
  }
}

}  // namespace

/// Holds the content of an unpinned pane, and its button on the strip.
class CAutoHide::CFlyout : public QWidget {
 public:
  CFlyout(CAutoHide& owner, CDockablePane& pane, Qt::DockWidgetArea side, int extent)
      : QWidget(&owner.frame_),
        pane_(pane),
        content_(*pane.widget()),
        side_(side),
        strip_(*owner.strips_.at(side)),
        button_(new CStripButton(pane, IsSideways(side))),
        stripEntry_(strip_.addWidget(button_)),
        extent_(extent) {
    hide();
    setAutoFillBackground(true);
    setAttribute(Qt::WA_NoMousePropagation);  // the borders between the panes below are not to be dragged
    setAccessibleName(pane.windowTitle());
    addActions(pane.actions());  // its keys

    auto* const caption = new CPaneCaption(pane);
    caption->AddButton(CPaneCaption::EButton::Dock, [&owner, &pane] { owner.Pin(pane); });
    caption->AddButton(CPaneCaption::EButton::Close, [&owner, &pane] { owner.removeFlyout(pane); });
    pane.setWidget(nullptr);
    auto* const layout = new QBoxLayout(GetInwardDirection(side), this);
    auto* const column = new QVBoxLayout;
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(column, 1);
    layout->addWidget(new CGrip(IsSideways(side), [this](QPoint global) { dragEdge(global); }));
    column->addWidget(caption);
    column->addWidget(&content_, 1);
    content_.show();

    timer_.setInterval(c_delay);
    connect(&timer_, &QTimer::timeout, this, [this] { onTick(); });
    connect(button_, &QAbstractButton::clicked, this, [this] {
      if (isVisible() && hasFocusInside()) {
        hide();
      } else {
        Open();
      }
    });
    qApp->installEventFilter(this);
  }

  int GetExtent() const { return extent_; }

  void Open() {
    slideOut();
    pane_.setFocus();  // its proxy is in here
  }

  /// Gives the content back. This may be called by one of its own buttons.
  void Dissolve() {
    qApp->removeEventFilter(this);
    hide();
    timer_.stop();
    pane_.setWidget(&content_);
    content_.show();
    delete stripEntry_;
    deleteLater();
  }

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override {
    const QEvent::Type type = event->type();
    if (type == QEvent::Enter && receiver == button_) timer_.start();
    if (!isVisible()) return false;
    if ((type == QEvent::Resize || type == QEvent::Move) && (receiver == &strip_ || receiver == parent())) place();
    // Not all that can be clicked takes the focus away.
    if (type == QEvent::MouseButtonPress && receiver == window()->windowHandle() && !isPointedAt() && !isAsking())
      hide();
    return false;
  }

  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_Escape) {
      hide();
    } else {
      event->ignore();
    }
  }

 private:
  bool hasFocusInside() const { return isAncestorOf(window()->focusWidget()); }
  bool isPointedAt() const { return IsUnderCursor(*button_) || (isVisible() && IsUnderCursor(*this)); }
  /// A menu or dialog is open, which may belong to the pane.
  static bool isAsking() { return QApplication::activePopupWidget() || QApplication::activeModalWidget(); }

  void onTick() {
    if (isAsking() || QApplication::mouseButtons()) return;
    if (!isVisible() && button_->underMouse()) return slideOut();
    if (isVisible() && (isPointedAt() || hasFocusInside())) return;
    hide();
    timer_.stop();
  }

  void slideOut() {
    for (QObject* const sibling : parent()->children()) {
      if (auto* const other = dynamic_cast<CFlyout*>(sibling); other && other != this) other->hide();
    }
    place();
    show();
    raise();
    timer_.start();
  }

  /// Along the strip. A part of the window always stays in sight.
  void place() {
    const QRect strip = strip_.geometry();
    const int most = (IsSideways(side_) ? parentWidget()->width() : parentWidget()->height()) * 3 / 4;
    const int least = IsSideways(side_) ? minimumSizeHint().width() : minimumSizeHint().height();
    const int extent = std::max(least, std::min(extent_, most));
    QRect place({}, IsSideways(side_) ? QSize(extent, strip.height()) : QSize(strip.width(), extent));
    place.moveTopLeft(strip.topLeft());
    if (side_ == Qt::LeftDockWidgetArea) place.moveLeft(strip.right() + 1);
    if (side_ == Qt::RightDockWidgetArea) place.moveRight(strip.left() - 1);
    if (side_ == Qt::TopDockWidgetArea) place.moveTop(strip.bottom() + 1);
    if (side_ == Qt::BottomDockWidgetArea) place.moveBottom(strip.top() - 1);
    setGeometry(place);
  }

  void dragEdge(QPoint global) {
    const QPoint point = mapFromGlobal(global);
    const bool growsForwards = side_ == Qt::LeftDockWidgetArea || side_ == Qt::TopDockWidgetArea;
    const QPoint reach = growsForwards ? point : rect().bottomRight() - point;
    extent_ = std::max(c_leastExtent, IsSideways(side_) ? reach.x() : reach.y());
    place();
  }

  CDockablePane& pane_;
  QWidget& content_;
  const Qt::DockWidgetArea side_;
  QToolBar& strip_;
  QAbstractButton* const button_;
  QAction* const stripEntry_;  // owns the button
  int extent_;
  QTimer timer_;
};

CAutoHide::CAutoHide(QMainWindow& frame) : QObject(&frame), frame_(frame) {
  for (const Qt::DockWidgetArea side :
       {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea, Qt::TopDockWidgetArea, Qt::BottomDockWidgetArea}) {
    auto* const strip = strips_[side] = new QToolBar(&frame);
    strip->setObjectName(QString("Auto Hide %1").arg(side));
    strip->setMovable(false);
    strip->layout()->setSpacing(c_textPadding);
    strip->hide();
  }
}

void CAutoHide::Add(CDockablePane& pane) {
  if (!(pane.features() & QDockWidget::DockWidgetClosable)) return;
  panes_ << &pane;
  pane.OfferAutoHide([this, &pane] { Unpin(pane); });
}

void CAutoHide::Unpin(CDockablePane& pane) {
  unpin(pane, IsSideways(frame_.dockWidgetArea(&pane)) ? pane.width() : pane.height());
}

void CAutoHide::unpin(CDockablePane& pane, int extent) {
  const Qt::DockWidgetArea side = frame_.dockWidgetArea(&pane);
  if (IsUnpinned(pane) || pane.isFloating() || !strips_.contains(side)) return;
  pane.hide();
  flyouts_[&pane] = new CFlyout(*this, pane, side, extent);
  showStrips();
}

void CAutoHide::Pin(CDockablePane& pane) {
  if (!IsUnpinned(pane)) return;
  const int extent = flyouts_.at(&pane)->GetExtent();
  removeFlyout(pane);
  pane.show();
  pane.raise();  // before the other tabs
  frame_.resizeDocks({&pane}, {extent}, IsSideways(frame_.dockWidgetArea(&pane)) ? Qt::Horizontal : Qt::Vertical);
  pane.setFocus();
}

void CAutoHide::removeFlyout(const CDockablePane& pane) {
  if (const auto entry = flyouts_.extract(&pane)) entry.mapped()->Dissolve();
  showStrips();
}

void CAutoHide::Open(const CDockablePane& pane) {
  if (IsUnpinned(pane)) flyouts_.at(&pane)->Open();
}

/// Each in a row of its own, inside of all tool bars.
void CAutoHide::showStrips() {
  for (const auto& [side, strip] : strips_) {
    frame_.removeToolBar(strip);
    if (strip->actions().isEmpty()) continue;
    const auto area = static_cast<Qt::ToolBarArea>(side);  // the two name the sides by the same values
    frame_.addToolBarBreak(area);
    frame_.addToolBar(area, strip);
    strip->show();
  }
}

CAutoHide::CState CAutoHide::GetState() const {
  CState state;
  for (const auto& [pane, flyout] : flyouts_) state[pane->objectName()] = flyout->GetExtent();
  return state;
}

void CAutoHide::SetState(const CState& state) {
  for (CDockablePane* const pane : panes_) {
    removeFlyout(*pane);
    if (state.contains(pane->objectName())) unpin(*pane, state[pane->objectName()]);
  }
}

}  // namespace ReactiveMFC
