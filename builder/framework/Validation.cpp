#include "builder/framework/Validation.h"

namespace ReactiveState {

bool SetValidation(CStateValidation& record, bool isError, const QString& error, bool isWarning,
                   const QString& warning) {
  record = isError     ? CStateValidation{CStateValidation::Error, error}
           : isWarning ? CStateValidation{CStateValidation::Warning, warning}
                       : CStateValidation{};
  return !isError;
}

}  // namespace ReactiveState
