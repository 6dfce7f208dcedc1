#include "builder/state/PredefinedPrinterCompany.h"

#include "builder/state/NamedElements.h"

const CPrinter* CPredefinedPrinterCompany::FindPrinter(const QString& name) const {
  return Printers.Find(&CPrinter::Name, name);
}
CPrinter* CPredefinedPrinterCompany::FindPrinter(const QString& name) { return Printers.Find(&CPrinter::Name, name); }

CPrinter& CPredefinedPrinterCompany::GetOrAddPrinter(const QString& name) { return GetOrAddNamed(Printers, name); }
