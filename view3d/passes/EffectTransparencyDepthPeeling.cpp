#include "view3d/passes/EffectTransparencyDepthPeeling.h"

#include <algorithm>

#include "foundation/base/StreamChecks.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"

using namespace Graphics;

namespace {

struct SPeeling {  // blocks cbTransparencySRT and cbTransparencyMRT; the record is larger than they are
  float uOffset = 0, vOffset = 0;
  float zShift = 1.0000001f;  // a driver may round the last bit of a depth otherwise in the next pass
  uint32_t pad[5] = {};
};
static_assert(sizeof(SPeeling) == 32);

}  // namespace

void KvEffectTransparencyDepthPeeling::SetMaxPassesCount(uint32_t count) {
  discardTargets();
  maxPassesCount_ = std::min(count, c_mostPasses);
}

void KvEffectTransparencyDepthPeeling::beginFrame(CDevice& device) {
  if (const std::shared_ptr<CDepthStencil> scene = device.GetTargets().depthStencil) {
    device.Clear(*scene, EClear::Stencil, 1, 0);
    sceneDepths_ = scene->GetTexture();
  }
  pass_ = ERenderingPass::Complexity;
}

void KvEffectTransparencyDepthPeeling::endSurfaces() {
  pass_ = ERenderingPass::None;
  previousDepths_ = sceneDepths_ = nullptr;
}

void KvEffectTransparencyDepthPeeling::drawPass(CDevice& device, KvSceneObject& object, ERenderingPass pass,
                                                std::shared_ptr<CTexture2D> previousDepths) {
  pass_ = pass;
  previousDepths_ = std::move(previousDepths);
  object.DrawAll(device, true);
}

void KvEffectTransparencyDepthPeeling::bindPreviousLayer(CDevice& device, CEffect& effect, std::string_view block,
                                                         std::string_view texture) {
  if (pass_ != ERenderingPass::NextLayer) return;
  effect.SetConstantBuffer(block, fillSharedBuffer(device, SPeeling{}));
  effect.SetTexture(texture, previousDepths_);
  effect.SetTexture("texSceneDepth", sceneDepths_);
}

void KvEffectTransparencyDepthPeeling::drawLayer(CDevice& device, ERenderingPass pass, std::string_view technique,
                                                 std::shared_ptr<CTexture2D> colors, uint32_t layer) {
  pass_ = pass;
  // The first layer is peeled without the opaque depths. Where it lies behind an opaque surface, the count is 0.
  device.SetDepthStencil(
      CDepthStencilStateDesc::CreateWithoutDepth().WithStencil({.function = EComparisonFunction::Less}), layer);
  getEffect()->SetTexture("texColor", std::move(colors));
  drawQuad(device, technique);
}

void KvEffectTransparencyDepthPeeling::enableCountingStates(CDevice& device) {
  device.SetBlend({.writeMask = 0});
  device.SetDepthStencil(
      CDepthStencilStateDesc::CreateWithoutDepthWrites().WithStencil({.pass = EStencilOperation::IncrementSaturated}),
      0);
}

void KvEffectTransparencyDepthPeeling::enableLayerStates(CDevice& device, EComparisonFunction depthTest,
                                                         bool depthWrite) {
  device.SetBlend({});
  CDepthStencilStateDesc state = device.GetDepthStencil();
  state.SetDepthEnable(true);
  state.SetDepthFunc(depthTest);
  state.SetDepthWrite(depthWrite);
  device.SetDepthStencil(state, device.GetStencilReference());
}

void KvEffectTransparencyDepthPeeling::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffectTransparency::Serialize(stream);
  stream.Write(maxPassesCount_);
}

void KvEffectTransparencyDepthPeeling::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffectTransparency::Serialize(stream);
  SetMaxPassesCount(ReadAtMost(stream, c_mostPasses, "A scene with too many transparent layers."));
}
