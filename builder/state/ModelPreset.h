#pragma once

#include "builder/framework/StateProplets.h"
#include "builder/framework/Validation.h"
#include "builder/schemas/ModelPropertiesSchema.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// "<Default>": the preset that every printer starts with.
const QString& GetDefaultPresetName();
/// "<Custom>": what a model shows as its preset when its properties are its own.
const QString& GetCustomPresetName();

/// A named set of model properties that the models on a platform take over.
class CModelPreset : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> Name{this};
  CStateProplets<CModelPropertiesSchema> Properties{this};
  CStateAtom<CStateValidation> NameValidation{this};

  /// Whether the name was stored; the validation always tells why not.
  bool SetName(const QString&);

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};
