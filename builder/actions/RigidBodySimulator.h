#pragma once

#include <QUuid>
#include <map>
#include <memory>

#include "builder/framework/StateManager.h"
#include "foundation/math/Matrix4.h"

class CPlatform;

/// Pulls the picked model of a platform after the mouse and pushes colliding ones apart, on a thread of its own.
///
/// All members are called on the user-interface thread. While everything is at rest, the thread sleeps. Models keep
/// their height and stay upright; those on the working layer stay on the build area unless they are pulled off it.
class CRigidBodySimulator {
 public:
  CRigidBodySimulator();
  ~CRigidBodySimulator();  // stops

  /// From now on the simulation follows this platform.
  void AttachPlatform(const QUuid& platform);
  bool Start();
  /// Returns once the thread has ended, which takes one step at most. Afterwards it follows no platform.
  void Stop();
  /// Hands the new poses to the state. True while the simulation runs: come back soon. When the thread has failed,
  /// the operator is told, and the simulation rests until he grabs a model.
  bool Synchronize();

 private:
  class CWorker;
  void mirror(const CPlatform&);

  QUuid platform_;
  ReactiveState::CSubscription subscription_;
  /// How a model stood when the simulation and the state last agreed, as seen from its initial transformation.
  struct SKnown {
    CbMatrix4Rf motion;
    uint64_t movedIn = 0;  // the picture of the platform in which somebody else had moved it
  };
  std::map<QUuid, SKnown> known_;
  uint64_t picture_ = 0;
  QUuid picked_;
  CbVector3f grabbed_;  // the place on the picked model, as seen from its initial transformation
  std::unique_ptr<CWorker> worker_;
  bool hasFailed_ = false;
};
