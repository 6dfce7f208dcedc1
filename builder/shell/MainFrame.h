#pragma once

#include <QMainWindow>
#include <QPointer>
#include <map>
#include <vector>

#include "builder/documents/BuildFactoryTimer.h"
#include "builder/framework/StateManager.h"
#include "builder/reactivemfc/AutoHide.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneWidths.h"
#include "foundation/base/Signal.h"

class CAvailableModelsPreviewControl;
class CChildView;
class CVNBDocument;
class QTabWidget;

/// The main window: the open documents as tabs, the panes around them, menus and tool bars.
class CMainFrame : public QMainWindow {
 public:
  CMainFrame();
  ~CMainFrame() override;

  CCommands& GetCommands() { return commands_; }
  /// Null while no document is open.
  CChildView* GetActiveView() const;
  /// Shows what has changed: commands, titles and all views.
  ReactiveMFC::EIdle OnIdle();

  // How menus, tool bars and panes are arranged, kept under a name: "Default" as the program makes it, "Current" as it
  // was last, "Userdefined" as the operator saved it.

  /// Opens the window, maximised, as the operator left it.
  void ShowAsLast();
  bool CanLoadWorkspace(const QString& name) const;
  void LoadWorkspace(const QString& name);
  void SaveWorkspace(const QString& name) const;

 protected:
  void closeEvent(QCloseEvent*) override;
  void changeEvent(QEvent*) override;
  void resizeEvent(QResizeEvent*) override;
  QMenu* createPopupMenu() override;

 private:
  /// A pane, and where it stands until the operator moves it.
  struct SPane {
    ReactiveMFC::CDockablePane* window;
    Qt::DockWidgetArea area;           // below those that are there already
    QDockWidget* tabBeside = nullptr;  // or else behind this one
  };

  void makeBars();
  void dockMenusAtHome();
  void customize();
  void makePanes();
  void addPane(ECommand toggle, const SPane&);
  void dockAtHome(const SPane&);
  void addWindowList(QMenu& menu, QAction* before);
  void sizePanes();
  void saveAsLast() const;

  void followDocuments();
  void onTabChanged();
  CChildView* findView(const CVNBDocument&) const;
  void updateTitles();
  void rememberFile(const CVNBDocument&);
  void listRecentFiles(QMenu& menu, QAction* placeholder);

  void addCommands();
  void addDocumentCommands();
  void addSettingsCommands();
  void addBuildTaskCommands();

  void OnTick();
  bool isOperatorInteracting();

  CCommands commands_{[this] { TakeOverTypedText(*this); }};
  QToolBar* menuHolder_ = nullptr;  // lets the menu bar be moved like the tool bars
  QList<QToolBar*> bars_;
  QPointer<QWidget> customizeDialog_;
  std::vector<SPane> panes_;
  ReactiveMFC::CAutoHide* const autoHide_;
  CPaneWidths paneWidths_{*this};
  QTabWidget* const documents_;
  CAvailableModelsPreviewControl* preview_ = nullptr;
  bool isPreviewMoving_ = false;  // by the 3D mouse
  CConnection opened_, activated_, closed_;
  std::map<const CVNBDocument*, QString> rememberedFiles_;
  CBuildFactoryTimer buildFactoryTimer_;
  QPoint cursor_;  // when it last moved within the window
  CSubscription settings_;
};
