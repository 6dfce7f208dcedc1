#pragma once

#include "interaction/VMAnalyzeScene.h"
#include "interaction/ViewModeManager.h"

/// Navigation in the application's scenes, beside whatever tool is active.
class CVMAnalyzeScene : public KvVMAnalyzeScene {
 public:
  explicit CVMAnalyzeScene(KvViewModeManager& manager) { manager.Register(*this); }
};
