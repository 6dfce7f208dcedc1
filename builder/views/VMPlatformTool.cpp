#include "builder/views/VMPlatformTool.h"

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"

CVMPlatformTool::CVMPlatformTool(KvViewModeManager& manager) { manager.Register(*this); }

int CVMPlatformTool::onInit() {
  if (!dynamic_cast<CPlatform3DScene*>(getAssociatedScene())) return 0;
  Observe(getScene(), EMessage::BeforeRender);
  return 1;
}

int CVMPlatformTool::onExit(int result) {
  Unobserve(getScene());
  if (markers_) getScene().GetSceneGraph().RemoveItem(*markers_);
  getScene().InitiateRendering();
  return result;
}

void CVMPlatformTool::Update(KvObservable&, EMessage message, void*) {
  if (message == EMessage::BeforeRender) updateMarkers();
}

CPlatform3DScene& CVMPlatformTool::getScene() const { return static_cast<CPlatform3DScene&>(*getAssociatedScene()); }

const KvCamera& CVMPlatformTool::getCamera() const { return *getScene().GetSceneGraph().GetActiveCamera(); }

KvRay CVMPlatformTool::getPickRay(QPoint point) const {
  KvRay ray;
  getCamera().GetPickRayWorldSpace(ray, point);
  return ray;
}

KvGroupObject& CVMPlatformTool::addMarkerGroup(const QString& name) {
  markers_ = &getScene().GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  markers_->SetName(name);
  return *markers_;
}

std::optional<CVMPlatformTool::SModelHit> CVMPlatformTool::pickModel(QPoint point) const {
  CPlatform3DScene& scene = getScene();
  // Not from the scene's cache of the last pick: camera or model may have moved since the last picture.
  if (!scene.Pick(point, SPickOptions())) return {};
  std::optional<SModelHit> nearest;
  for (const auto& [id, object] : scene.GetModelObjects()) {
    KvPickInfo* info = nullptr;
    if (!scene.IsSceneObjectPicked(*object, info)) continue;
    if (!nearest || info->GetDistance() < nearest->info->GetDistance()) nearest = {id, object, info};
  }
  return nearest;
}

void CVMPlatformTool::selectOnly(const QUuid& model) const {
  CSelectModelsAction action{getScene().GetPlatformId()};
  if (model.isNull()) {
    action.selection = CSelectModelsAction::ESelection::None;
  } else {
    action.models = {model};
    action.modification = CSelectModelsAction::EModification::SelectOnly;
  }
  State().Dispatch(action);
}

void CVMPlatformTool::afterActions(std::function<void()> function) const {
  State().DispatchFunction([lifetime = std::weak_ptr(lifetime_), function = std::move(function)](CVNBState&) {
    if (!lifetime.expired()) function();
  });
}
