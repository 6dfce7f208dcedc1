#include "builder/views/VMPickModel.h"

#include "builder/actions/ModelActions.h"
#include "builder/state/VNBStateManager.h"
#include "builder/views/Platform3DScene.h"
#include "foundation/shapes/Ray.h"
#include "view3d/scenegraph/PickInfo.h"

using namespace EventManager;
using EMode = CPickModelAction::EMode;

void CVMPickModel::registerEventHandlers() {
  for (const SClick click : {ClickLeft, ClickRight}) {
    getViewModeManager()->RegisterEventHandler(
        KvMouseButtonRegistration{.mode = *this,
                                  .click = click,
                                  .press = [this, click](QPoint point) { return grab(point, click == ClickRight); },
                                  .move = [this](QPoint point) { return drag(point); },
                                  .release = [this](QPoint) { return release(); }});
  }
}

int CVMPickModel::grab(QPoint point, bool translationOnly) {
  const std::optional<SModelHit> hit = pickModel(point);
  if (!hit) return 0;
  pickDepth_ = hit->info->GetDistance();
  selectOnly(hit->model);
  const KvRay ray = getPickRay(point);
  State().Dispatch(CPickModelAction{.platform = getScene().GetPlatformId(),
                                    .mode = EMode::Pick,
                                    .model = hit->model,
                                    .position = ray.GetCoordinates(pickDepth_),
                                    .direction = ray.direction,
                                    .translationOnly = translationOnly});
  return 1;
}

int CVMPickModel::drag(QPoint point) {
  const KvRay ray = getPickRay(point);
  State().Dispatch(CPickModelAction{.platform = getScene().GetPlatformId(),
                                    .mode = EMode::Move,
                                    .position = ray.GetCoordinates(pickDepth_),
                                    .direction = ray.direction});
  return 1;
}

int CVMPickModel::release() {
  State().Dispatch(CPickModelAction{.platform = getScene().GetPlatformId(), .mode = EMode::Release});
  return 1;
}
