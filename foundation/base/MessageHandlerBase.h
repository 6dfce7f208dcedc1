#pragma once

#include <QObject>
#include <chrono>
#include <functional>
#include <memory>

/// The way to a message handler. Any thread may use and copy it, also after the handler has gone.
class CMailbox {
 public:
  /// Queues the function behind the earlier ones and returns at once. It is dropped when the handler goes first; what
  /// it throws is written to the error stream. During a delay later functions overtake it.
  void Post(std::function<void()> function, std::chrono::milliseconds delay = {}) const;
  /// Queues the function and waits until it has run; what it throws is thrown here. On the handler's own thread it is
  /// called at once. False when the handler went before it could run the function.
  ///
  /// The handler's thread must not be waiting for the sender, or both wait for ever.
  bool Send(const std::function<void()>& function) const;

 private:
  friend class KvMessageHandlerBase;
  struct SQueue;

  explicit CMailbox(std::shared_ptr<SQueue> queue) : queue_(std::move(queue)) {}

  std::shared_ptr<SQueue> queue_;
};

/// Runs functions of other threads in the event loop of the thread that it lives on.
class KvMessageHandlerBase : public QObject {
 public:
  KvMessageHandlerBase();
  ~KvMessageHandlerBase() override;  ///< on its own thread; whoever waits in Send goes on

  const CMailbox& GetMailbox() const { return mailbox_; }

 protected:
  void customEvent(QEvent* event) override;

 private:
  const CMailbox mailbox_;
};
