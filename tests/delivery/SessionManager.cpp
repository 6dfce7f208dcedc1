#include "tests/delivery/SessionManager.h"

#include <poll.h>

#include <csignal>
#include <cstdlib>
#include <span>
#include <stdexcept>
#include <utility>

// Last, since its macros take common words.
#include <X11/SM/SMlib.h>

extern "C" int _IceTransNoListen(const char* transport);  // in no header, though every session manager calls it

struct CSessionManager::SSession {
  int listenerCount = 0;
  IceListenObj* listeners = nullptr;
  IceConn connection = nullptr;
  SmsConn program = nullptr;
  bool isCancelled = false;
  std::optional<bool> isLogoutAllowed;

  static inline SSession* current = nullptr;  // the library keeps the callbacks of its first start for good

  static Status Accept(SmsConn, SmPointer, unsigned long* mask, SmsCallbacks* calls, char**) {
    *mask = ~0ul;
    *calls = {};
    calls->register_client.callback = [](SmsConn program, SmPointer, char*) -> Status {
      current->program = program;
      char id[] = "program";
      return SmsRegisterClientReply(program, id);
    };
    calls->interact_request.callback = [](SmsConn program, SmPointer, int) { SmsInteract(program); };
    calls->interact_done.callback = [](SmsConn program, SmPointer, Bool cancels) {
      current->isCancelled = cancels;
      if (cancels) SmsShutdownCancelled(program);
    };
    calls->save_yourself_done.callback = [](SmsConn, SmPointer, Bool) {
      current->isLogoutAllowed = !current->isCancelled;
    };
    calls->close_connection.callback = [](SmsConn, SmPointer, int count, char** reasons) {
      SmFreeReasons(count, reasons);
    };
    calls->set_properties.callback = [](SmsConn, SmPointer, int count, SmProp** properties) {
      for (SmProp* const property : std::span(properties, size_t(count))) SmFreeProperty(property);
      std::free(properties);
    };
    calls->delete_properties.callback = [](SmsConn, SmPointer, int count, char** names) {
      SmFreeReasons(count, names);  // a list of texts as well
    };
    return True;
  }

  void Disconnect() {
    if (program) SmsCleanUp(std::exchange(program, nullptr));
    if (!connection) return;
    IceSetShutdownNegotiation(connection, False);
    IceCloseConnection(std::exchange(connection, nullptr));
  }
};

CSessionManager::CSessionManager() : session_(std::make_unique<SSession>()) {
  SSession::current = session_.get();
  // A program that ends must not end the test.
  std::signal(SIGPIPE, SIG_IGN);
  IceSetIOErrorHandler([](IceConn) {});

  const IceHostBasedAuthProc admit = [](char*) -> Bool { return True; };
  _IceTransNoListen("tcp");
  char error[256] = {};
  if (!SmsInitialize("tests", "1", &SSession::Accept, nullptr, admit, sizeof error, error) ||
      !IceListenForConnections(&session_->listenerCount, &session_->listeners, sizeof error, error)) {
    throw std::runtime_error(error);
  }
  IceSetHostBasedAuthProc(session_->listeners[0], admit);
}

CSessionManager::~CSessionManager() {
  session_->Disconnect();
  IceFreeListenObjs(session_->listenerCount, session_->listeners);
}

QString CSessionManager::GetAddress() const {
  const std::unique_ptr<char, decltype(&std::free)> address(IceGetListenConnectionString(session_->listeners[0]),
                                                            &std::free);
  return address.get();
}

void CSessionManager::Serve() {
  const auto isReadable = [](int descriptor) {
    pollfd request{.fd = descriptor, .events = POLLIN};
    return poll(&request, 1, 0) > 0;
  };
  SSession& session = *session_;
  if (!session.connection && isReadable(IceGetListenConnectionNumber(session.listeners[0]))) {
    IceAcceptStatus status;
    session.connection = IceAcceptConnection(session.listeners[0], &status);
  }
  while (session.connection && isReadable(IceConnectionNumber(session.connection))) {
    if (IceProcessMessages(session.connection, nullptr, nullptr) == IceProcessMessagesIOError) session.Disconnect();
  }
}

bool CSessionManager::HasProgram() const { return session_->program != nullptr; }

void CSessionManager::RequestLogout() {
  session_->isCancelled = false;
  session_->isLogoutAllowed.reset();
  SmsSaveYourself(session_->program, SmSaveBoth, /*shutdown*/ True, SmInteractStyleAny, /*fast*/ False);
}

std::optional<bool> CSessionManager::IsLogoutAllowed() const { return session_->isLogoutAllowed; }
