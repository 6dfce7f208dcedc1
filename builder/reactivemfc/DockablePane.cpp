#include "builder/reactivemfc/DockablePane.h"

#include <QActionEvent>
#include <QContextMenuEvent>
#include <QMainWindow>
#include <QScreen>
#include <QTabBar>
#include <QToolButton>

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
  for (QAction* const action : actions) action ? addAction(action) : (void)addSeparator();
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
