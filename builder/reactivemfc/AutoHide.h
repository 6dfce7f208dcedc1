#pragma once

#include <QMap>
#include <QObject>
#include <map>

class QMainWindow;
class QToolBar;

namespace ReactiveMFC {

class CDockablePane;

/// Lets the panes of a main window hide at its edges. An unpinned pane becomes a button on a strip at the side where it
/// was docked. It opens over the documents when the mouse rests on the button or clicks it, and closes when mouse and
/// focus have left it. Meanwhile the hidden dock widget keeps its place among the others.
class CAutoHide : public QObject {
 public:
  /// The unpinned panes by name, with their widths; at the top and bottom, their heights.
  using CState = QMap<QString, int>;

  /// Belongs to the window.
  explicit CAutoHide(QMainWindow& frame);

  /// Gives the pane its pin. One that cannot be closed gets none.
  void Add(CDockablePane& pane);

  bool IsUnpinned(const CDockablePane& pane) const { return flyouts_.contains(&pane); }
  /// Does nothing with a floating pane.
  void Unpin(CDockablePane& pane);
  void Pin(CDockablePane& pane);
  /// Shows an unpinned pane and gives it the focus.
  void Open(const CDockablePane& pane);

  CState GetState() const;
  /// Pins all panes but these. To be called after `QMainWindow::restoreState`, which knows their sides.
  void SetState(const CState& state);

 private:
  class CFlyout;

  void unpin(CDockablePane& pane, int extent);
  void removeFlyout(const CDockablePane& pane);
  void showStrips();

  QMainWindow& frame_;
  QList<CDockablePane*> panes_;
  std::map<Qt::DockWidgetArea, QToolBar*> strips_;
  std::map<const CDockablePane*, CFlyout*> flyouts_;
};

}  // namespace ReactiveMFC
