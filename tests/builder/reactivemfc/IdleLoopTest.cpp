#include "builder/reactivemfc/IdleLoop.h"

#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QSpinBox>
#include <QTabBar>
#include <QTabWidget>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>
#include <QWindow>
#include <stdexcept>
#include <thread>

#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/BarcodeReader.h"
#include "builder/reactivemfc/FileDialogs.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/reactivemfc/PropertySheet.h"
#include "tests/support/WidgetApplication.h"

using namespace ReactiveMFC;

namespace {

class CCounter : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateAtom<int> Count{this};
};

class IdleLoopTest : public WidgetTest {
 protected:
  ~IdleLoopTest() override {
    SetIdleWork(nullptr);
    SetOperator(nullptr);
  }
};

QDialog* FindModal() { return qobject_cast<QDialog*>(QApplication::activeModalWidget()); }

QDialog* FindProgress() {
  for (QWidget* const window : QApplication::topLevelWidgets()) {
    if (window->isVisible() && window->windowTitle() == "Please wait...") return qobject_cast<QDialog*>(window);
  }
  return nullptr;
}

/// The operator acts under the progress dialog, and then cancels the work.
void DuringLongWork(const std::function<void()>& act) {
  QTimer user;
  user.callOnTimeout([&] {
    auto* const cancel = FindProgress() ? FindProgress()->findChild<QPushButton*>() : nullptr;
    if (!cancel || !cancel->isEnabled()) return;
    user.stop();
    act();
    EXPECT_TRUE(cancel->isEnabled()) << "no key cancels";
    cancel->click();
  });
  user.start(10);
  EXPECT_FALSE(CWindowOperator().RunBusy("Add models", [](CProgress& progress) {
    for (const QDeadlineTimer deadline(30000); !progress.IsCancelled() && !deadline.hasExpired();) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }));
}

/// A window with a tab for each platform, and the focus in the first one's field.
struct STabs {
  QTabWidget frame;
  QLineEdit fields[3];

  STabs() {
    for (QLineEdit& field : fields) frame.addTab(&field, "Platform");
    ShowActive(frame);
    fields[0].setFocus();
  }
  QPoint GetPlace(int tab) const {
    const QTabBar& bar = *frame.tabBar();
    return bar.mapTo(&frame, bar.tabRect(tab).center());
  }
};

/// A window with two text fields in barcode mode.
struct SScannerDesk {
  QWidget frame;
  QLineEdit name, lot, search;
  QVBoxLayout layout{&frame};
  QStringList codes;
  const CBarcodeReader reader{search, [] { return true; }, [this](const QString& code) { codes << code; }};

  SScannerDesk() {
    for (QLineEdit* const field : {&name, &lot, &search}) layout.addWidget(field);
    ShowActive(frame);
    name.setFocus();
  }
  QWindow* GetWindow() const { return frame.windowHandle(); }
  /// The pauses before the keys are in milliseconds.
  void Type(const std::vector<std::pair<quint64, char>>& keys) {
    for (const auto& [pause, key] : keys) {
      PressKeyAt(time_ += pause, key == '\r' ? Qt::Key_Return : key == '\t' ? Qt::Key_Tab : Qt::Key(key), QChar(key));
    }
  }
  /// A while after the last key.
  void ScanOrder() {
    const qsizetype before = codes.size();
    Type({{300, '1'}, {1, '0'}, {1, '1'}, {1, '\r'}});
    RunLoop(1000, [&] { return codes.size() > before; });
  }

 private:
  quint64 time_ = 1'000'000'000;  // long after all that QTest has typed
};

/// Before the next input the program has long work to do.
void LetNextInputWait(const std::function<void()>& act) {
  SetIdleWork([] { return EIdle::Done; },
              [act, isDone = false]() mutable {
                if (!std::exchange(isDone, true)) DuringLongWork(act);
              });
}

}  // namespace

TEST_F(IdleLoopTest, ADispatchFromAnotherThreadWakesTheLoop) {
  CStateManager<CCounter> counter("Test");
  SetIdleWork([&] { return counter.Update() ? EIdle::AtOnce : EIdle::Done; });
  QEventLoop loop;
  const CSubscription end = counter.Subscribe([](const CCounter& c) { return c.Count.Get(); },
                                              [&](const CCounter& c) {
                                                if (c.Count == 7) loop.quit();
                                              });
  std::thread worker([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    counter.DispatchFunction([](CCounter& c) { c.Count = 7; });
  });
  QTimer::singleShot(5000, &loop, [&] { loop.exit(1); });
  EXPECT_EQ(loop.exec(), 0);
  worker.join();
}

TEST_F(IdleLoopTest, WorkComesBackAsSoonAsItAsks) {
  int calls = 0;
  SetIdleWork([&] { return ++calls < 5 ? EIdle::Soon : calls < 1000 ? EIdle::AtOnce : EIdle::Done; });
  QElapsedTimer time;
  time.start();
  RunLoop(5000, [&] { return calls >= 1000; });
  EXPECT_GE(calls, 1000);
}

TEST_F(IdleLoopTest, InputThatWaitedMeetsWhatTheInputBeforeItDid) {
  CStateManager<CCounter> counter("Test");
  std::vector<int> seen;
  QPushButton button;
  QObject::connect(&button, &QPushButton::clicked, [&] {
    seen.push_back(counter->Count);
    counter.DispatchFunction([](CCounter& c) { c.Count = c.Count + 1; });
  });
  button.show();
  SetIdleWork([] { return EIdle::Done; }, [&] { counter.Update(); });
  for (int i = 0; i < 3; ++i) QTest::mouseClick(button.windowHandle(), Qt::LeftButton);
  EXPECT_EQ(seen, (std::vector{0, 1, 2}));
}

TEST_F(IdleLoopTest, AModalSheetUpdatesItsOwnStatesAlone) {
  int mainCalls = 0;
  SetIdleWork([&] {
    ++mainCalls;
    return EIdle::Done;
  });
  CStateSheet<CCounter> sheet("Test", CCounter(), {.Name = "Sheet"});
  QTimer::singleShot(0, [&] {
    mainCalls = 0;
    sheet.Manager().DispatchFunction([](CCounter& c) { c.Count = 1; });
    QTimer::singleShot(30, [&] {
      EXPECT_EQ(sheet.GetEditedState().Count, 1);
      sheet.Manager().DispatchFunction([](CCounter& c) { c.Count = 2; });
      QTimer::singleShot(30, [&] {
        EXPECT_EQ(sheet.GetEditedState().Count, 1) << "not below a message";
        FindModal()->reject();
      });
      KvMessageBoxDialog::Show(&sheet, "Title", "Text");
      sheet.reject();
    });
  });
  EXPECT_FALSE(sheet.DoModal());
  EXPECT_EQ(mainCalls, 0);
}

TEST_F(IdleLoopTest, FailuresBecomeMessages) {
  SetOperator(std::make_unique<CWindowOperator>());
  bool hasFailed = false;
  QString text;
  SetIdleWork([&]() -> EIdle {
    if (std::exchange(hasFailed, true)) return EIdle::Done;
    QTimer::singleShot(0, [&] {
      text = FindModal()->accessibleDescription();
      FindModal()->reject();
    });
    throw std::runtime_error("The disk is full.");
  });
  RunLoop(5000, [&] { return !text.isEmpty(); });
  EXPECT_EQ(text, "The disk is full.");
}

TEST_F(IdleLoopTest, BusyWorkRunsBesideTheWindows) {
  CWindowOperator windows;
  int idleCalls = 0, ticks = 0;
  SetIdleWork([&] {
    ++idleCalls;
    return EIdle::Done;
  });
  QTimer tick;
  QObject::connect(&tick, &QTimer::timeout, [&] { ++ticks; });
  tick.start(10);
  const auto windowThread = std::this_thread::get_id();
  EXPECT_TRUE(windows.RunBusy("Export", [&](CProgress& progress) {
    EXPECT_NE(std::this_thread::get_id(), windowThread);
    progress.SetStep("Writing...", 0.5);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }));
  EXPECT_GT(ticks, 2);
  EXPECT_EQ(idleCalls, 0) << "the work has the state for itself";

  EXPECT_THROW(windows.RunBusy("Export", [](CProgress&) { throw std::runtime_error("full"); }), std::runtime_error);
}

// A scanner ends every code with Enter, whatever window is in front.
TEST_F(IdleLoopTest, EnterDoesNotCancelWork) {
  int cancels = 0;
  CProgressDialog dialog(nullptr, "Export", [&] { ++cancels; });
  dialog.SetRow(0, "Writing...", 0.5);
  ShowActive(dialog);
  QTest::keyClick(dialog.windowHandle(), Qt::Key_Return);
  EXPECT_EQ(cancels, 0);
}

TEST_F(IdleLoopTest, KeysAndClicksIntoTextWaitForTheEndOfLongWork) {
  QWidget frame;
  QLineEdit field(&frame);
  QStringList saved;
  new QShortcut(QKeySequence::Save, &field, [&] { saved << field.text(); });
  ShowActive(frame);
  QWindow* const window = frame.windowHandle();
  QTest::keyClick(window, '4');
  DuringLongWork([&] {
    QTest::mouseClick(window, Qt::LeftButton, {}, {1, field.height() / 2});  // puts the caret before the "4"
    QTest::keyClick(window, '7');
    QTest::keyClick(window, Qt::Key_S, Qt::ControlModifier);
    QTest::keyClick(FindProgress()->windowHandle(), '1');
  });
  ShowActive(frame);             // as a desktop does it that gave the progress window the focus
  QTest::keyClick(window, '2');  // does not overtake the others
  EXPECT_EQ(field.text(), "4");
  EXPECT_TRUE(saved.isEmpty());
  RunLoop(5000, [&] { return field.text().size() == 4; });
  EXPECT_EQ(field.text(), "7124");
  EXPECT_EQ(saved, QStringList{"74"});
}

TEST_F(IdleLoopTest, WaitingKeysReachOnlyWhatTheyWereMeantFor) {
  QWidget frame;
  QLineEdit name, filter;
  QPushButton tab;
  QVBoxLayout layout(&frame);
  for (QWidget* const control : std::initializer_list<QWidget*>{&name, &filter, &tab}) layout.addWidget(control);
  ShowActive(frame);
  name.setText("17");
  name.setFocus();
  QWindow* const window = frame.windowHandle();
  DuringLongWork([&] {
    QTest::mouseClick(window, Qt::LeftButton, {}, tab.geometry().center());
    QTest::mouseClick(FindProgress()->windowHandle(), Qt::LeftButton, {}, {1, 1});  // changes nothing
    QTest::keyClick(window, '8');
    QTest::mouseClick(window, Qt::LeftButton, {}, filter.geometry().center());
    QTest::keyClick(window, '4');
  });
  ShowActive(frame);
  RunLoop(5000, [&] { return !filter.text().isEmpty(); });
  EXPECT_EQ(name.text(), "17");
  EXPECT_EQ(filter.text(), "4");
}

// In lists Delete removes what is selected, and after the work that may be what it has added.
TEST_F(IdleLoopTest, EscapeWaitsForAllAndDeleteForText) {
  QWidget frame;
  QLineEdit text("4711");
  QSpinBox number;
  QTableWidget cells(1, 1);
  QVBoxLayout layout(&frame);
  for (QWidget* const control : std::initializer_list<QWidget*>{&text, &number, &cells}) layout.addWidget(control);
  number.setValue(47);
  cells.setCurrentCell(0, 0);
  int escapes = 0, removals = 0;
  new QShortcut(Qt::Key_Escape, &frame, [&] { ++escapes; });
  new QShortcut(Qt::Key_Delete, &frame, [&] { ++removals; });
  ShowActive(frame);
  for (QWidget* const control : std::initializer_list<QWidget*>{&text, &number, &cells}) {
    control->setFocus();
    QTest::keyClick(control, Qt::Key_Home);
    DuringLongWork([&] {
      for (const auto key : {Qt::Key_Delete, Qt::Key_Escape}) QTest::keyClick(frame.windowHandle(), key);
    });
    ShowActive(frame);
    RunLoop(5000, [&, before = escapes] { return escapes > before; });
  }
  EXPECT_EQ(text.text(), "711");
  EXPECT_EQ(number.value(), 7);
  EXPECT_EQ(escapes, 3);
  EXPECT_EQ(removals, 0);
}

TEST_F(IdleLoopTest, ATabThatIsClickedDuringWorkComesToTheFrontBeforeTheNextKey) {
  STabs tabs;
  auto& [frame, fields] = tabs;
  QWindow* const window = frame.windowHandle();
  DuringLongWork([&] {
    QTest::keyClick(window, '4');
    QTest::mouseClick(window, Qt::LeftButton, {}, tabs.GetPlace(1));
    QTest::keyClick(window, '7');
    frame.tabBar()->moveTab(0, 2);
  });
  ShowActive(frame);
  RunLoop(5000, [&] { return !fields[1].text().isEmpty(); });
  EXPECT_EQ(fields[0].text(), "4");
  EXPECT_EQ(fields[1].text(), "7");
  EXPECT_EQ(frame.currentWidget(), &fields[1]);
}

TEST_F(IdleLoopTest, AClickOnATabNeitherOvertakesKeysNorIsLostToTheWorkThatTheyAskedFor) {
  STabs tabs;
  auto& [frame, fields] = tabs;
  QWindow* const window = frame.windowHandle();
  DuringLongWork([&] {
    for (const char key : {'4', '5'}) QTest::keyClick(window, key);
  });
  SetIdleWork([] { return EIdle::Done; },
              [&] {
                if (fields[0].text().isEmpty() || !fields[1].text().isEmpty()) return;
                DuringLongWork([&] {
                  QTest::mouseRelease(window, Qt::LeftButton, {}, tabs.GetPlace(1));
                  QTest::keyClick(window, '7');
                });
                fields[1].setText("1");
              });
  ShowActive(frame);
  QTest::mousePress(window, Qt::LeftButton, {}, tabs.GetPlace(1));
  RunLoop(5000, [&] { return fields[1].text().size() == 2; });
  EXPECT_EQ(fields[0].text(), "45");
  EXPECT_EQ(fields[1].text(), "17");
}

// The window hears of a double click after the second press, and so after the work that this has to wait for.
TEST_F(IdleLoopTest, ADoubleClickOnATabDoesNotUndoTheClickAfterIt) {
  STabs tabs;
  const QTabWidget& frame = tabs.frame;
  QWindow* const window = frame.windowHandle();
  int calls = 0;
  SetIdleWork([] { return EIdle::Done; },
              [&] {
                if (++calls == 1) return;
                DuringLongWork([&] {
                  QTest::mouseRelease(window, Qt::LeftButton, {}, tabs.GetPlace(1));
                  if (calls == 2) QTest::mouseClick(window, Qt::LeftButton, {}, tabs.GetPlace(0));
                });
              });
  QTest::mouseDClick(window, Qt::LeftButton, {}, tabs.GetPlace(1));
  RunLoop(5000, [&] { return frame.currentIndex() == 0; });
  EXPECT_EQ(calls, 3) << "for two presses and the double click";
  EXPECT_EQ(frame.currentIndex(), 0);
}

// Keys during work and after the click that is refused, and those behind the one that opens a dialog.
TEST_F(IdleLoopTest, CodesOfAScannerWaitWhereOtherKeysAreDropped) {
  QWidget frame;
  QLineEdit name, search;
  QPushButton tab;
  QVBoxLayout layout(&frame);
  for (QWidget* const control : std::initializer_list<QWidget*>{&name, &search, &tab}) layout.addWidget(control);
  QStringList codes;
  const CBarcodeReader reader(search, [] { return true; }, [&](const QString& code) { codes << code; });
  new QShortcut(QKeySequence::New, &frame, [&] { CWindowOperator().Ask(EIcon::Question, "", "", {EAnswer::Yes}); });
  ShowActive(frame);
  ClickIn(name);
  QWindow* const window = frame.windowHandle();
  DuringLongWork([&] {
    TypeKeys("47\r");                      // stays in the text field
    QTest::keyClick(window, Qt::Key_Tab);  // waits, so it has entered nothing yet
    TypeKeys("109\r");
    QTest::mouseClick(window, Qt::LeftButton, {}, tab.geometry().center());
    TypeKeys("110\r");
    QTest::mouseClick(window, Qt::LeftButton, {}, name.geometry().center());
    QTest::keyClick(window, Qt::Key_N, Qt::ControlModifier);
    QTest::mouseClick(window, Qt::LeftButton, {}, tab.geometry().center());
    TypeKeys("111\r");
  });
  ShowActive(frame);
  QTimer user;
  user.callOnTimeout([&] {
    if (!FindModal() || !FindModal()->isActiveWindow()) return;
    user.stop();
    TypeKeys("1");
    QTest::keyPress(FindModal()->windowHandle(), Qt::Key_Shift);
    QTest::keyClick(FindModal()->windowHandle(), 'A', Qt::ShiftModifier);
    QTest::keyRelease(FindModal()->windowHandle(), Qt::Key_Shift);
    TypeKeys("2\r");
    RunLoop(20, [] { return false; });
    EXPECT_TRUE(FindModal()) << "no code answers a question";
    FindModal()->reject();
  });
  user.start(10);
  RunLoop(5000, [&] { return codes.size() == 4; });
  EXPECT_EQ(codes, QStringList({"109", "110", "111", "1A2"}));
  EXPECT_EQ(name.text(), "47");
}

// When a key comes up and goes down again in the same millisecond, the window system calls it held down.
TEST_F(IdleLoopTest, NeitherADoubledDigitNorAltGrCutsACode) {
  QLineEdit search;
  QStringList codes;
  const CBarcodeReader reader(search, [] { return true; }, [&](const QString& code) { codes << code; });
  ShowActive(search);
  quint64 time = 0;
  for (const auto& [key, text, isRepeat] : {std::tuple{Qt::Key_1, "1", false},
                                            {Qt::Key_1, "1", true},
                                            {Qt::Key_AltGr, "", false},
                                            {Qt::Key_BracketLeft, "[", false},
                                            {Qt::Key_Return, "\r", false}}) {
    PressKeyAt(++time, key, text, isRepeat);
  }
  RunLoop(5000, [&] { return !codes.isEmpty(); });
  EXPECT_EQ(codes, QStringList{"11["});
}

// A list of matching names stands before the field from the first letter on.
TEST_F(IdleLoopTest, AFileDialogGetsAllKeys) {
  const QTemporaryDir folder;
  for (const char* const name : {"110.vnb", "111.vnb"}) QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
  QLineEdit search;
  const CBarcodeReader reader(search, [] { return true; }, [](const QString&) {});
  QTimer user;
  user.callOnTimeout([&] {
    if (!FindModal() || !FindModal()->isActiveWindow()) return;
    user.stop();
    TypeKeys("110.vnb\r");
    RunLoop(2000, [] { return !FindModal(); });
    if (FindModal()) FindModal()->reject();
  });
  user.start(10);
  EXPECT_EQ(ShowFileDialog(EFileDialog::Open, nullptr, folder.path(), {}, {}, {}),
            QStringList{folder.filePath("110.vnb")});
}

TEST_F(IdleLoopTest, AQuestionThatComesWithinACodeWaitsForItsEnd) {
  QLineEdit search;
  QStringList codes;
  const CBarcodeReader reader(search, [] { return true; }, [&](const QString& code) { codes << code; });
  ShowActive(search);
  TypeKeys("11");
  QTimer::singleShot(10, [&] {
    for (const char key : {'0', '\r'}) QTest::keyClick(search.windowHandle(), key);
  });
  QTimer::singleShot(100, [] { FindModal()->reject(); });
  CWindowOperator().Ask(EIcon::Question, "", "", {EAnswer::Yes});
  RunLoop(1000, [&] { return !codes.isEmpty(); });
  EXPECT_EQ(codes, QStringList{"110"});
}

TEST_F(IdleLoopTest, TheLetterThatAnswersAQuestionIsNotOverruledByTheNextKey) {
  QLineEdit search;
  const CBarcodeReader reader(search, [] { return true; }, [](const QString&) {});
  for (const char* const keys : {"n\r", "ny"}) {
    QTimer user;
    user.callOnTimeout([&] {
      if (!FindModal() || !FindModal()->isActiveWindow()) return;
      user.stop();
      TypeKeys(keys);
    });
    user.start(10);
    EXPECT_EQ(CWindowOperator().Ask(EIcon::Question, "", "", {EAnswer::Yes, EAnswer::No}), EAnswer::No) << keys;
  }
}

TEST_F(IdleLoopTest, WhatTheReaderHeldBackOvertakesNoKeyAndIsNotOvertaken) {
  SScannerDesk desk;
  desk.name.setText("old");
  DuringLongWork([&] {
    QTest::keyClick(desk.GetWindow(), 'A', Qt::ControlModifier);
    for (const char key : {'4', '7'}) QTest::keyClick(desk.GetWindow(), key);
  });
  ShowActive(desk.frame);
  QTest::keyClick(desk.GetWindow(), Qt::Key_End);  // so a hand has typed them
  RunLoop(1000, [&] { return desk.name.text() == "47"; });
  EXPECT_EQ(desk.name.text(), "47");

  TypeKeys("1");
  LetNextInputWait([&] { QTest::keyClick(desk.GetWindow(), '2'); });
  QTest::keyClick(desk.GetWindow(), Qt::Key_Home);
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return desk.name.text().size() == 4; });
  EXPECT_EQ(desk.name.text(), "2471");
}

TEST_F(IdleLoopTest, ALetterBeforeWhichWorkRunsStaysBeforeTheTabBehindIt) {
  SScannerDesk desk;
  ClickIn(desk.name);
  TypeKeys("4");
  LetNextInputWait([&] { QTest::keyClick(desk.GetWindow(), Qt::Key_Tab); });
  TypeKeys("7");
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return desk.lot.hasFocus(); });
  RunLoop(100, [&] { return !desk.lot.text().isEmpty(); });
  EXPECT_EQ(desk.name.text(), "47");
  EXPECT_EQ(desk.lot.text(), "");
}

TEST_F(IdleLoopTest, ATextFieldThatIsClickedBeforeOrDuringWorkGetsTheNextText) {
  for (const bool isBefore : {true, false}) {
    SScannerDesk desk;
    desk.lot.setText("24941");
    const QPoint place = desk.lot.geometry().center();
    const auto finish = [&] {
      QTest::mouseDClick(desk.GetWindow(), Qt::LeftButton, {}, place);
      QTest::mouseClick(FindProgress()->windowHandle(), Qt::LeftButton, {}, {1, 1});  // changes nothing
      TypeKeys("4711\r");
    };
    if (isBefore) {
      LetNextInputWait([&] {
        QTest::mouseRelease(desk.GetWindow(), Qt::LeftButton, {}, place);
        finish();
      });
      QTest::mousePress(desk.GetWindow(), Qt::LeftButton, {}, place);
    } else {
      DuringLongWork(finish);
    }
    ShowActive(desk.frame);
    RunLoop(1000, [&] { return desk.lot.text() == "4711"; });
    desk.ScanOrder();
    EXPECT_EQ(desk.lot.text(), "4711") << isBefore;
    EXPECT_EQ(desk.codes, QStringList{"101"}) << isBefore;
  }
}

TEST_F(IdleLoopTest, ARefusedClickDropsTheTextBehindItButSaves) {
  SScannerDesk desk;
  int saves = 0;
  new QShortcut(QKeySequence::Save, &desk.frame, [&] { ++saves; });
  const QPoint beside(1, 1);
  LetNextInputWait([&] {
    QTest::mouseRelease(desk.GetWindow(), Qt::LeftButton, {}, beside);
    QTest::keyClick(desk.GetWindow(), '4');
    QTest::keyClick(desk.GetWindow(), 'S', Qt::ControlModifier);
  });
  QTest::mousePress(desk.GetWindow(), Qt::LeftButton, {}, beside);
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return saves > 0; });
  EXPECT_EQ(saves, 1);
  EXPECT_EQ(desk.name.text(), "");
}

TEST_F(IdleLoopTest, KeysBehindARefusedClickGoWhereItWouldHavePutTheCursorOrNowhere) {
  SScannerDesk desk;
  QListWidget rows;
  QToolButton tool;
  tool.setFocusPolicy(Qt::NoFocus);
  for (QWidget* const control : std::initializer_list<QWidget*>{&rows, &tool}) desk.layout.addWidget(control);
  for (const auto& [control, text] : {std::pair<QWidget*, QString>{&rows, ""}, {&tool, "5"}}) {
    desk.name.clear();
    desk.name.setFocus();
    RunLoop(1000, [&] { return rows.y() > 0; });
    DuringLongWork([&] { ClickIn(*control); });
    ShowActive(desk.frame);
    RunIdleWork();
    QTest::keyClick(desk.GetWindow(), '5');
    QTest::keyClick(desk.GetWindow(), Qt::Key_End);  // so a hand has typed it
    RunIdleWork();
    EXPECT_EQ(desk.name.text(), text);
  }
}

TEST_F(IdleLoopTest, KeysBelongWhereTheLastClickWasAndNotAnEarlierOneThatStillWaits) {
  SScannerDesk desk;
  DuringLongWork([&] {
    QTest::keyClick(desk.GetWindow(), Qt::Key_End);
    QTest::mouseClick(desk.GetWindow(), Qt::LeftButton, {}, {1, 1});  // beside the fields
  });
  const QPoint place = desk.lot.geometry().center();
  LetNextInputWait([&] {
    QTest::mouseRelease(desk.GetWindow(), Qt::LeftButton, {}, place);
    for (const char key : {'4', '7', '\r'}) QTest::keyClick(desk.GetWindow(), key);
  });
  QTest::mousePress(desk.GetWindow(), Qt::LeftButton, {}, place);
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return !desk.lot.text().isEmpty() || !desk.codes.isEmpty(); });
  EXPECT_EQ(desk.lot.text(), "47");
  EXPECT_EQ(desk.codes, QStringList());
}

TEST_F(IdleLoopTest, ADoubleClickThatHadToWaitSelectsTheWordAndAThirdClickTheWholeText) {
  SScannerDesk desk;
  desk.lot.setText("Day 597");
  const QPoint place(desk.lot.x() + 12, desk.lot.geometry().center().y());
  DuringLongWork([&] { QTest::mouseDClick(desk.GetWindow(), Qt::LeftButton, {}, place); });
  RunIdleWork();
  EXPECT_EQ(desk.lot.selectedText(), "Day");
  QTest::mouseClick(desk.GetWindow(), Qt::LeftButton, {}, place);
  EXPECT_EQ(desk.lot.selectedText(), "Day 597");
}

// The field's own clock for the third click has run out by then, or starts only then.
TEST_F(IdleLoopTest, WhatIsTheThirdClickIsToldByWhenTheMouseWasClicked) {
  SScannerDesk desk;
  desk.lot.setText("Day 597");
  const QPoint place = desk.lot.geometry().center();
  const auto clickAgain = [&] { QTest::mouseClick(desk.GetWindow(), Qt::LeftButton, {}, place); };
  const auto clickAtOnce = [&] {
    QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
    clickAgain();
  };
  for (const bool isBusy : {false, true}) {
    QTest::mouseDClick(desk.GetWindow(), Qt::LeftButton, {}, place);
    QTest::qWait(2 * QApplication::doubleClickInterval());
    isBusy ? DuringLongWork(clickAtOnce) : clickAtOnce();
    RunIdleWork();
    EXPECT_EQ(desk.lot.selectedText(), "Day 597") << isBusy;
  }
  DuringLongWork([&] {
    QTest::mouseDClick(desk.GetWindow(), Qt::LeftButton, {}, place);
    clickAgain();
  });
  RunIdleWork();
  EXPECT_EQ(desk.lot.selectedText(), "");
}

TEST_F(IdleLoopTest, AClickBehindOneThatHadToWaitIsInTime) {
  SScannerDesk desk;
  QPushButton button;
  int clicks = 0;
  QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
  desk.layout.addWidget(&button);
  RunLoop(1000, [&] { return button.y() > 0; });
  DuringLongWork([&] { ClickIn(desk.lot); });
  ClickIn(button);  // without idle time in between
  EXPECT_EQ(clicks, 1);
}

TEST_F(IdleLoopTest, ARightClickThatHadToWaitOpensNoMenuOverTheClickBehindIt) {
  SScannerDesk desk;
  DuringLongWork([&] {
    QTest::mouseClick(desk.GetWindow(), Qt::RightButton, {}, desk.name.geometry().center());
    ClickIn(desk.lot);
    QTest::keyClick(desk.GetWindow(), '4');
    QTest::keyClick(desk.GetWindow(), Qt::Key_End);  // so a hand has typed it
  });
  ShowActive(desk.frame);
  RunIdleWork();
  EXPECT_EQ(desk.lot.text(), "4");
}

TEST_F(IdleLoopTest, NoButtonStaysDownWhenAQuestionTookTheRelease) {
  SScannerDesk desk;
  const QPoint place = desk.lot.geometry().center();
  SetIdleWork([] { return EIdle::Done; },
              [&, isDone = false]() mutable {
                if (std::exchange(isDone, true)) return;
                QTimer::singleShot(50, [&] {
                  QTest::mouseRelease(desk.GetWindow(), Qt::LeftButton, {}, place);
                  FindModal()->reject();
                });
                CWindowOperator().Ask(EIcon::Question, "", "", {EAnswer::Yes});
              });
  QTest::mousePress(desk.GetWindow(), Qt::LeftButton, {}, place);
  EXPECT_EQ(desk.frame.focusWidget(), &desk.lot);
  EXPECT_EQ(QApplication::mouseButtons(), Qt::NoButton);
}

TEST_F(IdleLoopTest, AClickIntoACellThatHasClosedLeavesTheCursorWhereItIs) {
  SScannerDesk desk;
  QWidget cell;
  QLineEdit field;
  QVBoxLayout layout(&cell);
  layout.addWidget(&field);
  desk.layout.addWidget(&cell);
  RunLoop(1000, [&] { return cell.y() > 0; });
  DuringLongWork([&] {
    ClickIn(field);
    cell.hide();
  });
  ShowActive(desk.frame);
  RunIdleWork();
  EXPECT_TRUE(desk.name.hasFocus());
}

TEST_F(IdleLoopTest, ATextThatIsSelectedWhileWorkRunsIsReplaced) {
  using Step = std::function<void(QWindow*, QPoint begin, QPoint end)>;
  const Step none = [](QWindow*, QPoint, QPoint) {};
  const Step press = [](QWindow* window, QPoint begin, QPoint) {
    QTest::mousePress(window, Qt::LeftButton, {}, begin);
  };
  const Step drag = [](QWindow* window, QPoint, QPoint end) {
    QTest::mouseMove(window, end);
    QTest::mouseRelease(window, Qt::LeftButton, {}, end);
  };
  const Step clickTwice = [](QWindow* window, QPoint begin, QPoint end) {
    QTest::mouseClick(window, Qt::LeftButton, {}, begin);
    QTest::mouseClick(window, Qt::LeftButton, Qt::ShiftModifier, end);
  };
  const struct {
    const char* name;
    Step before, during, after;
  } cases[] = {
      {"by Shift and a click", none, clickTwice, none},
      {"dragged after a press in time", press, drag, none},
      {"dragged in time after a press that waits", none, press, drag},
      {"dragged in time after a press that had to wait", none, press,
       [&](QWindow* window, QPoint begin, QPoint end) {
         RunIdleWork();
         drag(window, begin, end);
       }},
  };
  for (const auto& c : cases) {
    SScannerDesk desk;
    desk.lot.setText("Day 597");
    const QRect field = desk.lot.geometry();
    const QPoint begin(field.left() + 3, field.center().y()), end(field.right() - 3, begin.y());
    c.before(desk.GetWindow(), begin, end);
    DuringLongWork([&] { c.during(desk.GetWindow(), begin, end); });
    ShowActive(desk.frame);
    c.after(desk.GetWindow(), begin, end);
    TypeKeys("47\r");
    RunLoop(1000, [&] { return desk.lot.text() == "47"; });
    EXPECT_EQ(desk.lot.text(), "47") << c.name;
  }
}

// It arrives at the window of the menu, and has no place in the field.
TEST_F(IdleLoopTest, TheReleaseOfARightClickStaysWithTheMenuThatTheClickHasOpened) {
  struct CReleases : QObject {
    bool eventFilter(QObject*, QEvent* event) override {
      if (event->type() == QEvent::MouseButtonRelease) ++count;
      return false;
    }
    int count = 0;
  };
  SScannerDesk desk;
  CReleases releases;
  desk.lot.installEventFilter(&releases);
  QTest::mousePress(desk.GetWindow(), Qt::RightButton, {}, desk.lot.geometry().center());
  const QPointer menu = QApplication::activePopupWidget();
  ASSERT_TRUE(menu);
  DuringLongWork([&] { QTest::mouseRelease(menu->windowHandle(), Qt::RightButton, {}, {1, 1}); });
  RunIdleWork();
  EXPECT_EQ(releases.count, 0);
}

TEST_F(IdleLoopTest, AScanBehindALateClickIntoANumberIsAnOrder) {
  SScannerDesk desk;
  QSpinBox number;
  desk.layout.addWidget(&number);
  RunLoop(1000, [&] { return number.y() > 0; });
  DuringLongWork([&] {
    ClickIn(number);
    TypeKeys("101\r");
  });
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return !desk.codes.isEmpty(); });
  EXPECT_EQ(desk.codes, QStringList{"101"});
  EXPECT_EQ(number.value(), 0);
}

TEST_F(IdleLoopTest, ATabThatASheetHasOvertakenKeepsNoOrderInTheSheet) {
  SScannerDesk desk;
  CDialog sheet({.Caption = "New platform"});
  QLineEdit name;
  QVBoxLayout layout(&sheet);
  layout.addWidget(&name);
  new QShortcut(QKeySequence::New, &desk.frame, [&] { sheet.DoModal(&desk.frame); });
  DuringLongWork([&] {
    QTest::keyClick(desk.GetWindow(), Qt::Key_N, Qt::ControlModifier);
    QTest::keyClick(desk.GetWindow(), Qt::Key_Tab);
  });
  QTimer user;
  user.callOnTimeout([&] {
    if (!FindModal() || !FindModal()->isActiveWindow()) return;
    user.stop();
    TypeKeys("101\r");
    sheet.reject();
  });
  user.start(10);
  ShowActive(desk.frame);
  RunLoop(1000, [&] { return !desk.codes.isEmpty(); });
  EXPECT_EQ(desk.codes, QStringList{"101"});
  EXPECT_EQ(name.text(), "");
}

TEST_F(IdleLoopTest, ATextFieldTakesAWholeTextButNotTheNextOrder) {
  using Desk = SScannerDesk;
  struct SCase {
    const char* name;
    std::function<void(Desk&)> type;
  };
  const SCase cases[] = {
      {"a pause, and then as quick as a scanner",
       [](Desk& desk) {
         ClickIn(desk.lot);
         desk.Type({{110, '4'}, {110, '7'}, {170, '1'}, {65, '2'}, {65, '\r'}});
       }},
      {"the first digit before Tab is up",
       [](Desk& desk) {
         desk.Type({{0, '\t'}, {60, '4'}});
         QTest::keyRelease(desk.GetWindow(), Qt::Key_Tab);
         desk.Type({{60, '7'}, {60, '1'}, {60, '2'}});
       }},
      {"Tab waits for work",
       [](Desk& desk) {
         DuringLongWork([&] { QTest::keyPress(desk.GetWindow(), Qt::Key_Tab); });
         ShowActive(desk.frame);
         desk.Type({{0, '4'}});
         RunLoop(1000, [&] { return desk.lot.hasFocus(); });
         QTest::keyRelease(desk.GetWindow(), Qt::Key_Tab);
         desk.Type({{100, '7'}, {100, '1'}, {100, '2'}});
       }},
      {"pasted by the middle button",
       [](Desk& desk) {
         desk.lot.setText("4712");
         QTest::mouseClick(desk.GetWindow(), Qt::MiddleButton, {}, desk.lot.geometry().center());
       }},
  };
  for (const SCase& c : cases) {
    Desk desk;
    c.type(desk);
    desk.ScanOrder();
    EXPECT_EQ(desk.lot.text(), "4712") << c.name;
    EXPECT_EQ(desk.codes, QStringList{"101"}) << c.name;
  }
}

TEST_F(IdleLoopTest, ATabThatWaitsKeepsNoLaterOrderInItsField) {
  const std::function<void(SScannerDesk&)> nextActs[] = {
      [](SScannerDesk&) { TypeKeys("100\r"); },
      [](SScannerDesk& desk) { QTest::mouseClick(desk.GetWindow(), Qt::LeftButton, {}, {1, 1}); },  // beside the fields
  };
  for (const auto& act : nextActs) {
    SScannerDesk desk;
    DuringLongWork([&] {
      QTest::keyClick(desk.GetWindow(), Qt::Key_Tab);
      act(desk);
    });
    ShowActive(desk.frame);
    RunLoop(1000, [&] { return desk.lot.hasFocus(); });
    desk.ScanOrder();
    EXPECT_EQ(desk.lot.text(), "");
    EXPECT_EQ(desk.codes.value(desk.codes.size() - 1), "101");
  }
}

// The name that a sheet proposes is selected, and the first digit of an order had replaced it.
TEST_F(IdleLoopTest, ACodeLeavesASelectedTextAsItWasWhenAKeyIsHeldUp) {
  SScannerDesk desk;
  desk.name.setText("Monday");
  desk.name.selectAll();
  desk.Type({{0, '1'}});
  RunLoop(1000, [&] { return desk.name.text() == "1"; });
  desk.Type({{110, '0'}, {1, '1'}, {1, '\r'}});
  RunLoop(1000, [&] { return !desk.codes.isEmpty(); });
  EXPECT_EQ(desk.codes, QStringList{"101"});
  EXPECT_EQ(desk.name.selectedText(), "Monday");
}

TEST_F(IdleLoopTest, KeysWaitBehindAQuestionButNotBehindTheDialogThatTheyOpen) {
  QLineEdit field;
  QList<EAnswer> answers;
  const auto ask = [&] { answers << CWindowOperator().Ask(EIcon::Question, "", "", {EAnswer::Yes, EAnswer::No}); };
  new QShortcut(QKeySequence::New, &field, ask);
  ShowActive(field);
  QWindow* const window = field.windowHandle();
  DuringLongWork([&] {
    QTest::keyClick(window, '4');
    QTest::keyClick(window, Qt::Key_N, Qt::ControlModifier);
    QTest::keyClick(window, 'y');
  });
  QTimer user;  // closes a question that has been seen for a round of the loop
  user.callOnTimeout([&, isSeen = false]() mutable {
    if (std::exchange(isSeen, FindModal() != nullptr) && isSeen) FindModal()->done(static_cast<int>(EAnswer::No));
  });
  user.start(10);
  SetIdleWork([] { return EIdle::Done; },
              [&] {
                if (!answers.isEmpty()) return;
                ask();  // about the scan before
                ShowActive(field);
              });
  RunLoop(5000, [&] { return answers.size() == 2; });
  RunLoop(20, [] { return false; });
  EXPECT_EQ(answers, QList({EAnswer::No, EAnswer::No}));
  EXPECT_EQ(field.text(), "4");
}

TEST_F(IdleLoopTest, TheWindowUnderTheProgressDialogCannotBeClosed) {
  QDialog owner;
  ShowActive(owner);
  DuringLongWork([&] {
    QCloseEvent byWindowManager;
    QApplication::sendEvent(owner.windowHandle(), &byWindowManager);
    EXPECT_FALSE(byWindowManager.isAccepted());
  });
  EXPECT_TRUE(owner.isVisible());
}

// Two scans right after each other: the first key of the second starts the work that the first asked for.
TEST_F(IdleLoopTest, TheKeyBeforeWhichWorkRunsStaysTheFirst) {
  QLineEdit field;
  const CBarcodeReader reader(field, [] { return false; }, [](const QString&) {});
  ShowActive(field);
  QWindow* const window = field.windowHandle();
  bool hasWorked = false;
  SetIdleWork([] { return EIdle::Done; },
              [&] {
                if (!std::exchange(hasWorked, true)) DuringLongWork([&] { QTest::keyClick(window, '7'); });
              });
  QTest::keyClick(window, '4');
  ShowActive(field);
  RunLoop(5000, [&] { return field.text().size() == 2; });
  EXPECT_EQ(field.text(), "47");
}

TEST_F(IdleLoopTest, BusyWorkCanBeCancelledAndMayAsk) {
  CWindowOperator windows;
  QTimer user;  // presses Cancel, and Yes when asked
  QObject::connect(&user, &QTimer::timeout, [&] {
    const QDialog* const dialog = FindModal() ? FindModal() : FindProgress();
    if (!dialog) return;
    for (auto* const button : dialog->findChildren<QPushButton*>()) {
      if (button->text() == "&Yes" || (button->text() == "Cancel" && button->isEnabled())) return button->click();
    }
  });
  user.start(10);
  EXPECT_FALSE(windows.RunBusy("Export", [&](CProgress& progress) {
    const EAnswer answer = windows.Ask(EIcon::Question, "File", "Replace it?", {EAnswer::Yes, EAnswer::No});
    EXPECT_EQ(answer, EAnswer::Yes);
    while (!progress.IsCancelled()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }));

  EXPECT_TRUE(windows.RunBusy("Export", [&](CProgress&) {
    std::this_thread::sleep_for(std::chrono::milliseconds(400));
  })) << "work that cannot stop is not cancelled";
  EXPECT_TRUE(windows.RunBusy("Export", [&](CProgress& progress) {
    progress.SetCancelText("Skip Reports");
    for (int i = 0; i < 80; ++i) {
      EXPECT_FALSE(progress.IsCancelled()) << "the operator was offered something else";
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }));
}
