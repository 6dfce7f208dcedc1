#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "view3d/messages/SceneObjectMessageWrapper.h"

class KvDataManager;
class KvTriangulationObject;

/// Stands for the triangulation object over a node, on another thread. Its own operations do nothing to an object of
/// another kind.
class KvTriangulationObjectMessageWrapper : public KvSceneObjectMessageWrapper {
 public:
  using Function = FunctionT<KvTriangulationObject>;

  static const CbRTTI RTTI;

  using KvSceneObjectMessageWrapper::KvSceneObjectMessageWrapper;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// As KvGroupObjectMessageWrapper::Create; false also when the node holds no triangulation.
  bool Create(const KvNodePtr& father) const;

  /// Of the property that the current material has for attribute 0, if it has one.
  void SetOpacity(float opacity) const;
  void SetSmoothNormalsIterations(uint32_t iterations) const;
  /// Of the shader that the current material has for attribute 0, if that is a KvEffectPhongTweening.
  void SetTweeningFactor(float factor, bool wait) const;
  void SetTweeningPositionsAndNormals(bool wait) const;  ///< see UseTweeningTarget

  /// As that of the base class, but a node without a manager is served, too.
  bool RunLocking(Function function, bool wait = true) const;
  /// The same for the objects of several nodes, in their order and under one lock. Nodes without a triangulation object
  /// are skipped; nothing is done when one of them holds no triangulation.
  static bool RunLocking(std::shared_ptr<KvDataManager> manager, std::vector<KvNodePtr> nodes,
                         const KvSceneMessageHandler& handler, Function function, bool wait = true);
};

namespace KvMessageTriangulationObjectFunctions = KvMessageSceneObjectFunctions;
