#include "builder/state/DataDirectory.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "builder/state/VNBStateManager.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/Text.h"

namespace {

struct SModelType {
  const char* folder;  ///< also the name of its preset
  const char* exampleStem;
  bool hasBuildTemplate;
};
constexpr SModelType c_modelTypes[] = {
    {"Casts", "Cast", true}, {"In Ear Monitorings", "InEarMonitoring", false}, {"ITEs", "ITE", false},
    {"Molds", "Mold", true}, {"Noise Protections", "NoiseProtection", false},  {"RICs", "RIC", true}};

bool HasDataDirectoryName(const QString& path) {
  const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(path);
  return QDir::isAbsolutePath(path) && path == parts.folder + c_dataDirectoryName && QDir(parts.folder).exists();
}

/// Makes a folder for a location that is not set yet.
void FillLocation(vns::KvPropletData& settings, const CPropletKey<QString>& key, const QString& folder) {
  if (!settings.Get(key).isEmpty()) return;
  QDir().mkpath(folder);
  settings.Set(key, folder);
}

/// Copies the left and the right example twice, under numbers of their own.
void CopyExamples(const char* stem, const QString& target) {
  static unsigned number = 100;
  const QString source = OptionStore::GetInstalledDataFolder() + "Examples/Modeling Output";
  for (int pair = 0; pair < 2; ++pair, ++number) {
    for (const char* side : {"L", "R"}) {
      QFile::copy(Text("%s/Example_%s%s.stl", source, stem, side),
                  Text("%s/Example_%s%u%s.stl", target, stem, number, side));
    }
  }
}

/// The folders where designed models arrive, with examples to try.
void CreateModelDirectories(CPreferences& preferences, const QString& folder) {
  preferences.GetOrAddModelDirectory(folder, "{{*}}", GetDefaultPresetName());
  for (const SModelType& type : c_modelTypes) {
    const QString location = folder + "/" + type.folder;
    QDir().mkpath(location);
    preferences.GetOrAddModelDirectory(location, "{{*}}", type.folder);
  }
  for (const SModelType& type : c_modelTypes) {
    const QString location = folder + "/Tests & Examples/" + type.folder;
    QDir().mkpath(location);
    CopyExamples(type.exampleStem, location);
    CModelDirectory& directory =
        preferences.GetOrAddModelDirectory(location, Text("Example_%s{{id}}{{side}}", type.exampleStem), type.folder);
    if (type.hasBuildTemplate) directory.ModelTags.Modify().insert(type.folder);
  }
}

/// Leaves templates alone that the operator has already.
void CreateBuildTemplates(CPreferences& preferences) {
  for (const SModelType& type : c_modelTypes) {
    if (!type.hasBuildTemplate || std::as_const(preferences).FindBuildTemplate(type.folder)) continue;
    CBuildTemplate& buildTemplate = preferences.GetOrAddBuildTemplate(type.folder);
    buildTemplate.DefaultPrinter = preferences.DefaultPrinter.Get();
    buildTemplate.ModelTags.Modify().insert(type.folder);
  }
}

}  // namespace

QString GetDefaultPreferencesFilePath(const QString& dataPath) {
  return dataPath + "/System/Preferences/Default.vnb_config";
}

QString GetPlatformCounterFilePath(const QString& dataPath) {
  return dataPath + "/System/System Variables/PlatformCounter.config";
}

QString GetModelingOutputFolder(const QString& dataPath) {
  QString folder = dataPath + "/Production/Modeling Output/";
  while (!folder.isEmpty() && !QDir(folder).exists()) folder = KvFileSystem::GetFolderParent(folder);
  return folder;
}

bool IsUsableDataDirectory(const QString& path) {
  return HasDataDirectoryName(path) && QFile::exists(GetDefaultPreferencesFilePath(path));
}

bool IsCreatableDataDirectory(const QString& path) {
  return HasDataDirectoryName(path) && !QFile::exists(GetDefaultPreferencesFilePath(path));
}

QString ExplainLostDataDirectory(const QString& path) {
  const QString dataPath = QDir::cleanPath(State()->Registry.DataPath);
  const bool isInside = !dataPath.isEmpty() && (QDir::cleanPath(path) + '/').startsWith(dataPath + '/');
  // The directory itself proves nothing: it may be the bare mount point, or others may have written there since.
  if (!isInside || QFileInfo::exists(dataPath + "/System")) return {};
  return Text("The system directory is missing. Is the drive of '%s' connected?", dataPath);
}

void CreateConfigurationFolders(CVNBState& state) {
  namespace Keys = VNB::FileAndDirectorySettings;
  const QString folder = state.Registry.DataPath + "/Configuration/";
  vns::KvPropletData& settings = state.Preferences.FileAndDirectorySettings.Modify();
  FillLocation(settings, Keys::Baseplates::Location, folder + "Baseplates");
  FillLocation(settings, Keys::ReferenceBlocks::Location, folder + "Reference Blocks");
}

void CreateProductionFolders(CVNBState& state) {
  namespace Keys = VNB::FileAndDirectorySettings;
  const QString folder = state.Registry.DataPath + "/Production/";
  if (state.Preferences.ModelDirectories.empty()) {
    CreateModelDirectories(state.Preferences, folder + "Modeling Output");
    CreateBuildTemplates(state.Preferences);
  }
  vns::KvPropletData& settings = state.Preferences.FileAndDirectorySettings.Modify();
  FillLocation(settings, Keys::Documents::Location, folder + "Platforming Documents");
  for (const auto& output : {Keys::Platforms::Location, Keys::SeparateComponents::Location, Keys::MovedModels::Location,
                             Keys::ReportCSVs::Location, Keys::ReportPDFs::Location}) {
    FillLocation(settings, output, folder + "Platforming Output");
  }
}
