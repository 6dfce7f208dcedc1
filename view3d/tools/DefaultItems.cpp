// The items that every scene graph makes for itself. They stand here, on the top shelf, so that the core knows only
// their base classes.

#include "view3d/effects/EffectPhong.h"
#include "view3d/objects/TrackBallObject.h"
#include "view3d/passes/EffectTransparencyDepthPeelingMRT.h"
#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"
#include "view3d/passes/EffectTransparencyLinkedLists.h"
#include "view3d/passes/EffectTransparencyWeightedAverage.h"
#include "view3d/render/TransparencyManager.h"
#include "view3d/scenegraph/SceneGraph.h"

void KvSceneGraph::makeDefaultShader() { defaultShader_ = &AppendViewItem(std::make_unique<KvEffectPhong>()); }

void KvSceneGraph::makeTrackBallObject() {
  trackBall_ = std::make_unique<KvTrackBallObject>();
  trackBall_->SetSceneGraph(this);
}

void KvSceneGraph::takeLayerCount(const KvSceneObject& storedEffect) {
  const auto* const stored = dynamic_cast<const KvEffectTransparencyDepthPeeling*>(&storedEffect);
  auto* const own = dynamic_cast<KvEffectTransparencyDepthPeeling*>(transparencyManager_->GetTransparencyEffect());
  if (stored && own) own->SetMaxPassesCount(stored->GetMaxPassesCount());
}

KvTrackBallObject& KvSceneGraph::GetTrackBallObject() { return static_cast<KvTrackBallObject&>(*trackBall_); }

KvTrackBall& KvSceneGraph::GetTrackBall() { return GetTrackBallObject().GetTrackBall(); }

std::unique_ptr<KvEffectTransparency> KvTransparencyManager::makeEffect(ETransparencyRenderer renderer) {
  switch (renderer) {
    case ETransparencyRenderer::WeightedAverage:
      return std::make_unique<KvEffectTransparencyWeightedAverage>();
    case ETransparencyRenderer::DepthPeelingMRT:
      return std::make_unique<KvEffectTransparencyDepthPeelingMRT>();
    case ETransparencyRenderer::DepthPeelingSRT:
      return std::make_unique<KvEffectTransparencyDepthPeelingSRT>();
    case ETransparencyRenderer::LinkedLists:
      return std::make_unique<KvEffectTransparencyLinkedLists>();
    default:
      return nullptr;
  }
}
