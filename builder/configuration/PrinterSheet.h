#pragma once

#include <QStringList>

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/Printer.h"

class CPreferences;

/// Edits a copy of a printer with its layer properties, reference block and model presets. It uses one of the materials
/// of the preferences, and cannot get one of the taken names.
class CPrinterSheet : public ReactiveMFC::CStateSheet<CPrinter> {
 public:
  CPrinterSheet(const CPrinter&, const CPreferences&, const QStringList& takenNames);
};
