#pragma once

#include <QUuid>
#include <map>
#include <set>

#include "builder/state/BuildTask.h"

class CPreferences;

enum class EBuildFactoryState : uint32_t { Halted, Executing };

/// "Halted" or "Executing"; "Invalid" for any other value.
QString GetBuildFactoryStateText(EBuildFactoryState);

/// The build tasks, and what the operator chose for their templates.
class CBuildFactory : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateArray<CBuildTask> BuildTasks{this};
  CStateAtom<std::set<QString>> SelectedBuildTemplates{this};
  CStateAtom<std::map<QString, QString>> BuildTemplatePrinters{this};   ///< by template name
  CStateAtom<std::map<QString, QString>> BuildTemplateMaterials{this};  ///< by template name
  CStateAtom<EBuildFactoryState> State{this, EBuildFactoryState::Halted};

  /// The task of a template, of a platform, or of that id; null when there is none.
  const CBuildTask* FindBuildTask(const QString& buildTemplate) const;
  CBuildTask* FindBuildTask(const QString& buildTemplate);
  const CBuildTask* FindBuildTaskOfPlatform(const QUuid& platform) const;
  CBuildTask* FindBuildTaskOfPlatform(const QUuid& platform);
  void RemoveBuildTask(const QUuid& task);

  void SetTemplateSelected(const QString& buildTemplate, bool select);
  /// An empty printer or material name takes the choice back.
  void SetTemplatePrinter(const QString& buildTemplate, const QString& printer);
  void SetTemplateMaterial(const QString& buildTemplate, const QString& material);
  /// The operator's choice, if he has made one.
  QString GetTemplatePrinter(const QString& buildTemplate, const QString& otherwise) const;
  QString GetTemplateMaterial(const QString& buildTemplate, const QString& otherwise = {}) const;
  /// Carries tasks and choices over to the new names of edited preferences. What names something that is gone is
  /// forgotten, also the task of a deleted template, which the operator could no longer reach.
  void FollowPreferences(const CPreferences&);

  /// One line that tells the operator what the build factory does.
  QString GetStatusText() const;

 private:
  /// An empty new name removes the task and the choices.
  void renameTemplate(const QString& oldName, const QString& newName);
};
