#include "builder/state/BuildFactory.h"

#include "builder/state/NamedElements.h"
#include "builder/state/Preferences.h"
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

/// An empty new name takes the choice back.
void RenameChoice(CStateAtom<std::map<QString, QString>>& choices, const QString& oldName, const QString& newName) {
  const std::map<QString, QString> before = choices;
  for (const auto& [buildTemplate, choice] : before) {
    if (choice == oldName) SetChoice(choices, buildTemplate, newName);
  }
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

void CBuildFactory::FollowPreferences(const CPreferences& preferences) {
  using EKind = CPreferences::SRenaming::EKind;
  for (const auto& [kind, oldName, newName] : preferences.Renamings.Get()) {
    if (kind == EKind::Printer) RenameChoice(BuildTemplatePrinters, oldName, newName);
    if (kind == EKind::Material) RenameChoice(BuildTemplateMaterials, oldName, newName);
    if (kind == EKind::BuildTemplate) renameTemplate(oldName, newName);
  }
  // However a template came to be gone, nothing is selected or run under its name.
  std::set<QString> names = SelectedBuildTemplates;
  for (const CBuildTask& task : BuildTasks) names.insert(task.BuildTemplate);
  for (const QString& name : names) {
    if (!preferences.FindBuildTemplate(name)) renameTemplate(name, {});
  }
}

void CBuildFactory::renameTemplate(const QString& oldName, const QString& newName) {
  if (newName.isEmpty()) {
    RemoveFirst(BuildTasks, &CBuildTask::BuildTemplate, oldName);
  } else {
    if (CBuildTask* task = FindBuildTask(oldName)) task->BuildTemplate = newName;
    SetTemplateSelected(newName, SelectedBuildTemplates->contains(oldName));
    SetTemplatePrinter(newName, GetTemplatePrinter(oldName, {}));
    SetTemplateMaterial(newName, GetTemplateMaterial(oldName));
  }
  SetTemplateSelected(oldName, false);
  SetTemplatePrinter(oldName, {});
  SetTemplateMaterial(oldName, {});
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
