#include <gtest/gtest.h>

#include <QListWidget>
#include <QPushButton>
#include <QTabBar>
#include <QTimer>
#include <QToolTip>

#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

class CThing : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateAtom<QString> Name{this, "Old"};
  CStateAtom<CStateValidation> NameValidation{this};
  void SetName(const QString& name) {
    if (ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) Name = name;
  }
};

struct CNamePage : CPropertyPage {
  explicit CNamePage(CStateManager<CThing>& thing) {
    ++made;
    CForm form(this, thing);
    form.Section("General");
    form.Add("Name:", new CEditCtrl, &CThing::Name, &CThing::SetName, &CThing::NameValidation);
  }
  static inline int made = 0;
};

class CThingSheet : public CStateSheet<CThing> {
 public:
  explicit CThingSheet(const Settings& settings) : CStateSheet("Test", CThing(), settings) {
    AddPage<CNamePage>("First", EHelpTopic::NewPlatform, Manager());
    AddPage<CNamePage>("Second", EHelpTopic::Export, Manager());
  }
};

class SheetTest : public WidgetTest {
 protected:
  SheetTest() { CNamePage::made = 0; }
  static CEditCtrl& Edit(QWidget& window) { return *FindAll<CEditCtrl>(window).at(0); }
};

}  // namespace

// Keys come faster than the idle loop, from scanners and from quick hands.
TEST_F(SheetTest, EnterRightAfterTypingLosesNothing) {
  CThingSheet sheet({.Name = "Thing"});
  QTimer::singleShot(0, [&] {
    Edit(sheet).selectAll();
    QTest::keyClicks(&Edit(sheet), "New");
    QTest::keyClick(&Edit(sheet), Qt::Key_Return);
  });
  EXPECT_TRUE(sheet.DoModal());
  EXPECT_EQ(sheet.GetEditedState().Name, "New");
}

TEST_F(SheetTest, EnterRightAfterAFaultIsRefusedAndRightAfterItsRepairAccepted) {
  CThingSheet sheet({.Name = "Thing"});
  ShowActive(sheet);
  CEditCtrl& name = Edit(sheet);
  name.setFocus();
  name.selectAll();
  QTest::keyClick(&name, Qt::Key_Backspace);
  QTest::keyClick(&name, Qt::Key_Return);
  EXPECT_TRUE(sheet.isVisible());
  EXPECT_EQ(QToolTip::text(), "Name is empty.");
  EXPECT_FALSE(Find<QPushButton>(sheet, "OK")->isEnabled());
  EXPECT_TRUE(name.hasFocus());
  QTest::keyClicks(&name, "x");
  QTest::keyClick(&name, Qt::Key_Return);
  EXPECT_FALSE(sheet.isVisible());
  EXPECT_EQ(sheet.result(), QDialog::Accepted);
  EXPECT_EQ(sheet.GetEditedState().Name, "x");
}

TEST_F(SheetTest, AnInvalidPageCannotBeLeft) {
  for (const auto look : {CPropertySheet::Tabs, CPropertySheet::Icons}) {
    CThingSheet sheet({.Name = "Thing", .Look = look});
    ShowActive(sheet);
    EXPECT_EQ(CNamePage::made, 1) << "pages are made when they are first shown";
    const auto choose = [&](int page) {
      if (look == CPropertySheet::Tabs) sheet.findChild<QTabBar*>()->setCurrentIndex(page);
      if (look == CPropertySheet::Icons) sheet.findChild<QListWidget*>()->setCurrentRow(page);
      QApplication::processEvents();
    };
    Edit(sheet).selectAll();
    QTest::keyClick(&Edit(sheet), Qt::Key_Backspace);
    choose(1);
    EXPECT_EQ(sheet.GetActivePage(), 0);
    EXPECT_EQ(look == CPropertySheet::Tabs ? sheet.findChild<QTabBar*>()->currentIndex()
                                           : sheet.findChild<QListWidget*>()->currentRow(),
              0);
    QTest::keyClicks(&Edit(sheet), "x");
    choose(1);
    EXPECT_EQ(sheet.GetActivePage(), 1);
    EXPECT_EQ(CNamePage::made, 2);
    CNamePage::made = 0;
  }
}

TEST_F(SheetTest, TabGoesFromTheFirstFieldToTheButtons) {
  CThingSheet sheet({.Name = "Thing"});
  ShowActive(sheet);
  EXPECT_TRUE(Edit(sheet).hasFocus());
  sheet.SetActivePage(1);
  sheet.SetActivePage(0);
  Edit(sheet).setFocus();
  for (const char* const text : {"OK", "Cancel", "Help"}) {
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_TRUE(Find<QPushButton>(sheet, text)->hasFocus()) << text;
  }
}

TEST_F(SheetTest, CtrlAndTabTurnThePages) {
  CThingSheet sheet({.Name = "Thing"});
  ShowActive(sheet);
  const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::ControlModifier) {
    QTest::keyClick(sheet.windowHandle(), key, modifiers);
    return sheet.GetActivePage();
  };
  EXPECT_EQ(press(Qt::Key_Tab), 1);
  EXPECT_EQ(press(Qt::Key_PageDown), 0);
  EXPECT_EQ(press(Qt::Key_Backtab, Qt::ControlModifier | Qt::ShiftModifier), 1);
  ASSERT_TRUE(qobject_cast<QLineEdit*>(QApplication::focusWidget())) << "the operator types on";
  Retype(QApplication::focusWidget(), {});
  EXPECT_EQ(press(Qt::Key_PageUp), 1) << "not valid";
}

TEST_F(SheetTest, SheetsOfOneNameShareTheirPage) {
  {
    CThingSheet sheet({.Name = "Remembered", .RememberPage = true});
    sheet.show();
    sheet.SetActivePage(1);
  }
  CThingSheet again({.Name = "Remembered", .RememberPage = true});
  again.show();
  EXPECT_EQ(again.GetActivePage(), 1);
  CThingSheet other({.Name = "Other", .RememberPage = true});
  other.show();
  EXPECT_EQ(other.GetActivePage(), 0);
}

TEST_F(SheetTest, ButtonsAndHelp) {
  EHelpTopic topic = EHelpTopic::Index;
  SetHelp([&](EHelpTopic t) { topic = t; });
  CThingSheet sheet({.Name = "Thing", .OkText = "Create"});
  ShowActive(sheet);
  EXPECT_TRUE(Find<QPushButton>(sheet, "Create") && Find<QPushButton>(sheet, "Cancel") &&
              !Find<QPushButton>(sheet, "Apply"));
  QTest::keyClick(&sheet, Qt::Key_F1);
  EXPECT_EQ(topic, EHelpTopic::NewPlatform);
  QTest::keyClick(&sheet, Qt::Key_Escape);
  EXPECT_FALSE(sheet.isVisible());
  SetHelp(nullptr);
}

TEST_F(SheetTest, SizesFollowTheSettings) {
  for (const auto& [mode, canWiden, canHeighten] : {std::tuple{EResize::None, false, false},
                                                    {EResize::Width, true, false},
                                                    {EResize::Height, false, true},
                                                    {EResize::Both, true, true}}) {
    CThingSheet sheet({.Name = "Thing", .Size = {200, 100}, .ResizeMode = mode});
    sheet.show();
    const QSize first = sheet.size();
    EXPECT_GE(first.width(), MapDialogUnits({200, 100}, sheet).width());
    sheet.resize(first + QSize(50, 50));
    EXPECT_EQ(sheet.size(), first + QSize(canWiden ? 50 : 0, canHeighten ? 50 : 0));
    sheet.resize(10, 10);
    EXPECT_EQ(sheet.size(), first);
  }
}

TEST_F(SheetTest, TheSheetMayGoInACallback) {
  QPointer<CThingSheet> sheet = new CThingSheet({.Name = "Thing"});
  ShowActive(*sheet);
  Edit(*sheet).OnEdit([&] { delete sheet; });
  QTest::keyClick(&Edit(*sheet), Qt::Key_A);
  EXPECT_FALSE(sheet);
}
