#include "view3d/messages/SceneMessageHandler.h"

#include <utility>

#include "view3d/render/D3DScene.h"

namespace {

KvRunnableScene AlwaysDone(std::function<void(KvD3DScene&)> function) {
  return [function = std::move(function)](KvD3DScene& scene) {
    function(scene);
    return true;
  };
}

}  // namespace

bool CSceneMailbox::Send(const KvRunnableScene& runnable) const {
  bool isDone = false;
  mailbox_.Send([&] { isDone = *scene_ && runnable(**scene_); });
  return isDone;
}

void CSceneMailbox::Post(KvRunnableScene runnable, std::chrono::milliseconds delay) const {
  mailbox_.Post(
      [scene = scene_, runnable = std::move(runnable)] {
        if (*scene) runnable(**scene);
      },
      delay);
}

bool CSceneMailbox::Deliver(KvRunnableScene runnable, bool wait) const {
  if (wait) return Send(runnable);
  Post(std::move(runnable));
  return false;
}

KvSceneMessageHandler::KvSceneMessageHandler(KvD3DScene& scene) : scene_(&scene) {}

KvSceneMessageHandler::~KvSceneMessageHandler() = default;

void KvMessageRunnableScene::Post(const KvSceneMessageHandler& handler, std::function<void(KvD3DScene&)> function) {
  handler.GetSceneMailbox().Post(AlwaysDone(std::move(function)));
}

void KvMessageRunnableScene::Send(const KvSceneMessageHandler& handler, std::function<void(KvD3DScene&)> function) {
  handler.GetSceneMailbox().Send(AlwaysDone(std::move(function)));
}
