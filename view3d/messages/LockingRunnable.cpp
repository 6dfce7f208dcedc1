#include "view3d/messages/LockingRunnable.h"

#include "foundation/base/DataManager.h"
#include "view3d/render/D3DScene.h"

bool SLockingRunnable::operator()(KvD3DScene& scene) const {
  if (!scene.GetDevice() || (isWanted && !isWanted(scene))) return false;
  const KvDataManager::Lock lock = manager ? manager->TryLock() : nullptr;
  if (manager && !lock) {
    mailbox.Post(*this, KvDataManager::c_retryDelay);
    return false;
  }
  work(scene);
  return true;
}
