#pragma once

#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace ReactiveMFC {

/// Knows a barcode scanner, which types a code and Enter, from a hand by its pace.
///
/// Whatever has the focus, `take` gets the code as soon as no work runs and no dialog is open; so no scan answers a
/// question. But the first text after a click, or Tab, into a text field stays there, unless it is the `search` that
/// the codes are for; and a dialog that asks for a file or `TakesScans` keeps them all. What is typed by hand reaches
/// its control a moment later. The search owns its reader.
class CBarcodeReader : public QObject {
 public:
  CBarcodeReader(QWidget& search, std::function<bool()> isOn, std::function<void(const QString& code)> take);

  /// Whoever filters the program's input calls it: the reader has to see each key when it is typed.
  static void GoFirst();
  static bool IsOn();
  /// Whether a scanner may be in the middle of a code.
  static bool IsReading();

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  struct SKey {
    QPointer<QWindow> window;
    std::shared_ptr<QKeyEvent> event;
  };

  void enter(const QWidget* window, QPoint place);
  void followTab();
  bool onPress(QWindow&, const QKeyEvent&);
  bool onRelease(QWindow&, const QKeyEvent&);
  bool isForText() const;
  void endCode(QWindow&);
  void hold(QWindow&, const QKeyEvent&);
  void forget();
  void release();

  const QWidget& search_;
  const std::function<bool()> isOn_;
  const std::function<void(const QString&)> take_;
  QString code_;                // as far as it has come
  qsizetype releasedSize_ = 0;  // of it, when the next key was long in coming
  QString replacedText_;        // by what was released
  quint64 beginTime_ = 0;
  std::optional<quint64> lastTime_;        // of a character or the Enter of a code
  QPointer<const QWidget> enteredWindow_;  // null when a text has been written since
  QPoint enteredPlace_;
  std::optional<quint64> textTime_;     // of the last key in a text
  QPointer<const QWidget> tabbedFrom_;  // by Tab, until the focus has moved
  std::vector<SKey> held_;              // until it is clear who typed them
  QTimer patience_;
  int looksLeft_ = 0;     // for the next key
  bool isTaken_ = false;  // the key whose press comes next
};

}  // namespace ReactiveMFC
