#pragma once

#include "builder/reactivemfc/DockablePane.h"

class CCommands;

/// What the active platform is: its name, printer, material and layers. The selected layer is the one that the operator
/// works on.
class CPlatformPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CPlatformPane(CCommands&);
};
