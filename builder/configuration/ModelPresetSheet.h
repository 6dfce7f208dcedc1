#pragma once

#include <QStringList>

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/ModelPreset.h"

/// Edits a copy of a model preset. It cannot get one of the taken names, and "<Default>" keeps its own.
class CModelPresetSheet : public ReactiveMFC::CStateSheet<CModelPreset> {
 public:
  CModelPresetSheet(const CModelPreset&, const QStringList& takenNames);
};
