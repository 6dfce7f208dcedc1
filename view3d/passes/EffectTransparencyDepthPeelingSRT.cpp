#include "view3d/passes/EffectTransparencyDepthPeelingSRT.h"

#include <QScopeGuard>
#include <vector>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "foundation/math/Vector.h"
#include "view3d/effects/QuadObject.h"
#include "view3d/render/RenderStates.h"
#include "view3d/scenegraph/GroupObject.h"

using namespace Graphics;

const CbRTTI KvEffectTransparencyDepthPeelingSRT::RTTI{
    "KvEffectTransparencyDepthPeelingSRT", {&KvEffect::RTTI}, CreateObject<KvEffectTransparencyDepthPeelingSRT>};

namespace {

constexpr uint32_t c_mostStoredPasses = 64;

struct STransparencySRT {  // block cbTransparencySRT; the record is larger than the block
  float uOffset = 0, vOffset = 0;
  float zShift = 1;
  uint32_t pad[5] = {};
};
static_assert(sizeof(STransparencySRT) == 32);

CBlendStateDesc MakeComplexityBlend() {
  CBlendStateDesc blend;
  blend.SetBlendEnable(true);
  blend.SetWriteMask(0);
  return blend;
}

CDepthStencilStateDesc MakeComplexityDepthStencil() {
  CDepthStencilStateDesc state;
  state.SetDepthWrite(false);
  state.SetStencilEnable(true);
  const SStencilFace count{.pass = EStencilOperation::Increment};
  state.SetFrontFace(count);
  state.SetBackFace(count);
  return state;
}

CDepthStencilStateDesc MakeColorsDepthStencil() {
  CDepthStencilStateDesc state;
  state.SetDepthWrite(false);
  state.SetDepthFunc(EComparisonFunction::Equal);
  return state;
}

/// A layer reaches the pixels that have more surfaces than lie before it, and takes one off their count.
CDepthStencilStateDesc MakeCompositingDepthStencil() {
  CDepthStencilStateDesc state;
  state.SetDepthEnable(false);
  state.SetDepthWrite(false);
  state.SetStencilEnable(true);
  const SStencilFace layer{.pass = EStencilOperation::Decrement, .function = EComparisonFunction::Less};
  state.SetFrontFace(layer);
  state.SetBackFace(layer);
  return state;
}

}  // namespace

struct KvEffectTransparencyDepthPeelingSRT::SLayers {
  std::vector<std::shared_ptr<CRenderTarget>> colors;
  std::shared_ptr<CDepthStencil> depths[2];  // used in turns
  KvQuadObject quad;
};

KvEffectTransparencyDepthPeelingSRT::KvEffectTransparencyDepthPeelingSRT()
    : KvEffectTransparency("effect transparency depth peeling srt") {
  SetEffectResource(EEffectResource::DepthPeelingSRT);
}

KvEffectTransparencyDepthPeelingSRT::~KvEffectTransparencyDepthPeelingSRT() = default;

void KvEffectTransparencyDepthPeelingSRT::SetMaxPassesCount(uint32_t count) {
  Release();
  maxPassesCount_ = count;
}

std::shared_ptr<CTexture2D> KvEffectTransparencyDepthPeelingSRT::GetPreviousDepthTexture() const {
  return previousDepthLayer_ ? previousDepthLayer_->GetTexture() : nullptr;
}

void KvEffectTransparencyDepthPeelingSRT::createLayers(CDevice& device) {
  const CViewport viewport = device.GetViewport();
  const auto width = static_cast<uint32_t>(viewport.x + viewport.width);
  const auto height = static_cast<uint32_t>(viewport.y + viewport.height);
  auto layers = std::make_unique<SLayers>();
  for (uint32_t i = 0; i < maxPassesCount_; ++i) {
    layers->colors.push_back(device.CreateRenderTarget(width, height, EFormat::Color));
  }
  for (auto& depths : layers->depths) depths = device.CreateDepthStencil(width, height, EDepthFormat::Depth32F);
  layers->quad.InitFullScreen(device);
  layers_ = std::move(layers);  // all or nothing: after a failure the next picture tries again
}

int32_t KvEffectTransparencyDepthPeelingSRT::Release() {
  layers_ = nullptr;
  previousDepthLayer_ = nullptr;
  return KvEffectTransparency::Release();
}

void KvEffectTransparencyDepthPeelingSRT::OnBeforeResizeBuffers(CDevice&) { Release(); }

std::string_view KvEffectTransparencyDepthPeelingSRT::GetTechniqueSuffix() const {
  switch (pass_) {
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

void KvEffectTransparencyDepthPeelingSRT::BindTo(CDevice& device, CEffect& effect) {
  hasDrawn_ = true;
  if (pass_ != ERenderingPass::NextLayer) return;
  effect.SetConstantBuffer("cbTransparencySRT", fillSharedBuffer(device, STransparencySRT{}));
  effect.SetTexture("texDepthSRT", GetPreviousDepthTexture());
}

void KvEffectTransparencyDepthPeelingSRT::EnableRenderStates(CDevice& device) {
  static const CBlendStateDesc complexityBlend = MakeComplexityBlend();
  static const CBlendStateDesc compositingBlend =
      CBlendStateDesc::CreateBlending(EBlend::SourceAlpha, EBlend::InverseSourceAlpha, EBlend::One, EBlend::One);
  static const CDepthStencilStateDesc complexityDepthStencil = MakeComplexityDepthStencil();
  static const CDepthStencilStateDesc colorsDepthStencil = MakeColorsDepthStencil();
  static const CDepthStencilStateDesc compositingDepthStencil = MakeCompositingDepthStencil();
  switch (pass_) {
    case ERenderingPass::Complexity:
      device.SetBlend(complexityBlend);
      device.SetDepthStencil(complexityDepthStencil, 0);
      break;
    case ERenderingPass::FirstLayer:
    case ERenderingPass::NextLayer:
      device.SetBlend({});
      device.SetDepthStencil({}, 0);
      break;
    case ERenderingPass::Colors:
      device.SetBlend({});
      device.SetDepthStencil(colorsDepthStencil, 0);
      break;
    case ERenderingPass::Compositing:
      device.SetRasterizer({});
      device.SetBlend(compositingBlend);
      device.SetDepthStencil(compositingDepthStencil, currentLayer_);
      break;
    case ERenderingPass::None:
    case ERenderingPass::Plain:
      break;
  }
}

void KvEffectTransparencyDepthPeelingSRT::DrawShader(CDevice& device, KvSceneObject* object, uint32_t /*attribute*/,
                                                     KvShaderProperty* /*property*/) {
  const auto* const group = dynamic_cast<const KvGroupObject*>(object);
  if (!object || (group && group->GetObjectCount() == 0) || !prepare(device)) return;

  const KvRenderStatesGuard states(device);
  const auto reset = qScopeGuard([this] {
    pass_ = ERenderingPass::None;
    currentLayer_ = 0;
    previousDepthLayer_ = nullptr;
  });

  if (const std::shared_ptr<CDepthStencil> scene = device.GetTargets().depthStencil) {
    device.Clear(*scene, EClear::Stencil, 1, 0);
  }
  hasDrawn_ = false;
  pass_ = ERenderingPass::Complexity;
  object->DrawAll(device, true);
  if (hasDrawn_) {  // most scenes have nothing transparent
    if (!layers_) createLayers(device);
    peel(device, *object);
    composite(device);
  }
  pass_ = ERenderingPass::Plain;
  object->DrawAll(device, true);
}

void KvEffectTransparencyDepthPeelingSRT::peel(CDevice& device, KvSceneObject& object) {
  const CRenderTargetsSnapshot targets(device);
  for (size_t layer = 0; layer < layers_->colors.size(); ++layer) {
    CDepthStencil* const depths = layers_->depths[layer % 2].get();
    device.SetTargets({}, depths);
    device.Clear(*depths, EClear::Depth, 1, 0);
    pass_ = layer == 0 ? ERenderingPass::FirstLayer : ERenderingPass::NextLayer;
    previousDepthLayer_ = layer == 0 ? nullptr : layers_->depths[(layer - 1) % 2];
    object.DrawAll(device, true);

    CRenderTarget* const colors = layers_->colors[layer].get();
    device.SetTargets({&colors, 1}, depths);
    device.Clear(*colors, {0, 0, 0, 0});
    pass_ = ERenderingPass::Colors;
    object.DrawAll(device, true);
  }
}

void KvEffectTransparencyDepthPeelingSRT::composite(CDevice& device) {
  pass_ = ERenderingPass::Compositing;
  SetTechnique("TransparencyDepthPeelingSingleRTCompositing");
  for (size_t layer = layers_->colors.size(); layer-- > 0;) {
    currentLayer_ = static_cast<uint32_t>(layer);
    getEffect()->SetTexture("texColor", layers_->colors[layer]->GetTexture());
    EnableRenderStates(device);
    getEffect()->Apply(0);
    layers_->quad.DrawGeometry(device);
  }
}

void KvEffectTransparencyDepthPeelingSRT::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvEffectTransparency::Serialize(stream);
  stream.Write(maxPassesCount_);
}

void KvEffectTransparencyDepthPeelingSRT::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvEffectTransparency::Serialize(stream);
  const uint32_t count = stream.Read<uint32_t>();
  if (count > c_mostStoredPasses) throw CbExceptionStream("A scene with too many transparent layers.");
  maxPassesCount_ = count;  // counts when the layers are next made
}
