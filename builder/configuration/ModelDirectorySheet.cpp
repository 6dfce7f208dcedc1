#include "builder/configuration/ModelDirectorySheet.h"

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"

using namespace ReactiveMFC;

namespace {

/// A location with placeholders is found when it stands for a folder today.
void SetLocation(CModelDirectory& directory, const QString& location, const CPreferences& preferences) {
  if (directory.SetLocation(location) && !preferences.ListFoldersInLocation(location).isEmpty()) {
    directory.LocationValidation = CStateValidation();
  }
}

void SetModelPreset(CModelDirectory& directory, const QString& name, const CPreferences& preferences) {
  directory.SetModelPreset(name);
  if (name.isEmpty() || name == GetDefaultPresetName()) return;
  for (const CPrinter& printer : preferences.Printers) {
    if (printer.ModelPresets.GetNames().contains(name)) return;
  }
  directory.ModelPresetValidation = CStateValidation{
      CStateValidation::Warning, Text("No printer has this preset: models get %s.", GetDefaultPresetName())};
}

class CModelDirectoryGeneralPage : public CPropertyPage {
 public:
  CModelDirectoryGeneralPage(CStateManager<CModelDirectory>& directory, const CPreferences& preferences) {
    using D = CModelDirectory;
    CForm form(this, directory);
    form.Section("Model Files");
    form.AddValidated(
        "Location:",
        new CBrowseCtrl(
            {.BrowseKind = CBrowseCtrl::Folder, .BaseFolder = GetModelingOutputFolder(State()->Registry.DataPath)}),
        &D::Location, [&preferences](D& d, const QString& location) { SetLocation(d, location, preferences); },
        &D::LocationValidation);
    form.AddValidated("File Pattern (without extension):", new CEditCtrl, &D::FileTitlePattern, &D::SetFileTitlePattern,
                      &D::FileTitlePatternValidation);
    form.Section("Assigned Properties");
    form.AddValidated(
        "Model Preset:", new CEditCtrl, &D::ModelPreset,
        [&preferences](D& d, const QString& name) { SetModelPreset(d, name, preferences); }, &D::ModelPresetValidation);
    form.AddValidated("Model Tags:", new CEditCtrl, &D::ModelTags, &D::SetModelTags, &D::ModelTagsValidation);
    form.Section("Permissions");
    form.Add(new CCheckBoxCtrl(
                 "Processed model files may be moved from this directory (if enabled in the workflow preferences)"),
             &D::AllowMoveModelFiles, &D::SetAllowMoveModelFiles, &D::AllowMoveModelFilesValidation);
    form.Add(new CCheckBoxCtrl("Re-export processed models (will overwrite potentially moved model files)"),
             &D::ReExportModels, &D::SetReExportModels, &D::ReExportModelsValidation);
  }
};

}  // namespace

CModelDirectorySheet::CModelDirectorySheet(const CModelDirectory& directory, const CPreferences& preferences)
    : CStateSheet("VNBuilder.ModelDirectory", directory, {.Name = "Model Directory", .Size = {400, 280}}) {
  // Marks the empty location of a new one, and a folder or preset that has gone.
  Manager().Modify([&](CModelDirectory& copy) {
    SetLocation(copy, directory.Location, preferences);
    SetModelPreset(copy, directory.ModelPreset, preferences);
  });
  AddPage<CModelDirectoryGeneralPage>("General", EHelpTopic::ModelDirectory, Manager(), preferences);
}
