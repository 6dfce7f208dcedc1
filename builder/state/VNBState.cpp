#include "builder/state/VNBState.h"

#include <QFile>
#include <functional>

#include "builder/state/NamedElements.h"
#include "foundation/base/Failures.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

const char c_newerVersion[] = "The file was created by a newer, incompatible version of the application.";
const char c_invalidContent[] = "The content of the file is invalid.";

/// @return false with the reason in `error`
bool ReadFrom(const QString& path, const std::function<void(QIODevice&)>& read, QString& error) {
  error.clear();
  try {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw CbExceptionStream(file.errorString());
    read(file);
  } catch (const CbExceptionWrongFileVersion&) {
    error = c_newerVersion;
  } catch (const std::exception& failure) {
    error = Text("%s\n%s", c_invalidContent, GetReason(failure));
  }
  return error.isEmpty();
}

}  // namespace

const CPlatform* CVNBState::FindPlatform(const QUuid& uuid) const { return Platforms.Find(&CPlatform::UUID, uuid); }
CPlatform* CVNBState::FindPlatform(const QUuid& uuid) { return Platforms.Find(&CPlatform::UUID, uuid); }

const CAuxiliaryPlatformData* CVNBState::FindAuxiliaryPlatformData(const QUuid& platform) const {
  return AuxiliaryData.PlatformData.Find(platform);
}
CAuxiliaryPlatformData* CVNBState::FindAuxiliaryPlatformData(const QUuid& platform) {
  return AuxiliaryData.PlatformData.Find(platform);
}

// --- Platforms ---

QUuid CVNBState::NewPlatform(const QString& name, const QString& printerName, const QString& materialName,
                             const QString& lotNumber, QString& error) {
  const CPrinter* printer = std::as_const(Preferences).FindPrinter(printerName);
  const CMaterial* material = std::as_const(Preferences).FindMaterial(materialName);
  if (!printer) error = Text("The printer '%s' could not be found.", printerName);
  if (printer && !material) error = Text("The material '%s' could not be found.", materialName);
  if (!printer || !material) return {};

  auto platform = std::make_unique<CPlatform>();
  platform->SetName(name);
  platform->SetPrinter(*printer);
  platform->Material = *material;
  if (!lotNumber.isEmpty()) platform->Material.LotNumber = lotNumber;
  platform->AddLayer(0);
  return openPlatform(std::move(platform));
}

QUuid CVNBState::LoadPlatform(const QString& path, QString& error) {
  auto platform = std::make_unique<CPlatform>();
  const auto read = [&](QIODevice& file) {
    platform->ReadFile(file);
    platform->BringUpToDate();  // what follows from the document can fail, too
  };
  if (!ReadFrom(path, read, error)) return {};
  CPlatform& loaded = *platform;
  const QUuid uuid = openPlatform(std::move(platform));
  loaded.BringUpToDate();
  loaded.ClearChanged();  // what follows from the document is no change of it
  loaded.MarkSaved();
  return uuid;
}

QUuid CVNBState::openPlatform(std::unique_ptr<CPlatform> platform) {
  const QUuid uuid = platform->UUID;
  if (Preferences.InitialView == CPreferences::EInitialView::TopOrthographic) {
    platform->GUI.Settings.Modify().Set(VNB::GUISettings::View::Perspective, false);
  }
  Platforms.Append(std::move(platform));
  AuxiliaryData.PlatformData.Set(uuid, std::make_unique<CAuxiliaryPlatformData>());
  return uuid;
}

void CVNBState::SavePlatform(const QUuid& uuid, const QString& path) {
  CPlatform* platform = FindPlatform(uuid);
  if (!platform) throw CbException("The platform could not be found.");
  platform->BringUpToDate();
  KvFileSystem::ReplaceFile(path, [&](QIODevice& file) { platform->WriteFile(file); });
  platform->MarkSaved();
}

void CVNBState::ClosePlatform(const QUuid& platform) {
  const QUuid uuid = platform;  // the caller's may be the platform's own
  if (ActivePlatformUUID == uuid) ActivePlatformUUID = QUuid();
  if (const CBuildTask* task = std::as_const(BuildFactory).FindBuildTaskOfPlatform(uuid)) {
    BuildFactory.RemoveBuildTask(QUuid(task->UUID));
  }
  AuxiliaryData.PlatformData.Remove(uuid);
  RemoveFirst(Platforms, &CPlatform::UUID, uuid);
}

// --- Model files ---

void CVNBState::RefreshAvailableModels(bool resetFilter) {
  if (resetFilter) {
    AvailableModels.SetFilter({});
    AvailableModels.ClearConfirmedFilter();
  }
  AvailableModels.ClearItems();
  if (Preferences.EnableBarcodeMode && AvailableModels.ConfirmedFilter->isEmpty()) return;
  const CPlatform* platform = std::as_const(*this).GetActivePlatform();
  if (!platform) return;

  const QStringList presets = platform->GetModelPresetNames();
  for (const CModelDirectory& directory : std::as_const(Preferences.ModelDirectories)) {
    AvailableModels.ScanModelDirectory(directory, Preferences, presets);
  }
}

// --- Settings ---

bool CVNBState::LoadPreferences(const QString& path, QString& error) {
  Preferences = CPreferences();
  return ReadFrom(path, [&](QIODevice& file) { Preferences.ReadFile(file); }, error);
}

void CVNBState::SavePreferences(const QString& path) {
  CPreferences::ArchiveFile(path);
  KvFileSystem::ReplaceFile(path, [&](QIODevice& file) { std::as_const(Preferences).WriteFile(file); });
}

bool CVNBState::LoadRegistry() {
  Registry = CRegistry();
  try {
    Registry.Load();
  } catch (const std::exception&) {
    return false;
  }
  return true;
}

bool CVNBState::StoreRegistry() {
  try {
    Registry.Save();
  } catch (const std::exception&) {
    return false;
  }
  return true;
}
