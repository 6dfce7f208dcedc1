#include "view3d/messages/TriangulationObjectMessageWrapper.h"

#include <algorithm>
#include <utility>

#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/objects/TriangulationObject.h"
#include "view3d/objects/TweeningTarget.h"
#include "view3d/render/Material.h"
#include "view3d/render/ShaderProperty.h"

const CbRTTI KvTriangulationObjectMessageWrapper::RTTI{"KvTriangulationObjectMessageWrapper",
                                                       {&KvSceneObjectMessageWrapper::RTTI}};

bool KvTriangulationObjectMessageWrapper::Create(const KvNodePtr& father) const {
  return createOver<KvTriangulationObject, Geometry::CTriangulation>(father);
}

void KvTriangulationObjectMessageWrapper::SetOpacity(float opacity) const {
  withObject<KvTriangulationObject>([&](KvTriangulationObject& object) {
    if (const auto property = object.GetCurrentMaterial().GetProperty(0)) property->SetOpacity(opacity);
  });
}

void KvTriangulationObjectMessageWrapper::SetSmoothNormalsIterations(uint32_t iterations) const {
  withObject<KvTriangulationObject>(
      [&](KvTriangulationObject& object) { object.SetSmoothNormalsIterations(iterations); });
}

void KvTriangulationObjectMessageWrapper::SetTweeningFactor(float factor, bool wait) const {
  const auto set = [factor](KvTriangulationObject& object) {
    auto* const effect = dynamic_cast<KvEffectPhongTweening*>(object.GetCurrentMaterial().GetShader(0));
    if (effect) effect->SetTweeningFactor(factor);
  };
  withObject<KvTriangulationObject>(set, wait);
}

void KvTriangulationObjectMessageWrapper::SetTweeningPositionsAndNormals(bool wait) const {
  withObject<KvTriangulationObject>(UseTweeningTarget, wait);
}

bool KvTriangulationObjectMessageWrapper::RunLocking(Function function, bool wait) const {
  return runLocking(std::move(function), wait);
}

bool KvTriangulationObjectMessageWrapper::RunLocking(std::shared_ptr<KvDataManager> manager,
                                                     std::vector<KvNodePtr> nodes, const KvSceneMessageHandler& handler,
                                                     Function function, bool wait) {
  const auto holdsTriangulation = [](const KvNodePtr& node) {
    return node && node->IsKindOfData<Geometry::CTriangulation>();
  };
  if (!std::ranges::all_of(nodes, holdsTriangulation)) return false;
  const auto work = [nodes = std::move(nodes), function = std::move(function)](KvD3DScene& scene) {
    for (const KvNodePtr& node : nodes) {
      if (auto* const object = dynamic_cast<KvTriangulationObject*>(findObject(scene, node))) function(scene, *object);
    }
  };
  const CSceneMailbox mailbox = handler.GetSceneMailbox();
  return mailbox.Deliver(SLockingRunnable{.mailbox = mailbox, .manager = std::move(manager), .work = work}, wait);
}
