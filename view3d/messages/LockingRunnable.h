#pragma once

#include <functional>
#include <memory>

#include "view3d/messages/SceneMessageHandler.h"

class KvDataManager;

/// A runnable for work under a data lock, for which the scene's thread must not wait. While the lock is taken it posts
/// a copy of itself, to come after KvDataManager::c_retryDelay. It gives up when the scene has no device.
struct SLockingRunnable {
  CSceneMailbox mailbox;
  std::shared_ptr<KvDataManager> manager;     ///< null: there is nothing to lock
  std::function<bool(KvD3DScene&)> isWanted;  ///< asked before each attempt, if there is one; false gives up
  std::function<void(KvD3DScene&)> work;

  bool operator()(KvD3DScene& scene) const;  ///< true when the work is done
};
