#pragma once

class CVNBState;

/// Brings the new state to where the operator can work: finds or asks for the data directory, loads the preferences,
/// and fills in what a fresh installation lacks.
struct CInitializeApplicationAction {
  /// False: the operator cancelled, or the preferences cannot be loaded, which he has been told. The program ends then.
  /// Throws when the settings of this computer or the first preferences cannot be read or written.
  bool Execute(CVNBState&) const;
};
