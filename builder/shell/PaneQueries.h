#pragma once

#include "builder/framework/StateHash.h"

class CVNBState;

// What the panes show of the state. Each is asked in every update cycle that has changed something, and its pane is
// filled anew when the answer is another one. What is selected in a list is followed by itself.

/// The available models, their files' use on the active platform, and what is said when there are none.
struct CAvailableModelsListControlQuery {
  CStateHash operator()(const CVNBState&) const;
};

/// The active platform with its layers.
struct CPlatformListControlQuery {
  CStateHash operator()(const CVNBState&) const;
};

/// The models beside the active platform and on its working layer.
struct CWorkingLayerListControlQuery {
  CStateHash operator()(const CVNBState&) const;
};

/// The properties of the working layer and of the one above it.
struct CLayerPropertiesPaneQuery {
  CStateHash operator()(const CVNBState&) const;
};

/// The selected models with their presets and properties, and the presets that they could have.
struct CModelPropertiesPaneQuery {
  CStateHash operator()(const CVNBState&) const;
};

/// The build templates with their tasks, and the printers and materials that they have or could have.
struct CBuildFactoryListControlQuery {
  CStateHash operator()(const CVNBState&) const;
};
