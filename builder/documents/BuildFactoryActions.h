#pragma once

#include <QUuid>
#include <set>

#include "builder/state/BuildFactory.h"

class CVNBState;

// What makes the build tasks work. The actions that only note the operator's choices stand in builder/actions.

/// Lets the build factory fill the platform of an open document; nothing happens without template or document.
struct CAttachBuildTemplateAction {
  QString buildTemplate;
  QUuid platform;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Runs the tasks of the templates; missing ones are made, each with a document of its own.
struct CRunBuildTemplatesAction {
  std::set<QString> buildTemplates;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

struct CPauseBuildTemplatesAction {
  std::set<QString> buildTemplates;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// Ends the tasks and closes their documents.
struct CKillBuildTemplatesAction {
  std::set<QString> buildTemplates;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// One step of the build factory. It holds while the operator works.
struct CUpdateBuildFactoryAction {
  EBuildFactoryState factoryState;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
