#include "builder/framework/StateManager.h"

#include <gtest/gtest.h>

#include <QUuid>
#include <set>
#include <stdexcept>
#include <thread>

#include "builder/framework/StateMap.h"
#include "builder/framework/Text.h"
#include "builder/framework/Validation.h"

namespace {

class CItem : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> Name{this, "Untitled"};
  CStateAtom<std::set<QString>> Tags{this};
};

class CRoot : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<int> Count{this, 0};
  CStateArray<CItem> Items{this};
  CStateMap<QString, CItem> ByKey{this};
  CStateTrigger Refresh{this};
  CStateAtom<CStateValidation> NameValidation{this};
  CItem Selected{this};

  CItem* FindItem(const QUuid& id) { return Items.Find(&CItem::UUID, id); }
};

using CManager = CStateManager<CRoot>;

/// What `CPlatformPane` and its kind do: one line.
struct CView {
  CManager& manager;
  int calls = 0, firstCalls = 0;
  CSubscription subscription = manager.Subscribe([](const CRoot& s) { return Combine(s.Count, &s.Items); },
                                                 [this](const CRoot&) {
                                                   ++calls;
                                                   firstCalls += manager.IsInitialNotification();
                                                 });
};

struct CSetCountAction {
  int count;

  QString Describe() const { return Text("count='%d'", count); }
  void Execute(CRoot& root) const { root.Count = count; }
};

}  // namespace

TEST(State, Compiles) {
  CManager manager("Test");
  CView view{manager};
  manager.Dispatch(CSetCountAction{3});
  EXPECT_FALSE(manager.Update());
  EXPECT_EQ(manager->Count, 3);
  EXPECT_EQ(view.calls, 1);
  EXPECT_TRUE(manager.Modify([](CRoot& r) { return r.Items.Append().Name == "Untitled"; }));
  manager.Update();
  EXPECT_EQ(view.calls, 2);
}
