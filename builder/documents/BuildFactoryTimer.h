#pragma once

#include <atomic>
#include <memory>

/// The pulse of the build factory. The main window calls it every `GetInterval` milliseconds.
class CBuildFactoryTimer {
 public:
  int GetInterval() const { return 1000; }

  /// Dispatches a CUpdateBuildFactoryAction: the factory works while the operator does not. While the last one still
  /// waits, as it does behind an open message box, there is no other.
  void OnTick(bool isInteracting);

 private:
  std::shared_ptr<std::atomic<bool>> isWaiting_ = std::make_shared<std::atomic<bool>>(false);
};
