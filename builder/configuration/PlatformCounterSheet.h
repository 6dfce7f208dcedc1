#pragma once

#include "builder/reactivemfc/PropertySheet.h"
#include "builder/state/SystemVariables.h"

/// Asks for a new value of the platform counter. The caller stores it.
class CPlatformCounterSheet : public ReactiveMFC::CStateSheet<CSystemVariables> {
 public:
  explicit CPlatformCounterSheet(const CSystemVariables&);
};
