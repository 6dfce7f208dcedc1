#include "foundation/base/MessageHandlerBase.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "foundation/base/Exception.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Threads.h"

namespace {

struct MessageHandler : testing::Test {
  static void SetUpTestSuite() { EnsureGuiApplication(); }

  std::unique_ptr<KvMessageHandlerBase> handler = std::make_unique<KvMessageHandlerBase>();
  const CMailbox mailbox = handler->GetMailbox();
};

}  // namespace

TEST_F(MessageHandler, FunctionsRunInOrderOnItsThread) {
  std::vector<int> order;
  const auto note = [&, thread = std::this_thread::get_id()](int number) {
    return [&, thread, number] { order.push_back(std::this_thread::get_id() == thread ? number : -1); };
  };
  mailbox.Post(note(1));
  EXPECT_TRUE(mailbox.Send(note(0)));  // at once on this thread
  RunOnWorker([&] {
    mailbox.Post(note(2));
    EXPECT_TRUE(mailbox.Send(note(3)));
    EXPECT_EQ(order, (std::vector{0, 1, 2, 3}));
  });
}

TEST_F(MessageHandler, ExceptionsReachTheSenderAndNeverTheEventLoop) {
  RunOnWorker([&] {
    mailbox.Post([] { throw CbException("expected by the test"); });
    EXPECT_THROW(mailbox.Send([] { throw CbExceptionStream("for the sender"); }), CbExceptionStream);
    EXPECT_THROW(mailbox.Send({}), std::bad_function_call);
  });
}

TEST_F(MessageHandler, SendersGoOnWhenItGoes) {
  // The worker's message waits behind the one that destroys the handler, or comes after the handler has gone.
  std::promise<void> started;
  mailbox.Post([&] {
    started.get_future().wait();
    std::this_thread::yield();
    handler.reset();
  });
  RunOnWorker([&] {
    started.set_value();
    EXPECT_FALSE(mailbox.Send([] { ADD_FAILURE(); }));
    EXPECT_FALSE(mailbox.Send([] { ADD_FAILURE(); }));
    mailbox.Post([] { ADD_FAILURE(); });
  });
  QCoreApplication::processEvents();
}
