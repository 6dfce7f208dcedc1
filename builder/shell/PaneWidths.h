#pragma once

#include <QList>
#include <map>

class QDockWidget;
class QMainWindow;

/// The width that a pane at the left or right has at first: a part of the screen's, so that the documents keep half.
int GetDefaultPaneWidth(Qt::DockWidgetArea side);

/// Lets the panes at the left and right keep their share of the main window's width. Qt would keep their widths, and
/// take all that a smaller window lacks from the documents.
class CPaneWidths {
 public:
  explicit CPaneWidths(QMainWindow& frame) : frame_(frame) {}

  /// Learns the shares of the panes that have been sized since the last time. To be called in idle time: when the
  /// window hears of its new size, Qt has squeezed them already.
  void Observe();
  /// Learns all shares from widths that were meant for a window of this width.
  void Adopt(int windowWidth);
  /// Gives the panes their shares of the window as it is now.
  void Apply();

 private:
  /// Kept while nobody else sizes the pane, so that neither rounding nor its least width changes the share.
  struct SShare {
    double ofWindow = 0;
    int windowWidth = 0, paneWidth = 0;  // when it was last seen
  };

  QList<QDockWidget*> getSidePanes() const;

  QMainWindow& frame_;
  std::map<const QDockWidget*, SShare> shares_;
};
