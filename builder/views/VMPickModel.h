#pragma once

#include "builder/views/VMPlatformTool.h"

/// Lets the operator pull a model over the platform. The tool only says which point of which model is to stay under the
/// mouse; the collision simulation moves the model. With the left button it turns as it is pulled, with the right one
/// it keeps its direction.
class CVMPickModel : public CVMPlatformTool {
 public:
  explicit CVMPickModel(KvViewModeManager& manager) : CVMPlatformTool(manager) {}
  ~CVMPickModel() override { unregister(); }

 protected:
  void registerEventHandlers() override;

 private:
  int grab(QPoint point, bool translationOnly);
  int drag(QPoint point);
  int release();

  float pickDepth_ = 0;  ///< of the grabbed point, along the pick ray
};
