#include "builder/documents/BuildFactoryActions.h"

#include "builder/documents/BuildTaskExecutor.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Text.h"

namespace {

QString DescribeNames(const std::set<QString>& names) {
  QString text = "[";
  for (const QString& name : names) text += Text(" '%s'", name);
  return text + " ]";
}

}  // namespace

QString CAttachBuildTemplateAction::Describe() const {
  return Text("name='%s' platform='%s'", buildTemplate, platform);
}

void CAttachBuildTemplateAction::Execute(CVNBState& state) const {
  CBuildTaskExecutor(state).Attach(buildTemplate, platform);
}

QString CRunBuildTemplatesAction::Describe() const { return DescribeNames(buildTemplates); }

void CRunBuildTemplatesAction::Execute(CVNBState& state) const {
  for (const QString& name : buildTemplates) CBuildTaskExecutor(state).Run(name);
}

QString CPauseBuildTemplatesAction::Describe() const { return DescribeNames(buildTemplates); }

void CPauseBuildTemplatesAction::Execute(CVNBState& state) const {
  for (const QString& name : buildTemplates) CBuildTaskExecutor(state).Pause(name);
}

QString CKillBuildTemplatesAction::Describe() const { return DescribeNames(buildTemplates); }

void CKillBuildTemplatesAction::Execute(CVNBState& state) const {
  for (const QString& name : buildTemplates) CBuildTaskExecutor(state).Kill(name);
}

QString CUpdateBuildFactoryAction::Describe() const { return Text("state=%s", GetBuildFactoryStateText(factoryState)); }

void CUpdateBuildFactoryAction::Execute(CVNBState& state) const {
  state.BuildFactory.State = factoryState;
  if (factoryState == EBuildFactoryState::Executing) CBuildTaskExecutor(state).Update();
}
