#pragma once

#include <QString>

#include "builder/shell/Commands.h"

class QMenu;
class QToolBar;

/// A menu or tool bar as the list of its commands, which the operator may change. The window follows at once.
class CCommandHolder {
 public:
  enum class EKind { MainBar, PaneBar, Menu, ContextMenu };

  /// The window is a `QToolBar` or a `QMenu`, as the kind says.
  CCommandHolder(CCommands& commands, EKind kind, const SCommandGroup& original, QWidget& window);

  /// For the operator; it also names the holder in stored workspaces.
  QString GetName() const;
  QWidget& GetWindow() const { return window_; }
  bool IsBar() const { return kind_ == EKind::MainBar || kind_ == EKind::PaneBar; }

  const CCommandList& GetCommands() const { return list_; }
  const CCommandList& GetOriginalCommands() const { return original_.Commands; }
  /// Takes any list: unknown numbers and repeated commands are left out. Submenus and placeholders stay in the menus
  /// that they belong to (see `IsFixed`).
  void SetCommands(const CCommandList& commands);

  /// Whether the buttons of a tool bar show their names.
  bool HasTextLabels() const;
  void SetTextLabels(bool hasLabels);

  /// As the program made it.
  void Reset();

 private:
  void addCustomizeButton();
  void fillCustomizeMenu(QMenu& menu);
  void toggleButton(ECommand command);

  CCommands& commands_;
  const EKind kind_;
  const SCommandGroup original_;
  QWidget& window_;
  CCommandList list_;
  QAction* customizeButton_ = nullptr;  // the end of a main tool bar
};
