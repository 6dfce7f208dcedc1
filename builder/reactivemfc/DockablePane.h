#pragma once

#include <QDockWidget>
#include <QScrollArea>
#include <QToolBar>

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
};

/// A row of commands.
class CToolBar : public QToolBar {
 public:
  struct Settings {
    bool IsPlain = false;  // inside a pane: no handle, no border; the Tab key reaches its buttons
  };
  /// Null stands for a separator. The actions stay the caller's.
  CToolBar(const QString& title, const QList<QAction*>& actions, const Settings& settings);
  CToolBar(const QString& title, const QList<QAction*>& actions) : CToolBar(title, actions, Settings()) {}
};

/// The inside of a document window. Scrolls when the window is smaller than its layout: `CForm form(this, State());`
class CView : public QScrollArea {
 public:
  CView();
};

/// What may be laid out in a window: for panes and views their inside, else the window itself.
QWidget* GetInside(QWidget* window);

}  // namespace ReactiveMFC
