#pragma once

#include "builder/reactivemfc/DockablePane.h"

class CCommands;

/// The models that the operator works on: those beside the active platform and those on its working layer.
class CWorkingLayerPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CWorkingLayerPane(CCommands&);
};
