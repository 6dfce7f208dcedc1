#include "builder/documents/BuildTaskExecutor.h"

#include <algorithm>
#include <numbers>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/state/VNBState.h"

using EOrigin = CVNBDocumentContext::EOrigin;

namespace {

constexpr int c_SECONDS_BETWEEN_SCANS = 10;
constexpr int c_SECONDS_UNTIL_WRITTEN = 2;  // a younger file may still grow
constexpr int c_SECONDS_AHEAD = 60;         // by which the clock of another computer may be
constexpr size_t c_MODELS_IN_STEP = 10;     // about a second of work, when the operator comes back meanwhile

/// What decides whether another model finds room.
CStateHash GetOccupation(const CPlatform& platform) {
  return Combine(platform.Models, platform.Printer, platform.Layers.size());
}

/// The part of the platform's ground that the models cover.
float GetCoverage(const CPlatform& platform) {
  const Geometry::SBuildVolume volume = platform.Printer.GetBuildVolume();
  const float ellipse = volume.contour == Geometry::EContour::Ellipse ? std::numbers::pi_v<float> / 4 : 1;
  float covered = 0;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID == platform.TemporaryLayer.UUID) continue;
    const CbVector3f size = model.GetBoundingBox().GetSize();
    covered += size.x * size.y;
  }
  return covered / (volume.width * volume.depth * ellipse * platform.Layers.size());
}

QString Find(const std::map<QString, QString>& choices, const QString& buildTemplate, const QString& otherwise = {}) {
  const auto choice = choices.find(buildTemplate);
  return choice == choices.end() ? otherwise : choice->second;
}

void AddDuration(CBuildTask& task) {
  const QDateTime now = QDateTime::currentDateTimeUtc();
  if (task.LastCheckTimeStamp->isValid()) task.Duration.Modify() += task.LastCheckTimeStamp->msecsTo(now);
  task.LastCheckTimeStamp = now;
}

/// Files that come from far in the future were copied with their time.
bool MayStillGrow(const CAvailableModels::SItem& item, const QDateTime& now) {
  const qint64 age = item.DateModified.secsTo(now);
  return age < c_SECONDS_UNTIL_WRITTEN && age > -c_SECONDS_AHEAD;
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
    if (CBuildTask* task = state_.BuildFactory.BuildTasks.Find(&CBuildTask::UUID, uuid)) UpdateTask(*task);
  }
}

void CBuildTaskExecutor::UpdateTask(CBuildTask& task) {
  const CPlatform* platform = std::as_const(state_).FindPlatform(task.PlatformUUID);
  if (!platform) return;
  AddDuration(task);
  const QDateTime lastScan = task.LastRescanTimeStamp;
  if (!lastScan.isValid() || lastScan.secsTo(task.LastCheckTimeStamp) >= c_SECONDS_BETWEEN_SCANS) Rescan(task);
  if (GetOccupation(*platform) != task.LastUpdatePlatformHash) task.UnplacedFilePaths = std::set<QString>();

  const std::vector<CAddModelsAction::SGroup> groups = TakeNextGroups(task);
  if (groups.empty()) {
    task.FillLevel = task.UnplacedFilePaths->empty() ? std::min(GetCoverage(*platform), 0.99f) : 1.f;
    task.LastUpdatePlatformHash = GetOccupation(*platform);
    task.State = EBuildTaskState::Idle;
    return;
  }

  task.State = EBuildTaskState::Running;
  CAddModelsAction{task.PlatformUUID, groups, CAddModelsAction::EPlacement::OntoOrRemoveFromPlatform}.Execute(state_);
  bool isAnyPlaced = false;
  std::set<QString> unplaced;
  for (const CAddModelsAction::SGroup& group : groups) {
    for (const CAddModelsAction::SModel& model : group.models) {
      const bool isPlaced = !platform->FindModelsByFilePath(model.filePath).empty();
      isAnyPlaced |= isPlaced;
      if (!isPlaced && !state_.AvailableModels.FilePathsOfInvalidItems->contains(model.filePath)) {
        unplaced.insert(model.filePath);
      }
    }
  }
  // Where so many different models find no room, the others need not be tried.
  if (!isAnyPlaced && unplaced.size() >= c_MODELS_IN_STEP) {
    for (const CAvailableModels::SItem& item : task.Items.Get()) unplaced.insert(item.FilePath);
  }
  task.UnplacedFilePaths.Modify().merge(unplaced);
  task.FillLevel = std::min(GetCoverage(*platform), 0.99f);
  task.LastUpdatePlatformHash = GetOccupation(*platform);
}

/// The models of one id arrive together.
std::vector<CAddModelsAction::SGroup> CBuildTaskExecutor::TakeNextGroups(const CBuildTask& task) const {
  std::set<QString> unwanted = state_.AvailableModels.FilePathsOfInvalidItems;
  unwanted.insert(task.UnplacedFilePaths->begin(), task.UnplacedFilePaths->end());
  // A model that waits on any platform must not be printed twice.
  for (const CPlatform& platform : std::as_const(state_.Platforms)) {
    for (const CModel& model : platform.Models) unwanted.insert(model.FilePath);
  }

  std::vector<CAddModelsAction::SGroup> groups;
  std::map<QString, size_t> groupOfId;
  size_t count = 0;
  for (const CAvailableModels::SItem& item : task.Items.Get()) {
    if (unwanted.contains(item.FilePath)) continue;
    const auto known = item.ID.isEmpty() ? groupOfId.end() : groupOfId.find(item.ID);
    if (known == groupOfId.end() && count >= c_MODELS_IN_STEP) continue;
    if (known == groupOfId.end()) {
      groupOfId[item.ID] = groups.size();
      groups.push_back({{}, state_.Preferences.EnableLinkModelsByDefault});
    }
    groups[known == groupOfId.end() ? groups.size() - 1 : known->second].models.push_back(
        CAddModelsAction::SModel::From(item));
    ++count;
  }
  return groups;
}

void CBuildTaskExecutor::Rescan(CBuildTask& task) {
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
    if (!isWanted) continue;
    const QString& preset = directory.ModelPreset;
    models.ScanDirectories(state_.Preferences.ListFoldersInLocation(directory.Location), directory.FileTitlePattern,
                           state_.Preferences.Placeholders, preset,
                           presets.contains(preset) ? preset : GetDefaultPresetName());
  }
  std::vector<CAvailableModels::SItem> items = models.Items;
  GiveAnotherTry(task.Items, items);
  std::erase_if(items,
                [&](const CAvailableModels::SItem& item) { return item.IsMoreMarker || MayStillGrow(item, now); });
  task.Items = std::move(items);
}

/// A file that could not be read may have been incomplete. It was written anew when its time is another one.
void CBuildTaskExecutor::GiveAnotherTry(const std::vector<CAvailableModels::SItem>& before,
                                        const std::vector<CAvailableModels::SItem>& items) {
  CStateAtom<std::set<QString>>& invalidFiles = state_.AvailableModels.FilePathsOfInvalidItems;
  for (const CAvailableModels::SItem& old : before) {
    if (!invalidFiles->contains(old.FilePath)) continue;
    const auto item = std::ranges::find(items, old.FilePath, &CAvailableModels::SItem::FilePath);
    if (item != items.end() && item->DateModified != old.DateModified) invalidFiles.Modify().erase(old.FilePath);
  }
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
  context.GetJobData().Printer = Find(factory.BuildTemplatePrinters, name, buildTemplate->DefaultPrinter);
  context.GetJobData().Material = Find(factory.BuildTemplateMaterials, name);
  const CVNBDocument* document = DocumentTemplate().CreateDocument(context);
  if (!document) return nullptr;

  CBuildTask& task = factory.BuildTasks.Append();
  task.BuildTemplate = name;
  task.PlatformUUID = document->GetContext().GetPlatformUUID();
  task.State = EBuildTaskState::Paused;
  return &task;
}

void CBuildTaskExecutor::Start(CBuildTask& task) {
  Rescan(task);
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
    document->GetContext().SetOrigin(EOrigin::BuildTask);
    task = &state_.BuildFactory.BuildTasks.Append();
    task->BuildTemplate = name;
    task->PlatformUUID = platform;
  }
  Start(*task);
  return true;
}

bool CBuildTaskExecutor::Run(const QString& name) {
  CBuildTask* task = GetOrCreateTask(name);
  if (!task) return false;
  Start(*task);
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
