#include "view3d/passes/EffectPostProcessSMAA.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/passes/SMAATables.h"

using namespace Graphics;

const CbRTTI KvEffectPostProcessSMAA::RTTI{
    "KvEffectPostProcessSMAA", {&KvEffectPostProcess::RTTI}, CreateObject<KvEffectPostProcessSMAA>};

namespace {

constexpr uint32_t c_besideEdge = 1;  // in the stencil

struct SSMAA {  // block cbSMAA
  CbVector4f metrics;
  CbVector4f subsampleIndices{0, 0, 0, 0};
  float blendFactor = 1;
  float threshold;
  float maxSearchSteps = SMAATables::c_longestLine / 2;  // of two pixels each
  float maxSearchStepsDiag = SMAATables::c_longestDiagonal / 2;
  float cornerRounding = 25;  // per cent
  float pad[3] = {};
};
static_assert(sizeof(SSMAA) == 64);

std::shared_ptr<CTexture2D> LoadTable(CDevice& device, const SMAATables::STable& table, EFormat format) {
  const auto texture = device.CreateTexture(table.width, table.height, format);
  device.WriteTexels(*texture, table.texels.data());
  return texture;
}

void SetStencil(CDevice& device, const SStencilFace& face) {
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepth().WithStencil(face), c_besideEdge);
}

}  // namespace

KvEffectPostProcessSMAA::KvEffectPostProcessSMAA() : KvEffectPostProcess("effect post process smaa") {
  SetEffectResource(EEffectResource::SMAA);
}

void KvEffectPostProcessSMAA::createResources(CDevice& device) {
  edges_ = device.CreateRenderTarget(getWidth(), getHeight(), EFormat::RG8);
  weights_ = device.CreateRenderTarget(getWidth(), getHeight(), EFormat::Color);
  loadTextureArea(device);
  loadTextureSearch(device);
}

void KvEffectPostProcessSMAA::loadTextureArea(CDevice& device) {
  areas_ = LoadTable(device, SMAATables::GetAreas(), EFormat::RG8);
}

void KvEffectPostProcessSMAA::loadTextureSearch(CDevice& device) {
  searchSteps_ = LoadTable(device, SMAATables::GetSearchSteps(), EFormat::R8);
}

int32_t KvEffectPostProcessSMAA::Release() {
  edges_ = weights_ = nullptr;
  areas_ = searchSteps_ = nullptr;
  depths_ = nullptr;
  return KvEffectPostProcess::Release();
}

int32_t KvEffectPostProcessSMAA::PostProcess(CDevice& device, CRenderTarget& target) {
  const std::shared_ptr<CDepthStencil> depthStencil = device.GetTargets().depthStencil;
  if (!chooseEdgeDetection(device, depthStencil.get())) return 0;
  const auto width = float(getWidth()), height = float(getHeight());
  setConstants(device, "cbSMAA", SSMAA{.metrics = {1 / width, 1 / height, width, height}, .threshold = c_threshold});
  edgesDetectionPass(device, depthStencil.get());
  blendingWeightsCalculationPass(device, depthStencil.get());
  neighborhoodBlendingPass(device, target, depthStencil.get());
  return 0;
}

bool KvEffectPostProcessSMAA::chooseEdgeDetection(CDevice& device, const CDepthStencil* depthStencil) {
  const auto choose = [&](std::string_view technique, std::string_view name,
                          const std::shared_ptr<CTexture2D>& source) {
    getEffect()->SetTexture(name, source);
    return getEffect()->SetTechnique(technique);
  };
  switch (edgeDetection_) {
    case EEdgeDetection::Luma:
      return choose("LumaEdgeDetection", "colorTexGamma2D", getTexture());
    case EEdgeDetection::LumaAlpha:
      return choose("LumaAlphaEdgeDetection", "colorTexGamma2D", getTexture());
    case EEdgeDetection::Color:
      return choose("ColorEdgeDetection", "colorTex2D", getTexture());
    case EEdgeDetection::ColorAlpha:
      return choose("ColorAlphaEdgeDetection", "colorTex2D", getTexture());
    case EEdgeDetection::Depth:
      if (!depthStencil) return false;
      if (!depths_) depths_ = device.CreateDepthStencil(getWidth(), getHeight(), depthStencil->GetFormat());
      device.Copy(*depthStencil->GetTexture(), *depths_->GetTexture());
      return choose("DepthEdgeDetection", "depthTex2D", depths_->GetTexture());
  }
  return false;
}

void KvEffectPostProcessSMAA::edgesDetectionPass(CDevice& device, CDepthStencil* depthStencil) {
  device.SetTarget(*edges_, depthStencil);
  device.Clear(*edges_, {0, 0, 0, 0});
  if (depthStencil) device.Clear(*depthStencil, EClear::Stencil, 1, 0);
  SetStencil(device, {.pass = EStencilOperation::Replace});
  drawQuad(device);
}

void KvEffectPostProcessSMAA::blendingWeightsCalculationPass(CDevice& device, CDepthStencil* depthStencil) {
  device.SetTarget(*weights_, depthStencil);
  device.Clear(*weights_, {0, 0, 0, 0});
  getEffect()->SetTexture("edgesTex2D", edges_->GetTexture());
  getEffect()->SetTexture("areaTex2D", areas_);
  getEffect()->SetTexture("searchTex2D", searchSteps_);
  SetTechnique("BlendingWeightCalculation");
  SetStencil(device, {.function = EComparisonFunction::Equal});
  drawQuad(device);
}

void KvEffectPostProcessSMAA::neighborhoodBlendingPass(CDevice& device, CRenderTarget& target,
                                                       CDepthStencil* depthStencil) {
  device.SetTarget(target, depthStencil);
  getEffect()->SetTexture("colorTex2D", getTexture());
  getEffect()->SetTexture("blendTex2D", weights_->GetTexture());
  SetTechnique(isPremultiplied_ ? "NeighborhoodBlendingAlphaPremultiplied" : "NeighborhoodBlending");
  SetStencil(device, {.function = EComparisonFunction::Equal});  // all other pixels of the target are right already
  drawQuad(device);
}
