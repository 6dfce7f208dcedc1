#include "builder/actions/AuxiliaryDataActions.h"

#include "builder/state/VNBState.h"

QString CSetAuxiliaryDataAction::Describe() const { return "..."; }

void CSetAuxiliaryDataAction::Execute(CVNBState& state) const { change(state); }

CSetAuxiliaryDataAction MakeEnableCollisionInformationAction(const QUuid& platform, bool enable) {
  return {[=](CVNBState& state) {
    if (CAuxiliaryPlatformData* data = state.FindAuxiliaryPlatformData(platform)) {
      data->EnableCollisionInformation = enable;
    }
  }};
}

CSetAuxiliaryDataAction MakeRefreshAuxiliaryDataAction(const QUuid& platform) {
  return {[=](CVNBState& state) {
    if (CAuxiliaryPlatformData* data = state.FindAuxiliaryPlatformData(platform)) data->RefreshTrigger.Fire();
  }};
}
