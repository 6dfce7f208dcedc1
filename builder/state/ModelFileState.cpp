#include "builder/state/ModelFileState.h"

#include <sys/stat.h>
#include <tbb/parallel_for_each.h>

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <mutex>
#include <optional>
#include <set>

#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "foundation/base/FileSystem.h"

namespace {

constexpr size_t c_mostKnownFiles = 10000;
constexpr int c_coarsestFileTime = 2;  // seconds

/// Size and time alone are the same for two mirrored ears that have swapped their names, and not every drive
/// notes the time of a renaming.
CStateHash GetStamp(const QFileInfo& file) {
  struct stat status{};
  ::stat(QFile::encodeName(file.filePath()).constData(), &status);  // a file that is missing is not read anyway
  return ReactiveState::Combine(file.size(), file.lastModified(), file.metadataChangeTime(), status.st_ino);
}

/// The shapes that files held when they were last read.
class CKnownShapes {
 public:
  std::optional<SModelShape> Find(const QString& path, CStateHash stamp) const {
    const std::lock_guard lock(mutex_);
    const auto known = files_.find(path);
    if (known == files_.end() || known->second.stamp != stamp) return {};
    return known->second.shape;
  }
  void Note(const QString& path, CStateHash stamp, const SModelShape& shape) {
    const std::lock_guard lock(mutex_);
    if (files_.size() >= c_mostKnownFiles) files_.clear();
    files_[path] = {stamp, shape};
  }

 private:
  struct SKnown {
    CStateHash stamp;
    SModelShape shape;
  };
  mutable std::mutex mutex_;
  std::map<QString, SKnown> files_;
};

CKnownShapes& KnownShapes() {
  static CKnownShapes shapes;
  return shapes;
}

/// Nothing when the file holds no model.
std::optional<SModelShape> ReadShape(const QString& path) {
  const CStateHash stamp = GetStamp(QFileInfo(path));
  if (const auto known = KnownShapes().Find(path, stamp)) return known;
  CModel present;
  present.FilePath = path;
  QString message;
  if (!present.LoadTriangulation(message)) return {};  // not kept: the network may have failed
  KnownShapes().Note(path, stamp, present.GetShape());
  return present.GetShape();
}

/// Whether the next print file holds what lies in a file that was moved.
bool IsStillPrinted(const CPlatform& platform, const QString& movedTo) {
  return std::ranges::any_of(platform.Models, [&](const CModel& model) {
    if (!platform.FindLayer(model.LayerUUID)) return false;
    if (platform.IsFileMoved(model)) return platform.PrintedModels->at(model.UUID) == movedTo;
    // It was added anew from a copy. Orders of equal shape are told apart by their names.
    return QFileInfo(movedTo).fileName().startsWith(QFileInfo(model.FilePath).completeBaseName()) &&
           IsShapeInFile(model.GetShape(), movedTo);
  });
}

/// A day's folder may go with its last file, while the model directory above it can be read.
bool IsDatedFolderGone(const CPreferences& preferences, const CModel& model) {
  const CModelDirectory* directory = preferences.FindModelDirectoryOfFile(model.FilePath);
  const QString location = directory ? KvFileSystem::FromForeign(directory->Location) : QString();
  const qsizetype placeholder = location.indexOf("{{");
  return placeholder >= 0 && QFileInfo(QFileInfo(location.left(placeholder)).path()).isReadable() &&
         !QFileInfo::exists(QFileInfo(model.FilePath).path());
}

}  // namespace

bool LoadAndNoteShape(CModel& model, QString& message) {
  const QFileInfo file(model.FilePath);
  const CStateHash stamp = GetStamp(file);  // first, so that no change is missed
  // A younger file could be written again without getting another time.
  const bool isSettled = file.metadataChangeTime().secsTo(QDateTime::currentDateTimeUtc()) >= c_coarsestFileTime;
  if (!model.LoadTriangulation(message)) return false;
  if (isSettled) KnownShapes().Note(model.FilePath, stamp, model.GetShape());
  return true;
}

bool IsShapeInFile(const SModelShape& shape, const QString& path) {
  const std::optional<SModelShape> present = ReadShape(path);
  return present && present->IsSameAs(shape);
}

EModelFileState GetModelFileState(const CPlatform& platform, const CModel& model) {
  if (platform.IsFileMoved(model)) {
    const bool isPutBack =
        !QFile::exists(platform.PrintedModels->at(model.UUID)) && IsShapeInFile(model.GetShape(), model.FilePath);
    return isPutBack ? EModelFileState::AsRead : EModelFileState::Moved;
  }
  if (QFile::exists(model.FilePath)) {
    if (IsShapeInFile(model.GetShape(), model.FilePath)) return EModelFileState::AsRead;
    if (QFile::exists(model.FilePath)) return EModelFileState::Changed;  // else another computer has just taken it away
  }
  return QFileInfo(QFileInfo(model.FilePath).path()).isReadable() ? EModelFileState::Gone : EModelFileState::OutOfReach;
}

CModelFileStates GetModelFileStates(const CPlatform& platform, const CPreferences& preferences) {
  std::set<QString> paths;  // clones share one
  for (const CModel& model : platform.Models) paths.insert(model.FilePath);
  tbb::parallel_for_each(paths, [](const QString& path) { ReadShape(path); });

  CModelFileStates states;
  for (const CModel& model : platform.Models) {
    EModelFileState& state = states[model.UUID] = GetModelFileState(platform, model);
    if (state == EModelFileState::OutOfReach && IsDatedFolderGone(preferences, model)) state = EModelFileState::Gone;
  }
  return states;
}

bool HoldsModelFile(const CPlatform& platform, const QString& path) {
  return std::ranges::any_of(platform.FindModelsByFilePath(path), [&](const CModel* model) {
    return !platform.PrintedModels->contains(model->UUID) ||
           GetModelFileState(platform, *model) != EModelFileState::Changed;
  });
}

std::vector<SPrintFault> FindModelFileFaults(const CPlatform& platform, const CPreferences& preferences,
                                             const CModelFileStates& states) {
  using EKind = SPrintFault::EKind;
  std::vector<SPrintFault> faults;
  for (const CModel& model : platform.Models) {
    if (!platform.FindLayer(model.LayerUUID)) continue;
    const auto add = [&](EKind kind) { faults.push_back({kind, model.LayerUUID, DescribeModel(platform, model)}); };
    const EModelFileState state = states.at(model.UUID);
    if (state == EModelFileState::Changed) add(EKind::ModelFileChanged);
    // Laboratories clear their folders of what is printed, so a reprint misses nothing.
    const bool isMissed = state == EModelFileState::Gone && !platform.PrintedModels->contains(model.UUID);
    if (isMissed && preferences.FindModelDirectoryOfFile(model.FilePath)) add(EKind::ModelFileGone);
  }

  std::set<QString> leftBehind;
  for (const auto& [model, movedTo] : platform.PrintedModels.Get()) {
    if (QFileInfo::exists(movedTo) && !IsStillPrinted(platform, movedTo)) leftBehind.insert(movedTo);
  }
  for (const QString& path : leftBehind) faults.push_back({EKind::MovedButNotPrinted, {}, path});
  return faults;
}
