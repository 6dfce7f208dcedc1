#include "builder/views/VMSelectModels.h"

#include <algorithm>

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "view3d/cameras/Camera.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/PickInfo.h"
#include "view3d/tools/StandardScene.h"

using namespace EventManager;

namespace {

constexpr int c_rectangleCorners = 4, c_boxCorners = 8;
constexpr float c_lineWidth = 1.6f;
constexpr float c_farPlane = 1, c_shiftToFront = -0.999f;  // depths: the rectangle covers everything
/// Of a model's bounding box. Its real corners may be far from the model's surface.
constexpr float c_innerBoxScale = 0.6f;

}  // namespace

void CVMSelectModels::registerEventHandlers() {
  KvViewModeManager& manager = *getViewModeManager();
  manager.RegisterEventHandler(KvMouseButtonRegistration{
      .mode = *this, .click = ClickLeft + Ctrl, .press = [this](QPoint point) { return clickSelect(point); }});
  const auto begin = [this](QPoint point) {
    start_ = point;
    return updateRectangle(point, true);
  };
  manager.RegisterEventHandler(
      KvMouseButtonRegistration{.mode = *this,
                                .click = ClickLeft + Shift,
                                .press = begin,
                                .move = [this](QPoint point) { return updateRectangle(point, true); },
                                .release = [this](QPoint point) { return updateRectangle(point, false); }});
}

int CVMSelectModels::onInit() {
  if (!CVMPlatformTool::onInit()) return 0;
  auto line = std::make_shared<KvPolyline3D>();
  for (int corner = 0; corner < c_rectangleCorners; ++corner) line->AppendVertexTail({0, 0, 0});
  line->SetClosed();
  rectangle_ = &addMarkerGroup("vm_select_models").AppendItem(std::make_unique<KvPolylineObject>(std::move(line)));
  rectangle_->SetName("area_selection");
  rectangle_->SetLineWidth(c_lineWidth);
  rectangle_->SetPickable(false);
  rectangle_->SetVisible(false);
  rectangle_->SetShift(c_shiftToFront);
  rectangle_->GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakePhongProperty(KvColorRGBA::c_MEDIUMSEAGREEN));
  return 1;
}

int CVMSelectModels::clickSelect(QPoint point) {
  CPlatform3DScene& scene = getScene();
  CSelectModelsAction action{scene.GetPlatformId()};
  if (scene.Pick(point)) {
    KvPickInfo* hit = nullptr;
    for (const auto& [id, object] : scene.GetModelObjects()) {
      if (scene.IsSceneObjectPicked(*object, hit)) action.models.insert(id);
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
  const KvCamera& camera = getCamera();
  const QPoint corners[] = {start_, {end_.x(), start_.y()}, end_, {start_.x(), end_.y()}};
  const QPoint* corner = corners;
  for (KvPolylineVertex& vertex : rectangle_->GetScopedAccessWrite()->GetVertices()) {
    camera.GetWorldCoordinates({static_cast<float>(corner->x()), static_cast<float>(corner->y()), c_farPlane},
                               vertex.position);
    ++corner;
  }
  rectangle_->SetVisible(visible);
  rectangle_->Update();
  selectInside();
  getScene().InitiateRendering();
  return 1;
}

void CVMSelectModels::selectInside() {
  CPlatform3DScene& scene = getScene();
  const KvCamera& camera = getCamera();
  const auto [left, right] = std::minmax({start_.x(), end_.x()});
  const auto [top, bottom] = std::minmax({start_.y(), end_.y()});
  const KvRect area{left, right, top, bottom};
  const auto isInside = [&](const CbVector3f& corner) {
    CbVector3f device;
    camera.GetDeviceCoordinates(corner, device);
    // What lies behind the camera projects into the window, too.
    return device.z >= 0 && device.z <= 1 && area.Contains({static_cast<int>(device.x), static_cast<int>(device.y)});
  };

  CSelectModelsAction action{scene.GetPlatformId()};
  action.modification = CSelectModelsAction::EModification::SelectOnly;
  for (const auto& [id, object] : scene.GetModelObjects()) {
    const KvBoundingBox3D box = object->GetBoundingBox().Transform(object->GetWorldXform()).Inflate(c_innerBoxScale);
    for (int corner = 0; corner < c_boxCorners; ++corner) {
      if (isInside(box.GetCorner(corner))) action.models.insert(id);
    }
  }
  State().Dispatch(action);
}
