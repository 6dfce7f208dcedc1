#include "builder/shell/PaneQueries.h"

#include "builder/state/VNBState.h"

using namespace ReactiveState;

CStateHash CAvailableModelsListControlQuery::operator()(const CVNBState& state) const {
  CStateHash hash = HashValue(state.ActivePlatformUUID);
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return hash;
  const CAvailableModels& available = state.AvailableModels;
  hash.Combine(Combine(available.Items, available.FilePathsOfInvalidItems, platform->PrintedModels));
  for (const CModel& model : platform->Models) hash.Combine(HashValue(model.FilePath));
  hash.Combine(Combine(available.Filter, available.ConfirmedFilter, state.Preferences.ModelDirectories,
                       state.Preferences.EnableBarcodeMode));
  return hash;
}

CStateHash CPlatformListControlQuery::operator()(const CVNBState& state) const {
  CStateHash hash = HashValue(state.ActivePlatformUUID);
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return hash;
  hash.Combine(Combine(platform->Name, platform->TemporaryLayer.Name, platform->TemporaryLayer.ModelUUIDs));
  for (const CLayer& layer : platform->Layers) hash.Combine(Combine(layer.UUID, layer.Name, layer.ModelUUIDs));
  return hash;
}

CStateHash CWorkingLayerListControlQuery::operator()(const CVNBState& state) const {
  CStateHash hash = HashValue(state.ActivePlatformUUID);
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return hash;
  const QUuid &temporary = platform->TemporaryLayer.UUID, &working = platform->WorkingLayerUUID;
  hash.Combine(Combine(platform->TemporaryLayer.Name, working));
  if (const CLayer* const layer = platform->GetWorkingLayer()) hash.Combine(HashValue(layer->Name));
  for (const CModel& model : platform->Models) {
    if (model.LayerUUID != temporary && model.LayerUUID != working) continue;
    hash.Combine(Combine(model.UUID, model.LayerUUID, model.Name, model.Preset, model.LinkedModelUUIDs,
                         model.Properties, model.Supports));
  }
  return hash;
}

CStateHash CLayerPropertiesPaneQuery::operator()(const CVNBState& state) const {
  CStateHash hash = HashValue(state.ActivePlatformUUID);
  const CPlatform* const platform = state.GetActivePlatform();
  const CLayer* const layer = platform ? platform->GetWorkingLayer() : nullptr;
  if (!layer) return hash;
  hash.Combine(Combine(platform->WorkingLayerUUID, layer->Properties, platform->IsPreview()));
  if (const CLayer* const next = platform->GetNextLayer(*layer)) hash.Combine(Combine(next->UUID, next->Properties));
  return hash;
}

CStateHash CModelPropertiesPaneQuery::operator()(const CVNBState& state) const {
  CStateHash hash = HashValue(state.ActivePlatformUUID);
  const CPlatform* const platform = state.GetActivePlatform();
  if (!platform) return hash;
  hash.Combine(Combine(platform->Printer.ModelPresets, platform->IsPreview()));
  for (const CModel* const model : platform->GetSelectedModels()) {
    hash.Combine(Combine(model->UUID, model->Preset, model->Properties));
  }
  return hash;
}

CStateHash CBuildFactoryListControlQuery::operator()(const CVNBState& state) const {
  const CPreferences& preferences = state.Preferences;
  const CBuildFactory& factory = state.BuildFactory;
  CStateHash hash = Combine(preferences.BuildTemplates, preferences.Printers, preferences.Materials, factory.BuildTasks,
                            factory.BuildTemplatePrinters, factory.BuildTemplateMaterials);
  for (const CBuildTask& task : factory.BuildTasks) {
    if (const CPlatform* const platform = state.FindPlatform(task.PlatformUUID)) {
      hash.Combine(Combine(platform->Models.size(), platform->Printer.Name, platform->Material.Name));
    }
  }
  return hash;
}
