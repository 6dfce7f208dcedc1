#include "builder/shell/PaneWidths.h"

#include <QDockWidget>
#include <QGuiApplication>
#include <QLayout>
#include <QMainWindow>
#include <QScreen>
#include <algorithm>

namespace {

/// Less would cut the tool bars of the panes; more is not needed by their lists.
constexpr int c_leastWidth = 260, c_mostLeftWidth = 520, c_mostRightWidth = 420;
constexpr double c_leftShare = 0.26, c_rightShare = 0.24;

}  // namespace

int GetDefaultPaneWidth(Qt::DockWidgetArea side) {
  const bool isLeft = side == Qt::LeftDockWidgetArea;
  const int screen = QGuiApplication::primaryScreen()->availableSize().width();
  return std::clamp(qRound(screen * (isLeft ? c_leftShare : c_rightShare)), c_leastWidth,
                    isLeft ? c_mostLeftWidth : c_mostRightWidth);
}

QList<QDockWidget*> CPaneWidths::getSidePanes() const {
  QList<QDockWidget*> panes = frame_.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly);
  panes.removeIf([this](QDockWidget* pane) {
    const bool isAtSide = frame_.dockWidgetArea(pane) & (Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
    const bool isBehindTab = pane->x() < 0;  // Qt moves those out of the window
    return !isAtSide || pane->isHidden() || pane->isFloating() || isBehindTab;
  });
  return panes;
}

void CPaneWidths::Observe() {
  if (!frame_.isVisible()) return;
  for (const QDockWidget* const pane : getSidePanes()) {
    SShare& share = shares_[pane];
    if (share.windowWidth == frame_.width() && share.paneWidth == pane->width()) continue;
    share = {static_cast<double>(pane->width()) / frame_.width(), frame_.width(), pane->width()};
  }
}

void CPaneWidths::Adopt(int windowWidth) {
  frame_.layout()->activate();
  shares_.clear();
  if (windowWidth <= 0) return;
  for (const QDockWidget* const pane : getSidePanes()) {
    shares_[pane].ofWindow = static_cast<double>(pane->width()) / windowWidth;
  }
}

void CPaneWidths::Apply() {
  QList<QDockWidget*> panes = getSidePanes();
  panes.removeIf([this](const QDockWidget* pane) { return !shares_.contains(pane); });
  QList<int> widths;
  for (const QDockWidget* const pane : panes) widths << qRound(shares_[pane].ofWindow * frame_.width());
  frame_.resizeDocks(panes, widths, Qt::Horizontal);
  frame_.layout()->activate();
  for (const QDockWidget* const pane : panes) {
    shares_[pane].windowWidth = frame_.width();
    shares_[pane].paneWidth = pane->width();
  }
}
