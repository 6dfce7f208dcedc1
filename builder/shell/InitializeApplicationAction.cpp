#include "builder/shell/InitializeApplicationAction.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "builder/configuration/ConfigurationSheet.h"
#include "builder/configuration/NewPrinterSheet.h"
#include "builder/framework/Operator.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Exception.h"
#include "foundation/base/Failures.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/Text.h"

namespace {

void SavePreferences(CVNBState& state, const QString& path) {
  try {
    state.SavePreferences(path);
  } catch (const std::exception& failure) {
    throw CbException(Explain(Text("The preferences could not be saved to:\n\n%s", path), failure));
  }
}

/// Lets the operator create a data directory or name one that exists.
/// @param isLost this computer has used it before: a new one in its place is hardly wanted
bool AskForDataPath(CVNBState& state, bool isLost) {
  CConfigurationOptions options;
  if (isLost) {
    options.SetDataPath(state.Registry.DataPath, CConfigurationOptions::EOption::UseExisting);
  } else {
    options.SetDataPath(state.Registry.DataPath);
  }
  CConfigurationSheet sheet(options);
  if (!sheet.DoModal()) return false;
  state.Registry.DataPath = sheet.GetEditedState().GetDataPath();
  return true;
}

/// Names a data directory that is not there, and gives the operator the time to connect its drive.
bool IsFoundAgain(const QString& dataPath) {
  Operator().Ask(EIcon::Warning, "VNBuilder",
                 Text("The system directory of this computer, with its preferences, could not be found:\n\n%s\n\nIf it "
                      "lies on another drive, connect that now. Otherwise you are asked for a directory next.",
                      dataPath));
  return QFile::exists(GetDefaultPreferencesFilePath(dataPath));
}

/// False when it cannot be written, which the operator is told.
bool CreateDataDirectory(CVNBState& state) {
  const QString path = state.Registry.DataPath;
  for (const char* const folder : {"/System/Preferences", "/System/System Variables"}) QDir().mkpath(path + folder);
  try {
    SavePreferences(state, GetDefaultPreferencesFilePath(path));
    return true;
  } catch (const CbException& failure) {
    Operator().Ask(EIcon::Error, "VNBuilder", failure.GetText() + "\n\nPlease choose another location.");
    return false;
  }
}

enum class EDataPath { Cancelled, Found, Created };

/// Makes sure that there is a data directory with preferences in it.
EDataPath InitializeDataPath(CVNBState& state) {
  if (OptionStore::Open()->contains("DataPath")) {
    if (!state.LoadRegistry()) throw CbException("The settings of this computer could not be read.");
    if (QFile::exists(GetDefaultPreferencesFilePath(state.Registry.DataPath))) return EDataPath::Found;
  }

  const bool isLost = !state.Registry.DataPath->isEmpty();
  if (isLost && IsFoundAgain(state.Registry.DataPath)) return EDataPath::Found;

  const CStateHash stored = state.Registry.ComputeHash();
  if (state.Registry.DataPath->isEmpty()) {
    state.Registry.DataPath =
        KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::Documents) + c_dataDirectoryName;
  }
  bool isNew = false;
  do {
    if (!AskForDataPath(state, isLost)) return EDataPath::Cancelled;
    isNew = !QFile::exists(GetDefaultPreferencesFilePath(state.Registry.DataPath));
  } while (isNew && !CreateDataDirectory(state));
  // Only now: a directory that could not be made must not count as lost at the next start.
  if (state.Registry.ComputeHash() != stored && !state.StoreRegistry()) {
    throw CbException("The settings of this computer could not be saved.");
  }
  return isNew ? EDataPath::Created : EDataPath::Found;
}

bool LoadPreferences(CVNBState& state, const QString& path) {
  QString error;
  if (state.LoadPreferences(path, error)) return true;
  Operator().Ask(
      EIcon::Error, "Critical error",
      Text("The preferences could not be loaded from:\n\n%s\n\n%s\n\nThe application will quit now.\n\nIf you "
           "recently updated the application to a newer version you can find a backup of the latest "
           "preferences file before the updated version was used. Please open the following folder in Windows "
           "Explorer and reactivate the latest settings file:\n\n%s",
           path, error, QFileInfo(path).path()));
  return false;
}

/// Asks for the first printer. False: cancelled.
bool EnsureDefaultPrinter(CPreferences& preferences) {
  if (!preferences.Printers.empty()) return true;
  CNewPrinterSheet sheet;
  if (!sheet.DoModal()) return false;
  const CPrinter& printer = sheet.GetEditedState();
  preferences.GetOrAddPrinter(printer.Name) = printer;
  preferences.DefaultPrinter = printer.Name.Get();
  return true;
}

}  // namespace

bool CInitializeApplicationAction::Execute(CVNBState& state) const {
  const EDataPath dataPath = InitializeDataPath(state);
  if (dataPath == EDataPath::Cancelled) return false;
  const QString path = GetDefaultPreferencesFilePath(state.Registry.DataPath);
  if (!LoadPreferences(state, path)) return false;
  if (state.Preferences.PredefinedPrinterCompanies.empty()) FillPredefinedPrinterTable(state.Preferences);
  const CStateHash loaded = state.Preferences.ComputeHash();
  if (!EnsureDefaultPrinter(state.Preferences)) return false;
  CreateConfigurationFolders(state);
  CreateProductionFolders(state);
  try {
    // Also in a data directory that exists: its first start may have been broken off before there was a printer.
    if (state.Preferences.ComputeHash() != loaded) SavePreferences(state, path);
  } catch (const CbException& failure) {
    if (dataPath == EDataPath::Created) throw;
    Operator().Ask(EIcon::Warning, "VNBuilder", failure.GetText());
  }

  state.MainGUI.Settings.Modify().Set(VNB::MainGUISettings::AvailableModels::LinkModels,
                                      state.Preferences.EnableLinkModelsByDefault);
  return true;
}
