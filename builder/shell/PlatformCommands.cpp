#include "builder/shell/PlatformCommands.h"

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/AuxiliaryDataActions.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/documents/VNBDocument.h"
#include "builder/shell/ChildView.h"
#include "builder/shell/Commands.h"
#include "builder/state/VNBStateManager.h"

namespace View = VNB::GUISettings::View;
namespace Tools = VNB::GUISettings::Tools;
using enum ECommand;

namespace {

// What the commands ask of a platform

int GetWorkingIndex(const CPlatform& platform) {
  return static_cast<int>(platform.GetLayerIndex(platform.WorkingLayerUUID));
}
bool IsTopLayer(const CPlatform& platform) { return GetWorkingIndex(platform) + 1 >= int(platform.Layers.size()); }
size_t CountSelected(const CPlatform& platform) { return platform.SelectedModelUUIDs->size(); }
bool HasSelectedFiles() { return !State()->AvailableModels.FilePathsOfSelectedItems->empty(); }

SCommandStatus Always(const CPlatform&) { return {}; }
SCommandStatus IfEditable(const CPlatform& platform) { return {!platform.IsPreview()}; }
SCommandStatus IfSelected(const CPlatform& platform) { return {!platform.IsPreview() && CountSelected(platform) > 0}; }
SCommandStatus IfSeveralSelected(const CPlatform& platform) {
  return {!platform.IsPreview() && CountSelected(platform) > 1};
}
SCommandStatus IfHasModels(const CPlatform& platform) { return {!platform.IsPreview() && !platform.Models.empty()}; }
SCommandStatus IfAboveBase(const CPlatform& platform) {
  return {!platform.IsPreview() && GetWorkingIndex(platform) != 0};
}

// Models

/// Those of the selected files, too.
void OnRemoveModels(const CPlatform&) {
  const CPlatform* const platform = State()->GetActivePlatform();
  if (!platform) return;
  std::set<QUuid> models = platform->SelectedModelUUIDs;
  for (const QString& path : State()->AvailableModels.FilePathsOfSelectedItems.Get()) {
    for (const CModel* const model : platform->FindModelsByFilePath(path)) models.insert(model->UUID);
  }
  State().Dispatch(CRemoveModelsAction{platform->UUID, models});
}

template <class TAction>
void ForSelected(const CPlatform& platform) {
  State().Dispatch(TAction{platform.UUID, platform.SelectedModelUUIDs});
}

template <bool link>
void Link(const CPlatform& platform) {
  State().Dispatch(CLinkModelsAction{platform.UUID, platform.SelectedModelUUIDs, link});
}

template <CSelectModelsAction::ESelection selection>
void Select(const CPlatform& platform) {
  State().Dispatch(CSelectModelsAction{.platform = platform.UUID, .selection = selection});
}

void OnTurnModels(const CPlatform& platform) {
  State().Dispatch(CSetModelsTransformationAction::ForAll(platform.UUID, platform.SelectedModelUUIDs,
                                                          CSetModelsTransformationAction::EOperation::UpsideDown));
}

// Layers

template <int step>
void SwitchLayer(const CPlatform& platform) {
  const int index = GetWorkingIndex(platform) + step;
  if (index < 0 || index >= int(platform.Layers.size())) return;
  State().Dispatch(CSelectLayerAction{platform.UUID, index});
}

void OnCropBaseplate(const CPlatform& platform) {
  const CLayer* const layer = platform.GetWorkingLayer();
  if (layer) State().Dispatch(CCropBaseplateAction{platform.UUID, !layer->IsBaseplateCropped()});
}

SCommandStatus CanCropBaseplate(const CPlatform& platform) {
  const CLayer* const layer = platform.GetWorkingLayer();
  const bool isOnly = layer && platform.Layers.size() == 1;
  return {!platform.IsPreview() && isOnly && !layer->ModelUUIDs->empty(), isOnly && layer->IsBaseplateCropped()};
}

// View and tools

template <const CPropletKey<bool>& key>
void Toggle(const CPlatform& platform) {
  vns::KvPropletData settings;
  settings.Set(key, !platform.GUI.Settings->Get(key));
  State().Dispatch(CSetGUISettingsAction{platform.UUID, settings});
}
template <const CPropletKey<bool>& key>
SCommandStatus IsOn(const CPlatform& platform) {
  return {true, platform.GUI.Settings->Get(key)};
}
/// For what a single layer does not have.
template <const CPropletKey<bool>& key>
SCommandStatus IsOnOfLayers(const CPlatform& platform) {
  return {platform.Layers.size() > 1, platform.GUI.Settings->Get(key)};
}

/// Choosing the present tool again goes back to dragging.
template <const QLatin1String& mode>
void UseTool(const CPlatform& platform) {
  const bool isActive = platform.GUI.Settings->Get(Tools::Mode) == mode;
  vns::KvPropletData settings;
  settings.Set(Tools::Mode, isActive ? Tools::ModeOptions::Drag : mode);
  State().Dispatch(CSetGUISettingsAction{platform.UUID, settings});
}
template <const QLatin1String& mode>
SCommandStatus IsTool(const CPlatform& platform) {
  return {!platform.IsPreview(), platform.GUI.Settings->Get(Tools::Mode) == mode};
}

/// For tools that work on one model at a time.
template <const QLatin1String& mode>
SCommandStatus IsToolForOne(const CPlatform& platform) {
  return {!platform.IsPreview() && CountSelected(platform) <= 1, platform.GUI.Settings->Get(Tools::Mode) == mode};
}

void OnCollisionInformation(const CPlatform& platform) {
  const CAuxiliaryPlatformData* const data = State()->FindAuxiliaryPlatformData(platform.UUID);
  if (data) State().Dispatch(MakeEnableCollisionInformationAction(platform.UUID, !data->EnableCollisionInformation));
}

struct SPlatformCommand {
  ECommand Id;
  void (*Run)(const CPlatform&);
  SCommandStatus (*GetStatus)(const CPlatform&);
};

using ESelection = CSelectModelsAction::ESelection;

constexpr SPlatformCommand c_commands[] = {
    {AddModels, [](const CPlatform&) { AddSelectedModelFiles(); },
     [](const CPlatform& p) { return SCommandStatus{!p.IsPreview() && HasSelectedFiles()}; }},
    {RemoveModels, &OnRemoveModels,
     [](const CPlatform& p) { return SCommandStatus{!p.IsPreview() && (HasSelectedFiles() || CountSelected(p) > 0)}; }},
    {CloneModels, &ForSelected<CCloneModelsAction>, &IfSelected},
    {LinkModels, &Link<true>, &IfSeveralSelected},
    {UnlinkModels, &Link<false>, &IfSeveralSelected},
    {SelectAll, &Select<ESelection::All>, &IfHasModels},
    {SelectNone, &Select<ESelection::None>, &IfHasModels},
    {SelectOthers, &Select<ESelection::Others>, &IfHasModels},
    {SelectLayered, &Select<ESelection::Layered>, &IfHasModels},
    {SelectUnlayered, &Select<ESelection::Unlayered>, &IfHasModels},
    {SelectFinished, &Select<ESelection::Finished>, &IfHasModels},
    {SelectUnfinished, &Select<ESelection::Unfinished>, &IfHasModels},
    {SelectClones, &Select<ESelection::AddCLones>, &IfSelected},

    {AddLayer, [](const CPlatform& p) { State().Dispatch(CAddLayerAction{p.UUID, GetWorkingIndex(p) + 1}); },
     &IfEditable},
    {RemoveLayer, [](const CPlatform& p) { State().Dispatch(CRemoveLayerAction{p.UUID, p.WorkingLayerUUID}); },
     &IfAboveBase},
    {LayerAbove, &SwitchLayer<1>, [](const CPlatform& p) { return SCommandStatus{!p.IsPreview() && !IsTopLayer(p)}; }},
    {LayerBelow, &SwitchLayer<-1>, &IfAboveBase},

    {DragModel, &UseTool<Tools::ModeOptions::Drag>, &IsTool<Tools::ModeOptions::Drag>},
    {SimulateCollisions, &UseTool<Tools::ModeOptions::Simulate>, &IsTool<Tools::ModeOptions::Simulate>},
    {RotateModel, &UseTool<Tools::ModeOptions::Rotate>, &IsToolForOne<Tools::ModeOptions::Rotate>},
    {AlignModel, &UseTool<Tools::ModeOptions::Align>, &IsToolForOne<Tools::ModeOptions::Align>},
    {NestModels, &ForSelected<CNestModelsOntoPlatformAction>, &IfSelected},
    {ArrangeModels, &ForSelected<CArrangeModelsNextToPlatformAction>, &IfSelected},
    {TurnModels, &OnTurnModels, &IfSelected},
    {CropBaseplate, &OnCropBaseplate, &CanCropBaseplate},
    {CollisionInformation, &OnCollisionInformation, &Always},

    {TogglePreview, &Toggle<View::Preview>, &IsOnOfLayers<View::Preview>},
    {ToggleColumns, &Toggle<View::Visibility::Columns>, &IsOnOfLayers<View::Visibility::Columns>},
    {ToggleBaseplates, &Toggle<View::Visibility::Baseplates>, &IsOn<View::Visibility::Baseplates>},
    {TogglePerspective, &Toggle<View::Perspective>, &IsOn<View::Perspective>},
};

constexpr std::pair<ECommand, ECameraPreset> c_cameraPresets[] = {
    {ViewDefault, ECameraPreset::Default}, {ViewFront, ECameraPreset::Front},   {ViewBack, ECameraPreset::Back},
    {ViewTop, ECameraPreset::Top},         {ViewBottom, ECameraPreset::Bottom}, {ViewLeft, ECameraPreset::Left},
    {ViewRight, ECameraPreset::Right}};

}  // namespace

void AddSelectedModelFiles() {
  const CPlatform* const platform = State()->GetActivePlatform();
  if (!platform) return;
  const CAvailableModels& available = State()->AvailableModels;
  const bool link = State()->MainGUI.Settings->Get(VNB::MainGUISettings::AvailableModels::LinkModels);
  std::vector<std::vector<CAvailableModels::SItem>> selected;
  if (link) {
    selected = available.GetSelectedItemGroups();
  } else {
    selected.push_back(available.GetSelectedItems());
  }
  std::vector<CAddModelsAction::SGroup> groups;
  for (const std::vector<CAvailableModels::SItem>& items : selected) {
    CAddModelsAction::SGroup& group = groups.emplace_back(CAddModelsAction::SGroup{{}, link});
    for (const CAvailableModels::SItem& item : items) group.models.push_back(CAddModelsAction::SModel::From(item));
  }
  State().Dispatch(CAddModelsAction{platform->UUID, groups, CAddModelsAction::GetPlacement(State()->Preferences)});
}

void AddPlatformCommands(CCommands& commands, std::function<CChildView*()> getActiveView) {
  const auto getPlatform = [getActiveView] {
    CChildView* const view = getActiveView();
    return view ? view->GetDocument().GetContext().GetPlatform() : nullptr;
  };
  for (const SPlatformCommand& command : c_commands) {
    commands.Add(
        command.Id,
        [getPlatform, run = command.Run] {
          if (const CPlatform* const platform = getPlatform()) run(*platform);
        },
        [getPlatform, getStatus = command.GetStatus] {
          const CPlatform* const platform = getPlatform();
          return platform ? getStatus(*platform) : SCommandStatus{false, {}};
        });
  }
  for (const auto& [command, preset] : c_cameraPresets) {
    commands.Add(
        command, [getActiveView, preset = preset] { getActiveView()->SetCameraPreset(preset); },
        [getActiveView] { return SCommandStatus{getActiveView() != nullptr}; });
  }
}
