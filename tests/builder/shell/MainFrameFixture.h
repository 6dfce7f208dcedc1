#pragma once

#include <QDockWidget>
#include <stdexcept>

#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/MainFrame.h"
#include "foundation/base/Text.h"
#include "tests/builder/documents/DocumentsFixture.h"
#include "tests/support/WidgetApplication.h"

/// The main window with the printer "P" and an operator who agrees to everything.
class MainFrameTest : private SWidgets, public CDocumentsFixture {
 protected:
  MainFrameTest() { Settle(); }
  ~MainFrameTest() override {
    for (CVNBDocument* const document : DocumentTemplate().GetOpenDocuments()) document->Close();
  }

  void Settle() {
    while (State().Update()) {
    }
    window.OnIdle();
  }
  void Give(ECommand command) {
    EXPECT_TRUE(window.GetCommands()[command].isEnabled()) << static_cast<int>(command);
    window.GetCommands()[command].trigger();
    Settle();
  }
  std::vector<ECommand> GetEnabled(const CCommandList& commands) {
    std::vector<ECommand> enabled;
    for (const ECommand command : commands) {
      if (window.GetCommands()[command].isEnabled()) enabled.push_back(command);
    }
    return enabled;
  }
  /// Brings a pane to the front that stands behind others.
  QDockWidget& Raise(const QString& caption) {
    QDockWidget& pane = *window.findChild<QDockWidget*>(caption);
    pane.raise();
    QApplication::processEvents();
    return pane;
  }
  ReactiveMFC::CListCtrl& GetList(const QString& name) {
    for (auto* const list : FindAll<ReactiveMFC::CListCtrl>(window)) {
      if (list->accessibleName() == name) return *list;
    }
    throw std::runtime_error("no such list");
  }

  /// Offers both ears of the orders 1 and 2 to a new platform.
  ReactiveMFC::CListCtrl& OfferModels() {
    for (const char* const name : {"1L", "1R", "2L", "2R"}) MakeModel(Text("Models/%s.stl", name));
    State().Modify([&](CVNBState& state) {
      state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>");
      state.MainGUI.Settings.Modify().Set(VNB::MainGUISettings::AvailableModels::LinkModels, true);
    });
    Create("1");
    Settle();
    return GetList("Available Models");
  }
  static QModelIndexList FindRows(const ReactiveMFC::CListCtrl& list, const QString& text) {
    return list.model()->match(list.model()->index(0, 0), Qt::DisplayRole, text, -1,
                               Qt::MatchExactly | Qt::MatchRecursive);
  }
  void Click(ReactiveMFC::CListCtrl& list, const QString& text, Qt::KeyboardModifiers keys = {}) {
    const QModelIndex row = FindRows(list, text).value(0);
    list.scrollTo(row);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, keys, list.visualRect(row).center());
    Settle();
  }
  static std::string GetSelectedNames(const ReactiveMFC::CListCtrl& list) {
    QStringList names;
    for (const QString& key : list.GetSelection()) names << list.FindRow(key)->Cells[0].Text;
    names.sort();
    return names.join(' ').toStdString();
  }

  CMainFrame window;
};
