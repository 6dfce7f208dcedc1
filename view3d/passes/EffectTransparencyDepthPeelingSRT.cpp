#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

const CbRTTI KvEffectTransparencyDepthPeelingSRT::RTTI{
    "KvEffectTransparencyDepthPeelingSRT", {&KvEffect::RTTI}, CreateObject<KvEffectTransparencyDepthPeelingSRT>};

KvEffectTransparencyDepthPeelingSRT::KvEffectTransparencyDepthPeelingSRT()
    : KvEffectTransparencyDepthPeeling("effect transparency depth peeling srt") {
  SetEffectResource(EEffectResource::DepthPeelingSRT);
}

std::string_view KvEffectTransparencyDepthPeelingSRT::GetTechniqueSuffix() const {
  switch (GetCurrentRenderPass()) {
    case ERenderingPass::Complexity:
      return "_TransparencyDepthPeelingSRTComplexity";
    case ERenderingPass::FirstLayer:
      return "_TransparencyDepthPeelingSRTFirstPass";
    case ERenderingPass::NextLayer:
      return "_TransparencyDepthPeelingSRTPeelLayer";
    case ERenderingPass::Colors:
      return "_TransparencyDepthPeelingSRTDrawColors";
    default:
      return "";
  }
}

void KvEffectTransparencyDepthPeelingSRT::EnableRenderStates(CDevice& device) {
  switch (GetCurrentRenderPass()) {
    case ERenderingPass::Complexity:
      enableCountingStates(device);
      break;
    case ERenderingPass::FirstLayer:
    case ERenderingPass::NextLayer:
      device.SetBlend({});
      device.SetDepthStencil({}, 0);
      break;
    case ERenderingPass::Colors:
      enableLayerStates(device, EComparisonFunction::Equal, false);
      break;
    default:
      break;
  }
}

bool KvEffectTransparencyDepthPeelingSRT::RequestLayerStencil() {
  if (GetCurrentRenderPass() == ERenderingPass::Complexity && !hasLayerStencil_) {
    hasLayerStencil_ = true;
    discardTargets();
  }
  return hasLayerStencil_ && GetCurrentRenderPass() == ERenderingPass::Colors;
}

void KvEffectTransparencyDepthPeelingSRT::bindResources(CDevice& device, CEffect& effect) {
  bindPreviousLayer(device, effect, "cbTransparencySRT", "texDepthSRT");
}

void KvEffectTransparencyDepthPeelingSRT::finishSurfaces(CDevice& device, KvSceneObject& object) {
  prepareTargets(device);
  peel(device, object);
  enableCompositingStates(device);
  for (uint32_t layer = GetMaxPassesCount(); layer-- > 0;) {
    drawLayer(device, ERenderingPass::Compositing, "TransparencyDepthPeelingSingleRTCompositing",
              colors_[layer]->GetTexture(), layer);
  }
}

void KvEffectTransparencyDepthPeelingSRT::peel(CDevice& device, KvSceneObject& object) {
  const CRenderTargetsSnapshot targets(device);
  for (size_t layer = 0; layer < colors_.size(); ++layer) {
    CDepthStencil* const depths = depths_[layer % 2].get();
    device.SetTargets({}, depths);
    device.Clear(*depths, EClear::DepthAndStencil, 1, 0);
    if (layer == 0) {
      drawPass(device, object, ERenderingPass::FirstLayer);
    } else {
      drawPass(device, object, ERenderingPass::NextLayer, depths_[(layer - 1) % 2]->GetTexture());
    }

    device.SetTarget(*colors_[layer], depths);
    device.Clear(*colors_[layer], {0, 0, 0, 0});
    drawPass(device, object, ERenderingPass::Colors);
  }
}

void KvEffectTransparencyDepthPeelingSRT::createTargets(CDevice& device, uint32_t width, uint32_t height) {
  colors_.resize(GetMaxPassesCount());
  for (auto& colors : colors_) colors = device.CreateRenderTarget(width, height, EFormat::Color);
  const EDepthFormat format = hasLayerStencil_ ? EDepthFormat::Depth32FStencil8 : EDepthFormat::Depth32F;
  for (auto& depths : depths_) depths = device.CreateDepthStencil(width, height, format);
}

void KvEffectTransparencyDepthPeelingSRT::releaseTargets() {
  colors_.clear();
  depths_ = {};
}
