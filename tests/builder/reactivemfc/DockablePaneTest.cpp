#include "builder/reactivemfc/DockablePane.h"

#include <gtest/gtest.h>

#include <QContextMenuEvent>
#include <QMainWindow>

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

struct DockablePaneTest : WidgetTest {
  CDockablePane& pane = *new CDockablePane({.Caption = "Models", .Icon = "Ear", .DefaultSize = {200, 150}});
  QMainWindow frame;  // owns the pane

  DockablePaneTest() { frame.addDockWidget(Qt::LeftDockWidgetArea, &pane); }
};

}  // namespace

TEST_F(DockablePaneTest, TheKeyboardReachesTheCommandsOfAPane) {
  QAction refresh("Refresh");
  int calls = 0;
  QObject::connect(&refresh, &QAction::triggered, [&] { ++calls; });
  CFormLayout form(&pane);
  form.Layouter().Add(new CToolBar("Models", {&refresh, nullptr}, {.IsPlain = true}));
  auto* const filter = new CEditCtrl;
  form.Layouter().Add(filter);
  ShowActive(frame);
  filter->setFocus();
  QTest::keyClick(filter, Qt::Key_Tab, Qt::ShiftModifier);
  QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
  EXPECT_EQ(calls, 1);
}

TEST_F(DockablePaneTest, TheMenuOfPanesBelongsToTheirCaptions) {
  ShowActive(frame);
  QContextMenuEvent inside(QContextMenuEvent::Mouse, QPoint(5, 5), pane.widget()->mapToGlobal(QPoint(5, 5)));
  QApplication::sendEvent(pane.widget(), &inside);
  EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(DockablePaneTest, SettingsSayWhatMayBeDone) {
  const CDockablePane fixed({.Caption = "Fixed", .DefaultSize = {80, 60}, .CanClose = false, .CanResize = false});
  EXPECT_FALSE(fixed.features() & QDockWidget::DockWidgetClosable);
  EXPECT_EQ(fixed.widget()->minimumSize(), fixed.widget()->maximumSize());
  EXPECT_TRUE(pane.features() & QDockWidget::DockWidgetClosable);
}
