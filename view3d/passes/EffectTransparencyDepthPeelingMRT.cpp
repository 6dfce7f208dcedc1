#include "view3d/passes/EffectTransparencyDepthPeelingMRT.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

const CbRTTI KvEffectTransparencyDepthPeelingMRT::RTTI{
    "KvEffectTransparencyDepthPeelingMRT", {&KvEffect::RTTI}, CreateObject<KvEffectTransparencyDepthPeelingMRT>};

KvEffectTransparencyDepthPeelingMRT::KvEffectTransparencyDepthPeelingMRT()
    : KvEffectTransparencyDepthPeeling("effect transparency depth peeling mrt") {
  SetEffectResource(EEffectResource::DepthPeelingMRT);
}

std::string_view KvEffectTransparencyDepthPeelingMRT::GetTechniqueSuffix() const {
  switch (GetCurrentRenderPass()) {
    case ERenderingPass::Complexity:
      return "_TransparencyDepthPeelingMRTComplexity";
    case ERenderingPass::FirstLayer:
      return "_TransparencyDepthPeelingMRTFirstPass";
    case ERenderingPass::NextLayer:
      return "_TransparencyDepthPeelingMRTPeelLayer";
    default:
      return "";
  }
}

bool KvEffectTransparencyDepthPeelingMRT::isPeeling() const {
  return GetCurrentRenderPass() == ERenderingPass::FirstLayer || GetCurrentRenderPass() == ERenderingPass::NextLayer;
}

void KvEffectTransparencyDepthPeelingMRT::EnableRenderStates(CDevice& device) {
  if (GetCurrentRenderPass() == ERenderingPass::Complexity) enableCountingStates(device);
  // Or equal, so that an effect can draw parts of its surface a second time.
  if (isPeeling()) enableLayerStates(device, EComparisonFunction::LessEqual, true);
}

void KvEffectTransparencyDepthPeelingMRT::bindResources(CDevice& device, CEffect& effect) {
  bindPreviousLayer(device, effect, "cbTransparencyMRT", "texDepthMRT");
}

void KvEffectTransparencyDepthPeelingMRT::finishSurfaces(CDevice& device, KvSceneObject& object) {
  prepareTargets(device);
  peel(device, object);
  device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::One, EBlend::SourceAlpha, EBlend::One, EBlend::SourceAlpha));
  drawLayer(device, ERenderingPass::Compositing, "TransparencyDepthPeelingFinal", accumulation_->GetTexture(), 0);
}

void KvEffectTransparencyDepthPeelingMRT::peel(CDevice& device, KvSceneObject& object) {
  const CRenderTargetsSnapshot targets(device);
  const std::shared_ptr<CDepthStencil> counts = device.GetTargets().depthStencil;
  bindLayer(device, *accumulation_, 0);
  device.Clear(*accumulation_, {0, 0, 0, 1});
  drawPass(device, object, ERenderingPass::FirstLayer);

  for (uint32_t layer = 1; layer < GetMaxPassesCount(); ++layer) {
    bindLayer(device, *colors_, layer);
    device.Clear(*colors_, {0, 0, 0, 0});
    drawPass(device, object, ERenderingPass::NextLayer, depths_[(layer - 1) % 2]->GetTexture());

    device.SetTarget(*accumulation_, counts.get());
    device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::DestinationAlpha, EBlend::One, EBlend::Zero,
                                                    EBlend::InverseSourceAlpha));
    drawLayer(device, ERenderingPass::Colors, "TransparencyDepthPeelingCompositing", colors_->GetTexture(), layer);
  }
}

void KvEffectTransparencyDepthPeelingMRT::bindLayer(CDevice& device, CRenderTarget& colors, uint32_t layer) {
  CRenderTarget& depths = *depths_[layer % 2];
  device.SetTargets(std::array{&colors, &depths}, depthStencil_.get());
  device.Clear(depths, {1, 1, 1, 1});
  device.Clear(*depthStencil_, EClear::DepthAndStencil, 1, 0);
}

void KvEffectTransparencyDepthPeelingMRT::createTargets(CDevice& device, uint32_t width, uint32_t height) {
  accumulation_ = device.CreateRenderTarget(width, height, EFormat::Color);
  colors_ = device.CreateRenderTarget(width, height, EFormat::Color);
  for (auto& depths : depths_) depths = device.CreateRenderTarget(width, height, EFormat::R32F);
  depthStencil_ = device.CreateDepthStencil(width, height, EDepthFormat::Depth24Stencil8);
}

void KvEffectTransparencyDepthPeelingMRT::releaseTargets() {
  accumulation_ = colors_ = nullptr;
  depths_ = {};
  depthStencil_ = nullptr;
}
