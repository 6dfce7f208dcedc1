#include "foundation/base/DataInterface.h"

#include <gtest/gtest.h>

#include <optional>
#include <thread>
#include <vector>

#include "foundation/base/DataManager.h"
#include "tests/support/Threads.h"

namespace {

using KvDataAccess::ELockingMethod;

struct SCounter {
  int value = 0;
};

struct DataInterface : testing::Test {
  bool IsFreeForOthers() const {
    return std::async(std::launch::async, [this] { return manager->TryLock() != nullptr; }).get();
  }

  std::shared_ptr<KvDataManager> manager = std::make_shared<KvDataManager>();
  KvNodePtr node = std::make_shared<KvNode>("counter", manager, std::make_shared<SCounter>());
  KvDataInterface<SCounter> data{node};
};

}  // namespace

TEST_F(DataInterface, AccessesNestAndTheLastOneUnlocks) {
  auto outer = data.GetScopedAccessWrite();
  auto inner = data.GetScopedAccessRead(ELockingMethod::TryOnce);
  ASSERT_TRUE(inner);
  outer.reset();
  EXPECT_FALSE(IsFreeForOthers());
  inner.reset();
  EXPECT_TRUE(IsFreeForOthers());
}

TEST_F(DataInterface, DataThatIsLockedElsewhereIsNotHandedOut) {
  std::optional<CLockedElsewhere> other(*manager);
  EXPECT_FALSE(data.GetScopedAccessRead(ELockingMethod::TryOnce));
  EXPECT_FALSE(manager->TryLockAndWait(std::chrono::milliseconds(2)));
  EXPECT_TRUE(data.GetScopedAccessRead(ELockingMethod::None));
  other.reset();
  EXPECT_TRUE(data.GetScopedAccessRead(ELockingMethod::TryOnce));
}

TEST_F(DataInterface, WritersThatWaitLoseNoChange) {
  std::vector<std::jthread> writers;
  for (int i = 0; i < 4; ++i) {
    writers.emplace_back([this] {
      for (int step = 0; step < 100; ++step) {
        const auto counter = KvDataInterface<SCounter>(node).GetScopedAccessWrite();
        const int before = counter->value;
        std::this_thread::yield();
        counter->value = before + 1;
      }
    });
  }
  writers.clear();
  EXPECT_EQ(data.GetScopedAccessRead()->value, 400);
}

TEST_F(DataInterface, TakesDataOfItsOwnKindOnly) {
  struct SBase : IObject {
    const CbRTTI& GetRTTI() const override { throw CbException("not asked for"); }
  };
  struct SDerived : SBase {};
  const KvNodePtr derived = std::make_shared<KvNode>("derived", nullptr, std::make_shared<SDerived>());
  EXPECT_TRUE(KvDataInterface<SBase>(derived).GetScopedAccessRead());
  EXPECT_THROW(KvDataInterface<SCounter>{derived}, CbException);
  EXPECT_THROW(KvDataInterface<SBase>{node}, CbException);
  EXPECT_THROW(KvDataInterface<SBase>{KvNodePtr()}, CbException);
}
