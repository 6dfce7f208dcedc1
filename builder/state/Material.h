#pragma once

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// "<Default>": the material that the preferences always hold and that every new printer names.
const QString& GetDefaultMaterialName();

/// A printing material as the reports name it. Its name is its key in the preferences.
class CMaterial : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> ID{this};
  CStateAtom<QString> Name{this};
  CStateAtom<QString> Color{this};
  CStateAtom<QString> Hardness{this};
  CStateAtom<QString> LotNumber{this};
  CStateAtom<CStateValidation> IDValidation{this};
  CStateAtom<CStateValidation> NameValidation{this};

  /// These say whether the value was stored; the validation beside it always tells why not.
  bool SetID(const QString&);
  bool SetName(const QString&);

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};
