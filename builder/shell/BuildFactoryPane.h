#pragma once

#include "builder/reactivemfc/DockablePane.h"

class CCommands;

/// The build templates and their tasks. A double click on a task shows its document; on the printer or material of an
/// idle template it offers the others.
class CBuildFactoryPane : public ReactiveMFC::CDockablePane {
 public:
  explicit CBuildFactoryPane(CCommands&);
};
