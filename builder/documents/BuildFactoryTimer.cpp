#include "builder/documents/BuildFactoryTimer.h"

#include "builder/documents/BuildFactoryActions.h"
#include "builder/state/VNBStateManager.h"

void CBuildFactoryTimer::OnTick(bool isInteracting) {
  const EBuildFactoryState wanted = isInteracting ? EBuildFactoryState::Halted : EBuildFactoryState::Executing;
  const CBuildFactory& factory = State()->BuildFactory;
  // Nothing to do and nothing new: the program sleeps.
  if (factory.State == wanted && (isInteracting || factory.BuildTasks.empty())) return;
  State().Dispatch(CUpdateBuildFactoryAction{wanted});
}
