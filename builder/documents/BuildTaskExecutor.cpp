#include "builder/documents/BuildTaskExecutor.h"

#include <QFileInfo>
#include <algorithm>
#include <cstdlib>
#include <functional>

#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/state/ModelFileState.h"
#include "builder/state/VNBState.h"
#include "foundation/math/Pi.h"

using EOrigin = CVNBDocumentContext::EOrigin;

namespace {

constexpr int c_secondsBetweenScans = 10;
constexpr int c_secondsUntilWritten = 2;      // a younger file may still grow
constexpr int c_secondsAhead = 60;            // by which the clock of another computer may be
constexpr size_t c_modelsInStep = 10;         // about a second of work, when the operator comes back meanwhile
constexpr float c_leastFullCoverage = 0.25f;  // below that, smaller models still find room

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

/// A file was written anew when its time is another one.
bool IsRefused(const CBuildTask& task, const CAvailableModels::SItem& item) {
  const auto found = task.RefusedFiles->find(item.FilePath);
  return found != task.RefusedFiles->end() && found->second == item.DateModified;
}

/// The last scan is up to ten seconds old: the file may be written anew just now, or it or its folder may be away.
bool IsAsScanned(const CAvailableModels::SItem& item) {
  const QFileInfo file(item.FilePath);
  return file.exists() && file.lastModified() == item.DateModified;
}

/// Takes the items out that have to wait and, with `link`, the other ears of their orders.
template <class MustWait>
void RemoveWaiting(std::vector<CAvailableModels::SItem>& items, bool link, MustWait mustWait) {
  std::set<QString> ids;
  std::erase_if(items, [&](const CAvailableModels::SItem& item) {
    if (!mustWait(item)) return false;
    if (link && !item.ID.isEmpty()) ids.insert(item.ID);
    return true;
  });
  std::erase_if(items, [&](const CAvailableModels::SItem& item) { return ids.contains(item.ID); });
}

/// The models of the item's order that have come before it and are not printed yet.
std::vector<const CModel*> FindPartners(const CPlatform& platform, const CAvailableModels::SItem& item) {
  std::vector<const CModel*> partners;
  if (item.ID.isEmpty()) return partners;
  for (const CModel& model : platform.Models) {
    if (model.ExternalID == item.ID && !platform.PrintedModels->contains(model.UUID)) partners.push_back(&model);
  }
  return partners;
}

/// For a late ear that stands on the plate. Linked before, it would take its partner off when it finds no room.
void LinkPartners(CPlatform& platform, const CAvailableModels::SItem& item) {
  std::map<QString, QUuid> latest;  // of each file: clones and earlier shapes can be deleted by themselves
  for (const CModel* partner : FindPartners(platform, item)) latest[partner->FilePath] = partner->UUID;
  std::set<QUuid> models;
  for (const auto& [path, model] : latest) models.insert(model);
  platform.AddLinkedModels(models);
  platform.LinkModels(models, true);
}

/// What the operator can do to a model.
CStateHash GetHandwork(const CModel& model) {
  return ReactiveState::Combine(model.Transformation, model.Properties, model.Supports, model.LayerUUID);
}

bool IsScanDue(const CBuildTask& task) {
  const QDateTime& last = task.LastRescanTimeStamp;
  // Somebody may set the clock back.
  return !last.isValid() || std::abs(last.secsTo(QDateTime::currentDateTimeUtc())) >= c_secondsBetweenScans;
}

void AddDuration(CBuildTask& task) {
  const QDateTime now = QDateTime::currentDateTimeUtc();
  if (task.LastCheckTimeStamp->isValid())
    task.Duration.Modify() += std::max<qint64>(0, task.LastCheckTimeStamp->msecsTo(now));
  task.LastCheckTimeStamp = now;
}

/// Files that come from far in the future were copied with their time.
bool MayStillGrow(const CAvailableModels::SItem& item, const QDateTime& now) {
  const qint64 age = item.DateModified.secsTo(now);
  return age < c_secondsUntilWritten && age > -c_secondsAhead;
}

/// Of two directories that list a file, one that knows its id counts: only so the ears of an order stay together.
void RemoveRepetitionsWithoutId(std::vector<CAvailableModels::SItem>& items) {
  std::set<QString> withId;
  for (const CAvailableModels::SItem& item : items) {
    if (!item.ID.isEmpty()) withId.insert(item.FilePath);
  }
  std::erase_if(
      items, [&](const CAvailableModels::SItem& item) { return item.ID.isEmpty() && withId.contains(item.FilePath); });
}

bool IsActive(const CBuildTask& task) {
  return task.State == EBuildTaskState::Running || task.State == EBuildTaskState::Idle;
}

/// The file waits for the next platform, or for a new shape.
bool IsDeleted(const CBuildFactory& factory, const QString& path) {
  return std::ranges::any_of(factory.BuildTasks, [&](const CBuildTask& task) {
    return IsActive(task) && std::ranges::any_of(task.DeletedModels.Get(), [&](const auto& deleted) {
             return deleted.first == path && IsShapeInFile(deleted.second, path);
           });
  });
}

}  // namespace

// --- One step ---

void CBuildTaskExecutor::Update() {
  // All look at the same time, so that a late ear is seen by the task that has its partner.
  const bool isScanDue = std::ranges::any_of(std::as_const(state_.BuildFactory.BuildTasks),
                                             [](const CBuildTask& task) { return IsActive(task) && IsScanDue(task); });
  std::vector<QUuid> tasks;
  for (CBuildTask& task : state_.BuildFactory.BuildTasks) {
    if (!IsActive(task)) continue;
    if (isScanDue) rescan(task);
    tasks.push_back(task.UUID);
  }
  for (const QUuid& uuid : tasks) {
    if (CBuildTask* task = state_.BuildFactory.BuildTasks.Find(&CBuildTask::UUID, uuid)) updateTask(*task);
  }
}

void CBuildTaskExecutor::updateTask(CBuildTask& task) {
  const CPlatform* platform = std::as_const(state_).FindPlatform(task.PlatformUUID);
  if (!platform) return;
  AddDuration(task);
  if (GetOccupation(*platform) != task.LastUpdatePlatformHash) task.UnplacedFilePaths = std::set<QString>();

  const CAddModelsAction add{task.PlatformUUID, chooseNextGroups(task),
                             CAddModelsAction::EPlacement::OntoOrRemoveFromPlatform};
  if (add.groups.empty()) {
    task.State = takeSingleEarsOff(task) ? EBuildTaskState::Running : EBuildTaskState::Idle;
  } else if (add.Execute(state_)) {
    task.State = EBuildTaskState::Running;
    noteOutcome(task, *platform, add.groups);
  } else {
    task.State = EBuildTaskState::Paused;  // or it would begin again what the operator has just cancelled
  }
  const bool isDone = task.State == EBuildTaskState::Idle && IsFull(task, *platform);
  task.FillLevel = isDone ? 1.f : std::min(GetCoverage(*platform), 0.99f);
  task.LastUpdatePlatformHash = GetOccupation(*platform);
}

/// The files that the task would take if it had room for all.
std::vector<CAvailableModels::SItem> CBuildTaskExecutor::getWantedItems(const CBuildTask& task) const {
  std::vector<CAvailableModels::SItem> items;
  std::set<QString> paths;  // two model directories may list the same file
  for (const CAvailableModels::SItem& item : task.Items.Get()) {
    if (IsRefused(task, item)) continue;
    const bool hasFailed = state_.AvailableModels.FilePathsOfInvalidItems->contains(item.FilePath);
    if (hasFailed && !QFileInfo(item.FilePath).isReadable()) continue;  // until somebody grants the right
    // A model that waits on any platform must not be printed twice.
    const auto holdsIt = [&](const CPlatform& platform) { return HoldsModelFile(platform, item.FilePath); };
    if (paths.insert(item.FilePath).second && std::ranges::none_of(state_.Platforms, holdsIt)) items.push_back(item);
  }
  RemoveWaiting(items, state_.Preferences.EnableLinkModelsByDefault,
                [&](const CAvailableModels::SItem& item) { return IsDeleted(state_.BuildFactory, item.FilePath); });
  return items;
}

bool CBuildTaskExecutor::isPartnerWithOtherTask(const CBuildTask& task, const CAvailableModels::SItem& item) const {
  return std::ranges::any_of(std::as_const(state_.BuildFactory.BuildTasks), [&](const CBuildTask& other) {
    const CPlatform* platform = std::as_const(state_).FindPlatform(other.PlatformUUID);
    if (&other == &task || !IsActive(other) || !platform || FindPartners(*platform, item).empty()) return false;
    return std::ranges::count(getWantedItems(other), item.FilePath, &CAvailableModels::SItem::FilePath) > 0;
  });
}

/// An ear that has arrived after its partner may find no room. Then the partner waits again, unless the operator has
/// brought it or worked on it.
/// @return whether any was taken off
bool CBuildTaskExecutor::takeSingleEarsOff(CBuildTask& task) {
  if (!state_.Preferences.EnableLinkModelsByDefault || task.UnplacedFilePaths->empty()) return false;
  const CPlatform& platform = *std::as_const(state_).FindPlatform(task.PlatformUUID);
  const auto canComeAgain = [&](const CModel* model) {
    const auto brought = task.BroughtModels->find(model->UUID);
    return brought != task.BroughtModels->end() && brought->second == GetHandwork(*model) &&
           GetModelFileState(platform, *model) == EModelFileState::AsRead;
  };
  std::set<QUuid> singles;
  for (const CAvailableModels::SItem& item : getWantedItems(task)) {
    if (!task.UnplacedFilePaths->contains(item.FilePath)) continue;
    const std::vector<const CModel*> partners = FindPartners(platform, item);
    if (!std::ranges::all_of(partners, canComeAgain)) continue;
    for (const CModel* partner : partners) singles.insert(partner->UUID);
  }
  if (singles.empty()) return false;
  for (const QUuid& model : singles) state_.FindPlatform(task.PlatformUUID)->RemoveModel(model);
  task.UnplacedFilePaths = std::set<QString>();  // they may find room side by side
  return true;
}

/// The models of one id arrive together.
std::vector<CAddModelsAction::SGroup> CBuildTaskExecutor::chooseNextGroups(const CBuildTask& task) const {
  const bool link = state_.Preferences.EnableLinkModelsByDefault;
  std::vector<CAvailableModels::SItem> items = getWantedItems(task);
  RemoveWaiting(items, link,
                [&](const CAvailableModels::SItem& item) { return task.UnplacedFilePaths->contains(item.FilePath); });
  if (link) {
    // An ear that arrives late goes where its partner is, before others take the room.
    const CPlatform& platform = *std::as_const(state_).FindPlatform(task.PlatformUUID);
    const auto isLate = [&](const CAvailableModels::SItem& item) { return !FindPartners(platform, item).empty(); };
    std::erase_if(items, [&](const CAvailableModels::SItem& item) {
      return !isLate(item) && isPartnerWithOtherTask(task, item);
    });
    std::ranges::stable_partition(items, isLate);
  }

  std::vector<CAddModelsAction::SGroup> groups;
  size_t count = 0;
  while (!items.empty() && count < c_modelsInStep) {
    const QString id = items[0].ID;
    const auto others = std::stable_partition(items.begin() + 1, items.end(), [&](const CAvailableModels::SItem& item) {
      return !id.isEmpty() && item.ID == id;
    });
    std::vector<CAvailableModels::SItem> order(items.begin(), others);
    items.erase(items.begin(), others);
    RemoveWaiting(order, link, std::not_fn(IsAsScanned));
    if (order.empty()) continue;
    CAddModelsAction::SGroup& group = groups.emplace_back(CAddModelsAction::SGroup{{}, link});
    std::ranges::transform(order, std::back_inserter(group.models), CAddModelsAction::SModel::From);
    count += order.size();
  }
  return groups;
}

/// Notes what came, and keeps the files that did not from being tried again and again.
void CBuildTaskExecutor::noteOutcome(CBuildTask& task, const CPlatform& platform,
                                     const std::vector<CAddModelsAction::SGroup>& tried) const {
  size_t placed = 0, unplaced = 0;
  for (const CAddModelsAction::SGroup& group : tried) {
    for (const CAddModelsAction::SModel& model : group.models) {
      const QString& path = model.filePath;
      const CAvailableModels::SItem& item =
          *std::ranges::find(task.Items.Get(), path, &CAvailableModels::SItem::FilePath);
      if (HoldsModelFile(platform, path)) {
        const CModel& brought = *platform.FindModelsByFilePath(path).back();
        task.BroughtModels.Modify()[brought.UUID] = GetHandwork(brought);
        if (group.link) LinkPartners(*state_.FindPlatform(task.PlatformUUID), item);
        ++placed;
      } else if (!IsAsScanned(item)) {
        state_.AvailableModels.FilePathsOfInvalidItems.Modify().erase(path);  // it went away during the step
      } else if (state_.AvailableModels.FilePathsOfInvalidItems->contains(path)) {
        if (QFileInfo(path).isReadable()) task.RefusedFiles.Modify()[path] = item.DateModified;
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
  RemoveRepetitionsWithoutId(items);
  RemoveWaiting(items, state_.Preferences.EnableLinkModelsByDefault,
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
  task.RefusedFiles.Modify().clear();  // the operator may have mended what stood in the way
  task.DeletedModels.Modify().clear();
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
