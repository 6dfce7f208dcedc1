#pragma once

#include <QPoint>

#include "foundation/base/Observable.h"
#include "interaction/ViewMode.h"

class CPlatform3DScene;
class KvGroupObject;
class KvPolylineObject;

/// Selects models of a platform scene: Ctrl and a click add or take away the models under the mouse, Shift and a drag
/// select exactly those in a rectangle. The selection follows the rectangle while it is drawn.
class CVMSelectModels : public KvViewMode {
 public:
  explicit CVMSelectModels(KvViewModeManager& manager);
  ~CVMSelectModels() override;

 protected:
  void registerEventHandlers() override;
  int onInit() override;
  int onExit(int result) override;

 private:
  CPlatform3DScene* getPlatformScene() const;  ///< null in any other scene
  int clickSelect(QPoint point);
  int updateRectangle(QPoint point, bool visible);
  void selectInside();

  KvObservablePointerWeak<KvGroupObject> group_;
  KvObservablePointerWeak<KvPolylineObject> rectangle_;
  QPoint start_, end_;
};
