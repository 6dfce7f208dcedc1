#include "builder/reactivemfc/DockablePane.h"

#include <QActionEvent>
#include <QContextMenuEvent>
#include <QMainWindow>
#include <QScreen>
#include <QTabBar>
#include <QToolButton>
#include <QWindow>
#include <utility>

#include "builder/reactivemfc/Desktop.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/PaneCaption.h"

namespace ReactiveMFC {

namespace {

/// The inside of a pane. The main window's menu of panes belongs to the caption alone.
class CPaneContent : public QWidget {
 public:
  explicit CPaneContent(const QSize& size) : size_(size) {}
  QSize sizeHint() const override { return size_.isValid() ? size_ : QWidget::sizeHint(); }
  /// On a low screen the lists give way, or panes above each other would make the main window higher than it.
  QSize minimumSizeHint() const override {
    return QWidget::minimumSizeHint().boundedTo({QWIDGETSIZE_MAX, screen()->availableSize().height() / 5});
  }

 protected:
  void contextMenuEvent(QContextMenuEvent* event) override { event->accept(); }

 private:
  const QSize size_;
};

/// Through Xwayland a desktop may fix a floating pane like a menu: because Qt makes it a tool window, and because the
/// window of one that is dragged out begins its life hidden from the window manager.
class CKeepsMovable : public QObject {
 public:
  explicit CKeepsMovable(QDockWidget& pane) : QObject(&pane), pane_(pane) { pane.installEventFilter(this); }

 protected:
  bool eventFilter(QObject*, QEvent* event) override {
    QWindow* const window = pane_.windowHandle();
    if (event->type() != QEvent::Show || !window) return false;
    if (window->type() == Qt::Tool) window->setFlags((window->flags() & ~Qt::Tool) | Qt::Dialog);
    const bool wasDragged = std::exchange(isDragged_, window->flags().testFlag(Qt::BypassWindowManagerHint));
    if (wasDragged && !isDragged_) QMetaObject::invokeMethod(this, [this] { renewWindow(); }, Qt::QueuedConnection);
    return false;
  }

 private:
  void renewWindow() {
    if (!pane_.isFloating()) return;
    pane_.setFloating(false);
    pane_.setFloating(true);
  }

  QDockWidget& pane_;
  bool isDragged_ = false;
};

}  // namespace

CDockablePane::CDockablePane(const Settings& settings) : QDockWidget(settings.Caption) {
  setObjectName(settings.Caption);
  setWindowIcon(GetIcon(settings.Icon));
  toggleViewAction()->setIcon(windowIcon());
  DockWidgetFeatures features = DockWidgetMovable;
  if (settings.CanClose) features |= DockWidgetClosable;
  if (settings.CanFloat) features |= DockWidgetFloatable;
  setFeatures(features);
  auto* const content = new CPaneContent(settings.DefaultSize);
  if (!settings.CanResize) content->setFixedSize(settings.DefaultSize);
  setWidget(content);

  using EButton = CPaneCaption::EButton;
  auto* const caption = new CPaneCaption(*this);
  if (settings.CanFloat) caption->AddButton(EButton::Float, [this] { setFloating(!isFloating()); });
  pin_ = &caption->AddButton(EButton::AutoHide, [this] { unpin_(); });
  if (settings.CanClose) caption->AddButton(EButton::Close, [this] { close(); });
  setTitleBarWidget(caption);
  if (IsOnXwayland()) new CKeepsMovable(*this);
  connect(this, &QDockWidget::topLevelChanged, this, [this] { showPin(); });
  showPin();
}

void CDockablePane::OfferAutoHide(std::function<void()> unpin) {
  unpin_ = std::move(unpin);
  showPin();
}

void CDockablePane::showPin() { pin_->setVisible(unpin_ && !isFloating()); }

void ShowIconsInPaneTabs(const QMainWindow& frame) {
  for (QTabBar* const tabs : frame.findChildren<QTabBar*>(Qt::FindDirectChildrenOnly)) {
    for (int i = 0; i < tabs->count(); ++i) {
      const auto* const pane = frame.findChild<QDockWidget*>(tabs->tabText(i), Qt::FindDirectChildrenOnly);
      if (pane && tabs->tabIcon(i).cacheKey() != pane->windowIcon().cacheKey()) tabs->setTabIcon(i, pane->windowIcon());
    }
  }
}

CToolBar::CToolBar(const QString& title, const QList<QAction*>& actions, const Settings& settings)
    : QToolBar(title), isPlain_(settings.IsPlain) {
  setObjectName(title);
  setIconSize({24, 24});
  setFloatable(CanPlaceWindows());  // it has no other way back than being dragged there
  for (QAction* const action : actions) {
    if (action) {
      addAction(action);
    } else {
      addSeparator();
    }
  }
  if (!settings.IsPlain) return;
  setMovable(false);
  setContextMenuPolicy(Qt::PreventContextMenu);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void CToolBar::actionEvent(QActionEvent* event) {
  QToolBar::actionEvent(event);
  if (!isPlain_ || event->type() != QEvent::ActionAdded) return;
  // No menu has these commands.
  if (auto* const button = qobject_cast<QToolButton*>(widgetForAction(event->action()))) {
    button->setFocusPolicy(Qt::TabFocus);
  }
}

CView::CView() {
  setFrameShape(NoFrame);
  setWidgetResizable(true);
  setWidget(new QWidget);
}

QWidget* GetInside(QWidget* window) {
  if (auto* const pane = qobject_cast<QDockWidget*>(window)) return pane->widget();
  if (auto* const view = dynamic_cast<CView*>(window)) return view->widget();
  return window;
}

}  // namespace ReactiveMFC
