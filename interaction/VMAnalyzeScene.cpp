#include "interaction/VMAnalyzeScene.h"

#include <cmath>

#include "interaction/D3DSceneInteractive.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/Spaceball.h"

using namespace EventManager;

void KvVMAnalyzeScene::registerEventHandlers() {
  const auto bind = [this](auto handler) {
    return [this, handler](auto... event) { return (this->*handler)(event...); };
  };
  const auto bindDrag = [&](SClick click, auto begin, auto move, auto end) {
    getViewModeManager()->RegisterEventHandler(
        KvMouseButtonRegistration{*this, click, bind(begin), bind(move), bind(end)});
  };
  using Mode = KvVMAnalyzeScene;
  bindDrag(ClickLeft, &Mode::BeginRotateCamera, &Mode::ContinueRotateCamera, &Mode::EndRotateCamera);
  bindDrag(ClickMiddle, &Mode::BeginDollyCamera, &Mode::ContinueDollyCamera, &Mode::EndDollyCamera);
  bindDrag(ClickLeft + Shift, &Mode::BeginDollyCamera, &Mode::ContinueDollyCamera, &Mode::EndDollyCamera);
  bindDrag(ClickRight, &Mode::BeginTranslateCamera, &Mode::ContinueTranslateCamera, &Mode::EndTranslateCamera);
  getViewModeManager()->RegisterEventHandler(
      KvSpaceballRegistration{.mode = *this,
                              .begin = bind(&Mode::BeginSpaceballMotionEvent),
                              .move = bind(&Mode::ContinueSpaceballMotionEvent)});
  getViewModeManager()->RegisterEventHandler(KvMouseWheelRegistration{*this, bind(&Mode::OnMouseWheelDollyCamera)});
}

int KvVMAnalyzeScene::BeginRotateCamera(QPoint point) { return begin(&KvTrackBall::OnBeginRotation, point); }
int KvVMAnalyzeScene::ContinueRotateCamera(QPoint point) { return drag(point); }
int KvVMAnalyzeScene::EndRotateCamera(QPoint point) { return end(&KvTrackBall::OnEndRotation, point); }
int KvVMAnalyzeScene::BeginDollyCamera(QPoint point) { return begin(&KvTrackBall::OnBeginScaling, point); }
int KvVMAnalyzeScene::ContinueDollyCamera(QPoint point) { return drag(point); }
int KvVMAnalyzeScene::EndDollyCamera(QPoint point) { return end(&KvTrackBall::OnEndScaling, point); }
int KvVMAnalyzeScene::BeginTranslateCamera(QPoint point) { return begin(&KvTrackBall::OnBeginTranslation, point); }
int KvVMAnalyzeScene::ContinueTranslateCamera(QPoint point) { return drag(point); }
int KvVMAnalyzeScene::EndTranslateCamera(QPoint point) { return end(&KvTrackBall::OnEndTranslation, point); }

int KvVMAnalyzeScene::begin(TrackBallStep step, QPoint point) {
  KvSceneGraph& graph = getAssociatedScene()->GetSceneGraph();
  KvCameraObject* camera = graph.GetActiveCameraObject();
  if (!camera) return 0;
  KvTrackBall& trackBall = graph.GetTrackBall();
  trackBall.SetCurrentCamera(camera->GetCamera());
  camera->BeginDragging(trackBall);
  trackBall.SetProjectionMode(KvTrackBall::EMode::Universal);
  (trackBall.*step)(point);
  return 1;
}

int KvVMAnalyzeScene::drag(QPoint point) {
  KvSceneGraph& graph = getAssociatedScene()->GetSceneGraph();
  KvCameraObject* camera = graph.GetActiveCameraObject();
  if (!camera || !camera->IsBeingDragged()) return 0;
  graph.GetTrackBall().OnMouseMove(point);
  camera->ContinueDragging(graph.GetTrackBall());
  getAssociatedScene()->InitiateRendering();
  return 1;
}

int KvVMAnalyzeScene::end(TrackBallStep step, QPoint point) {
  KvSceneGraph& graph = getAssociatedScene()->GetSceneGraph();
  KvCameraObject* camera = graph.GetActiveCameraObject();
  if (!camera || !camera->IsBeingDragged()) return 0;
  (graph.GetTrackBall().*step)(point);
  camera->EndDragging(graph.GetTrackBall());
  return 1;
}

int KvVMAnalyzeScene::OnMouseWheelDollyCamera(uint32_t, int delta, QPoint) {
  constexpr float c_zoomPerNotch = 1.1f;
  KvCameraObject* cameraObject = getAssociatedScene()->GetSceneGraph().GetActiveCameraObject();
  if (!cameraObject) return 0;
  KvCamera& camera = cameraObject->GetCamera();
  KvBoundingSphere visible;
  camera.ComputeVisibleBoundingSphere(visible);
  const float zoom = std::pow(c_zoomPerNotch, static_cast<float>(delta) / c_wheelNotch);
  camera.LookAt({visible.GetCenter(), cameraObject->LimitVisibleRadius(visible.GetRadius() / zoom)}, 0);
  getAssociatedScene()->InitiateRendering();
  return 1;
}

int KvVMAnalyzeScene::BeginSpaceballMotionEvent(const SSpaceballMotion& motion) {
  return ContinueSpaceballMotionEvent(motion);
}

int KvVMAnalyzeScene::ContinueSpaceballMotionEvent(const SSpaceballMotion& motion) {
  KvD3DSceneInteractive& scene = *getAssociatedScene();
  const KvCameraObject* camera = scene.GetSceneGraph().GetActiveCameraObject();
  if (!camera || camera->IsBeingDragged()) return 0;  // the mouse has the camera and the trackball
  KvSpaceball(scene).OnSpaceballMotion(motion.translation, motion.rotation);
  scene.InitiateRendering();
  return 1;
}
