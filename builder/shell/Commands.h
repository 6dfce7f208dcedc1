#pragma once

#include <QAction>
#include <functional>
#include <map>
#include <optional>
#include <vector>

class QMenu;
class QToolBar;

/// What the operator can tell the program to do. Stored tool bars know the commands by their numbers.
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
};

using CCommandList = std::vector<ECommand>;

/// A menu as it is written down: commands, separators and further menus.
struct SMenu {
  struct SItem {
    SItem(ECommand command) : Command(command) {}
    SItem(SMenu menu);

    ECommand Command = ECommand::None;
    std::vector<SMenu> Menu;  // none or one
  };
  const char* Title;
  std::vector<SItem> Items;
};

struct SBar {
  const char* Title;
  CCommandList Commands;
};

const std::vector<SMenu>& GetMainMenu();
const std::vector<SBar>& GetMainBars();
/// A pane is named by the command that shows and hides it.
const SBar& GetPaneBar(ECommand pane);
/// See Icons.h; empty for a command without a picture.
QString GetIconName(ECommand);

/// Whether a command can be given now. Check marks and radio marks are the same to the operator.
struct SCommandStatus {
  bool IsEnabled = true;
  std::optional<bool> IsChecked = {};
};

/// The commands as menus, tool bars and keys use them. Their texts, pictures and keys stand in one table; what they do
/// is added by those who do it. A command that nobody does is greyed out.
class CCommands : public QObject {
 public:
  CCommands();

  QAction& operator[](ECommand command) { return *actions_.at(command); }
  /// Null when there is no command of that number.
  QAction* Find(int number) const;
  void Add(ECommand command, std::function<void()> run, std::function<SCommandStatus()> getStatus = {});
  /// Enables and checks them as their owners say. To be called in idle time.
  void Update();

  /// Null for separators, as `CToolBar` takes them.
  QList<QAction*> GetActions(const CCommandList& commands);
  QMenu* MakeMenu(const SMenu& menu, QWidget* parent);
  QToolBar* MakePaneBar(ECommand pane);
  QMenu* MakeContextMenu(ECommand pane, QWidget* parent);
  /// The menu in which this command stands for a list. The list goes before it.
  QMenu& GetMenuOf(ECommand placeholder);
  /// The keys of these commands, which elsewhere mean something else, work while the focus is in this window.
  void AddLocalKeys(QWidget& window, const CCommandList& commands);

 private:
  std::map<ECommand, QAction*> actions_;
  std::map<ECommand, std::function<SCommandStatus()>> status_;
};
