#include "builder/shell/LayerPropertiesPane.h"

#include "builder/actions/LayerActions.h"
#include "builder/reactivemfc/Layouter.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/shell/Commands.h"
#include "builder/shell/PaneQueries.h"
#include "builder/shell/PaneWidths.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;
using ReactiveState::Combine;
namespace Keys = VNB::LayerProperties;

CLayerPropertiesPane::CLayerPropertiesPane(CCommands& commands)
    : CDockablePane({.Caption = "Layer Properties",
                     .Icon = "LayerProperties",
                     .DefaultSize = {GetDefaultPaneWidth(Qt::RightDockWidgetArea), 400}}),
      working_{.groups = {Keys::Baseplate::GroupKey, Keys::Label::GroupKey, Keys::Nesting::GroupKey}},
      above_{.groups = {Keys::Columns::GroupKey}} {
  auto* const description = new CPropletDescriptionCtrl;
  CLayouter& layout = *new CLayouter(widget());
  layout.Add(commands.MakePaneBar(ECommand::LayerPropertiesPane));
  const auto addGrid = [&](const QString& caption) {
    auto* const grid = new CPropletGridCtrl({.Description = description});
    grid->focusProxy()->setAccessibleName(caption);
    layout.Add(new CStaticCtrl(caption + ':'));
    layout.Add(grid);
    return grid;
  };
  working_.grid = addGrid("Working Layer");
  above_.grid = addGrid("Properties from layer above");
  layout.Add(description);
  setFocusProxy(working_.grid);
  subscription_ = State().Subscribe(CLayerPropertiesPaneQuery(), [this](const CVNBState& state) { showLayers(state); });
}

void CLayerPropertiesPane::showLayers(const CVNBState& state) {
  const CPlatform* const platform = state.GetActivePlatform();
  const CLayer* const layer = platform ? platform->GetWorkingLayer() : nullptr;
  working_.Show(platform, layer);
  above_.Show(platform, layer ? platform->GetNextLayer(*layer) : nullptr);
}

void CLayerPropertiesPane::SLayerGrid::Show(const CPlatform* platform, const CLayer* layer) {
  if (!platform) {
    shown = {};
    return grid->Clear();
  }
  const QUuid platformId = platform->UUID, layerId = layer ? layer->UUID.Get() : QUuid();
  const KvPropletData properties = layer ? layer->Properties.Get() : KvPropletData();
  const CStateHash present = Combine(platformId, layerId, properties, platform->IsPreview());
  if (std::exchange(shown, present) == present) return;

  grid->SetTargets(Combine(platformId, layerId), [platformId, layerId](const KvPropletData& edits) {
    State().Dispatch(CChangePropertiesOfLayerAction{platformId, layerId, edits});
  });
  grid->SetReadOnly(platform->IsPreview());
  schema.UpdateCustomMembers(properties);
  grid->SetValues(schema, groups, layer ? PropletDataList{&properties} : PropletDataList());
}
