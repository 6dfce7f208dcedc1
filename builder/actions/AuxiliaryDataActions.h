#pragma once

#include <QUuid>
#include <functional>

class CVNBState;

/// Changes what the program notes about a platform and never stores.
struct CSetAuxiliaryDataAction {
  std::function<void(CVNBState&)> change;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Shows or hides which models collide. A platform that is no longer open is left alone, here and below.
CSetAuxiliaryDataAction MakeEnableCollisionInformationAction(const QUuid& platform, bool enable);
/// Notifies all who watch the platform's auxiliary data.
CSetAuxiliaryDataAction MakeRefreshAuxiliaryDataAction(const QUuid& platform);
