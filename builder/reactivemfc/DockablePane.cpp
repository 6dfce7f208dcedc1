#include "builder/reactivemfc/DockablePane.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QScreen>
#include <QToolButton>

#include "builder/reactivemfc/Icons.h"

namespace ReactiveMFC {

namespace {

/// The inside of a pane. The main window's menu of panes belongs to the caption alone.
class CPaneContent : public QWidget {
 public:
  explicit CPaneContent(const QSize& size) : size_(size) {}
  QSize sizeHint() const override { return size_.isValid() ? size_ : QWidget::sizeHint(); }
  /// On a low screen the lists give way, or panes above each other would make the main window higher than it.
  QSize minimumSizeHint() const override {
    return QWidget::minimumSizeHint().boundedTo({QWIDGETSIZE_MAX, screen()->availableSize().height() / 4});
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
  connect(qApp, &QApplication::focusChanged, this, [this] { update(); });  // the caption shows who has it
}

CToolBar::CToolBar(const QString& title, const QList<QAction*>& actions, const Settings& settings) : QToolBar(title) {
  setObjectName(title);
  setIconSize({24, 24});
  for (QAction* const action : actions) action ? addAction(action) : (void)addSeparator();
  if (!settings.IsPlain) return;
  setMovable(false);
  setContextMenuPolicy(Qt::PreventContextMenu);
  setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  // No menu has these commands.
  for (QToolButton* const button : findChildren<QToolButton*>()) button->setFocusPolicy(Qt::TabFocus);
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
