#include "interaction/EdgeSmoothing.h"

#include <algorithm>

#include "interaction/D3DSceneInteractive.h"
#include "view3d/passes/EffectPostProcessSMAA.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

constexpr std::chrono::milliseconds c_restTime{250};
constexpr double c_affordableSlowdown = 1.2;
constexpr int c_framesToMeasure = 5;

}  // namespace

KvEdgeSmoothing::KvEdgeSmoothing(KvD3DSceneInteractive& scene)
    : scene_(scene), endOfFrame_(scene.GetSceneGraph().EndOfFrame.Connect([this] { onEndOfFrame(); })) {
  Observe(scene, EMessage::BeforeRender);
  restTimer_.setSingleShot(true);
  restTimer_.setInterval(c_restTime);
  QObject::connect(&restTimer_, &QTimer::timeout, [this] { onRest(); });
}

void KvEdgeSmoothing::Create() {
  effect_ = &scene_.GetSceneGraph().AppendPostProcess(std::make_unique<KvEffectPostProcessSMAA>());
  effect_->SetVisible(false);
}

void KvEdgeSmoothing::Update(KvObservable&, EMessage, void*) { frameStart_ = Clock::now(); }

void KvEdgeSmoothing::onEndOfFrame() {
  if (!effect_) return;
  const Clock::duration time = Clock::now() - frameStart_;
  if (effect_->IsVisible()) {
    restTimer_.stop();
    isMoving_ = false;
    effect_->SetVisible(plainCount_ >= c_framesToMeasure && time <= c_affordableSlowdown * plainTime_);
    return;
  }
  plainTime_ = isMoving_ ? std::min(plainTime_, time) : time;
  plainCount_ = isMoving_ ? plainCount_ + 1 : 1;
  isMoving_ = true;
  restTimer_.start();
}

void KvEdgeSmoothing::onRest() {
  if (!effect_) return;
  // A drag that pauses is no rest: the slow picture would hold up its next move.
  if (scene_.GetViewModeManager().IsDragging()) return restTimer_.start();
  effect_->SetVisible(true);
  scene_.InitiateRendering();  // stays due while the scene is hidden
  scene_.Render();
}
