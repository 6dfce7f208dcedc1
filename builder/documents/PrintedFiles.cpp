#include "builder/documents/PrintedFiles.h"

#include <tbb/parallel_for_each.h>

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

/// The folder that processed models go to. One that was made for them and got none disappears again.
class CTargetFolder {
 public:
  explicit CTargetFolder(const QString& path) : path_(path), isNew_(!QDir(path).exists()) {
    if (ExplainLostDataDirectory(path).isEmpty()) QDir().mkpath(path);
  }
  ~CTargetFolder() {
    if (isNew_) QDir().rmdir(path_);  // only when it is empty
  }

  /// A free path for that name: "a.stl", then "a-2.stl", "a-3.stl" and so on.
  template <class IsTaken>
  QString FindPath(const QString& title, const QString& extension, IsTaken isTaken) const {
    QString path = Text("%s/%s.%s", path_, title, extension);
    for (int number = 2; isTaken(path); ++number) path = Text("%s/%s-%d.%s", path_, title, number, extension);
    return path;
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

/// Whether the model's file still holds what was loaded from it. Its time cannot tell: documents do not store it.
bool IsAsInFile(const CModel& model) {
  CModel present;
  present.FilePath = model.FilePath.Get();
  QString message;
  return present.LoadTriangulation(message) &&
         std::ranges::equal(present.Triangulation->GetPositions(), model.Triangulation->GetPositions());
}

/// The models that were printed and whose model directory allows it. Those beside the platform were not printed.
std::vector<const CModel*> GetProcessedModels(const CPlatform& platform, const CPreferences& preferences,
                                              const CStateAtom<bool> CModelDirectory::*isAllowed) {
  std::vector<const CModel*> models;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID == platform.TemporaryLayer.UUID) continue;
    const CModelDirectory* directory = preferences.FindModelDirectoryOfFile(model.FilePath);
    if (directory && directory->*isAllowed) models.push_back(&model);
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
    separateFile ? separateFile->TakePlaceBefore(printFile) : printFile.TakePlace();
  } catch (const CbExceptionStream&) {
    for (const CWaitingFile& file : removed)
      if (QFile::exists(file.GetPath())) file.TakePlace();
    throw;
  }
  for (const QString& path : paths) KvFileSystem::FlushFolderOf(path);
  return true;
}

void MoveProcessedModelFiles(const CPlatform& platform, const CPreferences& preferences, const QString& folder,
                             QStringList& changedFiles) {
  struct SSource {
    const CModel* model;
    bool isPrinted = false;
  };
  std::vector<SSource> sources;
  std::set<QString> paths;  // clones share one
  for (const CModel* model : GetProcessedModels(platform, preferences, &CModelDirectory::AllowMoveModelFiles)) {
    // An earlier export may have moved it.
    if (paths.insert(model->FilePath).second && QFile::exists(model->FilePath)) sources.push_back({model});
  }
  tbb::parallel_for_each(sources, [](SSource& source) { source.isPrinted = IsAsInFile(*source.model); });

  const CTargetFolder target(folder);
  CFailures failures;
  for (const SSource& source : sources) {
    const QString& file = source.model->FilePath;
    if (!source.isPrinted) {
      changedFiles.append(file);
      continue;
    }
    const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(file);
    const QString path =
        target.FindPath(parts.title, parts.extension, [](const QString& p) { return QFile::exists(p); });
    failures.Guard([&] { KvFileSystem::MoveFile(file, path); });
  }
  failures.Throw();
}

void ReExportProcessedModelFiles(const CPlatform& platform, const CPreferences& preferences, const QString& folder) {
  const CTargetFolder target(folder);
  std::set<QString> written;
  CFailures failures;
  for (const CModel* model : GetProcessedModels(platform, preferences, &CModelDirectory::ReExportModels)) {
    // An earlier export of the same model is replaced, the designer's file that was moved here is not.
    const QString path = target.FindPath(KvFileSystem::SplitPath(model->FilePath).title, "stl", [&](const QString& p) {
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
