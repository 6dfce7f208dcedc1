#include "builder/state/ModelDirectory.h"

#include <QDir>
#include <QFileInfo>

#include "builder/framework/PlaceholderPattern.h"
#include "builder/state/Records.h"
#include "foundation/base/FileSystem.h"

namespace {

bool IsValidPattern(const QString& text) { return !text.isEmpty() && vns::CPlaceholderPattern::IsValidPattern(text); }

}  // namespace

bool CModelDirectory::ValidateLocation(const QString& location, CStateValidation* validation) {
  CStateValidation ignored;
  CStateValidation& record = validation ? *validation : ignored;
  // A relative one would depend on the folder that the program was started in.
  const bool isRelative = QDir::isRelativePath(KvFileSystem::FromForeign(location));
  return ReactiveState::SetValidation(record, !IsValidPattern(location), "Location is invalid.") &&
         ReactiveState::SetValidation(record, isRelative, "Location is invalid. It must begin with \"/\".",
                                      !QFileInfo::exists(location), "Location not found.");
}

bool CModelDirectory::SetLocation(const QString& location) {
  if (!ValidateLocation(location, &LocationValidation.Modify())) return false;
  Location = location;
  return true;
}

bool CModelDirectory::SetFileTitlePattern(const QString& pattern) {
  if (!ReactiveState::SetValidation(FileTitlePatternValidation.Modify(), !IsValidPattern(pattern),
                                    "File title pattern is invalid.")) {
    return false;
  }
  FileTitlePattern = pattern;
  return true;
}

bool CModelDirectory::SetModelPreset(const QString& name) {
  ModelPresetValidation = CStateValidation();
  ModelPreset = name;
  return true;
}

bool CModelDirectory::SetModelTags(const std::set<QString>& tags) {
  ModelTagsValidation = CStateValidation();
  ModelTags = tags;
  return true;
}

bool CModelDirectory::SetAllowMoveModelFiles(bool allow) {
  AllowMoveModelFilesValidation = CStateValidation();
  AllowMoveModelFiles = allow;
  return true;
}

bool CModelDirectory::SetReExportModels(bool reExport) {
  ReExportModelsValidation = CStateValidation();
  ReExportModels = reExport;
  return true;
}

void CModelDirectory::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(8);
  stream.Write(UUID.Get());
  stream.Write(Location.Get());
  stream.Write(FileTitlePattern.Get());
  stream.Write(ModelPreset.Get());
  stream.Write(ModelTags.Get());
  stream.Write(AllowMoveModelFiles.Get());
  stream.Write(ReExportModels.Get());
}

void CModelDirectory::Read(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(8);
  UUID = version >= 2 ? stream.Read<QUuid>() : QUuid::createUuid();
  Location = stream.Read<QString>();
  QString pattern = stream.Read<QString>();
  if (version <= 2 && pattern.isEmpty()) pattern = "{{*}}";
  // Old patterns were those of whole file names.
  if (version <= 4 && pattern.endsWith(".stl", Qt::CaseInsensitive)) pattern.chop(4);
  FileTitlePattern = pattern;
  ModelPreset = stream.Read<QString>();
  if (version >= 8) ModelTags = stream.Read<std::set<QString>>();
  if (version == 0) stream.Read<bool>();
  AllowMoveModelFiles = version < 3 || stream.Read<bool>();
  ReExportModels = version >= 6 && stream.Read<bool>();
}
