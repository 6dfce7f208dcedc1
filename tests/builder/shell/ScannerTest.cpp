// A barcode scanner beside an operator who does not look at the screen.

#include <QAbstractSpinBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>

#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/shell/AvailableModelsPane.h"
#include "builder/shell/ChildView.h"
#include "tests/builder/shell/MainFrameFixture.h"
#include "tests/support/Answers.h"
#include "tests/support/Grids.h"

using namespace ReactiveMFC;
using namespace TestGrids;
using VNB::ModelProperties::Orientation::VerticalOffset;

namespace {

// In milliseconds.
constexpr int c_handPause = 90;  // between the keys of quick fingers
constexpr int c_holdUp = 110;    // of a scanner's key by a busy computer
constexpr int c_pauseBetweenScans = 300;
constexpr int c_patience = 20000;

/// Barcode mode with both ears of seven orders, and the program's own messages and idle work. The first order has been
/// scanned.
class ScannerTest : public MainFrameTest {
 protected:
  ScannerTest() {
    State().Modify([&](CVNBState& state) {
      state.Preferences.EnableBarcodeMode = true;
      state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>");
    });
    for (int id = 110; id < 117; ++id) {
      for (const char* const side : {"L", "R"}) MakeModel(Text("Models/%d%s.stl", id, side));
    }
    Create("1");
    SetOperator(std::make_unique<CWindowOperator>());
    SetIdleWork([this] { return State().Update() ? EIdle::AtOnce : window.OnIdle(); }, [] { State().Update(); });
    window.resize(1200, 900);
    ShowActive(window);
    FindAll<CAvailableModelsFilterControl>(window).at(0)->setFocus();
    TypeKeys("110\r");
    Await([] { return GetModels() == "110L 110R"; });
  }
  ~ScannerTest() override { SetIdleWork(nullptr); }

  static void Scan(const QString& code) {
    TypeKeys(code);
    RunLoop(c_pauseBetweenScans, [] { return false; });
  }
  /// Work runs until the button has gone up.
  void ClickLate(const QPointF& place) {
    const QMouseEvent click(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, {});
    PostponeMouse(*window.windowHandle(), click);
    RunIdleWork();
    Settle();
  }
  /// Looks at the state only while no work changes it.
  static void Await(const std::function<bool()>& isDone) {
    RunLoop(c_patience, [&] { return !IsIdlePaused() && isDone(); });
  }
  static std::string GetModels() {
    QStringList names;
    for (const CModel& model : State()->GetActivePlatform()->Models) names << model.Name;
    names.sort();
    return names.join(' ').toStdString();
  }
  static float GetOffset() { return State()->GetActivePlatform()->Models[0].Properties->Get(VerticalOffset); }
};

}  // namespace

TEST_F(ScannerTest, EveryOrderArrivesOnceThoughQuestionsStayOpen) {
  QStringList scans = {"110\r", "111\r", "112\r\r", "113\r"};
  int refusals = 0;
  QTimer user;
  user.callOnTimeout([&] {
    QWidget* const question = QApplication::activeModalWidget();
    if (!question) ShowActive(window);  // otherwise the window manager's part
    if (!scans.isEmpty()) return TypeKeys(scans.takeFirst());
    if (!question) return;
    ++refusals;
    Press(*question, "Cancel");
  });
  user.start(2 * c_handPause);
  Await([&] { return GetModels().ends_with("113R"); });
  EXPECT_EQ(GetModels(), "110L 110R 111L 111R 112L 112R 113L 113R");
  EXPECT_EQ(refusals, 2) << "one for each ear";
}

TEST_F(ScannerTest, ACodeIsSearchedForWhateverHasTheFocus) {
  Raise("Model Properties");
  const float offset = GetOffset();
  const std::function<void()> clicks[] = {
      [&] { ClickValue(window, VerticalOffset); },
      [&] { window.GetActiveView()->setFocus(); },
      [&] { GetList("Models").setFocus(); },
      [&] { GetList("Build Templates").setFocus(); },
      [&] { Find<CComboBoxCtrl>(window, "Printer")->setFocus(); },
  };
  int id = 110;
  for (const auto& click : clicks) {
    click();
    const QString code = QString::number(++id);
    TypeKeys(code + '\r');
    Await([&] { return GetModels().ends_with(code.toStdString() + 'R'); });
    EXPECT_TRUE(GetModels().ends_with(code.toStdString() + 'R')) << code.toStdString();
  }
  EXPECT_EQ(GetOffset(), offset);
}

TEST_F(ScannerTest, ATextFieldKeepsOnlyTheCodeAfterTheClickIntoIt) {
  ClickIn(*Find<QLineEdit>(window, "Lot Number"));
  for (const char* const code : {"4711\r", "111\r", "112\r"}) Scan(code);
  EXPECT_EQ(State()->GetActivePlatform()->Material.LotNumber, "4711");
  QTest::keyRelease(window.windowHandle(), Qt::Key_Tab);  // the window manager has taken the press
  QTest::keyClick(window.windowHandle(), Qt::Key_Tab, Qt::ControlModifier);
  Scan("113\r");
  for (const auto key : {Qt::Key_Tab, Qt::Key_Backtab}) QTest::keyClick(window.windowHandle(), key);
  Scan("4712\r");

  CDialog sheet({.Caption = "New platform"});
  QLineEdit name(&sheet);
  QTimer::singleShot(0, [&] {
    ShowActive(sheet);
    Scan("114\r");
    sheet.reject();
  });
  EXPECT_FALSE(sheet.DoModal(&window)) << "no code confirms it";
  EXPECT_EQ(name.text(), "");
  ShowActive(window);
  Await([] { return GetModels().ends_with("114R"); });
  EXPECT_EQ(GetModels(), "110L 110R 111L 111R 112L 112R 113L 113R 114L 114R");
  EXPECT_EQ(State()->GetActivePlatform()->Material.LotNumber, "4712");
}

TEST_F(ScannerTest, AScanTakesOverWhatHasBeenTypedIntoACell) {
  Raise("Model Properties");
  ClickValue(window, VerticalOffset);
  Scan("7");
  TypeKeys("111\r");
  Await([] { return GetModels().ends_with("111R"); });
  EXPECT_EQ(GetOffset(), 7);
}

TEST_F(ScannerTest, AClickOnATabThatHadToWaitDoesSoToo) {
  Raise("Model Properties");
  Create("2");
  auto& tabs = *window.findChild<QTabWidget*>();
  tabs.setCurrentIndex(0);
  Settle();
  Give(ECommand::SelectAll);
  Type(window, VerticalOffset, "7");
  // Beside its button.
  ClickLate(tabs.tabBar()->mapTo(&window, tabs.tabBar()->tabRect(1).topLeft() + QPoint(9, 9)));
  EXPECT_EQ(GetModels(), "") << "the second platform is in front";
  tabs.setCurrentIndex(0);
  Settle();
  EXPECT_EQ(GetOffset(), 7);
}

TEST_F(ScannerTest, ARefusedClickDoesSoTooAndTakesTheKeyboardAway) {
  Raise("Model Properties");
  Type(window, VerticalOffset, "7");
  const QWidget& view = *window.GetActiveView();
  ClickLate(view.mapTo(&window, view.rect().center()));
  EXPECT_EQ(GetOffset(), 7);
  EXPECT_EQ(window.focusWidget(), nullptr);
}

TEST_F(ScannerTest, ACodeLeavesNothingInACellWhenAKeyIsHeldUp) {
  Raise("Model Properties");
  const float offset = GetOffset();
  ClickValue(window, VerticalOffset);
  quint64 time = 1'000'000'000;  // long after the first order
  PressKeyAt(time, Qt::Key_1, "1");
  const auto* const field = qobject_cast<QAbstractSpinBox*>(window.focusWidget());
  Await([&] { return field->text() == "1"; });
  time += c_holdUp;
  for (const auto& [key, text] : {std::pair{Qt::Key_1, "1"}, {Qt::Key_1, "1"}, {Qt::Key_Return, "\r"}}) {
    PressKeyAt(++time, key, text);
  }
  Await([] { return GetModels().ends_with("111R"); });
  EXPECT_EQ(GetModels(), "110L 110R 111L 111R");
  EXPECT_EQ(GetOffset(), offset);
}

TEST_F(ScannerTest, AHandTypesNumbersAsBefore) {
  Raise("Model Properties");
  for (const auto& [keys, pause, offset] : {std::tuple{"12\r", c_handPause, 12}, {"5\r", 0, 5}}) {
    Give(ECommand::SelectAll);
    ClickValue(window, VerticalOffset);
    TypeKeys(keys, pause);
    Await([&] { return GetOffset() == offset; });
    EXPECT_EQ(GetOffset(), offset);
  }
  EXPECT_EQ(GetModels(), "110L 110R");
}
