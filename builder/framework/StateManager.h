#pragma once

#include <functional>
#include <mutex>
#include <typeinfo>

#include "builder/framework/StateClass.h"
#include "builder/framework/TypeName.h"

class CFailures;

namespace ReactiveState {

/// A change of the state that waits in the queue of its manager.
class CStateActionCore {
 public:
  virtual ~CStateActionCore() = default;
  virtual void Run(CStateClass& root) = 0;
  /// Class name and arguments in one line, for whoever looks for a fault.
  virtual QString Describe() const = 0;
};

/// Ends its subscription when it goes. Keep it as a member of whatever the callback uses. It may outlive the manager.
class CSubscription {
 public:
  struct SRecord {
    std::function<CStateHash(const CStateClass&)> selector;
    std::function<void(const CStateClass&)> callback;
    CStateHash shown;  // at the last call
    bool isNew = true, hasEnded = false;
  };

  CSubscription() = default;
  explicit CSubscription(std::shared_ptr<SRecord> record) : record_(std::move(record)) {}
  CSubscription(CSubscription&&) noexcept = default;
  CSubscription& operator=(CSubscription&& other) noexcept {
    if (this != &other) {
      End();
      record_ = std::move(other.record_);
    }
    return *this;
  }
  ~CSubscription() { End(); }

  /// The callback is not called any more, not even in a cycle that is running.
  void End() {
    if (record_) record_->hasEnded = true;
    record_.reset();
  }

 private:
  std::shared_ptr<SRecord> record_;
};

/// The part of the manager that does not depend on the type of the root; see `CStateManager`.
class CStateManagerCore {
 public:
  CStateManagerCore(const CStateManagerCore&) = delete;
  virtual ~CStateManagerCore();

  const QString& GetName() const { return name_; }

  /// Runs update cycles until there is nothing more to do, at most 8. True: there is, the caller should come back soon.
  /// Does nothing while an action runs or subscribers are called: either may open a message box, whose event loop gets
  /// here again.
  bool Update();
  /// Runs the waiting actions, hashes the tree, calls the subscribers to whom something has changed, then the new ones.
  /// Returns whether the root has changed.
  ///
  /// An exception in an action leaves the actions behind it in the queue for the next cycle. One in a subscriber keeps
  /// nobody else from being called. Both come out of here.
  bool UpdateCycle();

  /// From the end of the actions to the end of the cycle. Controls dispatch nothing meanwhile: they are being filled.
  bool IsUpdating() const { return isUpdating_; }
  /// While new subscribers get their first call: they show everything then, changed or not.
  bool IsInitialNotification() const { return isInitialNotification_; }

  /// Called after every `Dispatch`, on its thread, so that the event loop comes to its idle work. For all managers; set
  /// it before there are threads.
  static void SetWakeUp(std::function<void()> wakeUp);

 protected:
  CStateManagerCore(QString name, std::unique_ptr<CStateClass> root);

  void enqueue(std::unique_ptr<CStateActionCore> action);
  /// Runs the work at once, after the waiting actions. Inside an action or a subscriber it goes first: the waiting ones
  /// might take away what is being worked on.
  void runNow(const std::function<void()>& work);
  CSubscription addSubscription(std::function<CStateHash(const CStateClass&)> selector,
                                std::function<void(const CStateClass&)> callback);
  static QString describeAction(const std::type_info& type, const QString& arguments);

  const std::unique_ptr<CStateClass> root_;

 private:
  using Record = CSubscription::SRecord;

  bool hasWork();
  void RunActions();
  void notifyChanged(CFailures&);
  void notifyNew(CFailures&);

  const QString name_;
  std::mutex queueLock_;  // for the queue alone
  std::vector<std::unique_ptr<CStateActionCore>> queue_;
  std::vector<std::shared_ptr<Record>> subscriptions_, newSubscriptions_;
  int runningActions_ = 0;
  bool isUpdating_ = false, isInitialNotification_ = false;
};

/// Owns a state and is the only way to change it.
///
/// An action is a plain struct with `void Execute(TRoot&)` and, when it has arguments, `QString Describe() const`,
/// which names them. All but `Dispatch` and `DispatchFunction` belong to the thread of the user interface. The program
/// has one manager for its whole state; a sheet that edits a part of it has one for its copy:
///
///     CStateManager<CPrinter> manager("VNBuilder.Printer", Clone(printer));
template <class TRoot>
class CStateManager : public CStateManagerCore {
 public:
  explicit CStateManager(QString name, std::unique_ptr<TRoot> root = std::make_unique<TRoot>())
      : CStateManagerCore(std::move(name), std::move(root)) {}

  const TRoot& GetRootState() const { return static_cast<const TRoot&>(*root_); }
  const TRoot* operator->() const { return &GetRootState(); }

  /// The action runs in the next update cycle, in the order of dispatching. From any thread.
  template <class Action>
  void Dispatch(Action action) {
    enqueue(std::make_unique<CAction<Action>>(std::move(action)));
  }
  void DispatchFunction(std::function<void(TRoot&)> function) { Dispatch(SFunctionAction{std::move(function)}); }

  /// Runs the action at once and returns what its `Execute` returns; an action that is passed as a variable can also
  /// keep results in its members. Subscribers learn of the change in the next update cycle.
  template <class Action>
  auto Execute(Action&& action) {
    return Modify([&](TRoot& root) { return action.Execute(root); });
  }
  /// The same for a function.
  template <class Function>
  auto Modify(Function&& function) {
    using Result = decltype(function(root()));
    if constexpr (std::is_void_v<Result>) {
      runNow([&] { function(root()); });
    } else {
      Result result{};
      runNow([&] { result = function(root()); });
      return result;
    }
  }

  /// Calls back when what the selector returns is another than at the last call, and once in the next cycle. The
  /// selector names what the subscriber shows: a pointer to a node, null for none, or the `Combine` of several nodes
  /// and values. It is asked anew in every cycle in which something has changed.
  template <class Selector>
  [[nodiscard]] CSubscription Subscribe(Selector selector, std::function<void(const TRoot&)> callback) {
    return addSubscription(
        [selector = std::move(selector)](const CStateClass& root) {
          return HashValue(selector(static_cast<const TRoot&>(root)));
        },
        [callback = std::move(callback)](const CStateClass& root) { callback(static_cast<const TRoot&>(root)); });
  }

 private:
  struct SFunctionAction {
    std::function<void(TRoot&)> function;
    QString Describe() const { return "function='" + GetTypeName(function.target_type()) + "'"; }
    void Execute(TRoot& root) { function(root); }
  };

  template <class Action>
  struct CAction : CStateActionCore {
    explicit CAction(Action a) : action(std::move(a)) {}
    void Run(CStateClass& root) override { action.Execute(static_cast<TRoot&>(root)); }
    QString Describe() const override {
      if constexpr (requires { action.Describe(); }) {
        return describeAction(typeid(Action), action.Describe());
      } else {
        return describeAction(typeid(Action), {});
      }
    }
    Action action;
  };

  TRoot& root() { return static_cast<TRoot&>(*root_); }
};

}  // namespace ReactiveState

using ReactiveState::CStateManager;
using ReactiveState::CStateManagerCore;
using ReactiveState::CSubscription;
