#pragma once

#include <QString>

#include "builder/framework/StateHash.h"

namespace ReactiveState {

/// What is to be said about a member that the operator fills in. It stands beside the member, under the member's name
/// followed by `Validation`, and reaches the controls like any other part of the state.
struct CStateValidation {
  enum EStatus : int { Valid = 0, Warning = 1, Error = 2 };

  EStatus Status = Valid;
  QString Message;

  bool operator==(const CStateValidation&) const = default;
  friend CStateHash HashValue(const CStateValidation& validation) {
    return Combine(validation.Status, validation.Message);
  }
};

/// Fills the record and returns whether the value may be stored: an error forbids it, a warning does not.
///
///     if (SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) Name = name;
bool SetValidation(CStateValidation& record, bool isError, const QString& error, bool isWarning = false,
                   const QString& warning = {});

}  // namespace ReactiveState

using ReactiveState::CStateValidation;
