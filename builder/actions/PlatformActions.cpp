#include "builder/actions/PlatformActions.h"

#include "builder/actions/Describe.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Failures.h"

namespace {

SPlatformResult Fail(const QString& error, const QString& text) {
  ShowError(text);
  return {false, error, {}};
}

}  // namespace

void ReportMissingFiles(const CPlatform& platform) {
  for (const QString& path : platform.GetMissingFiles()) {
    ShowError(path.isEmpty() ? "No file is chosen for the baseplate or reference block."
                             : Text("The baseplate or reference block could not be loaded from:\n\n%s", path));
  }
}

std::vector<SPrintFault> CheckPlatform(CPlatform& platform) {
  std::vector<SPrintFault> faults;
  Operator().RunBusy("Check platform", [&](CProgress&) {
    platform.BringUpToDate();
    faults = FindPrintFaults(platform);
  });
  return faults;
}

QString CNewPlatformAction::Describe() const {
  return Text("name='%s', printerName='%s', materialName='%s', materialLotNumber='%s'", name, printer, material,
              lotNumber);
}

SPlatformResult CNewPlatformAction::Execute(CVNBState& state) const {
  QString error;
  const QUuid uuid = state.NewPlatform(name, printer, material, lotNumber, error);
  if (uuid.isNull()) {
    return Fail(error, Text("The document could not be created:\n\nName: %s\nPrinter: %s\nMaterial: %s\nLot Number: "
                            "%s\n\n%s",
                            name, printer, material, lotNumber, error));
  }
  ReportMissingFiles(*state.FindPlatform(uuid));
  return {true, {}, uuid};
}

QString CLoadPlatformAction::Describe() const { return Text("file='%s'", path); }

SPlatformResult CLoadPlatformAction::Execute(CVNBState& state) const {
  QString error;
  QUuid uuid;
  Operator().RunBusy("Open platform", [&](CProgress&) { uuid = state.LoadPlatform(path, error); });
  if (uuid.isNull()) {
    if (isQuiet) return {false, error, {}};
    return Fail(error, Text("The document could not be loaded from:\n\n%s\n\n%s", path, error));
  }
  return {true, {}, uuid};
}

QString CSavePlatformAction::Describe() const { return Text("platform='%s' file='%s'", platform, path); }

SPlatformResult CSavePlatformAction::Execute(CVNBState& state) const {
  try {
    Operator().RunBusy("Save platform", [&](CProgress&) { state.SavePlatform(platform, path); });
  } catch (const std::exception& failure) {
    const QString error = "The file could not be saved.\n" + GetReason(failure);
    return Fail(error, Text("The document could not be saved to:\n\n%s\n\n%s", path, error));
  }
  return {true, {}, platform};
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
  Operator().RunBusy("Change printer", [&](CProgress&) {
    CPlatformComputer(*p).ChangePrinter(*source);
    p->BringUpToDate();
  });
  // The presets of the waiting models, and what is too large, depend on the printer.
  if (state.ActivePlatformUUID == platform) state.RefreshAvailableModels(false);
  if (CBuildTask* task = state.BuildFactory.FindBuildTaskOfPlatform(platform)) {
    task->LastRescanTimeStamp = QDateTime();
    task->RefusedFiles.Modify().clear();
  }
  ReportMissingFiles(*p);
  OfferRoomOnAllLayers(*p);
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
