#include "view3d/csg/EffectPhongCSGSharedResource.h"

#include <QScopeGuard>
#include <utility>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"
#include "view3d/render/Blending.h"
#include "view3d/render/ConstantBufferManager.h"

using namespace Graphics;

const CbRTTI KvEffectPhongCSGSharedResource::RTTI{
    "KvEffectPhongCSGSharedResource", {&KvEffect::RTTI}, CreateObject<KvEffectPhongCSGSharedResource>};

namespace {

using ETechnique = KvEffectPhongCSGSharedResource::ETechnique;
using SParameters = KvEffectPhongCSGSharedResource::SParameters;

struct SPhongCSG {  // block cbPhongCSG
  CbMatrix4Rf worldViewProj;
  float uOffset = 0, vOffset = 0;
  float zTolerance = 1.1920929e-06f;  // depths that differ by less are one surface
  float zShift = 1.0000012f;          // a layer lies at least by this factor behind the one before
};
static_assert(sizeof(SPhongCSG) == 80);

constexpr uint8_t c_noChannel = 0, c_red = 1, c_allChannels = 15;

// The lower five bits of the stencil count. A pixel that is done with has the two bits above them set.
constexpr uint8_t c_countMask = 31, c_stencilMask = 127, c_doneAbove = 63;

struct SDescription {
  const char* name;
  uint8_t channels;
  CDepthStencilStateDesc depthStencil{};
  uint32_t stencilReference = 0;
};

CDepthStencilStateDesc TestDepth(EComparisonFunction function) {
  return {.depthWrite = false, .depthFunction = function};
}

CDepthStencilStateDesc WithStencil(CDepthStencilStateDesc state, const SStencilFace& face) {
  state.stencilEnabled = true;
  state.stencilReadMask = state.stencilWriteMask = c_stencilMask;
  state.front = state.back = face;
  return state;
}

CDepthStencilStateDesc CountFaces(const SParameters& parameters, EComparisonFunction stencilFunction) {
  CDepthStencilStateDesc state = WithStencil(TestDepth(parameters.depthFunction), {.function = stencilFunction});
  state.stencilWriteMask = c_countMask;
  state.front.pass = EStencilOperation::Increment;
  state.back.pass = EStencilOperation::Decrement;
  if (!parameters.frontFacesIncrement) std::swap(state.front, state.back);
  return state;
}

SDescription Describe(ETechnique technique, const SParameters& parameters) {
  using enum EComparisonFunction;
  using enum EStencilOperation;
  const uint32_t count = parameters.stencilReference;
  const CDepthStencilStateDesc onLayer = TestDepth(Equal);
  const CDepthStencilStateDesc onLayerWithCount = WithStencil(onLayer, {.function = Equal});
  switch (technique) {
    case ETechnique::AdaptFilterDepthTexture:
      return {"AdaptFilterDepthTexture", c_red, onLayerWithCount, count};
    case ETechnique::AdaptStencilBufferIncrAndDecr:
      return {"AdaptStencilBufferIncrAndDecr", c_noChannel, CountFaces(parameters, Greater), c_doneAbove};
    case ETechnique::AdaptStencilBufferIncrAndDecrTransparency:
      return {"AdaptStencilBufferIncrAndDecrTransparency", c_noChannel, CountFaces(parameters, Always)};
    case ETechnique::DepthTexture:
      return {"DepthTexture", c_noChannel};
    case ETechnique::DepthTextureComplexityTransparency:
      return {"DepthTextureComplexityTransparency", c_noChannel, WithStencil(TestDepth(Less), {.pass = Increment})};
    case ETechnique::HandleOpenComplexity1:
      return {"HandleOpenUncompletedObjectsComplexity1", c_allChannels, {.depthEnabled = false, .depthWrite = false}};
    case ETechnique::HandleOpenComplexity2:
      return {"HandleOpenUncompletedObjectsComplexity2", c_allChannels, TestDepth(Greater)};
    case ETechnique::HandleOpenWriteZProjected:
      return {"HandleOpenUncompletedObjectsWriteZProjected", c_red, onLayer};
    case ETechnique::HandleOpenWriteZProjectedTransparency:
      return {"HandleOpenUncompletedObjectsWriteZProjectedTransparency", c_red, onLayer};
    case ETechnique::HandleOpenWriteZProjectedTransparencyAssertInFront:
      return {"HandleOpenUncompletedObjectsWriteZProjectedTransparencyAssertInFront", c_red, onLayer};
    case ETechnique::OffscreenCompositing:
      return {"OffscreenCompositing", c_allChannels};
    case ETechnique::TransparencyAdaptMultiCSGDepthTex:
      return {"TransparencyAdaptMultiCSGDepthTex", c_red, CDepthStencilStateDesc::CreateWithoutDepth()};
    case ETechnique::TransparencyFirstPeel:
      return {"TransparencyFirstPeel", c_allChannels};
    case ETechnique::TransparencyPeelLayer:
      return {"TransparencyPeelLayer", c_allChannels};
    case ETechnique::WriteZNoKill:
      return {"WriteZNoKill", c_red, WithStencil({}, {.pass = Zero})};
    case ETechnique::WriteZNoKillTransparency:
      return {"WriteZNoKillTransparency", c_red};
    case ETechnique::WriteZProjected:
      return {"WriteZProjected", c_red, WithStencil(onLayer, {.pass = Invert, .function = Equal}), count};
    case ETechnique::WriteZProjectedTransparency:
      return {"WriteZProjectedTransparency", c_red, onLayerWithCount, count};
    case ETechnique::WriteZProjectedTransparencyAssertInFront:
      return {"WriteZProjectedTransparencyAssertInFront", c_red, onLayerWithCount, count};
    case ETechnique::WriteZProjectedTransparencyFirstPass:
      return {"WriteZProjectedTransparencyFirstPass", c_red, onLayerWithCount, count};
    case ETechnique::WriteZProjectedTransparencyFirstPassAssertInFront:
      return {"WriteZProjectedTransparencyFirstPassAssertInFront", c_red, onLayerWithCount, count};
    case ETechnique::WriteZWithKill:
      return {"WriteZWithKill", c_red, WithStencil({}, {.depthFail = Zero, .pass = Zero, .function = Greater}),
              c_doneAbove};
    case ETechnique::WriteZWithKillTransparency:
      return {"WriteZWithKillTransparency", c_red};
  }
  throw CbExceptionPreconditionViolation("There is no such CSG technique.");
}

}  // namespace

KvEffectPhongCSGSharedResource::KvEffectPhongCSGSharedResource() : KvEffect("effect phong csg shared") {
  SetEffectResource(EEffectResource::CSG);
  addOwnedPart(quad_);
}

bool KvEffectPhongCSGSharedResource::Prepare(CDevice& device) {
  if (!prepare(device)) return false;
  const uint32_t width = device.GetViewport().GetTargetWidth(), height = device.GetViewport().GetTargetHeight();
  if (targets_.depthStencil && width == width_ && height == height_) return true;

  targets_ = {};
  peelTargets_ = {};
  width_ = width;
  height_ = height;
  quad_.InitFullScreen(device);
  const auto makeTarget = [&](EFormat format) { return device.CreateRenderTarget(width, height, format); };
  targets_ = {.layers = {makeTarget(EFormat::R32F), makeTarget(EFormat::R32F)},
              .productDepth = makeTarget(EFormat::R32F),
              .compositing = makeTarget(EFormat::Color),
              .depthStencil = device.CreateDepthStencil(width, height, EDepthFormat::Depth24Stencil8)};
  return true;
}

int32_t KvEffectPhongCSGSharedResource::Release() {
  targets_ = {};
  peelTargets_ = {};
  return KvEffect::Release();
}

void KvEffectPhongCSGSharedResource::BeginTransparency(CDevice& device, const KvEffectPhongCSG& effect) {
  if (!peelTargets_.multiProduct) {
    const auto makeTarget = [&] { return device.CreateRenderTarget(width_, height_, EFormat::R32F); };
    for (Target& layer : peelTargets_.layers) layer = makeTarget();
    peelTargets_.filter = makeTarget();
    peelTargets_.multiProduct = makeTarget();
    begun_.clear();
  }
  if (begun_.contains(&effect)) begun_.clear();  // the last picture was broken off
  if (begun_.empty()) {
    for (const Target& layer : peelTargets_.layers) device.Clear(*layer, {1, 1, 1, 1});
    device.Clear(*peelTargets_.multiProduct, {1, 1, 1, 1});
  }
  begun_.insert(&effect);
}

void KvEffectPhongCSGSharedResource::ApplyTechnique(CDevice& device, ETechnique technique,
                                                    const SParameters& parameters, const STextures& textures) {
  const SDescription description = Describe(technique, parameters);
  SetTechnique(description.name);
  getEffect()->SetTexture("texClip", textures.clip);
  getEffect()->SetTexture("texDepth", textures.depth);
  getEffect()->SetTexture("texCompositing", textures.compositing);
  device.SetRasterizer({.cullMode = parameters.cullMode});
  CBlendStateDesc blend{.writeMask = description.channels};
  if (technique == ETechnique::OffscreenCompositing) blend = Kv3DView::GetCoveringBlend();
  if (technique == ETechnique::TransparencyAdaptMultiCSGDepthTex) {  // keeps the nearest of all products
    blend.enabled = true;
    blend.operation = EBlendOp::Minimum;
  }
  device.SetBlend(blend);
  device.SetDepthStencil(description.depthStencil, description.stencilReference);
}

void KvEffectPhongCSGSharedResource::DrawAttribute(CDevice& device, KvSceneObject& object, uint32_t attribute,
                                                   KvShaderProperty* property) {
  const std::shared_ptr<KvConstantBufferUpdater> updater = object.GetConstantBufferUpdater();
  if (updater) updater->Enable(device, this, &object, attribute, property);
  const auto disable = qScopeGuard([&] {
    if (updater) updater->Disable();
  });
  DrawShader(device, &object, attribute, property);
}

void KvEffectPhongCSGSharedResource::DrawQuad(CDevice& device) {
  getEffect()->Apply(0);
  quad_.DrawGeometry(device);
}

void KvEffectPhongCSGSharedResource::setEffectConstants(CDevice& device, KvSceneObject& object, uint32_t /*attribute*/,
                                                        KvShaderProperty* /*property*/) {
  setConstants(device, "cbPhongCSG",
               SPhongCSG{.worldViewProj = device.GetTransformForShader(ETransform::WorldViewProjection)});
  setClippingConstants(device, object);
}
