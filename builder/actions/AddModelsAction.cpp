#include "builder/actions/AddModelsAction.h"

#include <tbb/parallel_for_each.h>

#include <atomic>
#include <cmath>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformComputer.h"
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
  std::unique_ptr<CModel> model;
  QString error;
};
using CArrivals = std::vector<std::vector<SArrival>>;  // by groups

/// Where nobody is at hand, everything goes to the error stream and gets the safe answer.
EAnswer Ask(bool isUnattended, EIcon icon, const QString& text, const std::vector<EAnswer>& answers = {EAnswer::Ok}) {
  IOperator nobody;
  return (isUnattended ? nobody : Operator()).Ask(icon, "VNBuilder", text, answers);
}

/// Finds out which models are clones, and whether the operator wants them.
CArrivals AskForClones(const CPlatform& platform, const std::vector<CAddModelsAction::SGroup>& groups,
                       bool isUnattended) {
  CArrivals arrivals;
  std::set<QString> paths;
  for (const CModel& model : platform.Models) paths.insert(model.FilePath);
  for (const CAddModelsAction::SGroup& group : groups) {
    std::vector<SArrival>& arriving = arrivals.emplace_back();
    for (const CAddModelsAction::SModel& model : group.models) {
      SArrival& arrival = arriving.emplace_back();
      arrival.request = &model;
      arrival.isClone = !paths.insert(model.filePath).second;
      if (!arrival.isClone) continue;
      const QString question = Text(
          "The model '%s' already exists on the platform. Would you like to add another instance?\n\n"
          "Klick 'OK' to clone this model.",
          model.name);
      arrival.isRefused = Ask(isUnattended, EIcon::Question, question, {EAnswer::Ok, EAnswer::Cancel}) != EAnswer::Ok;
    }
  }
  return arrivals;
}

/// Reads the files side by side.
void LoadModels(const CPlatform& platform, CArrivals& arrivals, CProgress& progress) {
  std::vector<SArrival*> files;
  for (std::vector<SArrival>& group : arrivals) {
    for (SArrival& arrival : group) {
      if (arrival.isClone) continue;
      const CAddModelsAction::SModel& request = *arrival.request;
      arrival.model = platform.MakeModel(request.externalId, request.side, request.name, request.filePath,
                                         request.preset, arrival.error);
      if (arrival.model) files.push_back(&arrival);
    }
  }
  std::atomic<int> loaded = 0;
  tbb::parallel_for_each(files, [&](SArrival* arrival) {
    if (progress.IsCancelled()) return;
    if (!arrival->model->LoadTriangulation(arrival->error)) {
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
  const std::vector<const CModel*> sources = platform.FindModelsByFilePath(arrival.request->filePath);
  const CPlatform::SModelResult clone = platform.CloneModel(sources.empty() ? QUuid() : QUuid(sources[0]->UUID));
  if (!clone.model) arrival.error = clone.message;
  return clone.model;
}

void PlaceModels(CPlatform& platform, const std::set<QUuid>& models, CAddModelsAction::EPlacement placement,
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
    computer.NestModelsOntoPlatform(models, placement == EPlacement::OntoOrRemoveFromPlatform, [&](double fraction) {
      progress.SetStep("Place models", std::lerp(0.7, 0.9, fraction));
      return !progress.IsCancelled();
    });
  }
  progress.SetStep("Build supports", 0.9);
  platform.BringUpToDate();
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
  p->SelectAllModels(false);

  std::set<QUuid> added;
  const bool isComplete = Operator().RunBusy("Add models", [&](CProgress& progress) {
    LoadModels(*p, arrivals, progress);
    if (progress.IsCancelled()) return;
    for (size_t i = 0; i < groups.size(); ++i) {
      std::set<QUuid> group;
      for (SArrival& arrival : arrivals[i]) {
        if (const CModel* model = Arrive(*p, arrival)) group.insert(model->UUID);
      }
      if (groups[i].link) p->LinkModels(group, true);
      added.merge(group);
    }
    PlaceModels(*p, added, placement, progress);
    ReturnFreeMemory();
  });
  if (!isComplete) {
    for (const QUuid& model : added) p->RemoveModel(model);
    return false;
  }

  std::set<QString>& invalidFiles = state.AvailableModels.FilePathsOfInvalidItems.Modify();
  for (const std::vector<SArrival>& group : arrivals) {
    for (const auto& [request, isClone, isRefused, model, error] : group) {
      if (!error.isEmpty()) {
        const char* text =
            isClone ? "The model '%s' could not be cloned:\n\n%s" : "The model '%s' could not be added:\n\n%s";
        Ask(isUnattended, EIcon::Error, Text(text, request->name, error));
      }
      // Where nobody could be asked about a clone, the mark tells the operator that the file was left out.
      if (isClone ? isRefused && isUnattended : !error.isEmpty()) {
        invalidFiles.insert(request->filePath);
      } else if (!isClone) {
        invalidFiles.erase(request->filePath);
      }
    }
  }
  return true;
}
