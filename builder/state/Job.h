#pragma once

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

/// What the operator enters to open a job of the ERP link.
class CJob : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Reference{this};
  CStateAtom<CStateValidation> ReferenceValidation{this};

  /// Whether the reference was stored; an empty one is not.
  bool SetReference(const QString&);
  /// An identifier, neither a path nor an address.
  bool IsPlainReference() const;
};
