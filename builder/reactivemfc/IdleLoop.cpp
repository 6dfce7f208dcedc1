#include "builder/reactivemfc/IdleLoop.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QTimer>

#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/Dialog.h"
#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

namespace {

struct SIdleLoop {
  std::function<EIdle()> work;
  bool isWorking = false;
  int pauses = 0;
  QTimer* timer = nullptr;
};

SIdleLoop& Loop() {
  static SIdleLoop loop;
  return loop;
}

EIdle RunMainWork() {
  if (!Loop().work || Loop().isWorking) return EIdle::Done;  // an action of it asks the operator
  Loop().isWorking = true;
  EIdle next = EIdle::Done;
  RunGuarded([&] { next = Loop().work(); });
  Loop().isWorking = false;
  return next;
}

EIdle RunWork() {
  if (Loop().pauses > 0) return EIdle::Done;
  QWidget* const modal = QApplication::activeModalWidget();
  if (!modal) return RunMainWork();
  EIdle next = EIdle::Done;
  if (auto* const dialog = dynamic_cast<CDialog*>(modal)) {
    RunGuarded([&] { next = dialog->UpdateNow() ? EIdle::AtOnce : EIdle::Done; });
  }
  return next;
}

void OnIdle() {
  switch (RunWork()) {
    case EIdle::Done:
      break;
    case EIdle::Soon:
      if (!Loop().timer->isActive()) Loop().timer->start(10);
      break;
    case EIdle::AtOnce:
      QAbstractEventDispatcher::instance()->wakeUp();
      break;
  }
}

}  // namespace

void EnsureIdleLoop() {
  if (Loop().timer) return;
  QAbstractEventDispatcher* const dispatcher = QAbstractEventDispatcher::instance(qApp->thread());
  Loop().timer = new QTimer(dispatcher);
  Loop().timer->setSingleShot(true);  // its event alone brings the loop back here
  QObject::connect(Loop().timer, &QObject::destroyed, [] { Loop() = {}; });
  QObject::connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, &OnIdle);
  CStateManagerCore::SetWakeUp([] {
    if (qApp) QAbstractEventDispatcher::instance(qApp->thread())->wakeUp();
  });
}

void SetIdleWork(std::function<EIdle()> work) {
  EnsureIdleLoop();
  Loop().work = std::move(work);
}

void RunIdleWork() { RunWork(); }

CIdlePause::CIdlePause() { ++Loop().pauses; }
CIdlePause::~CIdlePause() { --Loop().pauses; }
bool IsIdlePaused() { return Loop().pauses > 0; }

}  // namespace ReactiveMFC
