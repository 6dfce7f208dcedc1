#include "builder/actions/SettingsActions.h"

#include "builder/actions/Describe.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Failures.h"
#include "foundation/base/Help.h"

namespace {

bool StoreRegistry(CVNBState& state) {
  const bool isStored = state.StoreRegistry();
  if (!isStored) ShowError("The local settings could not be saved.");
  return isStored;
}

}  // namespace

QString CSetLocalSettingsAction::Describe() const { return DescribeValues(settings).trimmed(); }

void CSetLocalSettingsAction::Execute(CVNBState& state) const {
  state.Registry.LocalSettings.SetValues(settings);
  StoreRegistry(state);
}

QString CSetMainGUISettingsAction::Describe() const { return DescribeValues(settings).trimmed(); }

void CSetMainGUISettingsAction::Execute(CVNBState& state) const { state.MainGUI.Settings.SetValues(settings); }

CSetPreferencesAction::CSetPreferencesAction(const CPreferences& edited) : preferences(ReactiveState::Clone(edited)) {}

void CSetPreferencesAction::Execute(CVNBState& state) const {
  state.Preferences = *preferences;
  state.BuildFactory.FollowPreferences(state.Preferences);
  state.Preferences.Renamings.Modify().clear();
  const QString path = GetDefaultPreferencesFilePath(state.Registry.DataPath);
  try {
    state.SavePreferences(path);
  } catch (const std::exception& failure) {
    ShowError(Explain(Text("The preferences could not be saved to:\n\n%s", path), failure));
  }
  state.RefreshAvailableModels(false);
}

CSetRegistryAction::CSetRegistryAction(const CRegistry& edited) : registry(ReactiveState::Clone(edited)) {}

void CSetRegistryAction::Execute(CVNBState& state) const {
  if (registry->ComputeHash() == state.Registry.ComputeHash()) return;
  state.Registry = *registry;
  StoreRegistry(state);
}

void CResetDataPathAction::Execute(CVNBState& state) const {
  const QString path = state.Registry.DataPath;
  state.Registry.DataPath = QString();
  const bool isForgotten = StoreRegistry(state);
  if (isForgotten && RestartProgram()) return;
  state.Registry.DataPath = path;  // the program goes on as before
  state.StoreRegistry();
  if (isForgotten) ShowError("The application could not be restarted. The location has not been reset.");
}

QString CSetPlatformCounterAction::Describe() const { return Text("counter='%d'", counter); }

void CSetPlatformCounterAction::Execute(CVNBState& state) const {
  const QString path = GetPlatformCounterFilePath(state.Registry.DataPath);
  state.SystemVariables.SetPlatformCounter(counter);
  try {
    state.SystemVariables.WritePlatformCounter(path);
  } catch (const std::exception& failure) {
    ShowError(Explain(Text("The platform counter could not be saved to:\n\n%s", path), failure));
  }
}

void CRefreshPlatformCounterAction::Execute(CVNBState& state) const {
  state.SystemVariables.ReadPlatformCounter(GetPlatformCounterFilePath(state.Registry.DataPath));
}
