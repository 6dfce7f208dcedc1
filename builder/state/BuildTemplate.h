#pragma once

#include <set>

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// What the build factory builds by itself: platforms for one printer, filled from the model directories that carry at
/// least one of the tags.
class CBuildTemplate : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Name{this};
  CStateAtom<QString> DefaultPrinter{this};
  CStateAtom<std::set<QString>> ModelTags{this};
  CStateAtom<CStateValidation> NameValidation{this};
  CStateAtom<CStateValidation> DefaultPrinterValidation{this};
  CStateAtom<CStateValidation> ModelTagsValidation{this};

  /// These say whether the value was stored; the validation beside it always tells why not.
  bool SetName(const QString&);
  bool SetDefaultPrinter(const QString&);
  bool SetModelTags(const std::set<QString>&);

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};
