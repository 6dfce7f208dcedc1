#pragma once

#include "builder/framework/StateProplets.h"
#include "builder/framework/Validation.h"
#include "builder/schemas/LocalSettingsSchema.h"

/// What belongs to this user on this computer: where the data directory is, and the local settings.
/// Kept in the option store, not in the data directory.
class CRegistry : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QString> DataPath{this};  ///< without a final "/"
  CStateProplets<CLocalSettingsSchema> LocalSettings{this};
  CStateAtom<CStateValidation> DataPathValidation{this};

  /// Both throw CbException when the option store cannot be read or written.
  void Load();
  void Save() const;
  /// What cannot be read gets its default.
  void LoadLocalSettings();
};
