#include "builder/reactivemfc/IdleLoop.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QKeyEvent>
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

struct SIdleLoop {
  std::function<EIdle()> work;
  std::function<EIdle()> catchUp;
  bool isWorking = false;
  int pauses = 0;
  QTimer* timer = nullptr;
  std::list<SInput> postponedInput;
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

struct CInputFilter : QObject {
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    const QEvent::Type type = event->type();
    if (event->spontaneous() && receiver->isWindowType() && hasToLineUp(type)) {
      PostponeKey(static_cast<QWindow&>(*receiver), static_cast<QKeyEvent&>(*event));
      return true;
    }
    const bool isInput = type == QEvent::ShortcutOverride || type == QEvent::KeyPress ||
                         type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (!isInput || !receiver->isWindowType()) return false;  // windows hand it on to their controls
    const QPointer<QObject> window(receiver);
    // What was typed before the click, and not what is typed after it while that brings about long work. What waits at
    // a double click came after its second press.
    if (type == QEvent::MouseButtonPress) DeliverPostponedInput(Loop().postponedInput.size());
    RunWork(Loop().catchUp);
    isKeyAnnounced_ = type == QEvent::ShortcutOverride;
    if (!window) return true;
    // A dialog of that may have taken the release of the mouse button.
    if (!event->isPointerEvent() || QApplication::mouseButtons() != Qt::NoButton) return false;
    const auto& click = static_cast<QMouseEvent&>(*event);
    if (const auto changeTab = GetTabChange(static_cast<QWindow&>(*receiver), click)) changeTab();
    return true;
  }

 private:
  /// A key comes twice, first as a possible shortcut. Those that were postponed in between were typed after it.
  bool hasToLineUp(QEvent::Type type) {
    if (type != QEvent::ShortcutOverride && type != QEvent::KeyPress && type != QEvent::KeyRelease) return false;
    if (std::exchange(isKeyAnnounced_, false) && type == QEvent::KeyPress) return false;
    return !Loop().postponedInput.empty() && !QApplication::activeModalWidget();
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
  PostponeInput([receiver = QPointer(&window), copy = std::shared_ptr<QKeyEvent>(key.clone())] {
    const bool isWanted = receiver && (copy->key() != Qt::Key_Delete || EditsText(*receiver, *copy));
    if (isWanted) QApplication::sendEvent(receiver, copy.get());
  });
  Loop().postponedInput.back().isKey = true;
}

std::function<void()> GetTabChange(const QWindow& window, const QMouseEvent& click) {
  const QPoint point = click.position().toPoint();
  const QWidget* const clicked = QWidget::find(window.winId());
  const QWidget* const control = clicked ? clicked->childAt(point) : nullptr;
  const QPointer pages = qobject_cast<QTabWidget*>(control ? control->parentWidget() : nullptr);
  if (!pages || click.button() != Qt::LeftButton) return {};
  const QTabBar& tabs = *pages->tabBar();
  const QPointer page = pages->widget(tabs.tabAt(tabs.mapFrom(clicked, point)));
  return [pages, page] {
    if (pages) ReportEdits(*pages->window());  // as the click itself would have done
    if (pages && page) pages->setCurrentWidget(page);
  };
}

CIdlePause::CIdlePause() { ++Loop().pauses; }
CIdlePause::~CIdlePause() { --Loop().pauses; }
bool IsIdlePaused() { return Loop().pauses > 0; }

}  // namespace ReactiveMFC
