#include "view3d/offscreen/OffscreenPass.h"

#include <QScopeGuard>

#include "foundation/graphics/Resources.h"
#include "view3d/render/ConstantBufferManager.h"
#include "view3d/render/Effect.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

KvOffscreenPass::KvOffscreenPass(CDevice& device, KvSceneGraph& graph, const KvCamera& camera)
    : device_(device),
      graph_(graph),
      targets_(device),
      view_(device),
      states_(device),
      activeCamera_(graph.GetActiveCameraObject()),
      wasClippingAllowed_(graph.IsClippingAllowed()) {
  camera_.GetCamera() = camera;
}

KvOffscreenPass::~KvOffscreenPass() {
  graph_.SetClippingAllowed(wasClippingAllowed_);
  graph_.SetActiveCameraObject(activeCamera_.Get());
}

void KvOffscreenPass::Begin(CRenderTarget* colors, CDepthStencil& depths, const CbVector4f& background) {
  device_.SetTargets({&colors, 1}, &depths);
  if (colors) device_.Clear(*colors, background);
  device_.Clear(depths, EClear::DepthAndStencil, 1, 0);
  const CTexture2D& size = *depths.GetTexture();
  device_.SetViewport({.width = float(size.GetWidth()), .height = float(size.GetHeight())});
  camera_.Restore(device_);
  KvRenderStates().Enable(device_);
}

void KvOffscreenPass::ActivateCamera() { graph_.SetActiveCameraObject(&camera_); }

void KvOffscreenPass::DrawShape(KvSceneObject& object, const CbMatrix4Rf& world, KvEffect& effect) {
  const std::shared_ptr<KvConstantBufferUpdater> updater = object.GetConstantBufferUpdater();
  graph_.PushWorldMatrix(world);
  const auto end = qScopeGuard([&] {
    if (updater) updater->Disable();
    graph_.PopMatrix();
  });
  std::vector<uint32_t> attributes = object.GetAttributes().GetAttributeList();
  if (attributes.empty()) attributes = {0};
  for (const uint32_t attribute : attributes) {
    if (object.GetInvisibleAttributes().contains(attribute)) continue;
    device_.SetTransform(ETransform::World, world);  // again each time: objects of many instances change it
    if (updater) updater->Enable(device_, &effect, &object, attribute, nullptr);
    effect.DrawShader(device_, &object, attribute, nullptr);
  }
}
