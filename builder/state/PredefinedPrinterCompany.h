#pragma once

#include "builder/state/Printer.h"

/// A maker in the catalogue of predefined printers. The catalogue lives in memory only.
class CPredefinedPrinterCompany : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Name{this};
  CStateArray<CPrinter> Printers{this};

  /// The first printer of that name, or null.
  const CPrinter* FindPrinter(const QString& name) const;
  CPrinter* FindPrinter(const QString& name);
  CPrinter& GetOrAddPrinter(const QString& name);
};
