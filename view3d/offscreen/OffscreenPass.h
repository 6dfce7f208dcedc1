#pragma once

#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/RenderStates.h"

class KvEffect;

/// Draws into targets of its own, through a camera of its own, in the middle of a frame. When it goes, the device's
/// targets, viewport, transformations and render states are as before, and so are the scene graph's active camera and
/// clipping switch.
class KvOffscreenPass {
 public:
  KvOffscreenPass(Graphics::CDevice& device, KvSceneGraph& graph, const KvCamera& camera);
  ~KvOffscreenPass();

  /// Binds and clears the targets and sets the viewport to all of them, the camera and the default render states.
  void Begin(Graphics::CRenderTarget* colors, Graphics::CDepthStencil& depths, const CbVector4f& background);
  /// For objects and effects that ask the scene graph for the camera.
  void ActivateCamera();
  /// Draws the object's visible attributes at that place, all with that effect. Its materials do not count.
  void DrawShape(KvSceneObject& object, const CbMatrix4Rf& world, KvEffect& effect);

 private:
  Graphics::CDevice& device_;
  KvSceneGraph& graph_;
  KvCameraObject camera_;
  Graphics::CRenderTargetsSnapshot targets_;
  Graphics::CViewSnapshot view_;
  KvRenderStatesGuard states_;
  KvObservablePointerWeak<KvCameraObject> activeCamera_;
  bool wasClippingAllowed_;
};
