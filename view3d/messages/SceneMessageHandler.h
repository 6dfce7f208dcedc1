#pragma once

#include <functional>

#include "foundation/base/MessageHandlerBase.h"
#include "foundation/base/Observable.h"

class KvD3DScene;

/// Work to be done on a scene's thread. True when it did its work.
using KvRunnableScene = std::function<bool(KvD3DScene&)>;

/// The way to a scene on another thread. Any thread may use and copy it, also after handler or scene have gone: then
/// nothing runs any more. Order, waiting and exceptions are those of CMailbox.
class CSceneMailbox {
 public:
  bool Send(const KvRunnableScene& runnable) const;  ///< the runnable's result; false when it could not run
  void Post(KvRunnableScene runnable, std::chrono::milliseconds delay = {}) const;
  bool Deliver(KvRunnableScene runnable, bool wait) const;  ///< sends it, or posts it and answers false

 private:
  friend class KvSceneMessageHandler;
  using Scene = KvObservablePointerWeak<KvD3DScene>;

  CSceneMailbox(CMailbox mailbox, const Scene& scene) : mailbox_(std::move(mailbox)), scene_(&scene) {}

  CMailbox mailbox_;
  const Scene* scene_;  // the handler's: read only by functions that the handler runs
};

/// Lets other threads reach a scene. It is made and destroyed on the scene's thread, which needs an event loop.
///
///     KvSceneMessageHandler handler(scene);
///     std::jthread worker([shell = KvTriangulationObjectMessageWrapper(node, handler)] {
///       shell.Create(nullptr);
///       shell.SetVisible(true);
///     });
///
/// Destroy the handler before waiting for a worker that may still send: that ends the worker's wait.
class KvSceneMessageHandler : public KvMessageHandlerBase {
 public:
  explicit KvSceneMessageHandler(KvD3DScene& scene);
  ~KvSceneMessageHandler() override;

  CSceneMailbox GetSceneMailbox() const { return {GetMailbox(), scene_}; }

 private:
  KvObservablePointerWeak<KvD3DScene> scene_;
};

/// Any function as a message to a scene.
namespace KvMessageRunnableScene {
void Post(const KvSceneMessageHandler& handler, std::function<void(KvD3DScene&)> function);
void Send(const KvSceneMessageHandler& handler, std::function<void(KvD3DScene&)> function);
}  // namespace KvMessageRunnableScene
