#include "view3d/render/WaitCursor.h"

#include <QCursor>
#include <QGuiApplication>
#include <QThread>
#include <atomic>
#include <mutex>

namespace {

struct SCounter : KvObservable {
  std::recursive_mutex mutex;
  std::atomic<int> count{0};
};

SCounter& Counter() {
  static SCounter counter;
  return counter;
}

bool IsUserInterfaceThread() {
  return qobject_cast<QGuiApplication*>(QCoreApplication::instance()) &&
         QThread::currentThread() == QCoreApplication::instance()->thread();
}

}  // namespace

KvWaitCursor::KvWaitCursor() {
  if (IsUserInterfaceThread()) QGuiApplication::setOverrideCursor(Qt::WaitCursor);
  const std::scoped_lock lock(Counter().mutex);
  if (Counter().count == 0) Counter().NotifyObservers(EMessage::WaitBegun);
  ++Counter().count;
}

KvWaitCursor::~KvWaitCursor() {
  {
    const std::scoped_lock lock(Counter().mutex);
    if (--Counter().count == 0) Counter().NotifyObservers(EMessage::WaitEnded);
  }
  if (IsUserInterfaceThread()) QGuiApplication::restoreOverrideCursor();
}

bool KvWaitCursor::IsWaitCursor() { return Counter().count != 0; }

void KvWaitCursor::AddObserver(KvObserver& observer) {
  const std::scoped_lock lock(Counter().mutex);
  observer.Observe(Counter());
}

void KvWaitCursor::RemoveObserver(KvObserver& observer) {
  const std::scoped_lock lock(Counter().mutex);
  observer.Unobserve(Counter());
}
