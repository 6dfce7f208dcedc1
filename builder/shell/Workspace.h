#pragma once

#include <QMap>
#include <QStringList>
#include <optional>

#include "builder/reactivemfc/AutoHide.h"
#include "builder/shell/Commands.h"

/// How the operator has arranged the main window, as it is kept under a name in this computer's options.
struct SWorkspace {
  static bool Exists(const QString& name);
  /// Nothing when it is missing or damaged.
  static std::optional<SWorkspace> Load(const QString& name);
  void Save(const QString& name) const;

  /// Whether the arrangement knows this pane or bar.
  bool HasPlaceFor(const QWidget& window) const;

  QByteArray arrangement;  // of `QMainWindow::saveState`
  int windowWidth = 0;     // that the panes' widths belong to
  ReactiveMFC::CAutoHide::CState unpinnedPanes;
  bool isStatusBarHidden = false;
  /// By `CCommandHolder::GetName`. Only the changed ones, so that the others get the commands of a newer program.
  QMap<QString, CCommandList> commands;
  QStringList barsWithLabels;
};
