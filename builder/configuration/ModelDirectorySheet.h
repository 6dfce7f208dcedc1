#pragma once

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/ModelDirectory.h"

/// Edits a copy of a model directory. It needs an absolute location, which need not exist yet.
class CModelDirectorySheet : public ReactiveMFC::CStateSheet<CModelDirectory> {
 public:
  explicit CModelDirectorySheet(const CModelDirectory&);
};
