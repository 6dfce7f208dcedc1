#include <tbb/parallel_for_each.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cstdio>
#include <optional>
#include <set>

#include "builder/framework/Operator.h"
#include "builder/geometry/ModelFile.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/state/VNBState.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

namespace {

/// The folder that processed models go to. One that was made for them and got none disappears again.
class CTargetFolder {
 public:
  explicit CTargetFolder(const QString& path) : path_(path), isNew_(!QDir(path).exists()) { QDir().mkpath(path); }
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

/// A file that waits beside its place until it is wanted there.
class CWaitingFile {
 public:
  explicit CWaitingFile(const QString& target)
      : target_(target), folder_(QFileInfo(target).path() + "/.VNBuilder-XXXXXX") {
    removeAbandoned(QFileInfo(target).path());
  }

  /// With the target's name.
  QString GetPath() const { return folder_.filePath(QFileInfo(target_).fileName()); }
  /// Replaces the file that is there.
  bool TakePlace() const {
    return std::rename(QFile::encodeName(GetPath()).constData(), QFile::encodeName(target_).constData()) == 0;
  }
  /// Both or none: supports of one export must not lie beside the models of another.
  bool TakePlaceBefore(const CWaitingFile& other) const {
    std::optional<QByteArray> before;
    if (QFile old(target_); old.open(QIODevice::ReadOnly)) before = old.readAll();
    if (!TakePlace()) return false;
    if (other.TakePlace()) return true;
    if (!before || !KvFileSystem::ReplaceFile(target_, *before)) QFile::remove(target_);
    return false;
  }

 private:
  /// Programs that were killed leave their folders; nobody writes at one for an hour.
  static void removeAbandoned(const QString& folder) {
    const QDateTime hourAgo = QDateTime::currentDateTime().addSecs(-3600);
    for (const QFileInfo& entry : QDir(folder).entryInfoList({".VNBuilder-??????"}, QDir::Dirs | QDir::Hidden)) {
      if (entry.lastModified() < hourAgo) QDir(entry.filePath()).removeRecursively();
    }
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

}  // namespace

bool CVNBState::ExportPlatformFiles(const QUuid& uuid, const QString& platformPath, const QString& separatePath,
                                    CProgress* progress) {
  CPlatform* platform = FindPlatform(uuid);
  if (!platform) return false;
  CProgress nobody;
  CProgress& operatorsProgress = progress ? *progress : nobody;
  const auto goOn = [&](const char* step, double fraction) {
    operatorsProgress.SetStep(step, fraction);
    return !operatorsProgress.IsCancelled();
  };

  platform->BringUpToDate();
  if (!goOn("Join models", 0.1)) return false;
  Geometry::CTriangulation print, separate;
  const bool isSplit = !separatePath.isEmpty();
  if (!CPlatformTriangulator(*platform).ComputePrintGeometry(print, isSplit ? &separate : nullptr)) return false;

  const auto write = [&](Geometry::CTriangulation& mesh, const CWaitingFile& file) {
    platform->TransformToPrinterCoordinates(mesh, CbMatrix4Rf());
    return SaveModelFileSTL(file.GetPath(), mesh).success;
  };
  if (!goOn("Write print file", 0.3)) return false;
  const CWaitingFile printFile(platformPath);
  if (!write(print, printFile)) return false;
  std::optional<CWaitingFile> separateFile;
  if (isSplit) {
    if (!goOn("Write separate components", 0.5)) return false;
    if (!write(separate, separateFile.emplace(separatePath))) return false;
  }
  if (!goOn("Write print file", 0.6)) return false;
  return separateFile ? separateFile->TakePlaceBefore(printFile) : printFile.TakePlace();
}

/// The models that were printed and whose model directory allows it. Those beside the platform still wait.
std::vector<const CModel*> CVNBState::getProcessedModels(const CPlatform& platform,
                                                         const CStateAtom<bool> CModelDirectory::*isAllowed) const {
  std::vector<const CModel*> models;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID == platform.TemporaryLayer.UUID) continue;
    const CModelDirectory* directory = Preferences.FindModelDirectoryOfFile(model.FilePath);
    if (directory && directory->*isAllowed) models.push_back(&model);
  }
  return models;
}

bool CVNBState::MoveProcessedModelFiles(const QUuid& uuid, const QString& folder, QStringList* changedFiles) const {
  const CPlatform* platform = FindPlatform(uuid);
  if (!platform) return false;
  struct SSource {
    const CModel* model;
    bool isPrinted = false;
  };
  std::vector<SSource> sources;
  std::set<QString> paths;  // clones share one
  for (const CModel* model : getProcessedModels(*platform, &CModelDirectory::AllowMoveModelFiles)) {
    // An earlier export may have moved it.
    if (paths.insert(model->FilePath).second && QFile::exists(model->FilePath)) sources.push_back({model});
  }
  tbb::parallel_for_each(sources, [](SSource& source) { source.isPrinted = IsAsInFile(*source.model); });

  const CTargetFolder target(folder);
  bool isComplete = true;
  for (const auto& [model, isPrinted] : sources) {
    if (!isPrinted) {
      if (changedFiles) changedFiles->append(model->FilePath);
      continue;
    }
    const KvFileSystem::SPathParts parts = KvFileSystem::SplitPath(model->FilePath);
    const QString path =
        target.FindPath(parts.title, parts.extension, [](const QString& p) { return QFile::exists(p); });
    isComplete &= KvFileSystem::MoveFile(model->FilePath, path);
  }
  return isComplete;
}

bool CVNBState::ReExportProcessedModelFiles(const QUuid& uuid, const QString& folder) const {
  const CPlatform* platform = FindPlatform(uuid);
  if (!platform) return false;
  const CTargetFolder target(folder);
  std::set<QString> written;
  bool isComplete = true;
  for (const CModel* model : getProcessedModels(*platform, &CModelDirectory::ReExportModels)) {
    // An earlier export of the same model is replaced, the designer's file that was moved here is not.
    const QString path = target.FindPath(KvFileSystem::SplitPath(model->FilePath).title, "stl", [&](const QString& p) {
      return written.contains(p) || (QFile::exists(p) && !IsOwnModelFile(p));
    });
    Geometry::CTriangulation mesh = *model->Triangulation;
    platform->TransformToPrinterCoordinates(mesh, model->Transformation->GetMatrix());
    const bool isWritten = SaveModelFileSTL(path, mesh).success;
    if (isWritten) written.insert(path);
    isComplete &= isWritten;
  }
  return isComplete;
}
