#pragma once

#include <QDockWidget>
#include <QScrollArea>
#include <QToolBar>
#include <functional>

class QAbstractButton;
class QMainWindow;

namespace ReactiveMFC {

/// A pane of the main window. Its constructor fills it as it would a page: `CForm form(this, State());`
///
/// Keys that work only while the focus is inside: actions with the context `Qt::WidgetWithChildrenShortcut`, added with
/// `addAction`. `toggleViewAction()` shows and hides the pane.
class CDockablePane : public QDockWidget {
 public:
  struct Settings {
    QString Caption;  // also names the pane in the stored arrangement of the main window
    QString Icon;     // see Icons.h
    QSize DefaultSize;
    bool CanClose = true, CanFloat = true, CanResize = true;
  };
  explicit CDockablePane(const Settings& settings);

  /// Shows a pin in the caption while the pane is docked. See `CAutoHide`.
  void OfferAutoHide(std::function<void()> unpin);

 private:
  void showPin();

  QAbstractButton* pin_;
  std::function<void()> unpin_;
};

/// Gives the tabs of panes that lie behind each other the panes' icons. Qt makes and reuses these tabs unannounced, so
/// this is for idle time.
void ShowIconsInPaneTabs(const QMainWindow& frame);

/// A row of commands.
class CToolBar : public QToolBar {
 public:
  struct Settings {
    bool IsPlain = false;  // inside a pane: no handle, no border; the Tab key reaches its buttons
  };
  /// Null stands for a separator. The actions stay the caller's.
  CToolBar(const QString& title, const QList<QAction*>& actions, const Settings& settings);
  CToolBar(const QString& title, const QList<QAction*>& actions) : CToolBar(title, actions, Settings()) {}

 protected:
  void actionEvent(QActionEvent*) override;

 private:
  const bool isPlain_;
};

/// The inside of a document window. Scrolls when the window is smaller than its layout: `CForm form(this, State());`
class CView : public QScrollArea {
 public:
  CView();
};

/// What may be laid out in a window: for panes and views their inside, else the window itself.
QWidget* GetInside(QWidget* window);

}  // namespace ReactiveMFC
