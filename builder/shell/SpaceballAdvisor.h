#pragma once

#include <QTimer>

#include "builder/framework/StateManager.h"

class QWidget;

/// Opens the 3D mouse at the start and whenever the operator switches it on, and shows the advice when there is none.
class CSpaceballAdvisor {
 public:
  explicit CSpaceballAdvisor(QWidget& mainWindow);

 private:
  void advise();

  QWidget& mainWindow_;
  /// The advice is modal. Shown from the subscriber it would hold up the update cycle, and a job's answer with it.
  QTimer queue_;
  ReactiveState::CSubscription subscription_;
};
