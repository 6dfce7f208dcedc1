#include "builder/actions/ModelActions.h"

#include <algorithm>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/Invalidation.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Memory.h"
#include "foundation/math/Pi.h"

namespace {

std::set<QUuid> Unite(std::set<QUuid> a, const std::set<QUuid>& b) {
  a.insert(b.begin(), b.end());
  return a;
}

std::set<QUuid> Subtract(std::set<QUuid> a, const std::set<QUuid>& b) {
  std::erase_if(a, [&](const QUuid& id) { return b.contains(id); });
  return a;
}

/// Runs geometry that may take a while, with everything that follows from it.
void RunBusy(const QString& title, CPlatform& platform, const std::function<void(CPlatformComputer&)>& work) {
  Operator().RunBusy(title, [&](CProgress&) {
    CPlatformComputer computer(platform);
    work(computer);
    platform.BringUpToDate();
  });
}

/// False when the operator cancelled; the caller puts back what has changed until then.
bool Nest(const QString& title, CPlatform& platform, const std::set<QUuid>& models) {
  return Operator().RunBusy(title, [&](CProgress& progress) {
    CPlatformComputer(platform).NestModelsOntoPlatform(models, [&](double fraction) {
      progress.SetStep("Place models", fraction);
      return !progress.IsCancelled();
    });
    platform.BringUpToDate();
    ReturnFreeMemory();
  });
}

/// After an edit of the model's properties. Of several presets that match, that of the model's directory is preferred.
void UpdatePresetName(const CPreferences& preferences, CPlatform& platform, const CModel& model) {
  const CModelDirectory* directory = preferences.FindModelDirectoryOfModel(model);
  const QString preferred = directory ? directory->ModelPreset.Get() : QString();
  platform.UpdateModelPresetName(
      model.UUID, platform.GetModelPresetNames().contains(preferred) ? preferred : GetDefaultPresetName());
}

}  // namespace

// --- Selection ---

QString CSelectModelsAction::Describe() const {
  static constexpr const char* c_selections[] = {"Keep",      "All",      "None",       "Others",   "Layered",
                                                 "Unlayered", "Finished", "Unfinished", "AddCLones"};
  static constexpr const char* c_modifications[] = {"None", "SelectOnly", "Select", "Deselect", "Toggle"};
  return Text("platform='%s' selection=%s modification=%s", platform, c_selections[static_cast<int>(selection)],
              c_modifications[static_cast<int>(modification)]) +
         DescribeModels(models);
}

void CSelectModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  const auto withLinked = [&](std::set<QUuid> ids) {
    p->AddLinkedModels(ids);
    return ids;
  };
  const CLayer* workingLayer = std::as_const(*p).GetWorkingLayer();
  const std::set<QUuid> layered = workingLayer ? workingLayer->ModelUUIDs.Get() : std::set<QUuid>();
  const std::set<QUuid>& unlayered = p->TemporaryLayer.ModelUUIDs;
  const std::set<QUuid>& current = p->SelectedModelUUIDs;

  const auto getStart = [&]() -> std::set<QUuid> {
    switch (selection) {
      case ESelection::Keep:
        return current;
      case ESelection::All:
        return Unite(layered, unlayered);
      case ESelection::None:
        return {};
      case ESelection::Others:
        return Subtract(Unite(layered, unlayered), current);
      case ESelection::Layered:
        return Subtract(layered, withLinked(unlayered));
      case ESelection::Unlayered:
        return withLinked(unlayered);
      case ESelection::Finished:
        return Subtract(layered, withLinked(p->GetUncompletedModelUUIDs()));
      case ESelection::Unfinished:
        return withLinked(p->GetUncompletedModelUUIDs());
      case ESelection::AddCLones: {
        std::set<QUuid> ids = current;
        p->AddModelsWithSameFilePath(ids);
        return withLinked(std::move(ids));
      }
    }
    return current;
  };
  const auto modify = [&](const std::set<QUuid>& start, const std::set<QUuid>& group) -> std::set<QUuid> {
    switch (modification) {
      case EModification::None:
        return start;
      case EModification::SelectOnly:
        return group;
      case EModification::Select:
        return Unite(start, group);
      case EModification::Deselect:
        return Subtract(start, group);
      case EModification::Toggle:
        return Unite(Subtract(start, group), Subtract(group, start));
    }
    return start;
  };
  p->SelectedModelUUIDs = modify(getStart(), withLinked(models));
  state.AvailableModels.ClearSelection();
}

QString CLinkModelsAction::Describe() const {
  return Text("platform='%s' mode=%s", platform, link ? "Link" : "Unlink") + DescribeModels(models);
}

void CLinkModelsAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->LinkModels(models, link);
}

// --- Properties ---

QString CChangePresetOfModelsAction::Describe() const {
  return Text("platform='%s' preset='%s'", platform, preset) + DescribeModels(models);
}

void CChangePresetOfModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  for (const QUuid& model : models) p->ApplyModelPreset(model, preset);
  RunBusy("Change preset", *p, [&](CPlatformComputer& computer) {
    computer.OrientModels(models);
    computer.PlaceSupports(models);
  });
}

QString CChangePropertiesOfModelsAction::Describe() const {
  return Text("platform='%s'", platform) + DescribeModels(models) + DescribeValues(properties);
}

void CChangePropertiesOfModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  for (const QUuid& id : models) {
    CModel* model = p->FindModel(id);
    if (!model) continue;
    model->Properties.SetValues(properties);
    UpdatePresetName(state.Preferences, *p, *model);
  }

  RunBusy("Change properties", *p, [&](CPlatformComputer& computer) {
    if (Invalidates(properties, EDerived::Orientation)) computer.OrientModels(models);
    if (Invalidates(properties, EDerived::SupportPoints)) {
      computer.PlaceSupports(models);
    } else {
      computer.AssignModelsToLayers(models);
    }
  });
}

// --- Poses ---

CSetModelsTransformationAction CSetModelsTransformationAction::ForAll(const QUuid& platform,
                                                                      const std::set<QUuid>& models,
                                                                      EOperation operation) {
  CSetModelsTransformationAction action{platform, {}};
  for (const QUuid& model : models) action.entries.push_back({model, operation});
  return action;
}

QString CSetModelsTransformationAction::Describe() const {
  static constexpr const char* c_operations[] = {"SetTransformation", "SetOrientation", "SetTranslation",
                                                 "AddVerticalOffset", "UpsideDown"};
  QString text = Text("platform='%s'", platform);
  for (const SEntry& entry : entries) {
    text += Text(" [uuid='%s', operation='%s']", entry.model, c_operations[static_cast<int>(entry.operation)]);
  }
  return text;
}

void CSetModelsTransformationAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  RunBusy("Turn models", *p, [&](CPlatformComputer& computer) {
    for (const SEntry& entry : entries) {
      const CModel* model = std::as_const(*p).FindModel(entry.model);
      if (!model) continue;
      const std::set<QUuid> id = {entry.model};
      switch (entry.operation) {
        case EOperation::SetTransformation:
          computer.SetModelsRotation(id, entry.transformation.GetRotation());
          computer.SetModelsTranslation(id, entry.transformation.GetTranslation());
          break;
        case EOperation::SetOrientation:
          computer.SetModelsRotation(id, entry.transformation.GetRotation());
          break;
        case EOperation::SetTranslation:
          computer.SetModelsTranslation(id, entry.transformation.GetTranslation());
          break;
        case EOperation::AddVerticalOffset:
          computer.AddVerticalOffset(id, entry.value);
          UpdatePresetName(state.Preferences, *p, *model);
          break;
        case EOperation::UpsideDown: {
          const auto halfTurn = CbMatrix4Rf::CreateRotation({0, 1, 0}, c_pi);
          computer.SetModelsRotation(id, model->InitialTransformation->GetMatrix() * halfTurn);
          break;
        }
      }
    }
  });
}

// --- Simulation ---

QString CPickModelAction::Describe() const {
  const auto describe = [](const CbVector3f& v) { return Text("(%f, %f, %f)", v.x, v.y, v.z); };
  switch (mode) {
    case EMode::Pick:
      return Text("platform='%s' uuid=%s, position=%s, direction=%s%s", platform, model, describe(position),
                  describe(direction), translationOnly ? ", translation only" : "");
    case EMode::Move:
      return Text("position=%s, direction=%s", describe(position), describe(direction));
    case EMode::Release:
      return " ";
  }
  return "unknown mode!";
}

void CPickModelAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CSimulation::SPickInformation& pick = p->Simulation.PickInformation.Modify();
  switch (mode) {
    case EMode::Pick:
      pick = {model, position, direction, translationOnly};
      break;
    case EMode::Move:
      pick.position = position;
      pick.direction = direction;
      break;
    case EMode::Release:
      pick = {};
      break;
  }
}

QString CSynchronizeSimulatedModelsAction::Describe() const {
  QString text = Text("platform='%s' [", platform);
  for (const SEntry& entry : entries) {
    text += Text(" [uuid='%s' %s]", entry.model, entry.colliding ? "colliding" : "not colliding");
  }
  return text;
}

void CSynchronizeSimulatedModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CPlatformComputer computer(*p);
  std::set<QUuid> colliding;
  for (const SEntry& entry : entries) {
    const CModel* model = std::as_const(*p).FindModel(entry.model);
    if (!model) continue;  // removed since the simulation saw it
    const CbMatrix4Rf matrix = model->InitialTransformation->GetMatrix() * entry.transformation.GetMatrix();
    computer.SetModelsTransformation({entry.model}, KvTransformation(matrix));
    if (entry.colliding) colliding.insert(entry.model);
  }
  p->Simulation.CollisionInformation = std::move(colliding);
}

QString CUpdateSimulationStatusAction::Describe() const {
  return Text("platform='%s' sleeping=%s collision_detection=%s", platform, status.sleeping ? "yes" : "no",
              status.collisionDetection ? "yes" : "no");
}

void CUpdateSimulationStatusAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->Simulation.Status = status;
}

// --- Adding, removing, placing ---

QString CCloneModelsAction::Describe() const {
  return Text("platform='%s' count='%d'x'", platform, count) + DescribeModels(models);
}

void CCloneModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  const std::unique_ptr<CPlatform> before = ReactiveState::Clone(*p);
  p->SelectAllModels(false);

  std::vector<const CModel*> sources;  // as they stand on the platform: ids come in another order each time
  for (const CModel& model : std::as_const(p->Models)) {
    if (models.contains(model.UUID)) sources.push_back(&model);
  }
  std::set<QUuid> allClones;
  for (int i = 0; i < count; ++i) {
    std::map<QUuid, QUuid> clones;  // by their source
    for (const CModel* source : sources) {
      const CPlatform::SModelResult clone = p->CloneModel(source->UUID);
      if (clone.model) {
        clones[source->UUID] = clone.model->UUID;
        allClones.insert(clone.model->UUID);
      } else {
        ShowError(Text("The model '%s' could not be cloned:\n\n%s", source->Name, clone.message));
      }
    }
    for (const auto& [source, clone] : clones) {
      std::set<QUuid> links;
      for (const QUuid& partner : std::as_const(*p).FindModel(source)->LinkedModelUUIDs.Get()) {
        if (clones.contains(partner)) links.insert(clones[partner]);
      }
      p->FindModel(clone)->LinkedModelUUIDs = std::move(links);
    }
  }

  if (!state.Preferences.PlaceModelsOntoPlatform) {
    RunBusy("Clone models", *p, [&](CPlatformComputer& computer) { computer.ArrangeModelsNextToPlatform(allClones); });
  } else if (!Nest("Clone models", *p, allClones)) {
    *p = *before;
    return;
  }
  state.AvailableModels.ClearSelection();
}

QString CRemoveModelsAction::Describe() const { return Text("platform='%s'", platform) + DescribeModels(models); }

void CRemoveModelsAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CBuildTask* const task = state.BuildFactory.FindBuildTaskOfPlatform(platform);
  for (const QUuid& uuid : models) {
    const CModel* model = std::as_const(*p).FindModel(uuid);
    // What lies at the path of a moved file is a new order.
    if (task && model && !p->IsFileMoved(*model))
      task->DeletedModels.Modify().emplace_back(model->FilePath, model->GetShape());
    p->RemoveModel(uuid);
  }
}

QString CNestModelsOntoPlatformAction::Describe() const {
  return Text("platform='%s'", platform) + DescribeModels(models);
}

void CNestModelsOntoPlatformAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  const std::unique_ptr<CPlatform> before = ReactiveState::Clone(*p);
  if (!Nest("Nest models", *p, models)) *p = *before;
}

QString CArrangeModelsNextToPlatformAction::Describe() const {
  return Text("platform='%s'", platform) + DescribeModels(models);
}

void CArrangeModelsNextToPlatformAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) CPlatformComputer(*p).ArrangeModelsNextToPlatform(models);
}
