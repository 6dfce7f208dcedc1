#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QTest>
#include <QTimer>
#include <QWindow>
#include <functional>
#include <vector>

#include "tests/support/GuiApplication.h"

/// Call it first in every test that makes a window.
inline void EnsureWidgetApplication() { EnsureApplication<QApplication>(); }

/// Base of tests whose members are windows.
class WidgetTest : public ::testing::Test {
 protected:
  WidgetTest() { EnsureWidgetApplication(); }
};

/// The first base of a fixture whose other base would make an application without widgets.
struct SWidgets {
  SWidgets() { EnsureWidgetApplication(); }
};

/// Shows a window and gives it the keyboard.
inline void ShowActive(QWidget& window) {
  window.show();
  window.activateWindow();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
}

/// The window's parts of this class. `findChildren` knows only classes with Q_OBJECT.
template <class T>
std::vector<T*> FindAll(const QWidget& window) {
  std::vector<T*> found;
  for (QWidget* const part : window.findChildren<QWidget*>()) {
    if (auto* const match = dynamic_cast<T*>(part)) found.push_back(match);
  }
  return found;
}

/// Runs the program until something is done, or for so long. `QTest::qWaitFor` leaves the idle work out.
inline void RunLoop(int milliseconds, const std::function<bool()>& isDone) {
  QEventLoop loop;
  QTimer poll;
  QElapsedTimer time;
  time.start();
  QObject::connect(&poll, &QTimer::timeout, [&] {
    if (isDone() || time.elapsed() > milliseconds) loop.quit();
  });
  poll.start(1);
  loop.exec();
}

/// The control that says this, or that stands under this caption (without its colon); null when there is none.
template <class T>
T* Find(const QWidget& window, const QString& text) {
  for (T* const control : FindAll<T>(window)) {
    if (control->accessibleName() == text || control->property("text") == text) return control;
  }
  return nullptr;
}

/// As the window system hands them over: to the window that has the keyboard. The pause before each is in
/// milliseconds.
inline void TypeKeys(const QString& keys, int pause = 0) {
  for (const QChar key : keys) {
    if (pause > 0) QTest::qWait(pause);
    if (QWindow* const window = QGuiApplication::focusWindow()) QTest::keyClick(window, key.toLatin1());
  }
}

/// The same for one press at a time of its own, in milliseconds.
inline void PressKeyAt(quint64 time, Qt::Key key, const QString& text, bool isRepeat = false) {
  for (const auto type : {QEvent::ShortcutOverride, QEvent::KeyPress}) {
    QKeyEvent press(type, key, {}, text, isRepeat);
    press.setTimestamp(time);
    QSpontaneKeyEvent::setSpontaneous(&press);
    qApp->notify(QGuiApplication::focusWindow(), &press);
  }
}

/// As the window system hands it over.
inline void ClickIn(const QWidget& control) {
  const QWidget& window = *control.window();
  QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, control.mapTo(&window, control.rect().center()));
}

/// Types over what stands in the field.
inline void Retype(QWidget* field, const QString& text) {
  field->setFocus();
  QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
  QTest::keyClick(field, Qt::Key_Backspace);
  QTest::keyClicks(field, text);
}
