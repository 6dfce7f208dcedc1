#include "builder/shell/Workspace.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QHeaderView>
#include <QMenu>
#include <QStatusBar>
#include <QToolButton>

#include "builder/reactivemfc/DockablePane.h"
#include "builder/shell/CommandHolder.h"
#include "builder/shell/CustomizeDialog.h"
#include "foundation/base/OptionStore.h"
#include "tests/builder/shell/MainFrameFixture.h"

using namespace ReactiveMFC;
using enum ECommand;

namespace {

struct WorkspaceTest : MainFrameTest {
  static CCommandHolder& GetHolder(CMainFrame& frame, const QString& name) {
    for (const auto& holder : frame.GetCommands().GetHolders()) {
      if (holder->GetName() == name) return *holder;
    }
    throw std::runtime_error("no such menu or tool bar");
  }
  /// What the window really shows; "|" is a separator.
  static std::string GetEntries(const QWidget& menuOrBar) {
    QStringList entries;
    for (const QAction* const action : menuOrBar.actions())
      entries << (action->isSeparator() ? "|" : action->iconText());
    entries.removeAll("");
    return entries.join(',').toStdString();
  }
  static std::string GetEntries(CMainFrame& frame, const QString& name) {
    return GetEntries(GetHolder(frame, name).GetWindow());
  }
  static CDockablePane& GetPane(const CMainFrame& frame, const QString& name) {
    return *static_cast<CDockablePane*>(frame.findChild<QDockWidget*>(name));
  }
  static QAbstractButton& GetButton(const QWidget& parent, const QString& name) {
    for (auto* const button : parent.findChildren<QAbstractButton*>()) {
      if (button->text() == name || button->accessibleName() == name) return *button;
    }
    throw std::runtime_error("no such button");
  }
};

}  // namespace

TEST_F(WorkspaceTest, TheNextStartFindsItAndResetUndoesIt) {
  ShowActive(window);
  window.SaveWorkspace("Default");
  const std::string standard = GetEntries(window, "Toolbar: Standard");
  GetHolder(window, "Toolbar: Standard").SetCommands({SaveAs, None, New});
  GetHolder(window, "Toolbar: View").SetTextLabels(true);
  GetHolder(window, "Context menu: Platform").SetCommands({LayerAbove});
  GetPane(window, "Platform").hide();
  GetButton(GetPane(window, "Build Factory"), "Auto Hide").click();
  Give(StatusBar);
  window.SaveWorkspace("Current");

  CMainFrame next;
  next.ShowAsLast();
  CDockablePane& factory = GetPane(next, "Build Factory");
  EXPECT_EQ(GetEntries(next, "Toolbar: Standard"), "Save As,|,New");
  EXPECT_EQ(GetEntries(next, "Context menu: Platform"), "Layer Above");
  EXPECT_TRUE(GetHolder(next, "Toolbar: View").HasTextLabels());
  EXPECT_TRUE(GetPane(next, "Platform").isHidden() && next.statusBar()->isHidden());
  EXPECT_FALSE(factory.focusProxy()->isVisible());
  GetButton(next, "Build Factory").click();
  EXPECT_TRUE(factory.isHidden() && factory.focusProxy()->isVisible());

  next.LoadWorkspace("Default");
  EXPECT_EQ(GetEntries(next, "Toolbar: Standard"), standard);
  EXPECT_EQ(GetEntries(next, "Context menu: Platform"), "Add Layer,Remove Layer");
  EXPECT_FALSE(GetHolder(next, "Toolbar: View").HasTextLabels());
  EXPECT_FALSE(GetPane(next, "Platform").isHidden() || next.statusBar()->isHidden());
  EXPECT_TRUE(factory.isAncestorOf(factory.focusProxy()) && factory.focusProxy()->isVisible());
}

TEST_F(WorkspaceTest, WithAWrongBitIsNotLoaded) {
  window.SaveWorkspace("Damaged");
  ASSERT_TRUE(SWorkspace::Load("Damaged"));
  const auto store = OptionStore::Open();
  QByteArray stored = store->value("GUI 6.0/Damaged").toByteArray();
  stored[18] = char(stored[18] ^ 64);  // in the arrangement, where Qt would crash
  store->setValue("GUI 6.0/Damaged", stored);
  EXPECT_FALSE(SWorkspace::Load("Damaged"));
  store->remove("GUI 6.0/Damaged Checksum");
  EXPECT_FALSE(SWorkspace::Load("Damaged"));
}

TEST_F(WorkspaceTest, AMenuKeepsItsPlaceholderAndIgnoresWhatIsUnknownOrForeign) {
  CCommandHolder& file = GetHolder(window, "Menu: File");
  file.SetCommands({Exit, ECommand{4711}, Windows, HelpLanguageMenu, Exit, None});
  EXPECT_EQ(file.GetCommands(), (CCommandList{Exit, None, RecentFiles}));

  auto& windows = static_cast<QMenu&>(GetHolder(window, "Menu: Toolbars and Docking Windows").GetWindow());
  Q_EMIT windows.aboutToShow();
  const std::string once = GetEntries(windows);
  EXPECT_TRUE(once.starts_with("Available Models,Platform,")) << once;
  Q_EMIT windows.aboutToShow();
  EXPECT_EQ(GetEntries(windows), once);
}

TEST_F(WorkspaceTest, AKeyWorksWhenItsCommandStandsNowhere) {
  for (const auto& holder : window.GetCommands().GetHolders()) holder->SetCommands({});
  Create("1");
  Settle();
  ShowActive(window);
  QTest::keyClick(&window, Qt::Key_S, Qt::ControlModifier);
  EXPECT_TRUE(QFileInfo::exists(Path("Documents/1.vnb")));
}

TEST_F(WorkspaceTest, TheCustomizeDialogAddsMovesAndRemoves) {
  Give(Customize);
  auto& dialog = static_cast<CCustomizeDialog&>(*window.findChild<QDialog*>());
  EXPECT_FALSE(dialog.isModal());
  CListCtrl &offered = GetList("Commands"), &entries = GetList("Entries");
  const auto press = [&](const char* button) {
    GetButton(dialog, button).click();
    return GetEntries(window, "Toolbar: Standard");
  };
  GetHolder(window, "Toolbar: Standard").SetCommands({New, ECommand::Open, Save});
  Click(offered, "Exit");
  Click(entries, "New");
  EXPECT_EQ(press("&Add"), "New,Exit,Open,Save");
  EXPECT_EQ(press("&Down"), "New,Open,Exit,Save");
  EXPECT_EQ(press("&Separator"), "New,Open,Exit,|,Save");
  Click(offered, "New");
  EXPECT_EQ(press("&Add"), "Open,Exit,|,New,Save") << "it was there already";
  EXPECT_EQ(press("&Remove"), "Open,Exit,|,Save");
  EXPECT_EQ(press("&Down"), "Open,Exit,|,Save") << "the last one is selected";
  EXPECT_EQ(press("&Up"), "Open,Exit,Save,|");
}

TEST_F(WorkspaceTest, AButtonThatIsCheckedAgainReturnsToItsPlace) {
  CCommandHolder& bar = GetHolder(window, "Toolbar: Standard");
  QMenu& menu = *static_cast<QToolButton&>(GetButton(bar.GetWindow(), "Add or Remove Buttons")).menu();
  for (int entry = 0; entry < 7; ++entry) {
    for (const bool isThere : {false, true}) {
      Q_EMIT menu.aboutToShow();
      menu.actions()[entry]->trigger();
      EXPECT_EQ(bar.GetCommands() == bar.GetOriginalCommands(), isThere) << entry;
    }
  }
}

TEST_F(WorkspaceTest, AnUnpinnedPaneOpensAtItsEdgeAndStaysWhileItHasTheFocus) {
  window.resize(1200, 900);
  Create("1");
  Settle();
  ShowActive(window);
  QCursor::setPos(-100, -100);
  CDockablePane& pane = GetPane(window, "Available Models");
  QWidget &content = *pane.widget(), &filter = *pane.focusProxy();
  for (const auto& [side, nearEdge] : {std::pair{Qt::LeftDockWidgetArea, QPoint(60, 450)},
                                       {Qt::RightDockWidgetArea, QPoint(1140, 450)},
                                       {Qt::TopDockWidgetArea, QPoint(600, 160)},
                                       {Qt::BottomDockWidgetArea, QPoint(600, 810)}}) {
    SCOPED_TRACE(side);
    window.addDockWidget(side, &pane);
    QApplication::processEvents();
    GetButton(pane, "Auto Hide").click();
    QApplication::processEvents();
    EXPECT_FALSE(content.isVisible());

    Give(AvailableModelsPane);
    QApplication::processEvents();
    EXPECT_TRUE(content.isAncestorOf(window.childAt(nearEdge)));
    EXPECT_TRUE(filter.hasFocus());
    if (side == Qt::LeftDockWidgetArea) {
      QTest::qWait(600);
      EXPECT_TRUE(content.isVisible());
      GetList("Layers").setFocus();
      EXPECT_TRUE(QTest::qWaitFor([&] { return !content.isVisible(); }));
    }

    GetButton(*content.parentWidget(), "Dock").click();
    EXPECT_TRUE(pane.widget() == &content && content.isVisible());
    EXPECT_EQ(window.dockWidgetArea(&pane), side);
  }
}

TEST_F(WorkspaceTest, PanesKeepTheirShareOfTheWindow) {
  window.resize(1800, 900);
  ShowActive(window);
  CDockablePane& pane = GetPane(window, "Available Models");
  window.resizeDocks({&pane}, {600}, Qt::Horizontal);
  QApplication::processEvents();
  const auto getWidthIn = [&](int width) {
    Settle();
    window.resize(width, 900);
    QApplication::processEvents();
    return pane.width();
  };
  EXPECT_EQ(getWidthIn(1200), 400);
  getWidthIn(301);
  EXPECT_EQ(getWidthIn(1800), 600) << "its least width has not changed its share";
}

TEST_F(WorkspaceTest, ALongNameLeavesTheStateInSight) {
  AddModel(*Create("1"), MakeModel("Models/" + QString(90, 'W') + ".stl"));
  Settle();
  ShowActive(window);
  const CListCtrl& list = GetList("Models");
  EXPECT_EQ(list.header()->length(), list.viewport()->width());
}
