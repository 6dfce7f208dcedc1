#include "builder/reactivemfc/IdleLoop.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>
#include <QWindow>
#include <limits>
#include <list>
#include <memory>

#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

namespace {

struct SInput {
  std::function<void()> deliver;
  bool isKey = false;
};

/// A click, until its turn is over.
struct SClick {
  std::function<void()> deliver;
  bool isRefused = false;
  QPointer<QLineEdit> field = {};  // that it enters
};

struct SIdleLoop {
  std::function<EIdle()> work;
  std::function<EIdle()> catchUp;
  bool isWorking = false;
  int pauses = 0;
  QTimer* timer = nullptr;
  std::list<SInput> postponedInput;
  std::weak_ptr<const SClick> lastClick;  // decides where keys belong while it waits
  QPointer<QLineEdit> pressedField;       // by the last click, whether it had to wait or not
  bool isPressedLate = false;             // so Qt does not know that what the mouse does next is for this field
  quint64 doubleClickTime = 0;
  QPoint doubleClickPlace;
  bool isDelivering = false;
};

SIdleLoop& Loop() {
  static SIdleLoop loop;
  return loop;
}

EIdle RunMainWork(const std::function<EIdle()>& work) {
  if (!work || Loop().isWorking) return EIdle::Done;  // an action of it asks the operator
  Loop().isWorking = true;
  EIdle next = EIdle::Done;
  RunGuarded([&] { next = work(); });
  Loop().isWorking = false;
  return next;
}

EIdle RunWork(const std::function<EIdle()>& mainWork) {
  if (Loop().pauses > 0) return EIdle::Done;
  QWidget* const modal = QApplication::activeModalWidget();
  if (!modal) return RunMainWork(mainWork);
  EIdle next = EIdle::Done;
  if (auto* const dialog = dynamic_cast<CDialog*>(modal)) {
    RunGuarded([&] { next = dialog->UpdateNow() ? EIdle::AtOnce : EIdle::Done; });
  }
  return next;
}

void DeliverPostponedInput(size_t count = std::numeric_limits<size_t>::max()) {
  if (Loop().pauses > 0 || Loop().isWorking) return;
  std::list<SInput>& input = Loop().postponedInput;
  // A key has opened this dialog. Those behind it were not meant for the window, and answer nothing unseen.
  if (Loop().isDelivering && QApplication::activeModalWidget()) std::erase_if(input, std::mem_fn(&SInput::isKey));
  for (; count > 0 && !input.empty() && !QApplication::activeModalWidget(); --count) {
    const std::function<void()> deliver = std::move(input.front().deliver);
    input.pop_front();
    const QScopedValueRollback delivering(Loop().isDelivering, true);
    deliver();
    QAbstractEventDispatcher::instance()->wakeUp();  // for what the key brings about
  }
}

void OnIdle() {
  switch (RunWork(Loop().work)) {
    case EIdle::Done:
      break;
    case EIdle::Soon:
      if (!Loop().timer->isActive()) Loop().timer->start(10);
      break;
    case EIdle::AtOnce:
      QAbstractEventDispatcher::instance()->wakeUp();
      break;
  }
  DeliverPostponedInput();
}

/// Whether the key edits a text where it goes. Elsewhere a command may have it.
bool EditsText(const QWindow& window, const QKeyEvent& key) {
  QKeyEvent question(QEvent::ShortcutOverride, key.key(), key.modifiers());
  question.ignore();
  QApplication::sendEvent(window.focusObject(), &question);
  return question.isAccepted();
}

/// Whether the key does the same wherever the cursor is and whatever is selected.
bool IsForWholeWindow(const QKeyEvent& key) {
  return key.matches(QKeySequence::New) || key.matches(QKeySequence::Open) || key.matches(QKeySequence::Save);
}

bool IsLeft(const QMouseEvent& event, QEvent::Type type) {
  return event.type() == type && event.button() == Qt::LeftButton;
}

/// Whether a text field selects everything. It knows that by a clock of its own, which work may have held up.
bool IsThirdClick(const QMouseEvent& click) {
  const QPoint way = click.globalPosition().toPoint() - Loop().doubleClickPlace;
  return IsLeft(click, QEvent::MouseButtonPress) && way.manhattanLength() < QApplication::startDragDistance() &&
         click.timestamp() - Loop().doubleClickTime < static_cast<quint64>(QApplication::doubleClickInterval());
}

/// Does in a text field what the mouse did there, wherever the field is by then.
std::function<void()> MakeRepetition(QLineEdit& field, const QMouseEvent& event) {
  return [field = QPointer(&field), place = field.mapFrom(field.window(), event.position().toPoint()),
          isThirdClick = IsThirdClick(event), event = std::shared_ptr<QMouseEvent>(event.clone())] {
    if (!field || !field->isVisible()) return;  // its cell has been closed
    if (event->type() == QEvent::MouseButtonPress) {
      Loop().isPressedLate = true;
      field->setFocus(Qt::MouseFocusReason);
    }
    if (!field) return;
    const QPointingDevice mouse;  // the events of the real one share their place with the click that comes next
    QMouseEvent repetition(event->type(), place, field->mapToGlobal(place), event->button(), event->buttons(),
                           event->modifiers(), &mouse);
    QApplication::sendEvent(field, &repetition);
    if (!field || !IsLeft(*event, QEvent::MouseButtonPress)) return;
    if (isThirdClick) {
      field->selectAll();
    } else if (!(event->modifiers() & Qt::ShiftModifier)) {
      field->setCursorPosition(field->cursorPositionAt(place));
    }
  };
}

/// Takes the keyboard away from where it is, if the click would have done so: the keys behind it are not meant for that
/// control.
std::function<void()> MakeRefusal(QWidget* control) {
  const auto takesFocus = [&] { return control->isEnabled() && control->focusPolicy() & Qt::ClickFocus; };
  while (control && !takesFocus()) control = control->parentWidget();
  return [window = QPointer(control ? control->window() : nullptr)] {
    if (window) ReportEdits(*window);  // as the click itself would have done
    if (window && window->focusWidget()) window->focusWidget()->clearFocus();
  };
}

/// What a click does when its turn comes after the button has gone up. Its tab or text field can only have closed since
/// then, but its row can have become another row.
SClick MakeLateClick(const QWindow& window, const QMouseEvent& click) {
  const QPoint point = click.position().toPoint();
  const QWidget* const clicked = QWidget::find(window.winId());
  QWidget* const control = clicked ? clicked->childAt(point) : nullptr;

  const QPointer pages = qobject_cast<QTabWidget*>(control ? control->parentWidget() : nullptr);
  if (pages && click.button() == Qt::LeftButton) {
    const QTabBar& tabs = *pages->tabBar();
    const QPointer page = pages->widget(tabs.tabAt(tabs.mapFrom(clicked, point)));
    const auto changeTab = [pages, page] {
      if (pages) ReportEdits(*pages->window());  // as the click itself would have done
      if (pages && page) pages->setCurrentWidget(page);
    };
    return {.deliver = changeTab};
  }

  auto* const field = qobject_cast<QLineEdit*>(control);
  if (!field || !field->isEnabled()) return {.deliver = MakeRefusal(control), .isRefused = true};
  return {.deliver = MakeRepetition(*field, click), .field = field};
}

std::shared_ptr<const SClick> TakeClick(const QWindow& window, const QMouseEvent& event) {
  const auto click = std::make_shared<const SClick>(MakeLateClick(window, event));
  Loop().pressedField = click->field;
  if (IsLeft(event, QEvent::MouseButtonDblClick)) {
    Loop().doubleClickTime = event.timestamp();
    Loop().doubleClickPlace = event.globalPosition().toPoint();
  }
  return click;
}

/// Whether a move or release goes on with what began in a text field. A menu of the field has a window of its own.
bool IsForPressedField(const QWindow& window, const QMouseEvent& event) {
  const QLineEdit* const field = Loop().pressedField;
  const bool isDrag = event.type() == QEvent::MouseButtonRelease || event.buttons() != Qt::NoButton;
  return field && isDrag && field->window()->windowHandle() == &window;
}

/// Keeps what comes now behind what still waits. Input passes a barcode reader first, which has to see each key when it
/// is typed; then, while long work runs, a barrier; and then this filter.
struct CInputFilter : QObject {
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (!receiver->isWindowType()) return false;  // windows hand it on to their controls
    auto& window = static_cast<QWindow&>(*receiver);
    switch (event->type()) {
      case QEvent::ShortcutOverride:
      case QEvent::KeyPress:
      case QEvent::KeyRelease:
        return onKey(window, static_cast<QKeyEvent&>(*event));
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonDblClick:
        return onClick(window, static_cast<const QMouseEvent&>(*event));
      case QEvent::MouseMove:
      case QEvent::MouseButtonRelease:
        return onDrag(window, static_cast<const QMouseEvent&>(*event));
      default:
        return false;
    }
  }

 private:
  bool onKey(QWindow& window, QKeyEvent& key) {
    if (hasToLineUp(key)) return PostponeKey(window, key), true;
    if (key.type() == QEvent::KeyRelease) return false;
    const QPointer receiver(&window);
    RunWork(Loop().catchUp);
    isKeyAnnounced_ = key.type() == QEvent::ShortcutOverride;
    return !receiver;
  }

  bool onClick(QWindow& window, const QMouseEvent& event) {
    const QPointer receiver(&window);
    const auto click = TakeClick(window, event);
    const bool isThird = click->field && IsThirdClick(event);
    // What waits at a double click came after its second press.
    if (event.type() == QEvent::MouseButtonPress) {
      // One that only answers a question or cancels work changes nothing about the keys.
      if (!IsIdlePaused() && !QApplication::activeModalWidget()) Loop().lastClick = click;
      // What was typed before the click, and not what is typed after it while that brings about long work.
      DeliverPostponedInput(Loop().postponedInput.size());
    }
    RunWork(Loop().catchUp);
    if (!receiver) return true;
    // A dialog of that may have taken the release; and the field itself may not know the third click any more.
    if (QApplication::mouseButtons() != Qt::NoButton && !isThird) return Loop().isPressedLate = false;
    click->deliver();
    return true;
  }

  static bool onDrag(const QWindow& window, const QMouseEvent& event) {
    if (!IsForPressedField(window, event)) return false;
    const bool hasToLineUp = !Loop().postponedInput.empty() && !QApplication::activeModalWidget();
    if (hasToLineUp) return PostponeMouse(window, event), true;
    if (Loop().isPressedLate) MakeRepetition(*Loop().pressedField, event)();
    return Loop().isPressedLate;
  }

  /// A key comes twice, first as a possible shortcut. Those that were postponed in between were typed after it. One
  /// that a barcode reader has held back comes once, and was typed before the one that comes now.
  bool hasToLineUp(const QKeyEvent& key) {
    const bool isAnnounced = std::exchange(isKeyAnnounced_, false) && key.type() == QEvent::KeyPress;
    if (QApplication::activeModalWidget()) return false;
    return key.spontaneous() ? !isAnnounced && !Loop().postponedInput.empty() : !Loop().isDelivering;
  }

  bool isKeyAnnounced_ = false;
};

}  // namespace

void EnsureIdleLoop() {
  if (Loop().timer) return;
  QAbstractEventDispatcher* const dispatcher = QAbstractEventDispatcher::instance(qApp->thread());
  Loop().timer = new QTimer(dispatcher);
  Loop().timer->setSingleShot(true);  // its event alone brings the loop back here
  QObject::connect(Loop().timer, &QObject::destroyed, [] { Loop() = {}; });
  QObject::connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, &OnIdle);
  qApp->installEventFilter(new CInputFilter(dispatcher));
  CStateManagerCore::SetWakeUp([] {
    if (qApp) QAbstractEventDispatcher::instance(qApp->thread())->wakeUp();
  });
}

void SetIdleWork(std::function<EIdle()> work, std::function<void()> catchUp) {
  EnsureIdleLoop();
  Loop().work = std::move(work);
  Loop().catchUp = {};
  if (catchUp) Loop().catchUp = [catchUp = std::move(catchUp)] { return catchUp(), EIdle::Done; };
}

void RunIdleWork() {
  RunWork(Loop().work);
  DeliverPostponedInput();
}

void PostponeInput(std::function<void()> deliver) {
  EnsureIdleLoop();
  Loop().postponedInput.push_back({std::move(deliver)});
}

void PostponeKey(QWindow& window, QKeyEvent& key) {
  key.accept();  // so it is no shortcut now, and comes as a key press next
  if (key.type() == QEvent::ShortcutOverride) return;
  if (const auto click = Loop().lastClick.lock(); click && click->isRefused && !IsForWholeWindow(key)) return;
  PostponeInput([receiver = QPointer(&window), copy = std::shared_ptr<QKeyEvent>(key.clone())] {
    const bool isWanted = receiver && (copy->key() != Qt::Key_Delete || EditsText(*receiver, *copy));
    if (isWanted) QApplication::sendEvent(receiver, copy.get());
  });
  Loop().postponedInput.back().isKey = true;
}

void PostponeMouse(const QWindow& window, const QMouseEvent& event) {
  if (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick) {
    const auto click = TakeClick(window, event);
    Loop().lastClick = click;
    PostponeInput([click] { click->deliver(); });
  } else if (IsForPressedField(window, event)) {
    PostponeInput(MakeRepetition(*Loop().pressedField, event));
  }
}

std::optional<QWidget*> GetClickedField() {
  const auto click = Loop().lastClick.lock();
  if (!click) return std::nullopt;
  // The text of a number's cell hands the cursor on to its spin box.
  return click->field && click->field->focusProxy() ? click->field->focusProxy() : click->field.data();
}

CIdlePause::CIdlePause() { ++Loop().pauses; }
CIdlePause::~CIdlePause() { --Loop().pauses; }
bool IsIdlePaused() { return Loop().pauses > 0; }

}  // namespace ReactiveMFC
