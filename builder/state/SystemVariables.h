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
  /// Refuses all but digits: a guess at "12.000" would give ids twice.
  bool SetPlatformCounterFromText(const QString&);
  /// Takes over the file's number, 0 without a file. When it cannot be read or is damaged: 0, with a warning.
  void ReadPlatformCounter(const QString& path);
  /// Throws the reason when it cannot be written; the validation is an error then.
  void WritePlatformCounter(const QString& path);
};

/// Advances the counter in the file and returns the new number, which no other process can get. Without a file it
/// begins at 1. Throws the reason when it cannot; a file that is empty or damaged is left as it is, since counting
/// from 1 again would give ids twice.
unsigned IncrementPlatformCounterFile(const QString& path);
