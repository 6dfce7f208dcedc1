#pragma once

#include <QUuid>
#include <memory>

/// Pushes the colliding models of one platform apart, on a thread of its own.
///
/// All members are called on the user-interface thread. While everything is at rest, the thread sleeps.
class CRigidBodySimulator {
 public:
  CRigidBodySimulator();
  ~CRigidBodySimulator();  // stops

  /// From now on the simulation follows this platform.
  void AttachPlatform(const QUuid& platform);
  bool Start();
  /// Returns once the thread has ended, which takes one step at most.
  void Stop();
  /// Hands the new poses to the state. True while the simulation runs: come back soon.
  bool Synchronize();

 private:
  class CWorker;
  std::unique_ptr<CWorker> worker_;
};
