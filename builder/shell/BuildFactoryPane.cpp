#include "builder/shell/BuildFactoryPane.h"

#include <QMenu>

#include "builder/actions/BuildTemplateActions.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

constexpr int c_tasksGroup = 0, c_templatesGroup = 1;
constexpr int c_printerColumn = 5, c_materialColumn = 6;

const char* GetTaskIcon(EBuildTaskState state) {
  switch (state) {
    case EBuildTaskState::Paused:
      return "PlatformPaused";
    case EBuildTaskState::Running:
      return "PlatformRunning";
    case EBuildTaskState::Idle:
      return "PlatformWaiting";
    default:
      return "PlatformCreated";
  }
}

/// The picture has nine squares: the first is filled from 1 %, the last from 89 %.
SListCell MakeFillLevelCell(float fillLevel) {
  const int percent = static_cast<int>(fillLevel * 100);
  const QString icon = percent >= 100 ? "FillFull" : Text("Fill%d", (10 + percent) / 11);
  return {Text("%.0f %%", fillLevel * 100), icon, percent};
}

/// The hours go on beyond a day.
SListCell MakeDurationCell(qint64 milliseconds) {
  const qint64 seconds = milliseconds / 1000;
  return {Text("%02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60), {}, milliseconds};
}

SListRow MakeTaskRow(const CBuildTask& task, const CVNBState& state) {
  const CPlatform* const platform = state.FindPlatform(task.PlatformUUID);
  const int modelCount = platform ? static_cast<int>(platform->Models.size()) : 0;
  return {.Key = task.BuildTemplate,
          .Cells = {{task.BuildTemplate, GetTaskIcon(task.State)},
                    GetBuildTaskStateText(task.State),
                    MakeFillLevelCell(task.FillLevel),
                    {QString::number(modelCount), {}, modelCount},
                    MakeDurationCell(task.Duration),
                    platform ? platform->Printer.Name.Get() : QString(),
                    platform ? platform->Material.Name.Get() : QString()},
          .Group = c_tasksGroup};
}

/// With the printer and material that a new task would get.
SListRow MakeTemplateRow(const CBuildTemplate& buildTemplate, const CVNBState& state) {
  const CPreferences& preferences = state.Preferences;
  const CBuildFactory& factory = state.BuildFactory;
  const QString& name = buildTemplate.Name;
  const CPrinter* const printer =
      preferences.FindPrinter(factory.GetTemplatePrinter(name, buildTemplate.DefaultPrinter));
  const CMaterial* const material =
      preferences.FindMaterial(factory.GetTemplateMaterial(name, printer ? printer->DefaultMaterial.Get() : QString()));
  return {.Key = name,
          .Cells = {{name, "Platform"},
                    "-",
                    "-",
                    "-",
                    "-",
                    {printer ? printer->Name.Get() : "<No Printer>", {}, {}, preferences.Printers.GetNames()},
                    {material ? material->Name.Get() : "<No Material>", {}, {}, preferences.Materials.GetNames()}},
          .Group = c_templatesGroup,
          .IsGrey = true};
}

SListContent ListTemplates(const CVNBState& state) {
  SListContent content{.Groups = {{.Name = "Active Build Tasks", .Icon = "ActiveTasks", .IsCollapsible = false},
                                  {.Name = "Build Templates", .Icon = "Platforms", .IsCollapsible = false}}};
  for (const CBuildTemplate& buildTemplate : state.Preferences.BuildTemplates) {
    const CBuildTask* const task = state.BuildFactory.FindBuildTask(buildTemplate.Name);
    content.Rows.push_back(task ? MakeTaskRow(*task, state) : MakeTemplateRow(buildTemplate, state));
  }
  return content;
}

void ShowDocumentOfTask(const QString& buildTemplate) {
  const CBuildTask* const task = State()->BuildFactory.FindBuildTask(buildTemplate);
  CVNBDocument* const document = task ? DocumentTemplate().FindDocumentOfPlatform(task->PlatformUUID) : nullptr;
  if (document) DocumentTemplate().Activated.Emit(*document);
}

void Choose(const QString& buildTemplate, int column, const QString& choice) {
  if (column == c_printerColumn) State().Dispatch(CSetBuildTemplatePrinterAction{buildTemplate, choice});
  if (column == c_materialColumn) State().Dispatch(CSetBuildTemplateMaterialAction{buildTemplate, choice});
}

}  // namespace

CBuildFactoryPane::CBuildFactoryPane(CCommands& commands)
    : CDockablePane({.Caption = "Build Factory",
                     .Icon = "BuildFactory",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::LeftDockWidgetArea), 300}}) {
  auto* const status = new CStaticCtrl;
  Bind(*status, State(), [](const CVNBState& state) { return state.BuildFactory.GetStatusText(); }, nullptr);

  auto* const list =
      new CListCtrl({.Columns = {"Name", "State", "Fill Level", "Models", "Duration", "Printer", "Material"},
                     .MultiSelect = true,
                     .EmptyText = "No build templates.",
                     .ColumnsInSight = 7});
  list->setAccessibleName("Build Templates");
  list->Bind(State(), CBuildFactoryListControlQuery(), &ListTemplates);
  list->BindSelection(State(), Via(&CVNBState::BuildFactory, &CBuildFactory::SelectedBuildTemplates));
  list->OnItemSelected(
      [](const QString& name, bool isSelected) { State().Dispatch(CSelectBuildTemplatesAction{name, isSelected}); });
  list->OnItemActivated(&ShowDocumentOfTask);
  list->OnSubItemEdited(&Choose);
  QMenu* const menu = commands.MakeContextMenu(ECommand::BuildFactoryPane, this);
  list->OnContextMenu([menu](const QString&) { return menu; });

  CLayouter& layout = *new CLayouter(widget());
  layout.Add(commands.MakePaneBar(ECommand::BuildFactoryPane));
  layout.Add(status);
  layout.Add(list).SetMargins(LayoutSmallVerticalGap);
  setFocusProxy(list);
}
