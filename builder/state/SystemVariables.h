#pragma once

#include "builder/framework/StateClass.h"
#include "builder/framework/Validation.h"

/// Shows the platform counter, which lives in a file of the data directory and numbers the platforms of everyone who
/// works on that directory.
class CSystemVariables : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<unsigned> PlatformCounter{this, 0u};
  CStateAtom<CStateValidation> PlatformCounterValidation{this};

  bool SetPlatformCounter(unsigned);
  /// Takes over the file's number; 0 when it cannot be read.
  void ReadPlatformCounter(const QString& path);
  /// @return false when it cannot be written; the validation says so, too
  bool WritePlatformCounter(const QString& path);
};

/// Advances the counter in the file. No other process can take the same number.
/// @return the new number, 0 on any failure
unsigned IncrementPlatformCounterFile(const QString& path);
