#include "builder/actions/PlatformActions.h"

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/VNBState.h"

namespace {

void Fail(SPlatformResult& result, const QString& error, const QString& text) {
  result.ok = false;
  result.message = error;
  ShowError(text);
}

}  // namespace

void ReportMissingFiles(const CPlatform& platform) {
  for (const QString& path : platform.GetMissingFiles()) {
    ShowError(Text("The baseplate or reference block could not be loaded from:\n\n%s", path));
  }
}

QString CNewPlatformAction::Describe() const {
  return Text("name='%s', printerName='%s', materialName='%s', materialLotNumber='%s'", name, printer, material,
              lotNumber);
}

void CNewPlatformAction::Execute(CVNBState& state) const {
  QString error;
  const QUuid uuid = state.NewPlatform(name, printer, material, lotNumber, error);
  if (!uuid.isNull()) {
    result->platform = uuid;
    ReportMissingFiles(*state.FindPlatform(uuid));
    return;
  }
  Fail(*result, error,
       Text("The document could not be created:\n\nName: %s\nPrinter: %s\nMaterial: %s\nLot Number: %s\n\n%s", name,
            printer, material, lotNumber, error));
}

QString CLoadPlatformAction::Describe() const { return Text("file='%s'", path); }

void CLoadPlatformAction::Execute(CVNBState& state) const {
  QString error;
  Operator().RunBusy("Open platform", [&](CProgress&) { result->platform = state.LoadPlatform(path, error); });
  if (!result->platform.isNull()) return;
  Fail(*result, error, Text("The document could not be loaded from:\n\n%s\n\n%s", path, error));
}

QString CSavePlatformAction::Describe() const { return Text("platform='%s' file='%s'", platform, path); }

void CSavePlatformAction::Execute(CVNBState& state) const {
  QString error;
  bool isSaved = false;
  Operator().RunBusy("Save platform", [&](CProgress&) { isSaved = state.SavePlatform(platform, path, error); });
  if (!isSaved) Fail(*result, error, Text("The document could not be saved to:\n\n%s\n\n%s", path, error));
}

QString CClosePlatformAction::Describe() const { return Text("platform='%s'", platform); }

void CClosePlatformAction::Execute(CVNBState& state) const { state.ClosePlatform(platform); }

QString CActivatePlatformAction::Describe() const { return Text("uuid='%s'", platform); }

void CActivatePlatformAction::Execute(CVNBState& state) const {
  state.ActivePlatformUUID = platform;
  std::set<QString> selected;
  if (const CBuildTask* task = std::as_const(state.BuildFactory).FindBuildTaskOfPlatform(platform)) {
    selected.insert(task->BuildTemplate);
  }
  state.BuildFactory.SelectedBuildTemplates = std::move(selected);
  state.RefreshAvailableModels(true);
}

QString CSetPlatformNameAction::Describe() const { return Text("platform='%s' name=%s", platform, name); }

void CSetPlatformNameAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->SetName(name);
}

QString CChangePrinterAction::Describe() const { return Text("platform='%s' name=%s", platform, printer); }

void CChangePrinterAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  const CPrinter* source = std::as_const(state.Preferences).FindPrinter(printer);
  if (!p || !source) return;
  p->SetPrinter(*source);
  std::set<QUuid> models;
  for (const CModel& model : std::as_const(p->Models)) models.insert(model.UUID);
  CPlatformComputer(*p).AssignModelsToLayers(models);
  ReportMissingFiles(*p);
}

QString CChangeMaterialAction::Describe() const { return Text("platform='%s' name=%s", platform, material); }

void CChangeMaterialAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  const CMaterial* source = std::as_const(state.Preferences).FindMaterial(material);
  if (p && source) p->Material = *source;
}

QString CSetMaterialAction::Describe() const {
  return Text("platform='%s' name=%s lotNumber=%s", platform, name, lotNumber);
}

void CSetMaterialAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  // The name may be the reserved one that cannot be given: then only the lot number was edited.
  if (p->Material.Name != name) p->Material.SetName(name);
  p->Material.LotNumber = lotNumber;
}

QString CSetGUISettingsAction::Describe() const { return Text("platform='%s'", platform) + DescribeValues(settings); }

void CSetGUISettingsAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->GUI.Settings.SetValues(settings);
}
