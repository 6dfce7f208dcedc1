#include "builder/framework/StateManager.h"

#include <QScopedValueRollback>
#include <iostream>

#include "builder/framework/TypeName.h"
#include "foundation/base/Failures.h"

namespace ReactiveState {

namespace {

std::function<void()>& WakeUpHook() {
  static std::function<void()> hook;
  return hook;
}

void WakeUp() {
  if (WakeUpHook()) WakeUpHook()();
}

}  // namespace

CStateManagerCore::CStateManagerCore(QString name, std::unique_ptr<CStateClass> root)
    : root_(std::move(root)), name_(std::move(name)) {}

CStateManagerCore::~CStateManagerCore() = default;

void CStateManagerCore::SetWakeUp(std::function<void()> wakeUp) { WakeUpHook() = std::move(wakeUp); }

QString CStateManagerCore::describeAction(const std::type_info& type, const QString& arguments) {
  return GetTypeName(type) + (arguments.isEmpty() ? "()" : "( " + arguments + " )");
}

void CStateManagerCore::enqueue(std::unique_ptr<CStateActionCore> action) {
  {
    const std::lock_guard lock(queueLock_);
    queue_.push_back(std::move(action));
  }
  WakeUp();
}

bool CStateManagerCore::hasWork() {
  if (!newSubscriptions_.empty() || root_->IsInvalid()) return true;  // a subscriber came or wrote during the cycle
  const std::lock_guard lock(queueLock_);
  return !queue_.empty();
}

void CStateManagerCore::RunActions() {
  std::vector<std::unique_ptr<CStateActionCore>> batch;  // what they dispatch runs in the next cycle
  {
    const std::lock_guard lock(queueLock_);
    batch.swap(queue_);
  }
  const QScopedValueRollback running(runningActions_, runningActions_ + 1);
  for (auto action = batch.begin(); action != batch.end(); ++action) {
    try {
      (*action)->Run(*root_);
    } catch (...) {
      std::cerr << "Failed: " << (*action)->Describe().toStdString() << std::endl;
      {
        const std::lock_guard lock(queueLock_);
        queue_.insert(queue_.begin(), std::move_iterator(action + 1), std::move_iterator(batch.end()));
      }
      WakeUp();
      throw;
    }
  }
}

void CStateManagerCore::runNow(const std::function<void()>& work) {
  if (runningActions_ == 0 && !isUpdating_) RunActions();
  const QScopedValueRollback running(runningActions_, runningActions_ + 1);
  work();
}

bool CStateManagerCore::Update() {
  if (runningActions_ > 0 || isUpdating_) return false;
  for (int cycle = 0; cycle < 8; ++cycle) {
    UpdateCycle();
    if (!hasWork()) return false;
  }
  return true;
}

bool CStateManagerCore::UpdateCycle() {
  if (runningActions_ > 0 || isUpdating_) return false;
  RunActions();

  const QScopedValueRollback updating(isUpdating_, true);
  try {
    root_->BringUpToDate();
  } catch (...) {
    WakeUp();  // the next cycle hashes the rest and tells the subscribers
    throw;
  }
  CFailures failures;
  const bool hasChanged = root_->IsChanged();
  if (hasChanged) notifyChanged(failures);
  if (!newSubscriptions_.empty()) notifyNew(failures);
  if (hasChanged) std::erase_if(subscriptions_, [](const auto& record) { return record->hasEnded; });
  // What a subscriber wrote may be hashed already, and the others have yet to see it as changed.
  if (!root_->IsInvalid()) root_->ClearChanged();
  failures.Throw();
  return hasChanged;
}

void CStateManagerCore::notifyChanged(CFailures& failures) {
  // Records and not references: subscribers may subscribe, end and die while they are called.
  std::vector<std::shared_ptr<Record>> changed;
  for (const std::shared_ptr<Record>& record : subscriptions_) {
    if (record->isNew || record->hasEnded) continue;
    failures.Guard([&] {
      const CStateHash present = record->selector(*root_);
      if (std::exchange(record->shown, present) != present) changed.push_back(record);
    });
  }
  for (const std::shared_ptr<Record>& record : changed) {
    if (!record->hasEnded) failures.Guard([&] { record->callback(*root_); });
  }
}

void CStateManagerCore::notifyNew(CFailures& failures) {
  const QScopedValueRollback initial(isInitialNotification_, true);
  for (const std::shared_ptr<Record>& record : std::exchange(newSubscriptions_, {})) {
    if (record->hasEnded) continue;
    record->isNew = false;
    failures.Guard([&] {
      record->shown = record->selector(*root_);
      record->callback(*root_);
    });
  }
}

CSubscription CStateManagerCore::addSubscription(std::function<CStateHash(const CStateClass&)> selector,
                                                 std::function<void(const CStateClass&)> callback) {
  const auto record = std::make_shared<Record>(Record{std::move(selector), std::move(callback), {}, true, false});
  subscriptions_.push_back(record);
  newSubscriptions_.push_back(record);
  return CSubscription(record);
}

}  // namespace ReactiveState
