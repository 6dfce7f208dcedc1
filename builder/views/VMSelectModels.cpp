#include "builder/views/VMSelectModels.h"

#include <algorithm>

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/scenegraph/SceneGraph.h"
#include "view3d/tools/StandardScene.h"

using namespace EventManager;

CVMSelectModels::CVMSelectModels(KvViewModeManager& manager) { manager.Register(*this); }

CVMSelectModels::~CVMSelectModels() { unregister(); }

void CVMSelectModels::registerEventHandlers() {
  const auto draw = [this](bool visible) {
    return [this, visible](QPoint point) { return updateRectangle(point, visible); };
  };
  getViewModeManager()->RegisterEventHandler(
      KvMouseButtonRegistration{*this, ClickLeft + Ctrl, [this](QPoint point) { return clickSelect(point); }, {}, {}});
  getViewModeManager()->RegisterEventHandler(KvMouseButtonRegistration{*this, ClickLeft + Shift,
                                                                       [this, draw](QPoint point) {
                                                                         start_ = point;
                                                                         return draw(true)(point);
                                                                       },
                                                                       draw(true), draw(false)});
}

int CVMSelectModels::onInit() {
  KvSceneGraph& graph = getAssociatedScene()->GetSceneGraph();
  group_ = &graph.AppendItem(std::make_unique<KvGroupObject>());
  group_->SetName("vm_select_models");

  auto line = std::make_shared<KvPolyline3D>();
  for (int corner = 0; corner < 4; ++corner) line->AppendVertexTail({0, 0, 0});
  line->SetClosed();
  rectangle_ = &group_->AppendItem(std::make_unique<KvPolylineObject>(std::move(line)));
  rectangle_->SetName("area_selection");
  rectangle_->SetLineWidth(1.6f);
  rectangle_->SetPickable(false);
  rectangle_->SetVisible(false);
  rectangle_->SetShift(-0.999f);  // in front of everything
  rectangle_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(KvColorRGBA::c_MEDIUMSEAGREEN));
  return 1;
}

int CVMSelectModels::onExit(int result) {
  if (group_) getAssociatedScene()->GetSceneGraph().RemoveItem(*group_);
  return result;
}

CPlatform3DScene* CVMSelectModels::getPlatformScene() const {
  return dynamic_cast<CPlatform3DScene*>(getAssociatedScene());
}

int CVMSelectModels::clickSelect(QPoint point) {
  CPlatform3DScene* scene = getPlatformScene();
  if (!scene) return 0;
  CSelectModelsAction action{scene->GetPlatformId()};
  if (scene->Pick(point)) {
    KvPickInfo* hit = nullptr;
    for (const auto& [id, object] : scene->GetModelObjects()) {
      if (object && scene->IsSceneObjectPicked(*object, hit)) action.models.insert(id);
    }
  }
  if (action.models.empty()) {
    action.selection = CSelectModelsAction::ESelection::None;
  } else {
    action.modification = CSelectModelsAction::EModification::Toggle;
  }
  State().Dispatch(action);
  return 1;
}

int CVMSelectModels::updateRectangle(QPoint point, bool visible) {
  end_ = point;
  const KvCamera& camera = getAssociatedScene()->GetSceneGraph().GetActiveCameraObject()->GetCamera();
  const QPoint corners[] = {start_, {end_.x(), start_.y()}, end_, {start_.x(), end_.y()}};
  const QPoint* corner = corners;
  for (KvPolylineVertex& vertex : rectangle_->GetScopedAccessWrite()->GetVertices()) {
    constexpr float c_farPlane = 1;
    camera.GetWorldCoordinates({static_cast<float>(corner->x()), static_cast<float>(corner->y()), c_farPlane},
                               vertex.position);
    ++corner;
  }
  rectangle_->SetVisible(visible);
  rectangle_->Update();
  selectInside();
  getAssociatedScene()->InitiateRendering();
  return 1;
}

void CVMSelectModels::selectInside() {
  CPlatform3DScene* scene = getPlatformScene();
  if (!scene) return;
  const KvCamera& camera = scene->GetSceneGraph().GetActiveCameraObject()->GetCamera();
  const auto [left, right] = std::minmax({start_.x(), end_.x()});
  const auto [top, bottom] = std::minmax({start_.y(), end_.y()});
  const KvRect area{left, right, top, bottom};
  const auto isInside = [&](const CbVector3f& corner) {
    CbVector3f device;
    camera.GetDeviceCoordinates(corner, device);
    // What lies behind the camera projects into the window, too.
    return device.z >= 0 && device.z <= 1 && area.Contains({static_cast<int>(device.x), static_cast<int>(device.y)});
  };

  CSelectModelsAction action{scene->GetPlatformId()};
  action.modification = CSelectModelsAction::EModification::SelectOnly;
  for (const auto& [id, object] : scene->GetModelObjects()) {
    if (!object) continue;
    // Without its outermost parts, which may be far from the model's surface.
    const KvBoundingBox3D box = object->GetBoundingBox().Transform(object->GetWorldXform()).Inflate(0.6f);
    for (int corner = 0; corner < 8; ++corner) {
      if (isInside(box.GetCorner(corner))) action.models.insert(id);
    }
  }
  State().Dispatch(action);
}
