#pragma once

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/ModelDirectory.h"

class CPreferences;

/// Edits a copy of a model directory. It needs an absolute location, which need not exist yet. The preferences know the
/// presets and the formats of dates; they have to outlive the sheet.
class CModelDirectorySheet : public ReactiveMFC::CStateSheet<CModelDirectory> {
 public:
  CModelDirectorySheet(const CModelDirectory&, const CPreferences&);
};
