#include "view3d/passes/EffectPostProcess.h"

#include <QScopeGuard>

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "view3d/render/RenderStates.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

const CbRTTI KvEffectPostProcess::RTTI{"KvEffectPostProcess", {&KvEffect::RTTI}};

namespace {

std::shared_ptr<CRenderTarget> GetBoundTarget(const CDevice& device) {
  const STargets targets = device.GetTargets();
  return targets.colors.empty() ? nullptr : targets.colors.front();
}

}  // namespace

KvEffectPostProcess::KvEffectPostProcess(const QString& name) : KvEffect(name) { addOwnedPart(quad_); }

uint32_t KvEffectPostProcess::getWidth() const { return frame_ ? frame_->GetWidth() : 0; }

uint32_t KvEffectPostProcess::getHeight() const { return frame_ ? frame_->GetHeight() : 0; }

int32_t KvEffectPostProcess::Init(CDevice& device) {
  const std::shared_ptr<CRenderTarget> target = GetBoundTarget(device);
  if (!target) return 1;
  try {
    const CTexture2D& picture = *target->GetTexture();
    frame_ = device.CreateTexture(picture.GetWidth(), picture.GetHeight(), picture.GetFormat());
    quad_.InitFullScreen(device);
    createResources(device);
    return KvEffect::Init(device);
  } catch (const CbException&) {
    Release();
    return 0;
  }
}

int32_t KvEffectPostProcess::Draw(CDevice& device, bool /*transparentPass*/) {
  const std::shared_ptr<CRenderTarget> target = GetBoundTarget(device);
  if (!target) return 1;
  const CTexture2D& picture = *target->GetTexture();
  if (picture.GetWidth() != getWidth() || picture.GetHeight() != getHeight()) Release();
  if (!prepare(device) || !frame_) return 0;

  KvSceneGraph& graph = *GetSceneGraph();
  const auto restoreClipping =
      qScopeGuard([&, allowed = graph.IsClippingAllowed()] { graph.SetClippingAllowed(allowed); });
  graph.SetClippingAllowed(false);
  const CRenderTargetsSnapshot targets(device);
  const KvRenderStatesGuard states(device);
  device.SetRasterizer({});
  device.SetBlend({});
  device.SetDepthStencil(CDepthStencilStateDesc::CreateWithoutDepth(), 0);
  try {
    device.Copy(picture, *frame_);
    PostProcess(device, *target);
  } catch (const std::exception&) {
    // The picture is of use without it, and a device that has failed tells the scene itself.
  }
  return 0;
}

void KvEffectPostProcess::drawQuad(CDevice& device) {
  getEffect()->Apply(0);
  quad_.DrawGeometry(device);
}

int32_t KvEffectPostProcess::Release() {
  frame_ = nullptr;
  return KvEffect::Release();
}
