#pragma once

#include "builder/views/VMPlatformTool.h"
#include "foundation/math/Vector.h"

/// Lays a model down on one of its faces. The model under the mouse is selected and an arrow points at the face there;
/// a left click turns the model so that this face looks straight down.
class CVMAlignModel : public CVMPlatformTool {
 public:
  explicit CVMAlignModel(KvViewModeManager& manager) : CVMPlatformTool(manager) {}
  ~CVMAlignModel() override { unregister(); }

 protected:
  void registerEventHandlers() override;
  int onInit() override;
  void updateMarkers() override;

 private:
  /// In the coordinates of the model's mesh. The normal of a triangle without area is zero.
  struct SFace {
    QUuid model;
    CbVector3f point, normal;
  };

  std::optional<SFace> selectFace(QPoint point);
  int hover(QPoint point);
  int align(QPoint point);

  KvObservablePointerWeak<KvSceneObject> hint_;
  std::optional<SFace> hintedFace_;
  std::optional<QUuid> pendingSelection_;  ///< dispatched, but not run yet
};
