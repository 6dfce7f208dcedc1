#include "builder/documents/BuildTaskExecutor.h"

#include <algorithm>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/state/VNBState.h"
#include "foundation/math/Pi.h"

using EOrigin = CVNBDocumentContext::EOrigin;

namespace {

constexpr int c_secondsBetweenScans = 10;
constexpr int c_secondsUntilWritten = 2;      // a younger file may still grow
constexpr int c_secondsAhead = 60;            // by which the clock of another computer may be
constexpr size_t c_modelsInStep = 10;         // about a second of work, when the operator comes back meanwhile
constexpr float c_leastFullCoverage = 0.25f;  // what finds no room below that is too large for the printer

/// What decides whether another model finds room.
CStateHash GetOccupation(const CPlatform& platform) {
  return ReactiveState::Combine(platform.Models, platform.Printer, platform.Layers, platform.WorkingLayerUUID);
}

/// The part of the working layer's ground that the models cover.
float GetCoverage(const CPlatform& platform) {
  const Geometry::SBuildVolume volume = platform.Printer.GetBuildVolume();
  const float ellipse = volume.contour == Geometry::EContour::Ellipse ? c_pi / 4 : 1;
  float covered = 0;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID != platform.WorkingLayerUUID) continue;
    const CbVector3f size = model.GetBoundingBox().GetSize();
    covered += size.x * size.y;
  }
  return covered / (volume.width * volume.depth * ellipse);
}

bool IsFull(const CBuildTask& task, const CPlatform& platform) {
  return !task.UnplacedFilePaths->empty() && GetCoverage(platform) >= c_leastFullCoverage;
}

/// A file that could not be read may have been incomplete. It was written anew when its time is another one.
bool IsKnownAsUnreadable(const CBuildTask& task, const CAvailableModels::SItem& item) {
  const auto tried = task.UnreadableFiles->find(item.FilePath);
  return tried != task.UnreadableFiles->end() && tried->second == item.DateModified;
}

void AddDuration(CBuildTask& task) {
  const QDateTime now = QDateTime::currentDateTimeUtc();
  if (task.LastCheckTimeStamp->isValid()) task.Duration.Modify() += task.LastCheckTimeStamp->msecsTo(now);
  task.LastCheckTimeStamp = now;
}

/// Files that come from far in the future were copied with their time.
bool MayStillGrow(const CAvailableModels::SItem& item, const QDateTime& now) {
  const qint64 age = item.DateModified.secsTo(now);
  return age < c_secondsUntilWritten && age > -c_secondsAhead;
}

bool IsActive(const CBuildTask& task) {
  return task.State == EBuildTaskState::Running || task.State == EBuildTaskState::Idle;
}

}  // namespace

// --- One step ---

void CBuildTaskExecutor::Update() {
  std::vector<QUuid> tasks;
  for (const CBuildTask& task : std::as_const(state_.BuildFactory.BuildTasks)) {
    if (IsActive(task)) tasks.push_back(task.UUID);
  }
  for (const QUuid& uuid : tasks) {
    if (CBuildTask* task = state_.BuildFactory.BuildTasks.Find(&CBuildTask::UUID, uuid)) updateTask(*task);
  }
}

void CBuildTaskExecutor::updateTask(CBuildTask& task) {
  const CPlatform* platform = std::as_const(state_).FindPlatform(task.PlatformUUID);
  if (!platform) return;
  AddDuration(task);
  const QDateTime lastScan = task.LastRescanTimeStamp;
  if (!lastScan.isValid() || lastScan.secsTo(task.LastCheckTimeStamp) >= c_secondsBetweenScans) rescan(task);
  if (GetOccupation(*platform) != task.LastUpdatePlatformHash) task.UnplacedFilePaths = std::set<QString>();

  const CAddModelsAction add{task.PlatformUUID, chooseNextGroups(task),
                             CAddModelsAction::EPlacement::OntoOrRemoveFromPlatform};
  if (add.groups.empty()) {
    task.State = EBuildTaskState::Idle;
  } else if (add.Execute(state_)) {
    task.State = EBuildTaskState::Running;
    noteLeftOut(task, *platform, add.groups);
  } else {
    task.State = EBuildTaskState::Paused;  // or it would begin again what the operator has just cancelled
  }
  const bool isDone = task.State == EBuildTaskState::Idle && IsFull(task, *platform);
  task.FillLevel = isDone ? 1.f : std::min(GetCoverage(*platform), 0.99f);
  task.LastUpdatePlatformHash = GetOccupation(*platform);
}

/// The models of one id arrive together.
std::vector<CAddModelsAction::SGroup> CBuildTaskExecutor::chooseNextGroups(const CBuildTask& task) const {
  std::set<QString> unwanted = task.UnplacedFilePaths;
  // A model that waits on any platform must not be printed twice.
  for (const CPlatform& platform : std::as_const(state_.Platforms)) {
    for (const CModel& model : platform.Models) unwanted.insert(model.FilePath);
  }

  std::vector<CAddModelsAction::SGroup> groups;
  size_t count = 0;
  for (const CAvailableModels::SItem& item : task.Items.Get()) {
    // Two model directories may list the same file.
    if (IsKnownAsUnreadable(task, item) || !unwanted.insert(item.FilePath).second) continue;
    auto group = std::ranges::find_if(groups, [&](const CAddModelsAction::SGroup& other) {
      return !item.ID.isEmpty() && other.models[0].externalId == item.ID;
    });
    if (group == groups.end()) {
      if (count >= c_modelsInStep) continue;
      group = groups.insert(group, {{}, state_.Preferences.EnableLinkModelsByDefault});
    }
    group->models.push_back(CAddModelsAction::SModel::From(item));
    ++count;
  }
  return groups;
}

/// Keeps the files that did not come from being tried again and again.
void CBuildTaskExecutor::noteLeftOut(CBuildTask& task, const CPlatform& platform,
                                     const std::vector<CAddModelsAction::SGroup>& tried) const {
  size_t placed = 0, unplaced = 0;
  for (const CAddModelsAction::SGroup& group : tried) {
    for (const CAddModelsAction::SModel& model : group.models) {
      const QString& path = model.filePath;
      if (!platform.FindModelsByFilePath(path).empty()) {
        ++placed;
      } else if (state_.AvailableModels.FilePathsOfInvalidItems->contains(path)) {
        task.UnreadableFiles.Modify()[path] =
            std::ranges::find(task.Items.Get(), path, &CAvailableModels::SItem::FilePath)->DateModified;
      } else {
        task.UnplacedFilePaths.Modify().insert(path);
        ++unplaced;
      }
    }
  }
  // Where so many different models find no room, the others need not be tried.
  if (placed == 0 && unplaced >= c_modelsInStep && IsFull(task, platform)) {
    for (const CAvailableModels::SItem& item : task.Items.Get()) task.UnplacedFilePaths.Modify().insert(item.FilePath);
  }
}

void CBuildTaskExecutor::rescan(CBuildTask& task) {
  const QDateTime now = QDateTime::currentDateTimeUtc();
  task.LastRescanTimeStamp = now;
  const CBuildTemplate* buildTemplate = std::as_const(state_.Preferences).FindBuildTemplate(task.BuildTemplate);
  const CPlatform* platform = std::as_const(state_).FindPlatform(task.PlatformUUID);
  if (!buildTemplate || !platform) return;

  const QStringList presets = platform->GetModelPresetNames();
  CAvailableModels models;
  for (const CModelDirectory& directory : std::as_const(state_.Preferences.ModelDirectories)) {
    const bool isWanted = std::ranges::any_of(
        directory.ModelTags.Get(), [&](const QString& tag) { return buildTemplate->ModelTags->contains(tag); });
    if (isWanted) models.ScanModelDirectory(directory, state_.Preferences, presets);
  }
  std::vector<CAvailableModels::SItem> items = models.Items;
  std::erase_if(items,
                [&](const CAvailableModels::SItem& item) { return item.IsMoreMarker || MayStillGrow(item, now); });
  task.Items = std::move(items);
}

// --- Tasks and their documents ---

CBuildTask* CBuildTaskExecutor::GetOrCreateTask(const QString& name) {
  CBuildFactory& factory = state_.BuildFactory;
  if (CBuildTask* task = factory.FindBuildTask(name)) return task;
  const CBuildTemplate* buildTemplate = std::as_const(state_.Preferences).FindBuildTemplate(name);
  if (!buildTemplate) return nullptr;

  CVNBDocumentContext context;
  context.AttachState(state_.Preferences);
  context.SetOrigin(EOrigin::BuildTask);
  context.GetJobData().Printer = factory.GetTemplatePrinter(name, buildTemplate->DefaultPrinter);
  context.GetJobData().Material = factory.GetTemplateMaterial(name);
  const CVNBDocument* document = DocumentTemplate().CreateDocument(context);
  if (!document) return nullptr;

  CBuildTask& task = factory.BuildTasks.Append();
  task.BuildTemplate = name;
  task.PlatformUUID = document->GetContext().GetPlatformUUID();
  task.State = EBuildTaskState::Paused;
  return &task;
}

void CBuildTaskExecutor::start(CBuildTask& task) {
  task.UnreadableFiles.Modify().clear();  // the operator may have mended what stood in the way
  rescan(task);
  task.State = EBuildTaskState::Running;
  task.LastCheckTimeStamp = QDateTime::currentDateTimeUtc();
}

bool CBuildTaskExecutor::Attach(const QString& name, const QUuid& platform) {
  CBuildTask* task = state_.BuildFactory.FindBuildTask(name);
  if (!task) {
    CVNBDocument* document = DocumentTemplate().FindDocumentOfPlatform(platform);
    const bool isPossible = document && std::as_const(state_).FindPlatform(platform) &&
                            std::as_const(state_.Preferences).FindBuildTemplate(name);
    if (!isPossible) return false;
    // A job stays one, since the ERP system waits for its replies.
    CVNBDocumentContext& context = document->GetContext();
    if (context.GetOrigin() != EOrigin::ERPLinkJob) context.SetOrigin(EOrigin::BuildTask);
    task = &state_.BuildFactory.BuildTasks.Append();
    task->BuildTemplate = name;
    task->PlatformUUID = platform;
  }
  start(*task);
  return true;
}

bool CBuildTaskExecutor::Run(const QString& name) {
  CBuildTask* task = GetOrCreateTask(name);
  if (!task) return false;
  start(*task);
  return true;
}

bool CBuildTaskExecutor::Pause(const QString& name) {
  CBuildTask* task = GetOrCreateTask(name);
  if (!task) return false;
  if (IsActive(*task)) AddDuration(*task);
  task->State = EBuildTaskState::Paused;
  return true;
}

bool CBuildTaskExecutor::Kill(const QString& name) {
  CBuildFactory& factory = state_.BuildFactory;
  const CBuildTask* task = std::as_const(factory).FindBuildTask(name);
  if (!task) return true;
  CVNBDocument* document = DocumentTemplate().FindDocumentOfPlatform(task->PlatformUUID);
  if (!document) {
    factory.RemoveBuildTask(QUuid(task->UUID));
    return false;
  }
  factory.SetTemplatePrinter(name, {});
  factory.SetTemplateMaterial(name, {});
  if (document->CanClose()) document->Close();
  return true;
}
