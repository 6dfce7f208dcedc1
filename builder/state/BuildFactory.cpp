#include "builder/state/BuildFactory.h"

#include "builder/state/NamedElements.h"
#include "foundation/base/Text.h"

namespace {

void SetChoice(CStateAtom<std::map<QString, QString>>& choices, const QString& buildTemplate, const QString& choice) {
  if (choice.isEmpty()) {
    choices.Modify().erase(buildTemplate);
  } else {
    choices.Modify()[buildTemplate] = choice;
  }
}

QString GetChoice(const std::map<QString, QString>& choices, const QString& buildTemplate, const QString& otherwise) {
  const auto choice = choices.find(buildTemplate);
  return choice == choices.end() ? otherwise : choice->second;
}

}  // namespace

QString GetBuildTaskStateText(EBuildTaskState state) {
  switch (state) {
    case EBuildTaskState::Created:
      return "Created";
    case EBuildTaskState::Paused:
      return "Paused";
    case EBuildTaskState::Running:
      return "Running";
    case EBuildTaskState::Idle:
      return "Idle";
  }
  return "Invalid";
}

QString GetBuildFactoryStateText(EBuildFactoryState state) {
  switch (state) {
    case EBuildFactoryState::Halted:
      return "Halted";
    case EBuildFactoryState::Executing:
      return "Executing";
  }
  return "Invalid";
}

const CBuildTask* CBuildFactory::FindBuildTask(const QString& buildTemplate) const {
  return BuildTasks.Find(&CBuildTask::BuildTemplate, buildTemplate);
}
CBuildTask* CBuildFactory::FindBuildTask(const QString& buildTemplate) {
  return BuildTasks.Find(&CBuildTask::BuildTemplate, buildTemplate);
}
const CBuildTask* CBuildFactory::FindBuildTaskOfPlatform(const QUuid& platform) const {
  return BuildTasks.Find(&CBuildTask::PlatformUUID, platform);
}
CBuildTask* CBuildFactory::FindBuildTaskOfPlatform(const QUuid& platform) {
  return BuildTasks.Find(&CBuildTask::PlatformUUID, platform);
}

void CBuildFactory::RemoveBuildTask(const QUuid& task) { RemoveFirst(BuildTasks, &CBuildTask::UUID, task); }

void CBuildFactory::SetTemplateSelected(const QString& buildTemplate, bool select) {
  if (select) {
    SelectedBuildTemplates.Modify().insert(buildTemplate);
  } else {
    SelectedBuildTemplates.Modify().erase(buildTemplate);
  }
}

void CBuildFactory::SetTemplatePrinter(const QString& buildTemplate, const QString& printer) {
  SetChoice(BuildTemplatePrinters, buildTemplate, printer);
}

void CBuildFactory::SetTemplateMaterial(const QString& buildTemplate, const QString& material) {
  SetChoice(BuildTemplateMaterials, buildTemplate, material);
}

QString CBuildFactory::GetTemplatePrinter(const QString& buildTemplate, const QString& otherwise) const {
  return GetChoice(BuildTemplatePrinters, buildTemplate, otherwise);
}

QString CBuildFactory::GetTemplateMaterial(const QString& buildTemplate, const QString& otherwise) const {
  return GetChoice(BuildTemplateMaterials, buildTemplate, otherwise);
}

void CBuildFactory::KeepTemplates(const QStringList& buildTemplates) {
  const auto isGone = [&](const QString& name) { return !buildTemplates.contains(name); };
  std::erase_if(SelectedBuildTemplates.Modify(), isGone);
  for (auto* const choices : {&BuildTemplatePrinters, &BuildTemplateMaterials}) {
    std::erase_if(choices->Modify(), [&](const auto& choice) { return isGone(choice.first); });
  }
  for (CBuildTask& task : BuildTasks) {
    if (isGone(task.BuildTemplate)) task.State = EBuildTaskState::Paused;
  }
}

QString CBuildFactory::GetStatusText() const {
  if (State == EBuildFactoryState::Halted) return "Execution on hold due to recent user interaction.";
  unsigned running = 0, paused = 0;
  for (const CBuildTask& task : BuildTasks) {
    running += task.State == EBuildTaskState::Running || task.State == EBuildTaskState::Idle;
    paused += task.State == EBuildTaskState::Paused;
  }
  if (running + paused == 0) return "Ready, but no build task is active.";

  QString text = GetBuildFactoryStateText(State);
  const auto append = [&](unsigned count, const char* what) {
    if (count > 0) text += Text(", %u build %s %s", count, count == 1 ? "task is" : "tasks are", what);
  };
  append(running, "running");
  append(paused, "paused");
  return text + ".";
}
