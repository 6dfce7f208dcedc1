#include "view3d/render/EffectTransparency.h"

#include <QScopeGuard>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "view3d/render/QuadObject.h"
#include "view3d/render/RenderStates.h"

using namespace Graphics;

KvEffectTransparency::KvEffectTransparency(const QString& name)
    : KvEffect(name), quad_(std::make_unique<KvQuadObject>()) {}

KvEffectTransparency::~KvEffectTransparency() = default;

void KvEffectTransparency::DrawShader(CDevice& device, KvSceneObject* object, uint32_t /*attribute*/,
                                      KvShaderProperty* /*property*/) {
  if (!object || !prepare(device)) return;
  const KvRenderStatesGuard states(device);
  const auto end = qScopeGuard([this] { phase_ = EPhase::Idle; });
  phase_ = EPhase::Surfaces;
  drawSurfaces(device, *object);
  phase_ = EPhase::Plain;
  object->DrawAll(device, true);
}

void KvEffectTransparency::drawSurfaces(CDevice& device, KvSceneObject& object) {
  const auto end = qScopeGuard([this] { endSurfaces(); });
  isJoined_ = false;
  {
    const CRenderTargetsSnapshot targets(device);
    beginFrame(device);
    object.DrawAll(device, true);
  }
  if (isJoined_) finishSurfaces(device, object);
}

void KvEffectTransparency::Join(CDevice& device) {
  if (phase_ != EPhase::Surfaces || isJoined_) return;
  beginSurfaces(device);
  isJoined_ = true;
}

void KvEffectTransparency::BindTo(CDevice& device, CEffect& effect) {
  Join(device);
  bindResources(device, effect);
}

void KvEffectTransparency::prepareTargets(CDevice& device) {
  const uint32_t width = device.GetViewport().GetTargetWidth(), height = device.GetViewport().GetTargetHeight();
  if (width == width_ && height == height_) return;
  discardTargets();
  createTargets(device, width, height);
  width_ = width;  // only now: after a failure the next frame tries again
  height_ = height;
}

void KvEffectTransparency::discardTargets() {
  releaseTargets();
  width_ = height_ = 0;
}

void KvEffectTransparency::drawQuad(CDevice& device, std::string_view technique) {
  if (quad_->GetForceInit()) quad_->InitFullScreen(device);
  device.SetRasterizer({});
  SetTechnique(technique);
  getEffect()->Apply(0);
  quad_->DrawGeometry(device);
}

void KvEffectTransparency::enableCompositingStates(CDevice& device) {
  device.SetBlend(
      CBlendStateDesc::CreateBlending(EBlend::SourceAlpha, EBlend::InverseSourceAlpha, EBlend::One, EBlend::One));
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepth(), 0);
}

int32_t KvEffectTransparency::Release() {
  discardTargets();
  quad_->Release();
  return KvEffect::Release();
}

void KvEffectTransparency::OnBeforeResizeBuffers(CDevice&) { Release(); }
