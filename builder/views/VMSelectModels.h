#pragma once

#include "builder/views/VMPlatformTool.h"

class KvPolylineObject;

/// Selects models of a platform scene: Ctrl and a click add or take away the models under the mouse, Shift and a drag
/// select exactly those in a rectangle. The selection follows the rectangle while it is drawn.
class CVMSelectModels : public CVMPlatformTool {
 public:
  explicit CVMSelectModels(KvViewModeManager& manager) : CVMPlatformTool(manager) {}
  ~CVMSelectModels() override { unregister(); }

 protected:
  void registerEventHandlers() override;
  int onInit() override;

 private:
  int clickSelect(QPoint point);
  int updateRectangle(QPoint point, bool visible);
  void selectInside();

  KvObservablePointerWeak<KvPolylineObject> rectangle_;
  QPoint start_, end_;
};
