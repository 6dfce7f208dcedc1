#include "builder/actions/BuildTemplateActions.h"

#include "builder/state/VNBState.h"
#include "foundation/base/Text.h"

QString CSelectBuildTemplatesAction::Describe() const {
  return Text("mode='%s' [name='%s']", select ? "Select" : "Deselect", buildTemplate);
}

void CSelectBuildTemplatesAction::Execute(CVNBState& state) const {
  state.BuildFactory.SetTemplateSelected(buildTemplate, select);
}

QString CSetBuildTemplatePrinterAction::Describe() const {
  return Text("name='%s' printer='%s'", buildTemplate, printer);
}

void CSetBuildTemplatePrinterAction::Execute(CVNBState& state) const {
  state.BuildFactory.SetTemplatePrinter(buildTemplate, printer);
  state.BuildFactory.SetTemplateMaterial(buildTemplate, {});
}

QString CSetBuildTemplateMaterialAction::Describe() const {
  return Text("name='%s' material='%s'", buildTemplate, material);
}

void CSetBuildTemplateMaterialAction::Execute(CVNBState& state) const {
  state.BuildFactory.SetTemplateMaterial(buildTemplate, material);
}
