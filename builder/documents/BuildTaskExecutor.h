#pragma once

#include "builder/actions/AddModelsAction.h"

class CBuildTask;
class CPlatform;
class CVNBState;

/// Does the work of the build tasks. Made inside an action, for one operation.
class CBuildTaskExecutor {
 public:
  explicit CBuildTaskExecutor(CVNBState& state) : state_(state) {}

  /// Advances every running task by one step: looks for new model files now and then, and adds a few of them.
  void Update();

  /// The template's task. One that is missing is made with a new document; null when there is no such template or the
  /// document cannot be created.
  CBuildTask* GetOrCreateTask(const QString& buildTemplate);

  /// Makes an open document the template's build task, and runs it.
  bool Attach(const QString& buildTemplate, const QUuid& platform);
  bool Run(const QString& buildTemplate);
  bool Pause(const QString& buildTemplate);
  /// Ends the task and closes its document, if that may close.
  bool Kill(const QString& buildTemplate);

 private:
  void updateTask(CBuildTask&);
  void rescan(CBuildTask&);
  void start(CBuildTask&);
  std::vector<CAvailableModels::SItem> getWantedItems(const CBuildTask&) const;
  std::vector<CAddModelsAction::SGroup> chooseNextGroups(const CBuildTask&) const;
  bool isPartnerWithOtherTask(const CBuildTask&, const CAvailableModels::SItem&) const;
  bool takeSingleEarsOff(CBuildTask&);
  void noteOutcome(CBuildTask&, const CPlatform&, const std::vector<CAddModelsAction::SGroup>& tried) const;

  CVNBState& state_;
};
