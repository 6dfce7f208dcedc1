#pragma once

#include <QAction>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/base/Signal.h"

class CCommandHolder;
class QMenu;
class QToolBar;

/// What the operator can tell the program to do. Stored menus and tool bars know the commands by their numbers.
enum class ECommand : int {
  None = 0,  // a separator

  Customize = 33000,
  CheckForUpdates,
  AvailableModelsPane,
  RefreshAvailableModels,
  AddModels,
  RemoveModels,
  PlatformPane,
  NestModels = 33008,
  ArrangeModels,
  WorkingLayerPane,
  AddLayer,
  RemoveLayer,
  ModelPropertiesPane,
  Preferences,
  ViewDefault,
  ViewFront,
  ViewBack,
  ViewTop,
  ViewBottom,
  ViewLeft,
  ViewRight,
  ToggleColumns,
  ToggleBaseplates,
  TogglePerspective,
  ExportPlatform,
  TogglePreview,
  DragModel,
  SimulateCollisions,
  RotateModel,
  AlignModel,
  ClearFilter = 33032,
  ResetWorkspace = 33034,
  LoadWorkspace,
  SaveWorkspace,
  LayerPropertiesPane,
  PreviewAvailableModel,
  LayerAbove,
  LayerBelow,
  HelpEnglish,
  HelpGerman,
  CropBaseplate,
  CloneModels,
  LinkProcessing,
  LinkModels,
  UnlinkModels,
  OpenJob = 33049,
  SelectNone,
  SelectOthers,
  SelectLayered,
  SelectUnlayered,
  SelectFinished,
  SelectUnfinished,
  SelectClones,
  BuildFactoryPane,
  RunTasks,
  PauseTasks,
  KillTasks,
  TurnModels,
  AttachTask,
  CollisionInformation,

  New = 57600,
  Open,
  Close,
  Save,
  SaveAs,
  RecentFiles = 57616,  // stands for the list of them
  SelectAll = 57642,
  About = 57664,
  Exit,
  ContextHelp = 57669,
  Help,
  Windows = 59392,  // stands for the list of panes and tool bars
  StatusBar,

  SelectModelsMenu = 60000,
  WindowsMenu,
  HelpLanguageMenu,
};

using CCommandList = std::vector<ECommand>;

/// A menu or tool bar as the program makes it.
struct SCommandGroup {
  const char* Title;
  CCommandList Commands;
};

const std::vector<SCommandGroup>& GetMainMenu();
const std::vector<SCommandGroup>& GetMainBars();
/// A pane is named by the command that shows and hides it.
const SCommandGroup& GetPaneBar(ECommand pane);
/// The menu that an entry opens, or null.
const SCommandGroup* FindSubmenu(ECommand);
/// Submenus and the placeholders of lists can be moved within their menu, but not out of it.
bool IsFixed(ECommand);
/// See Icons.h; empty for a command without a picture.
QString GetIconName(ECommand);

/// Whether a command can be given now. Check marks and radio marks are the same to the operator.
struct SCommandStatus {
  bool IsEnabled = true;
  std::optional<bool> IsChecked = {};
  const char* Reason = nullptr;  // why it cannot be given; the status bar says this instead of what it does
};

/// Takes the text of an open editor in the window into the state. Whatever saves, closes or asks about changes does it
/// first: a key or the window manager leaves the focus in the editor, which would go on holding its text back.
void TakeOverTypedText(QWidget& window);

/// The commands as menus, tool bars and keys use them. Their texts, pictures and keys stand in one table; what they do
/// is added by those who do it. A command that nobody does is greyed out.
class CCommands : public QObject {
 public:
  /// `prepare` runs before every command, which is dropped if it can no longer be given then.
  explicit CCommands(std::function<void()> prepare);
  ~CCommands() override;

  QAction& operator[](ECommand command) { return *actions_.at(command); }
  bool IsKnown(ECommand command) const { return actions_.contains(command); }
  void Add(ECommand command, std::function<void()> run, std::function<SCommandStatus()> getStatus = {});
  /// Enables and checks them as their owners say. To be called in idle time.
  void Update();

  /// Null for separators, as `CToolBar` takes them.
  QList<QAction*> GetActions(const CCommandList& commands);

  // The operator can customize what these make.
  QMenu* MakeMenu(const SCommandGroup& menu, QWidget* parent);
  QToolBar* MakeMainBar(const SCommandGroup& bar);
  QToolBar* MakePaneBar(ECommand pane);
  QMenu* MakeContextMenu(ECommand pane, QWidget* parent);
  /// All that they have made.
  const std::vector<std::unique_ptr<CCommandHolder>>& GetHolders() const { return holders_; }
  /// One of them has changed.
  CbSignalT<> Customized;

  /// Each time that the menu with this placeholder opens, `insert` puts a list before it. The menu deletes the actions
  /// of the last time that are its children.
  void ListAt(ECommand placeholder, std::function<void(QMenu& menu, QAction* before)> insert);
  /// Keys work in this window wherever their commands stand, and when they stand nowhere.
  void AddKeys(QWidget& window);
  /// The keys of these commands, which elsewhere mean something else, work while the focus is in this window.
  void AddLocalKeys(QWidget& window, const CCommandList& commands);

 private:
  const std::function<void()> prepare_;
  std::map<ECommand, QAction*> actions_;
  std::map<ECommand, std::function<SCommandStatus()>> status_;
  std::vector<std::unique_ptr<CCommandHolder>> holders_;
};
