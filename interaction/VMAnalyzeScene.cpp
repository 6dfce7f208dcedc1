#include "interaction/VMAnalyzeScene.h"

#include <cmath>

#include "interaction/D3DSceneInteractive.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/cameras/TrackBall.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"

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
  KvSceneGraph& graph = getAssociatedScene()->GetSceneGraph();
  KvCameraObject* cameraObject = graph.GetActiveCameraObject();
  if (!cameraObject) return 0;
  KvCamera& camera = cameraObject->GetCamera();
  const float factor = std::pow(1.1f, static_cast<float>(delta) / 120);
  KvBoundingSphere visible;
  camera.ComputeVisibleBoundingSphere(visible);

  // A wheel that spins on would put the eye into the point it looks at, and no turn would bring the scene back.
  if (const KvBoundingSphere all = graph.GetSceneObjects().ComputeVisibleBoundingSphere();
      all.IsValid() && all.GetRadius() > 0) {
    constexpr float c_nearest = 1.0f / 500, c_farthest = 50;
    const float part = visible.GetRadius() / factor / all.GetRadius();
    if (delta > 0 ? part < c_nearest : part > c_farthest) return 1;
  }
  camera.Scale(factor);
  camera.ComputeVisibleBoundingSphere(visible);
  camera.LookAt(visible, 0);  // near and far plane follow
  getAssociatedScene()->InitiateRendering();
  return 1;
}
