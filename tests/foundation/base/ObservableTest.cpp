#include "foundation/base/Observable.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "foundation/base/Signal.h"

namespace {

struct CRecorder : KvObserver {
  CRecorder(std::string& log, char name) : log_(log), name_(name) {}
  void Update(KvObservable&, EMessage message, void*) override {
    log_ += name_ + std::to_string(static_cast<int>(message)) + " ";
    if (reaction) reaction();
  }
  std::function<void()> reaction;

 private:
  std::string& log_;
  char name_;
};

TEST(Observable, CallsInOrderOnceAndOnlyWhatWasAskedFor) {
  std::string log;
  CRecorder a(log, 'a'), b(log, 'b');
  {
    KvObservable observable;
    b.Observe(observable, EMessage::Changed);
    a.Observe(observable);
    a.Observe(observable, EMessage::Changed);
    b.Observe(observable, EMessage::Changed);
    const CRecorder c = a;           // observes the same
    KvObservable copy = observable;  // nobody observes it
    copy.NotifyObservers(EMessage::Changed);
    observable.NotifyObservers(EMessage::Changed);
    observable.NotifyObservers(EMessage::Moved);
    b.Unobserve(observable, EMessage::Changed);
    EXPECT_FALSE(observable.IsObserver(b));
    EXPECT_TRUE(a.IsObserving(observable, EMessage::Moved));
  }
  EXPECT_EQ(log, "b2 a2 a2 a9 a9 a0 ");
}

TEST(Observable, ObserversComeAndGoMeanwhile) {
  std::string log;
  KvObservable observable;
  CRecorder first(log, '1'), late(log, 'l');
  auto second = std::make_unique<CRecorder>(log, '2');
  CRecorder third(log, '3');
  for (KvObserver* observer :
       {static_cast<KvObserver*>(&first), static_cast<KvObserver*>(second.get()), static_cast<KvObserver*>(&third)}) {
    observer->Observe(observable, EMessage::Changed);
  }
  first.reaction = [&] {
    first.Unobserve(observable);
    second.reset();
    late.Observe(observable, EMessage::Changed);
  };
  observable.NotifyObservers(EMessage::Changed);
  observable.NotifyObservers(EMessage::Changed);
  EXPECT_EQ(log, "12 32 32 l2 ");
}

TEST(Observable, MayDieInItsOwnNotification) {
  std::string log;
  auto observable = std::make_unique<KvObservable>();
  CRecorder a(log, 'a'), b(log, 'b');
  a.Observe(*observable);
  b.Observe(*observable);
  KvObservablePointerWeak<KvObservable> pointer = observable.get();
  a.reaction = [&] {
    a.reaction = nullptr;
    observable.reset();
  };
  observable->NotifyObservers(EMessage::Changed);
  EXPECT_EQ(log, "a2 a0 b0 ");
  EXPECT_FALSE(pointer);
  EXPECT_THROW(*pointer, CbException);
}

TEST(Observable, AnnouncesItsEndOnce) {
  struct CNamed : KvObservable {
    ~CNamed() override { NotifyDestroyed(); }
  };
  std::string log;
  CRecorder a(log, 'a');
  {
    CNamed named;
    a.Observe(named);
    a.reaction = [] { throw CbException("no reason to stop the destructor"); };
  }
  EXPECT_EQ(log, "a0 ");
}

TEST(Signal, SlotsFailAndLeaveWithoutStoppingOthers) {
  std::string log;
  CbSignalT<int> signal;
  std::optional<CConnection> second;
  const CConnection first = signal.Connect([&](int value) {
    log += "1:" + std::to_string(value) + " ";
    second.reset();
    throw CbException("first");
  });
  second = signal.Connect([&](int) { log += "2 "; });
  const CConnection third = signal.Connect([&](int) { log += "3 "; });
  EXPECT_THROW(signal.Emit(7), CbException);
  EXPECT_EQ(log, "1:7 3 ");
}

}  // namespace
