#pragma once

#include <QUuid>
#include "builder/framework/StateMap.h"

/// What the program notes about an open platform and never stores.
class CAuxiliaryPlatformData : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateTrigger RefreshTrigger{this};  ///< notifies all who watch the platform's auxiliary data
  CStateAtom<bool> EnableCollisionInformation{this, false};
};

class CAuxiliaryData : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateMap<QUuid, CAuxiliaryPlatformData> PlatformData{this};
};
