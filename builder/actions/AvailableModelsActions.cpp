#include "builder/actions/AvailableModelsActions.h"

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/Describe.h"
#include "builder/state/VNBStateManager.h"

QString CSetFilterOfAvailableModelsAction::Describe() const { return Text("filter='%s'", filter); }

void CSetFilterOfAvailableModelsAction::Execute(CVNBState& state) const {
  state.AvailableModels.SetFilter(filter);
  state.AvailableModels.ClearConfirmedFilter();
  state.RefreshAvailableModels(false);
}

void CConfirmFilterOfAvailableModelsAction::Execute(CVNBState& state) const {
  state.AvailableModels.ConfirmFilter();
  state.RefreshAvailableModels(false);
  if (!state.Preferences.EnableBarcodeMode) return;

  CAddModelsAction::SGroup group;
  group.link = state.MainGUI.Settings->Get(VNB::MainGUISettings::AvailableModels::LinkModels);
  std::set<QString> files;  // two directories may list the same one
  for (const CAvailableModels::SItem& item : state.AvailableModels.Items.Get()) {
    const bool isWanted = item.ID.compare(state.AvailableModels.ConfirmedFilter, Qt::CaseInsensitive) == 0;
    if (!isWanted || item.IsMoreMarker || !files.insert(item.FilePath).second) continue;
    group.models.push_back(CAddModelsAction::SModel::From(item));
  }
  if (group.models.empty()) return;
  State().Dispatch(
      CAddModelsAction{state.ActivePlatformUUID, {group}, CAddModelsAction::GetPlacement(state.Preferences)});
}

void CRefreshAvailableModelsAction::Execute(CVNBState& state) const { state.RefreshAvailableModels(false); }

QString CSelectAvailableModelsAction::Describe() const {
  QString text = Text("mode='%s'", select ? "Select" : "Deselect");
  for (const QString& key : keys) text += Text(" [filePath='%s']", key);
  return text;
}

void CSelectAvailableModelsAction::Execute(CVNBState& state) const {
  for (const QString& key : keys) state.AvailableModels.SelectItem(key, select);
  if (CPlatform* platform = state.GetActivePlatform()) platform->SelectAllModels(false);
}
