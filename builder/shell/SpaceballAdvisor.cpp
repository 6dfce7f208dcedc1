#include "builder/shell/SpaceballAdvisor.h"

#include <QApplication>
#include <chrono>

#include "builder/configuration/SpaceballMessageImpl.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/StateControl.h"
#include "builder/state/VNBStateManager.h"
#include "interaction/D3DSceneInteractive.h"
#include "view3d/render/WaitCursor.h"

using namespace ReactiveMFC;

namespace {

constexpr std::chrono::milliseconds c_delay{200};

bool IsSwitchedOn(const CVNBState& state) {
  return state.Registry.LocalSettings->Get(VNB::LocalSettings::InputSupport::SpaceballEnabled);
}

}  // namespace

CSpaceballAdvisor::CSpaceballAdvisor(QWidget& mainWindow) : mainWindow_(mainWindow) {
  queue_.setInterval(c_delay);
  QObject::connect(&queue_, &QTimer::timeout, [this] { RunGuarded([this] { advise(); }); });
  subscription_ = State().Subscribe(&IsSwitchedOn, [this](const CVNBState& state) {
    const KvWaitCursor wait;
    const bool isMissing = IsSwitchedOn(state) && !KvD3DSceneInteractive::IsSpaceballAvailable(true);
    if (isMissing) {
      queue_.start();
    } else {
      queue_.stop();
    }
  });
}

void CSpaceballAdvisor::advise() {
  if (IsIdlePaused() || QApplication::activeModalWidget()) return;  // the timer comes again
  queue_.stop();
  vns::CSpaceballMessageImpl::Show(&mainWindow_, "Spaceball");
}
