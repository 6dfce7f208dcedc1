#include "foundation/base/DataInterface.h"

#include "foundation/base/DataManager.h"

std::shared_ptr<const void> KvDataAccess::Lock(const KvNodePtr& node, ELockingMethod method) {
  KvDataManager* const manager = node->GetDataManager();
  if (!manager || method == ELockingMethod::None) return node;

  KvDataManager::Lock lock = method == ELockingMethod::Wait ? manager->TryLockAndWait() : manager->TryLock();
  if (!lock) return nullptr;
  struct SAccess {
    KvNodePtr node;  // keeps the manager until the lock is given back
    KvDataManager::Lock lock;
  };
  return std::make_shared<SAccess>(node, std::move(lock));
}
