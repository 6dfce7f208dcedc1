#include "builder/shell/Commands.h"

#include <QMenu>
#include <algorithm>

#include "builder/reactivemfc/DockablePane.h"
#include "builder/reactivemfc/Icons.h"
#include "builder/reactivemfc/StateControl.h"
#include "builder/shell/CommandHolder.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

struct SCommand {
  ECommand Id;
  const char* Text;     // "&" marks the letter that the keyboard chooses it by
  const char* Icon;     // see Icons.h
  const char* Prompt;   // in the status bar
  const char* ToolTip;  // without: the text
  QKeySequence Key = {};
  bool IsLocalKey = false;  // see `AddLocalKeys`
};

using enum ECommand;

const SCommand c_commands[] = {
    {New, "&New", "New", "Create a new platform", "New", Qt::CTRL | Qt::Key_N},
    {Open, "&Open...", "Open", "Open an existing platform", "Open", Qt::CTRL | Qt::Key_O},
    {OpenJob, "Open &Job...", "OpenJob", "Open a print job", "Open Job"},
    {Close, "&Close", "Close", "Close the platform", "Close", Qt::CTRL | Qt::Key_F4},
    {Save, "&Save", "Save", "Save the platform", "Save", Qt::CTRL | Qt::Key_S},
    {SaveAs, "Save &As...", "SaveAs", "Save the platform with a new name", "Save As"},
    {ExportPlatform, "&Export Platform...", "ExportPlatform", "Export the platform for printing", "Export Platform"},
    {RecentFiles, "Recent File", "", "Open this document", ""},
    {Exit, "E&xit", "Exit", "Quit the application; prompts to save platforms", "Exit"},

    {AddModels, "&Add Models", "AddModels", "Add the selected models to the platform", "Add to Platform"},
    {CloneModels, "&Clone Models", "CloneModels", "Clone the selected models to the platform", "Clone to Platform"},
    {RemoveModels, "&Remove Models", "RemoveModels", "Remove the selected models from the platform",
     "Remove from Platform", Qt::Key_Delete, true},
    {LinkModels, "&Link Models", "LinkModels", "Link the selected models", "Link Models"},
    {UnlinkModels, "&Unlink Models", "UnlinkModels", "Unlink the selected models", "Unlink Models"},
    {SelectAll, "Select All", "", "Select all models of the current layer", "Select All", Qt::CTRL | Qt::Key_A, true},
    {SelectNone, "Select None", "", "Select no models", "Select None"},
    {SelectOthers, "Select Others", "", "Select other models of the current layer", "Select Others"},
    {SelectLayered, "Select Layered", "", "Select layered models", "Select Layered"},
    {SelectUnlayered, "Select Unlayered", "", "Select unlayered models", "Select Unlayered"},
    {SelectFinished, "Select Finished", "", "Select finished models of the current layer", "Select Finished"},
    {SelectUnfinished, "Select Unfinished", "", "Select unfinished models of the current layer", "Select Unfinished"},
    {SelectClones, "Add Clones to Selection", "", "Add cloned models to the current selection",
     "Add Clones to Selection"},
    {AddLayer, "Add Layer", "AddLayer", "Add a layer to the platform", "Add Layer"},
    {RemoveLayer, "Remove Layer", "RemoveLayer", "Remove the selected layer from the platform", "Remove Layer"},
    {Preferences, "&Preferences...", "Preferences", "Open the preferences window", "Open Preferences Window"},

    {DragModel, "&Drag Model", "DragModel", "Drag the selected model", "Drag Model"},
    {RotateModel, "&Rotate Model", "RotateModel",
     "Rotate the selected model in place. For a linked model: Select None, choose this tool, then drag the model",
     "Rotate Model"},
    {AlignModel, "&Align Model to Baseplate", "AlignModel",
     "Align models to the baseplate. For a linked model: Select None, choose this tool, then click the model",
     "Align to Baseplate"},
    {SimulateCollisions, "Simulate &Collisions", "SimulateCollisions", "Simulate the collisions between models",
     "Simulate Collisions"},
    {NestModels, "&Nest Models onto Platform", "NestModels", "Nest the selected models onto the platform",
     "Nest onto Platform"},
    {ArrangeModels, "&Arrange Models next to Platform", "ArrangeModels",
     "Arrange the selected models next to the platform", "Arrange next to Platform"},
    {TurnModels, "&Turn around Models", "TurnModels", "", ""},
    {CropBaseplate, "Crop &Baseplate", "CropBaseplate", "Crop the baseplate around the models", "Crop Baseplate"},

    {TogglePreview, "Toggle &Preview", "TogglePreview", "Show or hide the preview", "Toggle Preview"},
    {ViewDefault, "&Default View", "ViewDefault", "View platform from the default position", "View from Default"},
    {ViewFront, "View from &Front", "ViewFront", "View platform from the front", "View from Front"},
    {ViewBack, "View from Bac&k", "ViewBack", "View platform from the back", "View from Back"},
    {ViewTop, "View from &Top", "ViewTop", "View platform from the top", "View from Top"},
    {ViewBottom, "View from &Bottom", "ViewBottom", "View platform from the bottom", "View from Bottom"},
    {ViewLeft, "View from &Left", "ViewLeft", "View platform from left", "View from Left"},
    {ViewRight, "View from &Right", "ViewRight", "View platform from right", "View from Right"},
    {ToggleColumns, "Toggle Columns", "ToggleColumns", "Show or hide the columns of the platform", "Toggle Columns"},
    {ToggleBaseplates, "Toggle Baseplates", "ToggleBaseplates", "Show or hide the baseplates of the platform",
     "Toggle Baseplates"},
    {TogglePerspective, "Toggle Perspective", "TogglePerspective",
     "Switch between orthographic and perspective projection", "Toggle Perspective"},
    {CollisionInformation, "Collision Information", "CollisionInformation", "", "", Qt::Key_F9, true},

    {AvailableModelsPane, "Available Models", "", "Show or hide the available models window",
     "Toggle Available Models Window"},
    {PlatformPane, "Platform", "", "Show or hide the platform window", "Toggle Platform Window"},
    {WorkingLayerPane, "Working Layer", "", "Show or hide the working layer window", "Toggle Working Layer Window"},
    {LayerPropertiesPane, "Layer Properties", "", "Show or hide the layer properties window",
     "Toggle Layer Properties Window"},
    {ModelPropertiesPane, "Model Properties", "", "Show or hide the model properties window",
     "Toggle Model Properties Window"},
    {BuildFactoryPane, "Build Factory", "", "Show or hide the build factory window", "Toggle Build Factory Window"},
    {LoadWorkspace, "&Load Workspace", "", "Load the previously saved workspace", "Load Workspace"},
    {SaveWorkspace, "&Save Workspace", "", "Save the current workspace", "Save Workspace"},
    {ResetWorkspace, "&Reset Workspace", "", "Reset the workspace to the default setting", "Reset Workspace"},
    {Windows, "<placeholder>", "", "", ""},
    {Customize, "Customize...", "", "Customize toolbars and menus", "Customize Toolbars and Menus"},
    {StatusBar, "Status &Bar", "", "Show or hide the status bar", "Toggle Status Bar"},

    {Help, "&Help Contents", "Help", "Display help for current task or command", "Help", Qt::Key_F1},
    {ContextHelp, "Context Help", "", "Display help for clicked on buttons, menus and windows", "Context Help",
     Qt::SHIFT | Qt::Key_F1},
    {HelpGerman, "Deutsch", "HelpGerman", "Wechsle zur deutschen Hilfe", "Hilfe in Deutsch"},
    {HelpEnglish, "English", "HelpEnglish", "Switch help to English", "Help in English"},
    {CheckForUpdates, "Ch&eck for Updates...", "CheckForUpdates", "Check for software updates", "Check for updates"},
    {About, "&About this Application...", "About", "Display program information, version number and copyright",
     "About"},

    {RefreshAvailableModels, "Refresh", "Refresh", "Refresh the list of available models", "Refresh"},
    {ClearFilter, "Clear Filter", "ClearFilter", "Clear the filter on the list of available models", "Clear Filter"},
    {LinkProcessing, "Link Models", "LinkProcessing", "Link or unlink the processing of related models", "Link Models"},
    {PreviewAvailableModel, "Toggle Preview", "PreviewModel",
     "Show or hide the preview of the (selected) available model", "Toggle Preview of Available Models"},
    {LayerAbove, "Layer Above", "LayerAbove", "Switch to the layer above the current one", "Switch to Layer Above"},
    {LayerBelow, "Layer Below", "LayerBelow", "Switch to the layer below the current one", "Switch to Layer Below"},

    {RunTasks, "&Run Build Tasks", "RunTasks", "Run the selected build tasks", "Run Build Tasks"},
    {PauseTasks, "&Pause Build Tasks", "PauseTasks", "Pause the selected build tasks", "Pause Build Tasks"},
    {KillTasks, "&Kill Build Tasks", "KillTasks", "Kill the selected build tasks", "Kill Build Tasks"},
    {AttachTask, "&Attach Build Task", "AttachTask", "Attach the selected build task to the active document",
     "Attach Build Task"},
};

const std::map<ECommand, SCommandGroup> c_submenus = {
    {SelectModelsMenu,
     {"Select Models",
      {SelectAll, SelectNone, SelectOthers, None, SelectLayered, SelectUnlayered, None, SelectFinished,
       SelectUnfinished, None, SelectClones}}},
    {WindowsMenu, {"&Toolbars and Docking Windows", {Windows}}},
    {HelpLanguageMenu, {"Help Language", {HelpGerman, HelpEnglish}}}};

const SCommand* FindCommand(ECommand command) {
  const auto found = std::ranges::find(c_commands, command, &SCommand::Id);
  return found == std::end(c_commands) ? nullptr : found;
}

}  // namespace

const SCommandGroup* FindSubmenu(ECommand command) {
  const auto found = c_submenus.find(command);
  return found == c_submenus.end() ? nullptr : &found->second;
}

bool IsFixed(ECommand command) { return command == RecentFiles || command == Windows || FindSubmenu(command); }

const std::vector<SCommandGroup>& GetMainMenu() {
  static const std::vector<SCommandGroup> menus = {
      {"&File", {New, Open, OpenJob, Close, Save, SaveAs, None, ExportPlatform, None, RecentFiles, None, Exit}},
      {"&Edit",
       {AddModels, CloneModels, RemoveModels, None, LinkModels, UnlinkModels, None, SelectModelsMenu, None, AddLayer,
        RemoveLayer, None, Preferences}},
      {"&Tools",
       {DragModel, RotateModel, AlignModel, SimulateCollisions, None, NestModels, ArrangeModels, None, TurnModels, None,
        CropBaseplate}},
      {"&View",
       {TogglePreview, None, ViewDefault, ViewFront, ViewBack, ViewTop, ViewBottom, ViewLeft, ViewRight, None,
        ToggleColumns, ToggleBaseplates, None, TogglePerspective}},
      {"&Window", {LoadWorkspace, SaveWorkspace, ResetWorkspace, None, WindowsMenu, StatusBar}},
      {"&Help", {Help, HelpLanguageMenu, None, CheckForUpdates, About}},
  };
  return menus;
}

const std::vector<SCommandGroup>& GetMainBars() {
  static const std::vector<SCommandGroup> bars = {
      {"Standard", {New, Open, Save, None, ExportPlatform, None, Preferences, None, Help, About}},
      {"View",
       {TogglePreview, None, ViewDefault, ViewFront, ViewBack, ViewTop, ViewBottom, ViewLeft, ViewRight, None,
        ToggleColumns, ToggleBaseplates, None, TogglePerspective}},
      {"Tools",
       {DragModel, RotateModel, AlignModel, SimulateCollisions, None, NestModels, ArrangeModels, None, CropBaseplate}}};
  return bars;
}

const SCommandGroup& GetPaneBar(ECommand pane) {
  static const std::map<ECommand, SCommandGroup> bars = {
      {AvailableModelsPane,
       {"Available Models",
        {RefreshAvailableModels, ClearFilter, None, AddModels, RemoveModels, None, LinkProcessing, None,
         PreviewAvailableModel}}},
      {PlatformPane, {"Platform", {AddLayer, RemoveLayer, None, LayerAbove, LayerBelow}}},
      {WorkingLayerPane,
       {"Working Layer", {NestModels, ArrangeModels, None, LinkModels, UnlinkModels, None, CloneModels, RemoveModels}}},
      {LayerPropertiesPane,
       {"Layer Properties", {NestModels, ArrangeModels, None, AddLayer, RemoveLayer, None, LayerAbove, LayerBelow}}},
      {ModelPropertiesPane, {"Model Properties", {NestModels, ArrangeModels, None, CloneModels, RemoveModels}}},
      {BuildFactoryPane, {"Build Factory", {RunTasks, PauseTasks, None, KillTasks, None, AttachTask}}}};
  return bars.at(pane);
}

static const CCommandList& GetContextMenu(ECommand pane) {
  static const std::map<ECommand, CCommandList> menus = {{AvailableModelsPane, {AddModels, RemoveModels}},
                                                         {PlatformPane, {AddLayer, RemoveLayer}},
                                                         {WorkingLayerPane, GetPaneBar(WorkingLayerPane).Commands},
                                                         {BuildFactoryPane, GetPaneBar(BuildFactoryPane).Commands}};
  return menus.at(pane);
}

QString GetIconName(ECommand command) {
  const SCommand* const found = FindCommand(command);
  return found ? found->Icon : "";
}

void TakeOverTypedText(QWidget& window) {
  ReportEdits(window);
  State().Update();
}

CCommands::CCommands(std::function<void()> prepare) : prepare_(std::move(prepare)) {
  for (const SCommand& command : c_commands) {
    const QString text = command.Text;
    auto* const action = new QAction(GetIcon(command.Icon), text, this);
    action->setStatusTip(command.Prompt);
    if (*command.ToolTip) {
      const QString key = command.Key.toString(QKeySequence::NativeText);
      action->setToolTip(key.isEmpty() ? command.ToolTip : Text("%s (%s)", command.ToolTip, key));
    }
    action->setShortcut(command.Key);
    if (command.IsLocalKey) action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    action->setEnabled(false);
    actions_[command.Id] = action;
  }
  for (const auto& [command, menu] : c_submenus) actions_[command] = new QAction(menu.Title, this);
}

CCommands::~CCommands() = default;

void CCommands::Add(ECommand command, std::function<void()> run, std::function<SCommandStatus()> getStatus) {
  QAction& action = (*this)[command];
  action.setEnabled(true);
  connect(&action, &QAction::triggered, this, [this, &action, run = std::move(run)] {
    RunGuarded([&] {
      prepare_();
      Update();
      if (action.isEnabled()) run();
    });
  });
  if (getStatus) status_[command] = std::move(getStatus);
}

void CCommands::Update() {
  for (const auto& [command, getStatus] : status_) {
    QAction& action = (*this)[command];
    const SCommandStatus status = getStatus();
    action.setEnabled(status.IsEnabled);
    if (status.IsChecked) action.setCheckable(true);
    action.setChecked(status.IsChecked.value_or(false));
    const QLatin1String prompt(status.Reason ? status.Reason : FindCommand(command)->Prompt);
    if (action.statusTip() != prompt) action.setStatusTip(prompt);
  }
}

QList<QAction*> CCommands::GetActions(const CCommandList& commands) {
  QList<QAction*> actions;
  for (const ECommand command : commands) actions << (command == None ? nullptr : &(*this)[command]);
  return actions;
}

QMenu* CCommands::MakeMenu(const SCommandGroup& menu, QWidget* parent) {
  auto* const made = new QMenu(menu.Title, parent);
  holders_.push_back(std::make_unique<CCommandHolder>(*this, CCommandHolder::EKind::Menu, menu, *made));
  for (const ECommand command : menu.Commands) {
    if (const SCommandGroup* const submenu = FindSubmenu(command)) (*this)[command].setMenu(MakeMenu(*submenu, made));
  }
  return made;
}

QToolBar* CCommands::MakeMainBar(const SCommandGroup& bar) {
  auto* const made = new CToolBar(bar.Title, {});
  holders_.push_back(std::make_unique<CCommandHolder>(*this, CCommandHolder::EKind::MainBar, bar, *made));
  return made;
}

QToolBar* CCommands::MakePaneBar(ECommand pane) {
  const SCommandGroup& bar = GetPaneBar(pane);
  auto* const made = new CToolBar(bar.Title, {}, {.IsPlain = true});
  holders_.push_back(std::make_unique<CCommandHolder>(*this, CCommandHolder::EKind::PaneBar, bar, *made));
  return made;
}

QMenu* CCommands::MakeContextMenu(ECommand pane, QWidget* parent) {
  const SCommandGroup menu{GetPaneBar(pane).Title, GetContextMenu(pane)};
  auto* const made = new QMenu(parent);
  holders_.push_back(std::make_unique<CCommandHolder>(*this, CCommandHolder::EKind::ContextMenu, menu, *made));
  return made;
}

void CCommands::ListAt(ECommand placeholder, std::function<void(QMenu&, QAction*)> insert) {
  for (const auto& holder : holders_) {
    if (std::ranges::count(holder->GetOriginalCommands(), placeholder) == 0) continue;
    auto& menu = static_cast<QMenu&>(holder->GetWindow());
    connect(&menu, &QMenu::aboutToShow, this, [this, &menu, holder = holder.get(), placeholder, insert] {
      holder->SetCommands(holder->GetCommands());  // without the list of the last time
      insert(menu, &(*this)[placeholder]);
    });
  }
}

void CCommands::AddKeys(QWidget& window) {
  for (const SCommand& command : c_commands) {
    if (!command.Key.isEmpty() && !command.IsLocalKey) window.addAction(&(*this)[command.Id]);
  }
}

void CCommands::AddLocalKeys(QWidget& window, const CCommandList& commands) {
  for (const ECommand command : commands) window.addAction(&(*this)[command]);
}
