#include "builder/documents/BuildFactoryTimer.h"

#include <QScopeGuard>

#include "builder/documents/BuildFactoryActions.h"
#include "builder/state/VNBStateManager.h"

void CBuildFactoryTimer::OnTick(bool isInteracting) {
  const EBuildFactoryState wanted = isInteracting ? EBuildFactoryState::Halted : EBuildFactoryState::Executing;
  const CBuildFactory& factory = State()->BuildFactory;
  // Nothing to do and nothing new: the program sleeps.
  if (factory.State == wanted && (isInteracting || factory.BuildTasks.empty())) return;
  if (isWaiting_->exchange(true)) return;
  State().DispatchFunction([wanted, isWaiting = isWaiting_](CVNBState& state) {
    const auto done = qScopeGuard([&] { *isWaiting = false; });
    CUpdateBuildFactoryAction{wanted}.Execute(state);
  });
}
