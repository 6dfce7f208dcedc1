#pragma once

/// The pulse of the build factory. The main window calls it every `GetInterval` milliseconds, but not while a dialog is
/// open: what is dispatched then would wait for its end.
class CBuildFactoryTimer {
 public:
  int GetInterval() const { return 1000; }

  /// Dispatches a CUpdateBuildFactoryAction: the factory works while the operator does not.
  void OnTick(bool isInteracting);
};
