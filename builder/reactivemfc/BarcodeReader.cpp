#include "builder/reactivemfc/BarcodeReader.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/ProgressDialog.h"

namespace ReactiveMFC {

namespace {

// In milliseconds from key to key. A scanner is faster on average, but a busy computer may hold up one of its keys.
constexpr quint64 c_scannerPause = 75, c_longestPause = 150;
constexpr quint64 c_textPause = 250;   // of a hand within the text of a field
constexpr int c_shortestCodeSize = 2;  // a hand is as quick with one digit and Enter
constexpr int c_looks = 3;             // within a pause

QPointer<CBarcodeReader>& Reader() {
  static QPointer<CBarcodeReader> reader;
  return reader;
}

bool IsEnter(const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

bool IsCharacter(const QKeyEvent& key) {
  const bool isCommand = key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
  return !isCommand && !key.text().isEmpty() && key.text().front().isPrint();
}

bool IsForCharacter(const QKeyEvent& key) { return key.key() == Qt::Key_Shift || key.key() == Qt::Key_AltGr; }
bool IsTab(const QKeyEvent& key) { return key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab; }

/// What the next letter will replace.
QString GetSelectedText() {
  const QWidget* const receiver = GetKeyReceiver();
  return receiver ? receiver->inputMethodQuery(Qt::ImCurrentSelection).toString() : QString();
}

/// Whether the open dialog asks for what is scanned: a file or a job.
bool IsScanAskedFor() {
  const QWidget* const modal = QApplication::activeModalWidget();
  const auto* const dialog = dynamic_cast<const CDialog*>(modal);
  return qobject_cast<const QFileDialog*>(modal) || (dialog && dialog->TakesScans());
}

}  // namespace

CBarcodeReader::CBarcodeReader(QWidget& search, std::function<bool()> isOn,
                               std::function<void(const QString& code)> take)
    : QObject(&search), search_(search), isOn_(std::move(isOn)), take_(std::move(take)) {
  // When the program was busy, the next keys may have come long ago. Between the looks they get here.
  patience_.setInterval(c_scannerPause / c_looks);
  patience_.callOnTimeout(this, [this] {
    if (IsIdlePaused()) {
      looksLeft_ = c_looks;
    } else if (--looksLeft_ == 0) {
      if (releasedSize_ == 0) replacedText_ = GetSelectedText();
      releasedSize_ = code_.size();
      release();
    }
  });
  EnsureIdleLoop();
  Reader() = this;
  GoFirst();
}

void CBarcodeReader::GoFirst() {
  if (Reader()) qApp->installEventFilter(Reader());
}

bool CBarcodeReader::IsOn() { return Reader() && Reader()->isOn_() && !IsScanAskedFor(); }
bool CBarcodeReader::IsReading() { return Reader() && !Reader()->held_.empty(); }

bool CBarcodeReader::eventFilter(QObject* receiver, QEvent* event) {
  if (!event->spontaneous() || !receiver->isWindowType()) return false;  // it has been here before
  auto& window = static_cast<QWindow&>(*receiver);
  switch (event->type()) {
    case QEvent::ShortcutOverride:  // comes before each press
      isTaken_ = onPress(window, static_cast<QKeyEvent&>(*event));
      if (isTaken_) event->accept();  // so it is no shortcut
      return isTaken_;
    case QEvent::KeyPress:  // others may have come in between, while work ran
      return std::exchange(isTaken_, false);
    case QEvent::KeyRelease:
      return onRelease(window, static_cast<QKeyEvent&>(*event));
    case QEvent::MouseButtonPress: {
      if (window.flags() & Qt::WindowDoesNotAcceptFocus) return false;  // leaves the cursor where it is
      const auto& click = static_cast<const QMouseEvent&>(*event);
      forget();
      enter(QWidget::find(window.winId()), click.position().toPoint());
      if (click.button() == Qt::MiddleButton) textTime_ = click.timestamp();  // pastes one
      return false;
    }
    default:
      return false;
  }
}

/// A text field at this place gets the next text.
void CBarcodeReader::enter(const QWidget* window, QPoint place) {
  enteredWindow_ = window;
  enteredPlace_ = place;
  textTime_.reset();
  tabbedFrom_ = nullptr;
}

/// Tab enters a field once it has moved the focus. It may have switched windows or documents instead, or still wait for
/// work; and a sheet that has opened meanwhile took the focus itself.
void CBarcodeReader::followTab() {
  const QWidget* const control = GetKeyReceiver();
  if (!tabbedFrom_ || !control || control == tabbedFrom_ || control->window() != tabbedFrom_->window()) return;
  enter(control->window(), control->mapTo(control->window(), control->rect().center()));
}

/// Returns whether the key is kept.
bool CBarcodeReader::onPress(QWindow& window, const QKeyEvent& key) {
  if (IsForCharacter(key) && !held_.empty()) return hold(window, key), true;
  followTab();  // quick fingers press the first letter before Tab is up
  const quint64 time = key.timestamp();
  if (lastTime_ && time - *lastTime_ > c_longestPause) forget();
  if (textTime_ && time - *textTime_ > c_textPause) enteredWindow_ = nullptr;
  if (IsEnter(key) && lastTime_) {
    const bool isCode = code_.size() >= c_shortestCodeSize && time - beginTime_ < c_scannerPause * code_.size();
    const bool isSecondEnter = code_.isEmpty();  // some scanners end a code with two
    if (isCode || isSecondEnter) {
      lastTime_ = time;
      endCode(window);
      return true;
    }
  }
  // When a digit comes twice in a millisecond, the second counts as a repeat.
  if (IsCharacter(key) && (!code_.isEmpty() || (!key.isAutoRepeat() && IsOn() && !isForText()))) {
    if (code_.isEmpty()) beginTime_ = time;
    lastTime_ = time;
    code_ += key.text();
    hold(window, key);
    looksLeft_ = c_looks;
    patience_.start();
    return true;
  }
  forget();
  tabbedFrom_ = IsTab(key) ? GetKeyReceiver() : nullptr;
  if (tabbedFrom_ || IsEnter(key)) enteredWindow_ = nullptr;
  if (textTime_ || IsCharacter(key) || key.matches(QKeySequence::Paste)) textTime_ = time;
  return !window.isVisible();  // the letter before this key has answered its question
}

bool CBarcodeReader::onRelease(QWindow& window, const QKeyEvent& key) {
  if (IsTab(key)) followTab();
  if (held_.empty()) return false;
  hold(window, key);
  return true;
}

bool CBarcodeReader::isForText() const {
  const QWidget* const receiver = GetKeyReceiver();
  const bool isText = qobject_cast<const QLineEdit*>(receiver) || qobject_cast<const QPlainTextEdit*>(receiver);
  return isText && receiver != &search_ && receiver->window() == enteredWindow_ &&
         receiver->rect().contains(receiver->mapFrom(enteredWindow_, enteredPlace_));
}

void CBarcodeReader::endCode(QWindow& window) {
  const QString code = std::exchange(code_, {});
  held_.clear();
  tabbedFrom_ = nullptr;  // when Tab still waits, this was the text behind it
  // Before a key that was held up, the others have reached a control, which may be the lot number.
  for (; releasedSize_ > 0; --releasedSize_) hold(window, {QEvent::KeyPress, Qt::Key_Backspace, {}});
  if (!replacedText_.isEmpty()) hold(window, {QEvent::KeyPress, Qt::Key_unknown, {}, replacedText_});
  for (; !replacedText_.isEmpty(); replacedText_.chop(1)) {
    hold(window, {QEvent::KeyPress, Qt::Key_Left, Qt::ShiftModifier});  // selects it again
  }
  release();
  if (code.isEmpty()) return;
  PostponeInput([self = QPointer(this), code] {
    if (self) self->take_(code);
  });
}

void CBarcodeReader::hold(QWindow& window, const QKeyEvent& key) {
  const QEvent::Type type = key.type() == QEvent::KeyRelease ? QEvent::KeyRelease : QEvent::KeyPress;
  held_.push_back({&window, std::make_shared<QKeyEvent>(type, key.key(), key.modifiers(), key.text())});
}

/// What has come so far is no code.
void CBarcodeReader::forget() {
  if (!code_.isEmpty()) textTime_ = lastTime_;
  code_.clear();
  releasedSize_ = 0;
  replacedText_.clear();
  lastTime_.reset();
  release();
}

void CBarcodeReader::release() {
  patience_.stop();
  for (const SKey& key : std::exchange(held_, {})) {
    if (key.window && key.window->isVisible()) QApplication::sendEvent(key.window, key.event.get());
  }
}

}  // namespace ReactiveMFC
