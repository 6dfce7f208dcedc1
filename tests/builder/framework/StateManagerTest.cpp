#include "builder/framework/StateManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <optional>
#include <stdexcept>
#include <thread>

#include "foundation/base/Text.h"

namespace {

class CItem : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateAtom<QString> Name{this, "Untitled"};
};

class CRoot : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<int> Count{this, 0};
  CStateAtom<int> Other{this, 0};
  CStateAtom<QString> Active{this};
  CStateArray<CItem> Items{this};

  const CItem* GetActive() const { return Items.Find(&CItem::Name, Active); }
};

using CManager = CStateManager<CRoot>;

struct CSetCount {
  int count;

  QString Describe() const { return Text("count='%d'", count); }
  void Execute(CRoot& root) const { root.Count = count; }
};

/// What panes do.
struct CView {
  explicit CView(CManager& m) : manager(m) {}

  CManager& manager;
  int firstCalls = 0, calls = 0;
  CSubscription subscription = manager.Subscribe([](const CRoot& s) { return &s.Count; },
                                                 [this](const CRoot&) {
                                                   ++(manager.IsInitialNotification() ? firstCalls : calls);
                                                   EXPECT_TRUE(manager.IsUpdating());
                                                 });
};

}  // namespace

TEST(StateManager, ActionsRunInOrderAndSubscribersHearOnce) {
  CManager manager("Test");
  CView view(manager);
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(view.firstCalls, 1) << "also when nothing has changed";

  std::vector<int> seen;
  for (const int i : {1, 2, 3}) {
    manager.DispatchFunction([&seen, i](CRoot& root) {
      root.Count = i;
      seen.push_back(i);
    });
  }
  EXPECT_TRUE(seen.empty());
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(seen, (std::vector{1, 2, 3}));
  EXPECT_EQ(view.calls, 1);

  manager.Dispatch(CSetCount{3});
  manager.DispatchFunction([](CRoot& root) { root.Other = 1; });
  manager.Update();
  EXPECT_EQ(view.calls, 1) << "nothing that it shows has changed";
  EXPECT_FALSE(manager.UpdateCycle());
}

TEST(StateManager, ExecuteAndModifyRunAtOnceAndAnswer) {
  struct CDouble {
    int result = 0;
    void Execute(CRoot& root) { result = root.Count = 2 * root.Count; }
  };
  CManager manager("Test");
  CView view(manager);
  manager.Update();
  manager.Dispatch(CSetCount{4});
  CDouble action;
  manager.Execute(action);
  EXPECT_EQ(action.result, 8) << "after the waiting ones";
  EXPECT_EQ(manager.Modify([](CRoot& root) { return root.Count + 1; }), 9);
  EXPECT_EQ(view.calls, 0);
  manager.Update();
  EXPECT_EQ(view.calls, 1);
}

TEST(StateManager, EndlessActionsLeaveTheLoopInTime) {
  CManager manager("Test");
  int runs = 0;
  std::function<void(CRoot&)> again = [&](CRoot&) {
    ++runs;
    manager.DispatchFunction(again);
  };
  manager.DispatchFunction(again);
  EXPECT_TRUE(manager.Update());
  EXPECT_EQ(runs, 8);
}

// An action that asks the operator runs the event loop, and that comes to its idle work.
TEST(StateManager, NestedLoopsRunNothingBehindAnActionsBack) {
  CManager manager("Test");
  CView view(manager);
  manager.Update();
  manager.DispatchFunction([&](CRoot& root) {
    CItem& item = root.Items.Append();
    manager.DispatchFunction([](CRoot& r) { r.Items.Clear(); });
    EXPECT_FALSE(manager.Update());
    EXPECT_FALSE(manager.UpdateCycle());
    manager.Execute(CSetCount{7});
    EXPECT_EQ(root.Count, 7);
    ASSERT_EQ(root.Items.size(), 1u) << "the reference is still good";
    item.Name = "kept";
  });
  EXPECT_FALSE(manager.Update());
  EXPECT_TRUE(manager->Items.empty());
  EXPECT_EQ(view.calls, 1);
}

TEST(StateManager, AFailedActionDoesNotTakeTheOthersAlong) {
  CManager manager("Test");
  int wakeUps = 0;
  CStateManagerCore::SetWakeUp([&] { ++wakeUps; });
  manager.Dispatch(CSetCount{1});
  manager.DispatchFunction([](CRoot&) { throw std::runtime_error("no disk"); });
  manager.DispatchFunction([](CRoot& root) { root.Other = 5; });
  EXPECT_EQ(std::exchange(wakeUps, 0), 3);
  EXPECT_THROW(manager.Update(), std::runtime_error);
  EXPECT_EQ(wakeUps, 1) << "somebody must come back for the rest";
  EXPECT_FALSE(manager.IsUpdating());
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(manager->Count, 1);
  EXPECT_EQ(manager->Other, 5);
  CStateManagerCore::SetWakeUp(nullptr);
}

TEST(StateManager, AFailedSubscriberDoesNotTakeTheOthersAlong) {
  CManager manager("Test");
  const CSubscription broken = manager.Subscribe([](const CRoot& s) { return &s.Count; },
                                                 [&](const CRoot& s) {
                                                   if (s.Count == 1) throw std::runtime_error("no window");
                                                 });
  CView view(manager);
  manager.Update();
  manager.Dispatch(CSetCount{1});
  EXPECT_THROW(manager.Update(), std::runtime_error);
  EXPECT_EQ(view.calls, 1);
  EXPECT_FALSE(manager.IsUpdating()) << "or controls would ignore the operator for good";
  EXPECT_FALSE(manager.IsInitialNotification());
  EXPECT_FALSE(manager->Count.IsChanged());
  manager.Dispatch(CSetCount{2});
  EXPECT_NO_THROW(manager.Update());
  EXPECT_EQ(view.calls, 2);
}

TEST(StateManager, SubscribersComeAndGoInsideACycle) {
  CManager manager("Test");
  std::optional<CView> victim, late;
  CSubscription killer = manager.Subscribe([](const CRoot& s) { return &s.Count; },
                                           [&](const CRoot& s) {
                                             if (s.Count == 0) return;
                                             victim.reset();
                                             late.emplace(manager);
                                             killer.End();  // and the callback that is running goes on
                                             late->calls = 0;
                                           });
  victim.emplace(manager);
  manager.Update();
  manager.Dispatch(CSetCount{1});
  manager.Update();
  ASSERT_FALSE(victim);
  EXPECT_EQ(late->firstCalls, 1) << "in the same cycle";
  EXPECT_EQ(late->calls, 0);
  manager.Dispatch(CSetCount{2});
  manager.Update();
  EXPECT_EQ(late->calls, 1);
}

TEST(StateManager, WhatSubscribersWriteReachesTheOthersBeforeTheLoopSleeps) {
  CManager manager("Test");
  CView view(manager);
  const CSubscription writer = manager.Subscribe([](const CRoot& s) { return &s.Other; },
                                                 [&](const CRoot& s) { manager.Execute(CSetCount{s.Other + 1}); });
  manager.Update();
  view.calls = 0;
  manager.DispatchFunction([](CRoot& root) { root.Other = 5; });
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(manager->Count, 6);
  EXPECT_EQ(view.calls, 1);
}

// Actions bring what they have written up to date when they need what follows from it.
TEST(StateManager, WhatSubscribersWriteAndHashStillCountsAsChanged) {
  CManager manager("Test");
  std::vector<int> shown;
  const CSubscription view = manager.Subscribe([](const CRoot& s) { return &s.Count; },
                                               [&](const CRoot& s) {
                                                 if (s.Count.IsChanged()) shown.push_back(s.Count);
                                               });
  const CSubscription writer = manager.Subscribe([](const CRoot& s) { return &s.Other; },
                                                 [&](const CRoot&) {
                                                   manager.Modify([](CRoot& root) {
                                                     root.Count = root.Other.Get();
                                                     root.Count.BringUpToDate();
                                                   });
                                                 });
  manager.Update();
  manager.DispatchFunction([](CRoot& root) { root.Other = 5; });
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(shown, (std::vector{0, 5}));
  EXPECT_FALSE(manager->Count.IsChanged());
}

TEST(StateManager, SubscriptionsMayOutliveTheManager) {
  std::optional<CManager> manager(std::in_place, "Test");
  CSubscription subscription = manager->Subscribe([](const CRoot& s) { return &s.Count; }, [](const CRoot&) {});
  manager.reset();
  subscription.End();
}

TEST(StateManager, SelectorsFollowWhatTheyName) {
  CManager manager("Test");
  manager.Modify([](CRoot& root) {
    root.Items.Append().Name = "a";
    root.Items.Append().Name = "b";
    root.Active = "a";
  });
  std::vector<QString> shown;
  const CSubscription subscription =
      manager.Subscribe([](const CRoot& s) { return s.GetActive(); },
                        [&](const CRoot& s) { shown.push_back(s.GetActive() ? s.GetActive()->Name.Get() : "none"); });
  // Names the same node at first, but not later.
  int firstItemCalls = 0;
  const CSubscription other =
      manager.Subscribe([](const CRoot& s) { return &s.Items[0]; }, [&](const CRoot&) { ++firstItemCalls; });
  manager.Update();
  for (const char* name : {"b", "nobody", "a"}) {
    manager.DispatchFunction([=](CRoot& root) { root.Active = name; });
    manager.Update();
  }
  EXPECT_EQ(shown, (std::vector<QString>{"a", "b", "none", "a"}));
  EXPECT_EQ(firstItemCalls, 1);
}

TEST(StateManager, DispatchWorksFromOtherThreads) {
  CManager manager("Test");
  std::atomic<int> wakeUps = 0;
  CStateManagerCore::SetWakeUp([&] { ++wakeUps; });
  {
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t) {
      threads.emplace_back([&] {
        for (int i = 0; i < 500; ++i) manager.DispatchFunction([](CRoot& root) { root.Count = root.Count + 1; });
      });
    }
    while (manager->Count < 1000) manager.Update();
  }
  manager.Update();
  EXPECT_EQ(manager->Count, 2000);
  EXPECT_EQ(wakeUps, 2000);
  CStateManagerCore::SetWakeUp(nullptr);
}

TEST(StateManager, SheetsEditACopy) {
  CManager program("Test");
  program.Modify([](CRoot& root) { root.Items.Append().Name = "Printer"; });
  CStateManager<CItem> sheet("Test.Item", ReactiveState::Clone(program->Items[0]));
  sheet.DispatchFunction([](CItem& item) { item.Name = "New"; });
  sheet.Update();
  EXPECT_EQ(program->Items[0].Name, "Printer");
  program.Modify([&](CRoot& root) { root.Items[0] = sheet.GetRootState(); });
  EXPECT_EQ(program->Items[0].Name, "New");
}
