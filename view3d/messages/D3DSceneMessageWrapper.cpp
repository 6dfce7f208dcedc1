#include "view3d/messages/D3DSceneMessageWrapper.h"

#include "view3d/render/D3DScene.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"

const CbRTTI KvD3DSceneMessageWrapper::RTTI{"KvD3DSceneMessageWrapper", {&KvSceneMessageWrapper::RTTI}};

void KvD3DSceneMessageWrapper::InitiateRendering() const {
  send([](KvD3DScene& scene) { scene.InitiateRendering(); });
}

void KvD3DSceneMessageWrapper::Render() const {
  send([](KvD3DScene& scene) {
    scene.InitiateRendering();  // a scene that cannot be seen skips the frame, and draws it later
    scene.Render();
  });
}

void KvD3DSceneMessageWrapper::SaveScreenshot(const QString& path, Graphics::EImageFileFormat format) const {
  send([&](KvD3DScene& scene) { scene.SaveScreenshot(path, format); });
}

void KvD3DSceneMessageWrapper::InvalidateFocusRegion() const {
  send([](KvD3DScene& scene) {
    if (KvCamera* const camera = scene.GetSceneGraph().GetActiveCamera()) camera->InvalidateFocusRegion();
  });
}

void KvD3DSceneMessageWrapper::SetCameraMode(KvCamera::EProjectionMode projection) const {
  send([&](KvD3DScene& scene) {
    KvCamera* const camera = scene.GetSceneGraph().GetActiveCamera();
    if (!camera || camera->GetProjectionMode() == projection) return;
    camera->ChangeProjection(projection);
    scene.InitiateRendering();
  });
}

void KvD3DSceneMessageWrapper::LookAt(const KvBoundingSphere& sphere, float border) const {
  send([&](KvD3DScene& scene) { scene.LookAt(sphere, border); });
}

void KvD3DSceneMessageWrapper::LookAt(const KvBoundingSphere& sphere, const CbVector3f& direction, const CbVector3f& up,
                                      float border) const {
  send([&](KvD3DScene& scene) {
    if (KvCamera* const camera = scene.GetSceneGraph().GetActiveCamera())
      camera->SetViewParams({0, 0, 0}, direction, up);
    scene.LookAt(sphere, border);
  });
}

void KvD3DSceneMessageWrapper::LookAt(const KvNodePtr& node, float border) const {
  send([&](KvD3DScene& scene) {
    KvSceneObject* const object = scene.GetSceneGraph().GetObject(node);
    if (!object) return;
    scene.LookAt(*object, border);
    scene.InitiateRendering();
  });
}

bool KvD3DSceneMessageWrapper::Pick(const QPoint& pixel, CbVector3f& point, KvNodePtr& node) const {
  return send([&](KvD3DScene& scene) {
    // With options, so that it is picked anew: the sender may have moved an object since the last pick.
    if (!scene.Pick(pixel, SPickOptions{})) return false;
    const KvPickInfo* const hit = scene.GetPickInfo({.ignorePickability = true, .ignoreVisibility = true});
    CbVector3f local;
    if (!hit || !hit->GetSceneObject()->GetPickCoordinate(local, *hit)) return false;
    point = hit->GetSceneObject()->GetWorldXform().TransformPoint(local);
    node = hit->GetSceneObject()->GetDataNode();
    return true;
  });
}
