#include "builder/actions/AddModelsAction.h"

#include <tbb/parallel_for_each.h>

#include <algorithm>
#include <atomic>
#include <cmath>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/ModelFileState.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Memory.h"

CAddModelsAction::SModel CAddModelsAction::SModel::From(const CAvailableModels::SItem& item) {
  return {item.ID, item.Name, item.FilePath, item.Side, item.Preset};
}

CAddModelsAction::EPlacement CAddModelsAction::GetPlacement(const CPreferences& preferences) {
  return preferences.PlaceModelsOntoPlatform ? EPlacement::OntoOrNextToPlatform : EPlacement::NextToPlatform;
}

QString CAddModelsAction::Describe() const {
  static constexpr const char* c_placements[] = {", next to platform", ", onto or next to platform",
                                                 ", onto or remove from platform"};
  QString text = Text("platform='%s'%s", platform, c_placements[static_cast<int>(placement)]);
  for (const SGroup& group : groups) {
    text += " [";
    for (const SModel& model : group.models) {
      text += Text(" [id='%s', name='%s', filePath='%s', side='%s', preset='%s']", model.externalId, model.name,
                   model.filePath, GetModelSideText(model.side), model.preset);
    }
    text += Text(" link='%s']", group.link ? "yes" : "no");
  }
  return text;
}

namespace {

/// One model of the action on its way to the platform.
struct SArrival {
  const CAddModelsAction::SModel* request;
  bool isClone = false;  ///< of one that is there already, or comes before it
  bool isRefused = false;
  std::unique_ptr<CModel> model;  ///< until it is on the platform
  QUuid uuid;                     ///< from then on
  QString error;
};
using CArrivals = std::vector<std::vector<SArrival>>;  // by groups

/// Where nobody is at hand, everything goes to the error stream and gets the safe answer.
EAnswer Ask(bool isUnattended, EIcon icon, const QString& text, const std::vector<EAnswer>& answers = {EAnswer::Ok}) {
  IOperator nobody;
  return (isUnattended ? nobody : Operator()).Ask(icon, "VNBuilder", text, answers);
}

/// A model that a clone for this file can be made of; null when there is none.
const CModel* FindOriginal(const CPlatform& platform, const QString& path) {
  for (const CModel* model : platform.FindModelsByFilePath(path)) {
    if (GetModelFileState(platform, *model) != EModelFileState::Changed) return model;
  }
  return nullptr;
}

/// Finds out which models are on the platform already, and whether the operator wants them again.
CArrivals AskForClones(const CPlatform& platform, const std::vector<CAddModelsAction::SGroup>& groups,
                       bool isUnattended) {
  CArrivals arrivals;
  std::set<QString> coming;
  for (const CAddModelsAction::SGroup& group : groups) {
    std::vector<SArrival>& arriving = arrivals.emplace_back();
    for (const CAddModelsAction::SModel& model : group.models) {
      SArrival& arrival = arriving.emplace_back();
      arrival.request = &model;
      const auto isRefused = [&](const char* question) {
        return Ask(isUnattended, EIcon::Question, Text(question, model.name), {EAnswer::Ok, EAnswer::Cancel}) !=
               EAnswer::Ok;
      };
      arrival.isClone = coming.contains(model.filePath) || FindOriginal(platform, model.filePath);
      if (arrival.isClone) {
        arrival.isRefused = isRefused(
            "The model '%s' already exists on the platform. Would you like to add another instance?\n\n"
            "Klick 'OK' to clone this model.");
      } else if (HoldsModelFile(platform, model.filePath)) {
        arrival.isRefused = isRefused(
            "The model '%s' is on the platform in an earlier shape: its file has changed since it was added.\n\n"
            "Would you like to add the new shape as well?");
      }
      if (!arrival.isRefused) coming.insert(model.filePath);
    }
  }
  return arrivals;
}

/// Reads the files side by side.
void LoadModels(const CPlatform& platform, CArrivals& arrivals, CProgress& progress) {
  std::vector<SArrival*> files;
  for (std::vector<SArrival>& group : arrivals) {
    for (SArrival& arrival : group) {
      if (arrival.isClone || arrival.isRefused) continue;
      const CAddModelsAction::SModel& request = *arrival.request;
      arrival.model = platform.MakeModel(request.externalId, request.side, request.name, request.filePath,
                                         request.preset, arrival.error);
      if (arrival.model) files.push_back(&arrival);
    }
  }
  std::atomic<int> loaded = 0;
  tbb::parallel_for_each(files, [&](SArrival* arrival) {
    if (progress.IsCancelled()) return;
    if (!LoadAndNoteShape(*arrival->model, arrival->error)) {
      arrival->model.reset();
    } else {
      arrival->error.clear();
    }
    progress.SetStep("Load models", 0.5 * ++loaded / files.size());
  });
}

/// Null when the model does not come.
const CModel* Arrive(CPlatform& platform, SArrival& arrival) {
  if (arrival.isRefused) return nullptr;
  if (!arrival.isClone) return arrival.model ? &platform.AddModel(std::move(arrival.model)) : nullptr;
  const CModel* original = FindOriginal(platform, arrival.request->filePath);
  const CPlatform::SModelResult clone = platform.CloneModel(original ? original->UUID.Get() : QUuid());
  if (!clone.model) arrival.error = clone.message;
  return clone.model;
}

/// Those of the models that lie beside the platform.
std::set<QUuid> GetUnplaced(const CPlatform& platform, std::set<QUuid> models) {
  std::erase_if(models, [&](const QUuid& model) { return !platform.TemporaryLayer.ModelUUIDs->contains(model); });
  return models;
}

/// Those of the models that would find no room if they had the platform to themselves.
std::set<QUuid> FindTooLarge(const CPlatform& platform, const std::set<QUuid>& models) {
  const std::unique_ptr<CPlatform> empty = ReactiveState::Clone(platform);
  for (const CModel& model : platform.Models) {
    if (!models.contains(model.UUID)) empty->RemoveModel(model.UUID);
  }
  for (size_t i = 1; i < platform.Layers.size(); ++i) empty->RemoveLayer(platform.Layers[i].UUID);
  CPlatformComputer(*empty).NestModelsOntoPlatform(models);
  return GetUnplaced(*empty, models);
}

/// After nesting: removes the models that found no room, and those that are linked with them.
/// @return the removed ones that are too large for the printer; their partners do not wait for them
std::set<QUuid> RemoveUnplaced(CPlatform& platform, const std::set<QUuid>& models, const CProgress& progress) {
  CPlatformComputer computer(platform);
  std::set<QUuid> tooLarge, seen;
  std::vector<std::set<QUuid>> waiting;
  const size_t unplacedCount = GetUnplaced(platform, models).size();
  for (const CModel& model : std::as_const(platform.Models)) {
    if (!models.contains(model.UUID) || seen.contains(model.UUID) || progress.IsCancelled()) continue;
    std::set<QUuid> group = {model.UUID};
    platform.AddLinkedModels(group);
    seen.insert(group.begin(), group.end());
    if (GetUnplaced(platform, group).empty()) continue;
    computer.ArrangeModelsNextToPlatform(group);
    tooLarge.merge(FindTooLarge(platform, group));
    std::erase_if(group, [&](const QUuid& member) { return tooLarge.contains(member); });
    waiting.push_back(std::move(group));
  }
  // The room of the single ears that were taken off may do for a pair.
  if (GetUnplaced(platform, models).size() > unplacedCount) {
    for (const std::set<QUuid>& group : waiting) {
      if (progress.IsCancelled()) break;
      platform.BringUpToDate();  // the supports of those that stand are in the way, too
      computer.NestModelsOntoPlatform(group);
      if (!GetUnplaced(platform, group).empty()) computer.ArrangeModelsNextToPlatform(group);
    }
  }
  for (const QUuid& model : GetUnplaced(platform, models)) platform.RemoveModel(model);
  return tooLarge;
}

/// @return the models that were removed again because they are too large for the printer
std::set<QUuid> PlaceModels(CPlatform& platform, const std::set<QUuid>& models, CAddModelsAction::EPlacement placement,
                            CProgress& progress) {
  using EPlacement = CAddModelsAction::EPlacement;
  CPlatformComputer computer(platform);
  progress.SetStep("Orient models", 0.5);
  computer.OrientModels(models);
  progress.SetStep("Place supports", 0.6);
  computer.PlaceSupports(models);
  progress.SetStep("Place models", 0.7);
  if (placement == EPlacement::NextToPlatform) {
    computer.ArrangeModelsNextToPlatform(models);
  } else {
    computer.NestModelsOntoPlatform(models, [&](double fraction) {
      progress.SetStep("Place models", std::lerp(0.7, 0.9, fraction));
      return !progress.IsCancelled();
    });
  }
  std::set<QUuid> tooLarge;
  if (placement == EPlacement::OntoOrRemoveFromPlatform) tooLarge = RemoveUnplaced(platform, models, progress);
  progress.SetStep("Build supports", 0.9);
  platform.BringUpToDate();
  return tooLarge;
}

}  // namespace

bool CAddModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return true;
  const bool isUnattended = placement == EPlacement::OntoOrRemoveFromPlatform;
  if (p->IsPreview() && !isUnattended) {
    // Not in silence: who scans a barcode takes it for granted that the order is on the platform.
    Operator().Ask(EIcon::Warning, "VNBuilder",
                   "No model was added: the platform is in preview mode.\n\nSwitch it off with View > Toggle Preview.");
    return false;
  }
  CArrivals arrivals = AskForClones(*p, groups, isUnattended);
  const std::unique_ptr<CPlatform> before = ReactiveState::Clone(*p);
  p->SelectAllModels(false);

  std::set<QUuid> added, tooLarge;
  const bool isComplete = Operator().RunBusy("Add models", [&](CProgress& progress) {
    LoadModels(*p, arrivals, progress);
    if (progress.IsCancelled()) return;
    for (size_t i = 0; i < groups.size(); ++i) {
      std::set<QUuid> group;
      for (SArrival& arrival : arrivals[i]) {
        const CModel* model = Arrive(*p, arrival);
        if (!model) continue;
        arrival.uuid = model->UUID;
        group.insert(arrival.uuid);
      }
      if (groups[i].link) p->LinkModels(group, true);
      added.merge(group);
    }
    tooLarge = PlaceModels(*p, added, placement, progress);
    ReturnFreeMemory();
  });
  // The attempt alone takes the crop and the selection away.
  const bool wasInVain = !groups.empty() && p->Models.size() == before->Models.size();
  if (!isComplete || wasInVain) *p = *before;
  if (isUnattended) p->SelectedModelUUIDs = before->SelectedModelUUIDs.Get();  // the operator is working with it
  if (!isComplete) return false;

  std::set<QString>& invalidFiles = state.AvailableModels.FilePathsOfInvalidItems.Modify();
  for (std::vector<SArrival>& group : arrivals) {
    for (auto& [request, isClone, isRefused, model, uuid, error] : group) {
      if (tooLarge.contains(uuid)) error = "It is too large for the printer.";
      if (!error.isEmpty()) {
        const char* text =
            isClone ? "The model '%s' could not be cloned:\n\n%s" : "The model '%s' could not be added:\n\n%s";
        Ask(isUnattended, EIcon::Error, Text(text, request->name, error));
      }
      // Where nobody could be asked about a clone, the mark tells the operator that the file was left out.
      if (isRefused ? isUnattended : !isClone && !error.isEmpty()) {
        invalidFiles.insert(request->filePath);
      } else if (!isClone && !isRefused) {
        invalidFiles.erase(request->filePath);
      }
    }
  }
  return true;
}
