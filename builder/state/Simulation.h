#pragma once

#include <QUuid>
#include <set>

#include "builder/framework/StateClass.h"
#include "foundation/math/Vector.h"

/// What the collision simulation of a platform tells, and what the operator does to it. Never stored.
class CSimulation : public CStateClass {
 public:
  using CStateClass::CStateClass;

  struct SStatus {
    bool sleeping = false;
    bool collisionDetection = false;
    friend CStateHash HashValue(const SStatus& status) {
      return ReactiveState::Combine(status.sleeping, status.collisionDetection);
    }
  };
  /// The model that the mouse holds; an invalid id when it holds none.
  struct SPickInformation {
    QUuid model;
    CbVector3f position;
    CbVector3f direction;
    bool translationOnly = false;
    friend CStateHash HashValue(const SPickInformation& pick) {
      return ReactiveState::Combine(pick.model, pick.position, pick.direction, pick.translationOnly);
    }
  };

  CStateAtom<SStatus> Status{this};
  CStateAtom<std::set<QUuid>> CollisionInformation{this};  ///< the colliding models
  CStateAtom<SPickInformation> PickInformation{this};
};
