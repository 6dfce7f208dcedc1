#pragma once

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/Printer.h"

/// Makes a printer from one of the catalogue, named after its maker and model. Its model presets are the standard ones
/// or those of a printer that the preferences have already.
class CNewPrinterSheet : public ReactiveMFC::CStateSheet<CPrinter> {
 public:
  explicit CNewPrinterSheet(const CPrinter& printer = CPrinter());
};
