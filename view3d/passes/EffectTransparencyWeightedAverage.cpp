#include "view3d/passes/EffectTransparencyWeightedAverage.h"

#include <array>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

const CbRTTI KvEffectTransparencyWeightedAverage::RTTI{
    "KvEffectTransparencyWeightedAverage", {&KvEffect::RTTI}, CreateObject<KvEffectTransparencyWeightedAverage>};

KvEffectTransparencyWeightedAverage::KvEffectTransparencyWeightedAverage()
    : KvEffectTransparency("effect transparency weighted average") {
  SetEffectResource(EEffectResource::WeightedAverage);
}

void KvEffectTransparencyWeightedAverage::EnableRenderStates(CDevice& device) {
  device.SetBlend(CBlendStateDesc::CreateBlending(EBlend::One, EBlend::One, EBlend::One, EBlend::One));
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepthWrites(), 0);
}

void KvEffectTransparencyWeightedAverage::beginSurfaces(CDevice& device) {
  prepareTargets(device);
  device.SetTargets(std::array{sums_.get(), counts_.get()}, device.GetTargets().depthStencil.get());
  device.Clear(*sums_, {0, 0, 0, 0});
  device.Clear(*counts_, {0, 0, 0, 0});
}

void KvEffectTransparencyWeightedAverage::finishSurfaces(CDevice& device, KvSceneObject&) {
  getEffect()->SetTexture("texAccumulation", sums_->GetTexture());
  getEffect()->SetTexture("texCounter", counts_->GetTexture());
  enableCompositingStates(device);
  drawQuad(device, "TransparencyWeightedAverageCompositing");
}

void KvEffectTransparencyWeightedAverage::createTargets(CDevice& device, uint32_t width, uint32_t height) {
  sums_ = device.CreateRenderTarget(width, height, EFormat::RGBA16F);
  counts_ = device.CreateRenderTarget(width, height, EFormat::R32F);
}

void KvEffectTransparencyWeightedAverage::releaseTargets() { sums_ = counts_ = nullptr; }
