#pragma once

#include "builder/framework/StateManager.h"
#include "builder/state/VNBState.h"

/// Owns the application's data and runs the actions that change them.
class CVNBStateManager : public CStateManager<CVNBState> {
 public:
  CVNBStateManager();
  ~CVNBStateManager();

  /// The one manager if it was made already; any thread may ask.
  static CVNBStateManager* GetInstanceIfExists();
};

/// The one manager of the application, made on first use.
CVNBStateManager& State();
