#include "foundation/base/MessageHandlerBase.h"

#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <QTimer>
#include <condition_variable>
#include <deque>
#include <exception>
#include <iostream>
#include <mutex>
#include <utility>

namespace {

QEvent::Type MessageEventType() {
  static const auto type = static_cast<QEvent::Type>(QEvent::registerEventType());
  return type;
}

/// No exception may pass through Qt's event loop.
void RunReportingFailure(const std::function<void()>& function) {
  try {
    function();
  } catch (const std::exception& failure) {
    std::cerr << "A posted message failed: " << failure.what() << "\n";
  } catch (...) {
    std::cerr << "A posted message failed.\n";
  }
}

}  // namespace

struct CMailbox::SQueue {
  /// Where a sender waits for its answer.
  struct SReply {
    bool isFinal = false;
    bool hasRun = false;
    std::exception_ptr failure;
  };
  struct SMessage {
    std::function<void()> function;
    SReply* reply = nullptr;  // null: posted
    std::chrono::milliseconds delay{};
  };

  /// With the mutex locked and a handler. One event stands for one message, so frames are drawn in between.
  void Push(SMessage message) {
    messages.push_back(std::move(message));
    QCoreApplication::postEvent(handler, new QEvent(MessageEventType()));
  }
  void Answer(SReply& reply, bool hasRun, std::exception_ptr failure = nullptr) {
    const std::scoped_lock lock(mutex);
    reply = {.isFinal = true, .hasRun = hasRun, .failure = std::move(failure)};
    answered.notify_all();
  }

  std::mutex mutex;
  std::condition_variable answered;
  QObject* handler = nullptr;  // null when it has gone
  std::deque<SMessage> messages;
};

void CMailbox::Post(std::function<void()> function, std::chrono::milliseconds delay) const {
  const std::scoped_lock lock(queue_->mutex);
  if (queue_->handler) queue_->Push({.function = std::move(function), .delay = delay});
}

bool CMailbox::Send(const std::function<void()>& function) const {
  const std::shared_ptr<SQueue> queue = queue_;  // this mailbox may go with the handler while the sender waits
  std::unique_lock lock(queue->mutex);
  if (!queue->handler) return false;
  if (queue->handler->thread() == QThread::currentThread()) {
    lock.unlock();
    function();
    return true;
  }
  SQueue::SReply reply;
  queue->Push({.function = std::cref(function), .reply = &reply});
  queue->answered.wait(lock, [&] { return reply.isFinal; });
  if (reply.failure) std::rethrow_exception(reply.failure);
  return reply.hasRun;
}

KvMessageHandlerBase::KvMessageHandlerBase() : mailbox_(std::make_shared<CMailbox::SQueue>()) {
  mailbox_.queue_->handler = this;
}

KvMessageHandlerBase::~KvMessageHandlerBase() {
  CMailbox::SQueue& queue = *mailbox_.queue_;
  std::unique_lock lock(queue.mutex);
  queue.handler = nullptr;
  const auto dropped = std::exchange(queue.messages, {});
  lock.unlock();
  for (const auto& message : dropped) {
    if (message.reply) queue.Answer(*message.reply, false);
  }
}

void KvMessageHandlerBase::customEvent(QEvent* event) {
  if (event->type() != MessageEventType()) return;
  const std::shared_ptr<CMailbox::SQueue> queue = mailbox_.queue_;  // the function may destroy the handler
  std::unique_lock lock(queue->mutex);
  CMailbox::SQueue::SMessage message = std::move(queue->messages.front());
  queue->messages.pop_front();
  lock.unlock();

  if (message.reply) {
    std::exception_ptr failure;
    try {
      message.function();
    } catch (...) {
      failure = std::current_exception();
    }
    queue->Answer(*message.reply, true, std::move(failure));
  } else if (message.delay.count() > 0) {
    QTimer::singleShot(message.delay, Qt::PreciseTimer, this,
                       [function = std::move(message.function)] { RunReportingFailure(function); });
  } else {
    RunReportingFailure(message.function);
  }
}
