#include "builder/reactivemfc/ListCtrl.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QHeaderView>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

class CModels : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateAtom<std::vector<QString>> Names{this, {"b", "A", "c"}};
  CStateAtom<std::set<QString>> Selected{this};
};

SListContent ListNames(const CModels& models) {
  SListContent content;
  for (const QString& name : models.Names.Get()) content.Rows.push_back({.Key = name, .Cells = {name}});
  return content;
}

/// What stands in the first column, from top to bottom; groups in brackets with what is open in them.
QStringList ReadRows(const CListCtrl& list) {
  QStringList rows;
  for (QModelIndex index = list.model()->index(0, 0); index.isValid(); index = list.indexBelow(index)) {
    rows << (index.model()->rowCount(index) > 0 ? "[" + index.data().toString() + "]" : index.data().toString());
  }
  return rows;
}

SListContent MakeGroups(const QStringList& groups) {
  SListContent content;
  for (qsizetype i = 0; i < groups.size(); ++i) {
    content.Groups.push_back({groups[i], "Folder"});
    content.Rows.push_back({.Key = groups[i] + "1", .Cells = {groups[i] + "1"}, .Group = static_cast<int>(i)});
  }
  return content;
}

class ListCtrlTest : public WidgetTest {
 protected:
  void Click(CListCtrl& list, const QString& key, Qt::KeyboardModifiers keys = {}) {
    const QModelIndexList found =
        list.model()->match(list.model()->index(0, 0), Qt::DisplayRole, key, 1, Qt::MatchExactly | Qt::MatchRecursive);
    ASSERT_FALSE(found.isEmpty()) << key.toStdString();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, keys, list.visualRect(found.front()).center());
  }

  CStateManager<CModels> models{"Test"};
};

}  // namespace

TEST_F(ListCtrlTest, EachRowIsReportedOnceAndOnlyForTheOperator) {
  CListCtrl list({.Columns = {"Name"}, .MultiSelect = true});
  QStringList reports;
  list.Bind(models, &CModels::Names, &ListNames);
  list.BindSelection(models, &CModels::Selected);
  list.OnItemSelected([&](const QString& key, bool isOn) {
    reports << (isOn ? "+" : "-") + key;
    models.DispatchFunction([=](CModels& m) {
      if (isOn) {
        m.Selected.Modify().insert(key);
      } else {
        m.Selected.Modify().erase(key);
      }
    });
  });
  ShowActive(list);
  models.Update();
  EXPECT_EQ(ReadRows(list), (QStringList{"A", "b", "c"}));

  Click(list, "A");
  Click(list, "c", Qt::ShiftModifier);
  EXPECT_EQ(reports, (QStringList{"+A", "+b", "+c"}));
  models.Update();
  Click(list, "b");
  models.Update();
  EXPECT_EQ(models->Selected, (std::set<QString>{"b"}));

  reports.clear();
  models.Modify([](CModels& m) { m.Selected = std::set<QString>{"c", "d"}; });
  models.Update();
  models.Modify([](CModels& m) { m.Names = std::vector<QString>{"d", "c", "b"}; });
  models.Update();
  EXPECT_EQ(list.GetSelection(), (std::set<QString>{"c", "d"})) << "also what came later";
  EXPECT_EQ(reports, QStringList());
}

TEST_F(ListCtrlTest, TheSelectionReturnsToWhatTheStateHolds) {
  CListCtrl list({.Columns = {"Name"}});
  list.Bind(models, &CModels::Names, &ListNames);
  list.BindSelection(models, [](const CModels&) { return std::set<QString>{"A"}; });
  ShowActive(list);
  models.Update();
  Click(list, "c");
  EXPECT_EQ(list.GetSelectedKey(), "c");
  models.Update();
  EXPECT_EQ(list.GetSelectedKey(), "A");
}

TEST_F(ListCtrlTest, GroupsStayCollapsedByName) {
  CListCtrl list({.Columns = {"Name"}});
  list.SetContent(MakeGroups({"one", "two"}));
  list.show();
  list.collapse(list.model()->index(1, 0));
  EXPECT_EQ(ReadRows(list), (QStringList{"[one]", "one1", "[two]"}));
  list.SetContent(MakeGroups({"new", "one", "two"}));
  EXPECT_EQ(ReadRows(list), (QStringList{"[new]", "new1", "[one]", "one1", "[two]"}));

  SListContent fixed = MakeGroups({"fixed"});
  fixed.Groups[0].IsCollapsible = false;
  list.SetContent(fixed);
  list.collapse(list.model()->index(0, 0));
  EXPECT_EQ(ReadRows(list), (QStringList{"[fixed]", "fixed1"}));
}

TEST_F(ListCtrlTest, AGroupStaysCollapsedAroundTheRowWithTheFocus) {
  CListCtrl list({.Columns = {"Name"}});
  list.SetContent(MakeGroups({"one", "two"}));
  ShowActive(list);
  Click(list, "one1");
  list.collapse(list.model()->index(0, 0));
  list.SetContent(MakeGroups({"one", "two"}));
  EXPECT_EQ(ReadRows(list), (QStringList{"[one]", "[two]", "two1"}));
  list.SetSelection({});
  list.FocusFirstOrLastItem(true);
  EXPECT_EQ(list.GetSelectedKey(), "two1") << "the first that the operator sees";
}

TEST_F(ListCtrlTest, ArrowKeysGoPastTheHeadingsOfGroups) {
  for (const bool isMultiSelect : {false, true}) {
    CListCtrl list({.Columns = {"Name"}, .MultiSelect = isMultiSelect});
    list.SetContent(MakeGroups({"a", "b", "c"}));
    ShowActive(list);
    const auto press = [&](Qt::Key key, int count) {
      for (int i = 0; i < count; ++i) QTest::keyClick(&list, key);
      return list.GetSelectedKey();
    };
    EXPECT_EQ(press(Qt::Key_Down, 1), "a1");
    EXPECT_EQ(press(Qt::Key_Down, 2), "b1");
    EXPECT_EQ(press(Qt::Key_Down, 2), "c1");
    EXPECT_EQ(press(Qt::Key_Up, 2), "b1");

    press(Qt::Key_Up, 1);
    list.SetContent(MakeGroups({"new", "a", "b", "c"}));
    EXPECT_EQ(press(Qt::Key_Down, 1), "b1") << "the heading keeps the focus in new content";
  }
}

TEST_F(ListCtrlTest, ArrowKeysGoPastAHeadingThoughTheStateKeepsItsSelection) {
  CListCtrl list({.Columns = {"Name"}});
  list.SetContent(MakeGroups({"a", "b"}));
  list.BindSelection(models, &CModels::Selected);
  list.OnItemSelected([&](const QString& key, bool isOn) {
    if (isOn) models.DispatchFunction([=](CModels& m) { m.Selected = std::set{key}; });
  });
  ShowActive(list);
  for (int i = 0; i < 3; ++i) {
    models.Update();
    QTest::keyClick(&list, Qt::Key_Down);
  }
  EXPECT_EQ(list.GetSelectedKey(), "b1");
}

TEST_F(ListCtrlTest, KeysGoOnFromTheRowThatTheProgramSelected) {
  CListCtrl list({.Columns = {"Name"}});
  list.SetContent(ListNames(models.GetRootState()));
  ShowActive(list);
  Click(list, "A");
  list.SetSelection({"c"});
  QTest::keyClick(&list, Qt::Key_Up);
  EXPECT_EQ(list.GetSelectedKey(), "b");
}

TEST_F(ListCtrlTest, ARowThatComesBackIsNoSecondChoice) {
  CListCtrl list({.Columns = {"Name"}});
  const SListContent all = ListNames(models.GetRootState());
  list.SetContent(all);
  ShowActive(list);
  Click(list, "b");
  list.SetContent({.Rows = {all.Rows[1], all.Rows[2]}});
  Click(list, "c");
  list.SetContent(all);
  EXPECT_EQ(list.GetSelection(), std::set<QString>{"c"}) << "Delete would take the wrong one";
}

TEST_F(ListCtrlTest, SortingKeepsGroupsAndTheLastRowInTheirPlace) {
  CListCtrl list({.Columns = {"Name", "Count"}});
  SListContent content;
  content.Groups = {{"Z", {}}, {"A", {}}};
  const auto add = [&](const QString& name, int count, int group) {
    content.Rows.push_back({.Key = name, .Cells = {name, {QString::number(count), {}, count}}, .Group = group});
  };
  add("b", 10, 0);
  add("a", 9, 0);
  add("C", 9, 0);
  add("d", 1, 1);
  content.Rows.push_back({.Key = "...", .Cells = {"..."}, .Group = 0, .IsLast = true});
  list.SetContent(content);
  list.show();
  EXPECT_EQ(ReadRows(list), (QStringList{"[Z]", "a", "b", "C", "...", "[A]", "d"}));
  list.SetSelection({"b"});
  list.sortByColumn(1, Qt::DescendingOrder);
  EXPECT_EQ(ReadRows(list), (QStringList{"[Z]", "b", "C", "a", "...", "[A]", "d"})) << "10 before 9, then by name";
  EXPECT_EQ(list.selectionModel()->selectedRows().value(0).data(), "b");
}

// Minutes, if Qt's table of selected rows degenerates.
TEST_F(ListCtrlTest, TenThousandSelectedRowsCanBeSorted) {
  CListCtrl list({.Columns = {"Name", "Path"}, .MultiSelect = true});
  SListContent content{.Groups = std::vector<SListGroup>(10)};
  for (int i = 0; i < 10'000; ++i) {
    const QString key = QString::number(i);
    content.Rows.push_back({.Key = key, .Cells = {key, {key, {}, -i}}, .Group = i % 10});
  }
  list.SetContent(content);
  list.selectAll();
  list.sortByColumn(1, Qt::AscendingOrder);
  EXPECT_EQ(list.selectionModel()->selectedRows().size(), 10'000);
  EXPECT_EQ(ReadRows(list).value(1), "9990");
}

TEST_F(ListCtrlTest, RefillingKeepsPlaceAndOwnWidths) {
  CListCtrl list({.Columns = {"Name", "Path"}});
  SListContent content;
  for (int i = 0; i < 500; ++i)
    content.Rows.push_back({.Key = QString::number(i), .Cells = {QString::number(i), "path"}});
  list.SetContent(content);
  list.resize(300, 200);
  ShowActive(list);
  list.verticalScrollBar()->setValue(900);
  content.Rows[7].Cells[1] = "another path that is much longer than all others";
  list.SetContent(content);
  EXPECT_EQ(list.verticalScrollBar()->value(), 900);
  EXPECT_GT(list.columnWidth(1), 200) << "fits the content";
}

TEST_F(ListCtrlTest, AListThatIsCutOffOpensAtItsBeginning) {
  CListCtrl list({.Columns = {"Name"}});
  list.resize(300, 200);
  SListContent content;
  for (int i = 0; i < 100; ++i) content.Rows.push_back({.Key = QString::number(i), .Cells = {QString::number(i)}});
  content.Rows.push_back({.Cells = {"..."}, .IsLast = true});
  list.SetContent(content);
  ShowActive(list);
  EXPECT_NE(list.currentIndex().data().toString(), "...");
  EXPECT_EQ(list.verticalScrollBar()->value(), 0);
}

TEST_F(ListCtrlTest, CellsOfferChoicesByKeyboardToo) {
  CListCtrl list({.Columns = {"Name", "Printer", "Material"}});
  list.SetContent(
      {.Rows = {{.Key = "t",
                 .Cells = {"Template", {"Cara", {}, {}, {"Asiga", "Cara"}}, {"Rose", {}, {}, {"Rose", "White"}}}}}});
  QStringList edits;
  list.OnSubItemEdited([&](const QString& key, int column, const QString& text) {
    edits << QString("%1 %2 %3").arg(key).arg(column).arg(text);
  });
  list.resize(400, 200);
  ShowActive(list);
  list.FocusFirstOrLastItem(true);
  for (const auto& [key, expected] : {std::pair{Qt::Key_Up, "t 1 Asiga"}, std::pair{Qt::Key_Down, "t 2 White"}}) {
    edits.clear();
    QTest::keyClick(&list, Qt::Key_F2);
    QApplication::processEvents();
    auto* const box = list.findChild<QComboBox*>();
    ASSERT_TRUE(box);
    QTest::keyClick(static_cast<QWidget*>(box->view()), key);
    QTest::keyClick(static_cast<QWidget*>(box->view()), Qt::Key_Return);
    QApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(edits, QStringList{expected});
    EXPECT_FALSE(list.findChild<QComboBox*>());
  }
  QTest::keyClick(&list, Qt::Key_F2);
  QApplication::processEvents();
  QTest::keyClick(static_cast<QWidget*>(list.findChild<QComboBox*>()->view()), Qt::Key_Escape);
  QApplication::processEvents();
  EXPECT_EQ(edits.size(), 1) << "nothing was chosen";
}

TEST_F(ListCtrlTest, AListMayGoInItsOwnCallback) {
  QPointer<CListCtrl> list = new CListCtrl({.Columns = {"Name"}, .MultiSelect = true});
  list->SetContent(ListNames(models.GetRootState()));
  int calls = 0;
  list->OnItemSelected([&](const QString&, bool) {
    ++calls;
    delete list;
  });
  ShowActive(*list);
  QTest::keyClick(list.data(), Qt::Key_A, Qt::ControlModifier);
  EXPECT_FALSE(list);
  EXPECT_EQ(calls, 1);

  list = new CListCtrl({.Columns = {"Name"}});
  list->SetContent(ListNames(models.GetRootState()));
  list->OnItemActivated([&](const QString&) { delete list; });
  ShowActive(*list);
  QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(0, 0)).center());
  EXPECT_FALSE(list);
}

TEST_F(ListCtrlTest, AnEmptyListLeavesTheFocus) {
  QWidget window;
  auto* const edit = new CEditCtrl;
  auto* const list = new CListCtrl({.Columns = {"Name"}});
  edit->setParent(&window);
  list->setParent(&window);
  ShowActive(window);
  edit->setFocus();
  list->FocusFirstOrLastItem(true);
  EXPECT_TRUE(edit->hasFocus());
  list->SetContent(ListNames(models.GetRootState()));
  list->FocusFirstOrLastItem(false);
  EXPECT_TRUE(list->hasFocus());
  EXPECT_EQ(list->GetSelectedKey(), "c");
}

TEST_F(ListCtrlTest, ScreenReadersHearTheHeading) {
  QWidget page;
  CFormLayout form(&page);
  auto* const items = new CItemListCtrl({.Columns = {"Name"}}, {});
  form.Section("Printers");
  form.Add(items);
  EXPECT_EQ(items->List().accessibleName(), "Printers");
}

TEST_F(ListCtrlTest, NewEditDelete) {
  QStringList calls;
  CItemListCtrl items({.Columns = {"Name"}}, {.New = [&] { calls << "new"; },
                                              .Edit = [&](const QString& key) { calls << "edit " + key; },
                                              .Delete = [&](const QString& key) { calls << "delete " + key; },
                                              .CanDelete = [](const QString& key) { return key != "A"; }});
  items.List().Bind(models, &CModels::Names, &ListNames);
  models.Update();
  ShowActive(items);
  const auto buttons = items.findChildren<QPushButton*>();
  EXPECT_TRUE(buttons[0]->isEnabled() && !buttons[1]->isEnabled() && !buttons[2]->isEnabled());

  items.setFocus();
  QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
  QApplication::sendEvent(&items.List(), &enter);
  EXPECT_FALSE(enter.isAccepted()) << "nothing is selected: it is for the default button";
  QTest::keyClick(&items.List(), Qt::Key_Down);
  ASSERT_EQ(items.List().GetSelectedKey(), "A");
  EXPECT_TRUE(buttons[1]->isEnabled() && !buttons[2]->isEnabled());
  QTest::keyClick(&items.List(), Qt::Key_Delete);
  QTest::keyClick(&items.List(), Qt::Key_Return);
  QTest::keyClick(&items.List(), Qt::Key_Down);
  QTest::keyClick(&items.List(), Qt::Key_Delete);
  EXPECT_EQ(calls, (QStringList{"edit A", "delete b"}));

  models.Modify([](CModels& m) { m.Names = std::vector<QString>{}; });
  models.Update();
  EXPECT_FALSE(buttons[1]->isEnabled());
}
