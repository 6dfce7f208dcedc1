#include "builder/shell/WorkingLayerPane.h"

#include <QMenu>

#include "builder/actions/ModelActions.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

SListContent ListModels(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  const CLayer* const layer = platform ? platform->GetWorkingLayer() : nullptr;
  if (!layer) return {};
  SListContent content{
      .Groups = {{platform->TemporaryLayer.Name, "LayerTemporary"}, {Text("Models on %s", layer->Name), "Layer"}}};
  for (const CModel& model : platform->Models) {
    const bool isUnlayered = model.LayerUUID == platform->TemporaryLayer.UUID;
    if (!isUnlayered && model.LayerUUID != layer->UUID) continue;
    content.Rows.push_back({.Key = model.UUID->toString(),
                            .Cells = {{model.Name, model.IsFinished() ? "EarFinished" : "EarUnfinished"},
                                      model.Preset.Get(),
                                      model.GetStatusText(isUnlayered)},
                            .Group = isUnlayered ? 0 : 1});
  }
  return content;
}

std::set<QString> GetSelectedModels(const CVNBState& state) {
  std::set<QString> keys;
  if (const CPlatform* const platform = state.GetActivePlatform()) {
    for (const QUuid& uuid : platform->SelectedModelUUIDs.Get()) keys.insert(uuid.toString());
  }
  return keys;
}

void SelectModel(const QString& key, bool isSelected) {
  using EModification = CSelectModelsAction::EModification;
  State().Dispatch(CSelectModelsAction{.platform = State()->ActivePlatformUUID,
                                       .models = {QUuid(key)},
                                       .modification = isSelected ? EModification::Select : EModification::Deselect});
}

}  // namespace

CWorkingLayerPane::CWorkingLayerPane(CCommands& commands)
    : CDockablePane({.Caption = "Working Layer",
                     .Icon = "WorkingLayer",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::RightDockWidgetArea), 400}}) {
  using enum ECommand;
  auto* const list = new CListCtrl(
      {.Columns = {"Model", "Preset", "State"}, .MultiSelect = true, .EmptyText = "No models.", .ColumnsInSight = 3});
  list->setAccessibleName("Models");
  list->Bind(State(), CWorkingLayerListControlQuery(), &ListModels);
  list->BindSelection(State(), &GetSelectedModels);
  list->OnItemSelected(&SelectModel);
  QMenu* const menu = commands.MakeContextMenu(WorkingLayerPane, this);
  list->OnContextMenu([menu](const QString&) { return menu; });

  CLayouter& layout = *new CLayouter(widget());
  layout.Add(commands.MakePaneBar(WorkingLayerPane));
  layout.Add(list);
  commands.AddLocalKeys(*this, {SelectAll, RemoveModels});
  setFocusProxy(list);
}
