#include "builder/documents/PrintedFiles.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cerrno>
#include <cstdio>
#include <list>
#include <optional>
#include <set>

#include "builder/framework/Operator.h"
#include "builder/geometry/ModelFile.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/state/Preferences.h"
#include "foundation/base/Exception.h"
#include "foundation/base/Failures.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

/// The first of "a.stl", "a-2.stl", "a-3.stl" and so on that is not taken.
template <class IsTaken>
QString FindPath(const QString& folder, const QString& title, const QString& extension, IsTaken isTaken) {
  QString path = Text("%s/%s.%s", folder, title, extension);
  for (int number = 2; isTaken(path); ++number) path = Text("%s/%s-%d.%s", folder, title, number, extension);
  return path;
}

/// The folder that processed models go to. One that was made for them and got none disappears again.
class CTargetFolder {
 public:
  explicit CTargetFolder(const QString& path) : path_(path), isNew_(!QDir(path).exists()) {
    if (ExplainLostDataDirectory(path).isEmpty()) QDir().mkpath(path);
  }
  ~CTargetFolder() {
    if (isNew_) QDir().rmdir(path_);  // only when it is empty
  }

 private:
  const QString path_;
  const bool isNew_;
};

/// For `QTemporaryDir`.
QString GetTemporaryFolderBeside(const QString& path) { return QFileInfo(path).path() + "/.VNBuilder-XXXXXX"; }

/// A program that was killed leaves its temporary folder. No export takes an hour, so older ones are removed.
void RemoveAbandonedBeside(const QString& path) {
  constexpr int c_secondsUntilAbandoned = 3600;
  // A share has a clock of its own, which a new folder tells.
  const QTemporaryDir clock(GetTemporaryFolderBeside(path));
  if (!clock.isValid()) return;
  const QDateTime limit = QFileInfo(clock.path()).lastModified().addSecs(-c_secondsUntilAbandoned);
  for (const QFileInfo& entry : QFileInfo(path).dir().entryInfoList({".VNBuilder-??????"}, QDir::Dirs | QDir::Hidden)) {
    if (entry.lastModified() < limit) QDir(entry.filePath()).removeRecursively();
  }
}

/// A file that is written into a temporary folder beside its target, and renamed to the target when all is complete.
class CWaitingFile {
 public:
  explicit CWaitingFile(const QString& target) : target_(target), folder_(GetTemporaryFolderBeside(target)) {
    if (!folder_.isValid()) throw CbExceptionStream(folder_.errorString());
  }

  /// With the target's name.
  QString GetPath() const { return folder_.filePath(QFileInfo(target_).fileName()); }
  /// Replaces the file that is there.
  void TakePlace() const { rename(GetPath(), target_); }
  /// The other way: the file that is there is deleted with this object, unless it takes its place again.
  void LeavePlace() const { rename(target_, GetPath()); }
  /// Both or none: supports of one export must not lie beside the models of another.
  void TakePlaceBefore(const CWaitingFile& other) const {
    std::optional<QByteArray> before;
    if (QFile old(target_); old.open(QIODevice::ReadOnly)) before = old.readAll();
    TakePlace();
    try {
      other.TakePlace();
    } catch (const CbExceptionStream&) {
      QFile::remove(target_);  // also when the old one cannot be put back
      if (before) KvFileSystem::ReplaceFile(target_, *before);
      throw;
    }
  }

 private:
  static void rename(const QString& from, const QString& to) {
    const QByteArray source = QFile::encodeName(from), target = QFile::encodeName(to);
    if (std::rename(source.constData(), target.constData()) != 0) throw CbExceptionStream(qt_error_string(errno));
  }

  const QString target_;
  const QTemporaryDir folder_;
};

/// Those beside the platform are not printed.
std::vector<const CModel*> GetPrintedModels(const CPlatform& platform) {
  std::vector<const CModel*> models;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID != platform.TemporaryLayer.UUID) models.push_back(&model);
  }
  return models;
}

}  // namespace

bool ExportPlatformFiles(const CPlatform& platform, const QString& platformPath, const QString& separatePath,
                         CProgress& progress, const QStringList& staleFiles) {
  const auto goOn = [&](const char* step, double fraction) {
    progress.SetStep(step, fraction);
    return !progress.IsCancelled();
  };

  if (!goOn("Join models", 0.1)) return false;
  std::vector<ModelFiles::SPlacedMesh> print, separate;
  const bool isSplit = !separatePath.isEmpty();
  for (const Geometry::SPrintPart& part : CPlatformTriangulator(platform).GetPrintParts()) {
    (isSplit && part.separate ? separate : print).push_back({part.mesh, part.placement});
  }

  const auto write = [&](std::span<const ModelFiles::SPlacedMesh> parts, const CWaitingFile& file) {
    SaveModelFileSTL(file.GetPath(), parts, platform.GetShiftToPrinterCoordinates());
  };
  if (!goOn("Write print file", 0.3)) return false;
  QStringList paths = staleFiles + QStringList(platformPath);
  if (isSplit) paths.append(separatePath);
  for (const QString& path : paths) RemoveAbandonedBeside(path);  // before this export has a folder of its own
  const CWaitingFile printFile(platformPath);
  write(print, printFile);
  std::optional<CWaitingFile> separateFile;
  if (isSplit) {
    if (!goOn("Write separate components", 0.5)) return false;
    write(separate, separateFile.emplace(separatePath));
  }
  if (!goOn("Write print file", 0.6)) return false;
  std::list<CWaitingFile> removed;
  try {
    for (const QString& path : staleFiles)
      if (QFile::exists(path)) removed.emplace_back(path).LeavePlace();
    if (separateFile) {
      separateFile->TakePlaceBefore(printFile);
    } else {
      printFile.TakePlace();
    }
  } catch (const CbExceptionStream&) {
    for (const CWaitingFile& file : removed)
      if (QFile::exists(file.GetPath())) file.TakePlace();
    throw;
  }
  for (const QString& path : paths) KvFileSystem::FlushFolderOf(path);
  return true;
}

void NotePrintedModels(CPlatform& platform, const SMovedFiles& moved) {
  std::map<QUuid, QString>& printed = platform.PrintedModels.Modify();
  std::erase_if(printed, [&](const auto& entry) { return !platform.FindModel(entry.first); });
  for (const CModel* model : GetPrintedModels(platform)) printed.try_emplace(model->UUID);
  for (const auto& [model, target] : moved.targets) printed[model] = target;
}

void MoveProcessedModelFiles(const CPlatform& platform, const CPreferences& preferences,
                             const CModelFileStates& checked, const QString& folder, SMovedFiles& moved) {
  const CModelFileStates states = GetModelFileStates(platform, preferences);
  const CTargetFolder target(folder);
  std::set<QString> printedFiles;  // clones share one
  CFailures failures;
  for (const CModel* model : GetPrintedModels(platform)) {
    const QString& file = model->FilePath;
    const EModelFileState state = states.at(model->UUID);
    const CModelDirectory* directory = preferences.FindModelDirectoryOfModel(*model);
    if (directory && !directory->AllowMoveModelFiles) continue;
    const auto note = [&](QStringList& files) {
      if (!files.contains(file)) files.append(file);
    };
    const bool isReprint = platform.PrintedModels->contains(model->UUID);
    const auto noteGone = [&] {
      const EModelFileState before = checked.at(model->UUID);
      const bool isKnown = before == EModelFileState::Gone || before == EModelFileState::Changed;
      if (directory && !isReprint && !isKnown) note(moved.gone);
    };
    if (state == EModelFileState::Changed) note(moved.changed);
    if (state == EModelFileState::OutOfReach && !isReprint) note(moved.outOfReach);
    if (state == EModelFileState::Gone) noteGone();
    if (state != EModelFileState::AsRead || !printedFiles.insert(file).second) continue;
    if (!directory) {
      moved.withoutDirectory.append(file);
      continue;
    }
    const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(file);
    const QString path =
        FindPath(folder, parts.title, parts.extension, [](const QString& p) { return QFile::exists(p); });
    failures.Guard([&] {
      try {
        if (!KvFileSystem::MoveFile(file, path)) noteGone();
      } catch (const CbExceptionStream&) {
        if (GetModelFileState(platform, *model) != EModelFileState::Gone) throw;
        return noteGone();  // another computer was faster
      }
      for (const CModel& clone : platform.Models) {
        if (clone.FilePath == file && states.at(clone.UUID) == EModelFileState::AsRead)
          moved.targets[clone.UUID] = path;
      }
    });
  }
  // The platform may hold the new shape beside the earlier one.
  moved.changed.removeIf([&](const QString& file) { return printedFiles.contains(file); });
  failures.Throw();
}

void ReExportProcessedModelFiles(const CPlatform& platform, const CPreferences& preferences, const QString& folder) {
  const CTargetFolder target(folder);
  std::set<QString> written;
  CFailures failures;
  for (const CModel* model : GetPrintedModels(platform)) {
    const CModelDirectory* directory = preferences.FindModelDirectoryOfModel(*model);
    if (!directory || !directory->ReExportModels) continue;
    // An earlier export of the same model is replaced, the designer's file that was moved here is not.
    const QString path = FindPath(folder, KvFileSystem::SplitPath(model->FilePath).title, "stl", [&](const QString& p) {
      return written.contains(p) || (QFile::exists(p) && !IsOwnModelFile(p));
    });
    failures.Guard([&] {
      Geometry::CTriangulation mesh = *model->Triangulation;
      platform.TransformToPrinterCoordinates(mesh, model->Transformation->GetMatrix());
      SaveModelFileSTL(path, mesh);
      written.insert(path);
    });
  }
  failures.Throw();
}
