#include "builder/shell/SessionEnd.h"

#include <sys/eventfd.h>

#include <QApplication>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QTimer>
#include <QWidget>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/StateControl.h"
#include "builder/shell/Commands.h"

namespace {

constexpr std::chrono::milliseconds c_retryDelay(100);

int signalEvent = -1;  // carries a signal from its handler to the event loop

void OnSignal(int) {
  const int error = errno;
  eventfd_write(signalEvent, 1);
  errno = error;
}

/// Only while no work is running: that may be changing the documents.
bool IsAnyUnsaved() { return std::ranges::any_of(DocumentTemplate().GetOpenDocuments(), &CVNBDocument::IsModified); }

void FollowSignals(QWidget& window) {
  auto* const request = new QTimer(&window);  // runs until the window can be asked
  request->setInterval(c_retryDelay);
  QObject::connect(request, &QTimer::timeout, &window, [request, &window] {
    if (ReactiveMFC::IsIdlePaused()) return;
    if (!QApplication::activeModalWidget()) {
      window.close();
      request->stop();  // only now: a signal that came during the question has been answered with it
    } else if (!IsAnyUnsaved()) {
      // Documents must not be closed under a dialog that uses them.
      std::signal(SIGTERM, SIG_DFL);
      std::raise(SIGTERM);
    }
  });

  signalEvent = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  auto* const notifier = new QSocketNotifier(signalEvent, QSocketNotifier::Read, &window);
  QObject::connect(notifier, &QSocketNotifier::activated, request, [request] {
    eventfd_t count;
    eventfd_read(signalEvent, &count);
    if (!request->isActive()) request->start();
  });
  for (const int signal : {SIGTERM, SIGHUP}) {
    if (std::signal(signal, &OnSignal) == SIG_IGN) std::signal(signal, SIG_IGN);  // as under nohup
  }
}

void OnLogout(QWidget& window, QSessionManager& session) {
  const bool isBusy = ReactiveMFC::IsIdlePaused();
  if (!isBusy && !QApplication::activeModalWidget()) ReactiveMFC::RunGuarded([&] { TakeOverTypedText(window); });
  // With nothing to lose the window stays for now: another program may still cancel the logout.
  if ((!isBusy && !IsAnyUnsaved()) || !session.allowsInteraction()) return;
  if (isBusy || QApplication::activeModalWidget() || !window.close()) session.cancel();
}

}  // namespace

void CloseWhenSessionEnds(QWidget& mainWindow) {
  FollowSignals(mainWindow);
  QObject::connect(
      qApp, &QGuiApplication::commitDataRequest, &mainWindow,
      [&mainWindow](QSessionManager& session) { OnLogout(mainWindow, session); }, Qt::DirectConnection);
}
