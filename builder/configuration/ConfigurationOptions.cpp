#include "builder/configuration/ConfigurationOptions.h"

#include <QFileInfo>

#include "builder/state/DataDirectory.h"
#include "foundation/base/FileSystem.h"

namespace {

/// The folder that holds the data directory, with neither its name nor a "/" at the end.
QString GetLocation(const QString& path) {
  static const QString ending = QString("/") + c_dataDirectoryName;
  QString location = KvFileSystem::FromForeign(path);
  while (location.endsWith('/')) location.chop(1);
  if (location.endsWith(ending)) location.chop(ending.size());
  return location;
}

QString AddName(const QString& location) {
  return location.isEmpty() ? QString() : location + "/" + c_dataDirectoryName;
}

bool IsFitForNew(const QString& path) {
  return IsCreatableDataDirectory(path) && QFileInfo(QFileInfo::exists(path) ? path : GetLocation(path)).isWritable();
}

}  // namespace

void CConfigurationOptions::SetDataPath(const QString& path) {
  SetDataPath(path, IsFitForNew(AddName(GetLocation(path))) ? EOption::CreateNew : EOption::UseExisting);
}

void CConfigurationOptions::SetDataPath(const QString& path, EOption option) {
  const QString dataPath = AddName(GetLocation(path));
  const bool isNew = option == EOption::CreateNew;
  SelectedOption = option;
  (isNew ? CreateDataPath : UseDataPath) = dataPath;
  SetCreateDataPath(isNew ? dataPath : QString());
  SetUseDataPath(isNew ? QString() : dataPath);
}

const QString& CConfigurationOptions::GetDataPath() const {
  return SelectedOption == EOption::CreateNew ? CreateDataPath : UseDataPath;
}

void CConfigurationOptions::SelectOption(EOption option) {
  SelectedOption = option;
  // What was said about a path that was not stored is gone with it.
  if (option == EOption::CreateNew) {
    SetCreateDataPath(CreateDataPath);
  } else {
    SetUseDataPath(UseDataPath);
  }
}

bool CConfigurationOptions::SetCreateDataPath(const QString& path) {
  const QString dataPath = AddName(GetLocation(path));
  if (!ReactiveState::SetValidation(CreateDataPathValidation.Modify(), !IsFitForNew(dataPath),
                                    "Create data path is invalid.")) {
    return false;
  }
  CreateDataPath = dataPath;
  return true;
}

bool CConfigurationOptions::SetUseDataPath(const QString& path) {
  const QString dataPath = AddName(GetLocation(path));
  if (!ReactiveState::SetValidation(UseDataPathValidation.Modify(), !IsUsableDataDirectory(dataPath),
                                    "Use data path is invalid.")) {
    return false;
  }
  UseDataPath = dataPath;
  return true;
}

QString CConfigurationOptions::GetCreateDataPath() const { return GetLocation(CreateDataPath); }
QString CConfigurationOptions::GetUseDataPath() const { return GetLocation(UseDataPath); }
