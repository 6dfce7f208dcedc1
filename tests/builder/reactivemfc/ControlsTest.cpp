
#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QAccessible>
#include <QClipboard>
#include <QToolButton>
#include <QToolTip>

#include "builder/framework/Operator.h"
#include "builder/reactivemfc/Binding.h"
#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/ButtonCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/LinkCtrl.h"
#include "builder/reactivemfc/LocaleManager.h"
#include "builder/reactivemfc/MultiLineEditCtrl.h"
#include "builder/reactivemfc/RadioButtonCtrl.h"
#include "builder/reactivemfc/VisualManager.h"
#include "tests/support/Grids.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

enum class EView { Default, Top };

class CThing : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Name{this, "Old"};
  CStateAtom<unsigned> Count{this, 3000000000u};
  CStateAtom<std::set<QString>> Tags{this};
  CStateAtom<QString> Printer{this, "Cara"};
  CStateAtom<EView> View{this, EView::Top};
  CStateAtom<bool> IsOn{this, false};
  CStateAtom<CStateValidation> NameValidation{this};

  void SetName(const QString& name) {
    if (ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) Name = name;
  }
};

/// A page with a control of each kind, in a window of its own.
class ControlsTest : public WidgetTest {
 protected:
  template <class TControl, class... TBinding>
  TControl& Add(TControl* control, TBinding... binding) {
    form_->Add("Caption:", control, binding...);
    thing.Update();
    return *control;
  }

  CStateManager<CThing> thing{"Test"};
  QWidget window;

 private:
  std::unique_ptr<CForm<CThing>> form_ = std::make_unique<CForm<CThing>>(&window, thing);
};

}  // namespace

TEST_F(ControlsTest, EveryKeyIsOneActionAndARefusedTextStays) {
  auto& name = Add(new CEditCtrl, &CThing::Name, &CThing::SetName, &CThing::NameValidation);
  EXPECT_EQ(name.text(), "Old");

  name.selectAll();
  QTest::keyClick(&name, Qt::Key_Delete);
  thing.Update();
  EXPECT_EQ(thing->Name, "Old");
  EXPECT_EQ(name.text(), "") << "the operator sees what he typed";
  EXPECT_EQ(name.GetValidation().Status, CStateValidation::Error);
  EXPECT_EQ(name.palette().color(QPalette::Base), QColor(255, 240, 240));
  EXPECT_EQ(name.accessibleDescription(), "Name is empty.");
  EXPECT_EQ(FindInvalidControl(window), &name);

  QTest::keyClicks(&name, "New");
  thing.Update();
  EXPECT_EQ(thing->Name, "New");
  EXPECT_EQ(FindInvalidControl(window), nullptr);
}

TEST_F(ControlsTest, ErrorsCountUnlessTheControlIsDisabled) {
  auto& name = Add(new CEditCtrl);
  name.SetValidation({CStateValidation::Warning, {}});
  EXPECT_FALSE(FindInvalidControl(window));
  name.SetValidation({CStateValidation::Error, {}});
  name.hide();
  EXPECT_TRUE(FindInvalidControl(window)) << "hidden ones count";
  name.setEnabled(false);
  EXPECT_FALSE(FindInvalidControl(window));
}

TEST_F(ControlsTest, ColorsFollowTheWindow) {
  auto& name = Add(new CEditCtrl({.ReadOnly = true}));
  name.SetValidation({CStateValidation::Error, "Name is empty."});
  ShowActive(window);
  const QPalette light = QApplication::palette();
  QApplication::setPalette(QPalette(Qt::darkGray, Qt::black));
  QApplication::processEvents();
  EXPECT_LT(name.palette().color(QPalette::Base).lightness(), 128);
  EXPECT_EQ(name.palette().color(QPalette::Text), QPalette().color(QPalette::Disabled, QPalette::Text));
  QApplication::setPalette(light);
}

TEST_F(ControlsTest, ProgramsFillWithoutReporting) {
  auto& name = Add(new CEditCtrl, &CThing::Name);
  auto& printer = Add(new CComboBoxCtrl({.Items = {"Cara", "Asiga"}}), &CThing::Printer);
  int edits = 0;
  name.OnEdit([&] { ++edits; });
  printer.OnEdit([&] { ++edits; });
  thing.Modify([](CThing& t) {
    t.Name = "Changed";
    t.Printer = "Asiga";
  });
  thing.Update();
  EXPECT_EQ(name.text(), "Changed");
  EXPECT_EQ(printer.currentText(), "Asiga");
  EXPECT_EQ(edits, 0);
}

TEST_F(ControlsTest, NumbersAndSetsAreShownAsUnderstood) {
  auto& count = Add(new CEditCtrl, &CThing::Count);
  EXPECT_EQ(count.text(), "3000000000");
  count.selectAll();
  QTest::keyClicks(&count, "12x");
  thing.Update();
  EXPECT_EQ(thing->Count, 12u);
  EXPECT_EQ(count.text(), "12x") << "nothing changes under the operator's hands";
  QTest::keyClick(&count, Qt::Key_Return);
  EXPECT_EQ(count.text(), "12");

  for (const bool isFast : {false, true}) {
    thing.Modify([](CThing& t) { t.Tags = std::set<QString>(); });
    auto& tags = Add(new CEditCtrl, &CThing::Tags);
    for (const char key : std::string("soft, Clear")) {
      QTest::keyClick(&tags, key);
      if (!isFast || key == ',') thing.Update();
    }
    thing.Update();
    EXPECT_EQ(thing->Tags, (std::set<QString>{"Clear", "soft"}));
    EXPECT_EQ(tags.text(), "soft, Clear");
    QTest::keyClick(&tags, Qt::Key_Return);
    EXPECT_EQ(tags.text(), "Clear, soft");
  }
}

TEST_F(ControlsTest, TheCaretStaysWhereTheOperatorHasIt) {
  auto& name = Add(new CEditCtrl, &CThing::Name);
  ShowActive(window);
  name.setFocus();
  name.setCursorPosition(1);
  name.SetValue("Other");
  EXPECT_EQ(name.cursorPosition(), 1);
  name.end(false);
  name.SetValue("Much longer");
  EXPECT_EQ(name.cursorPosition(), 11);
}

TEST_F(ControlsTest, ChoicesReturnToWhatTheStateHolds) {
  auto& printer =
      Add(new CComboBoxCtrl({.Items = {"Cara", "Asiga"}}), &CThing::Printer, [](CThing&, const QString&) {});
  TestGrids::Pick(printer, "Asiga");
  ASSERT_EQ(printer.currentText(), "Asiga");
  thing.Update();
  EXPECT_EQ(printer.currentText(), "Cara");

  auto& view = Add(new CComboBoxCtrl({.Items = {"Top Orthographic", "Default"}, .Sorted = true}), &CThing::View);
  EXPECT_EQ(view.currentText(), "Default") << "the second of the items as given, wherever it is shown";
}

TEST_F(ControlsTest, OnlyAChoiceThatIsConfirmedInTheOpenListCounts) {
  auto& printer = Add(new CComboBoxCtrl({.Items = {"Asiga", "Cara", "Rapid"}}), &CThing::Printer);
  const auto getPrinter = [&] {
    QApplication::processEvents();
    thing.Update();
    return thing->Printer.Get();
  };
  ShowActive(window);
  printer.setFocus();
  QWheelEvent notch({}, {}, {}, {0, QWheelEvent::DefaultDeltasPerStep}, {}, {}, Qt::NoScrollPhase, false);
  QApplication::sendEvent(&printer, &notch);
  EXPECT_EQ(getPrinter(), "Cara");
  for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Left, Qt::Key_Right, Qt::Key_Home, Qt::Key_End, Qt::Key_PageUp,
                            Qt::Key_PageDown, Qt::Key_A}) {
    QTest::keyClick(&printer, key);
    EXPECT_EQ(getPrinter(), "Cara") << key;
  }
  for (const auto& [lastKey, chosen] : {std::pair{Qt::Key_Escape, "Cara"}, {Qt::Key_Return, "Rapid"}}) {
    QTest::keyClick(&printer, Qt::Key_Down);
    ASSERT_TRUE(printer.view()->isVisible());
    QTest::keyClick(printer.view(), Qt::Key_Down);
    EXPECT_EQ(getPrinter(), "Cara");
    QTest::keyClick(printer.view(), lastKey);
    EXPECT_EQ(getPrinter(), chosen);
  }
}

TEST_F(ControlsTest, AChoiceWithAnErrorStaysUntilTheStateHoldsAnother) {
  const auto refuse = [](CThing& t, const QString&) { t.SetName({}); };
  auto& printer =
      Add(new CComboBoxCtrl({.Items = {"Asiga", "Cara", "Rapid"}}), &CThing::Printer, refuse, &CThing::NameValidation);
  TestGrids::Pick(printer, "Asiga");
  thing.Update();
  EXPECT_EQ(printer.currentText(), "Asiga") << "what the error is about";
  thing.Modify([](CThing& t) { t.Printer = "Rapid"; });
  thing.Update();
  EXPECT_EQ(printer.currentText(), "Rapid");
}

TEST_F(ControlsTest, AValueThatIsNotInTheListIsShownGreyed) {
  auto& printer = Add(new CComboBoxCtrl, &CThing::Printer);
  QString value = "unchanged";
  EXPECT_FALSE(printer.GetValue(value));
  EXPECT_EQ(value, "unchanged");
  EXPECT_EQ(printer.placeholderText(), "Cara");
  printer.SetItems({"Asiga", "Cara"});
  EXPECT_EQ(printer.currentText(), "Cara");
}

TEST_F(ControlsTest, WhatIsNotThereIsEmptyAndDisabled) {
  auto& name = Add(new CEditCtrl, Via([](auto& thing) { return thing.IsOn ? &thing : nullptr; }, &CThing::Name));
  EXPECT_FALSE(name.isEnabled());
  EXPECT_EQ(name.text(), "");
  thing.Modify([](CThing& t) { t.IsOn = true; });
  thing.Update();
  EXPECT_TRUE(name.isEnabled());
  EXPECT_EQ(name.text(), "Old");

  name.end(false);
  QTest::keyClicks(&name, "er");
  thing.Update();
  EXPECT_EQ(thing->Name, "Older") << "written where it was read";
  QTest::keyClicks(&name, "!");
  thing.Modify([](CThing& t) { t.IsOn = false; });
  thing.Update();
  EXPECT_EQ(thing->Name, "Older!") << "actions keep their order";
}

TEST_F(ControlsTest, RadioButtonsFormGroups) {
  auto& a = Add(new CRadioButtonCtrl("A"));
  auto& b = Add(new CRadioButtonCtrl("B", false));
  auto& other = Add(new CRadioButtonCtrl("Other"));
  QTest::keyClick(&other, Qt::Key_Space);
  QTest::keyClick(&a, Qt::Key_Space);
  QTest::keyClick(&b, Qt::Key_Space);
  EXPECT_TRUE(!a.isChecked() && b.isChecked() && other.isChecked());
  b.SetValue(false);
  EXPECT_FALSE(b.isChecked());
}

TEST_F(ControlsTest, ControlsMayBeDestroyedInTheirOwnCallback) {
  QPointer<CEditCtrl> edit = &Add(new CEditCtrl);
  edit->OnEdit([&] { delete edit; });
  QTest::keyClick(edit, Qt::Key_A);
  EXPECT_FALSE(edit);

  edit = &Add(new CEditCtrl);
  edit->OnEdit([&] { delete edit; });
  QApplication::clipboard()->setText("pasted");
  edit->paste();  // as from the menu, in no event of its own
  QApplication::processEvents();
  EXPECT_FALSE(edit);

  QPointer<CCheckBoxCtrl> check = &Add(new CCheckBoxCtrl("Check"));
  check->OnEdit([&] { delete check; });
  QTest::keyClick(check, Qt::Key_Space);
  EXPECT_FALSE(check);

  QPointer<CComboBoxCtrl> combo = &Add(new CComboBoxCtrl({.Items = {"a", "b"}}));
  combo->OnEdit([&] { delete combo; });
  ShowActive(window);
  combo->showPopup();
  QTest::keyClick(combo->view(), Qt::Key_Down);
  QTest::keyClick(combo->view(), Qt::Key_Return);
  QApplication::processEvents();
  EXPECT_FALSE(combo);

  QPointer<CButtonCtrl> button = new CButtonCtrl("Close", [&] { delete button; });
  Add(button.data());
  QTest::mouseClick(button, Qt::LeftButton);
  EXPECT_FALSE(button);
}

TEST_F(ControlsTest, ExceptionsInCallbacksBecomeMessages) {
  struct COperator : IOperator {
    explicit COperator(QString& text) : text_(text) {}
    EAnswer Ask(EIcon, const QString&, const QString& text, const std::vector<EAnswer>&) override {
      text_ = text;
      return EAnswer::Ok;
    }
    QString& text_;
  };
  QString told;
  SetOperator(std::make_unique<COperator>(told));
  CButtonCtrl button("Fail", [] { throw std::runtime_error("The disk is full."); });
  button.click();
  SetOperator(nullptr);
  EXPECT_EQ(told, "The disk is full.");
}

TEST(BrowseCtrl, OnlyWholeFoldersAreCutOff) {
  struct {
    const char *chosen, *base;
    bool wasRelative;
    const char* expected;
  } const cases[] = {
      {"/data/x/a.stl", "/data/x", true, "a.stl"},           {"/data/x/a.stl", "/data/x/", true, "a.stl"},
      {"/data/xy/a.stl", "/data/x", true, "/data/xy/a.stl"}, {"/data/x/a.stl", "/data/x", false, "/data/x/a.stl"},
      {"/other/a.stl", "/data/x", true, "/other/a.stl"},     {"/data/a.stl", "", true, "/data/a.stl"},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(CBrowseCtrl::MakeFieldText(row.chosen, row.base, row.wasRelative), row.expected) << row.chosen;
  }
}

TEST_F(ControlsTest, TheKeyboardReachesEverythingAndScreenReadersNameIt) {
  const std::vector<QWidget*> controls = {&Add(new CEditCtrl),
                                          &Add(new CEditCtrl({.ReadOnly = true})),
                                          &Add(new CComboBoxCtrl({.Items = {"a"}})),
                                          &Add(new CCheckBoxCtrl("Check")),
                                          &Add(new CRadioButtonCtrl("Radio")),
                                          &Add(new CBrowseCtrl({})),
                                          window.findChild<QToolButton*>(),
                                          &Add(new CMultiLineEditCtrl),
                                          &Add(new CButtonCtrl("Button")),
                                          &Add(new CLinkCtrl("Link", "https://example.com"))};
  ShowActive(window);
  controls.front()->setFocus();
  for (QWidget* const control : controls) {
    EXPECT_EQ(QApplication::focusWidget(), control) << control->metaObject()->className();
    EXPECT_FALSE(QAccessible::queryAccessibleInterface(control)->text(QAccessible::Name).isEmpty())
        << control->metaObject()->className();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
  }
}

TEST(ToolTips, AreNoMarkup) {
  EnsureWidgetApplication();
  QApplication::setStyle(new CVisualManager);
  QToolTip::showText({}, "<b>4711</b>.stl");
  for (const QWidget* const window : QApplication::topLevelWidgets()) {
    if (!window->inherits("QTipLabel")) continue;
    EXPECT_EQ(static_cast<const QLabel*>(window)->textFormat(), Qt::PlainText);
  }
  EXPECT_EQ(QToolTip::text(), "<b>4711</b>.stl");
  QToolTip::hideText();
}

TEST(Links, OnlyPagesAndMailAreOpened) {
  EnsureWidgetApplication();
  for (const char* const url : {"file:///bin/sh", "/bin/sh", "javascript:alert(1)", "ssh://host", "C:\\run.exe", ""}) {
    EXPECT_FALSE(OpenLink(url)) << url;
  }
}
