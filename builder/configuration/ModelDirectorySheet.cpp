#include "builder/configuration/ModelDirectorySheet.h"

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/EditCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;

namespace {

class CModelDirectoryGeneralPage : public CPropertyPage {
 public:
  explicit CModelDirectoryGeneralPage(CStateManager<CModelDirectory>& directory) {
    using D = CModelDirectory;
    CForm form(this, directory);
    form.Section("Model Files");
    form.AddValidated("Location:",
                      new CBrowseCtrl({.BrowseKind = CBrowseCtrl::Folder,
                                       .BaseFolder = GetModelingOutputFolder(State()->Registry.DataPath)}),
                      &D::Location, &D::SetLocation, &D::LocationValidation);
    form.AddValidated("File Pattern (without extension):", new CEditCtrl, &D::FileTitlePattern, &D::SetFileTitlePattern,
                      &D::FileTitlePatternValidation);
    form.Section("Assigned Properties");
    form.AddValidated("Model Preset:", new CEditCtrl, &D::ModelPreset, &D::SetModelPreset, &D::ModelPresetValidation);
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

CModelDirectorySheet::CModelDirectorySheet(const CModelDirectory& directory)
    : CStateSheet("VNBuilder.ModelDirectory", directory, {.Name = "Model Directory", .Size = {400, 280}}) {
  // Marks the empty location of a new one, and a folder that has gone.
  Manager().Modify([&](CModelDirectory& copy) { copy.SetLocation(directory.Location); });
  AddPage<CModelDirectoryGeneralPage>("General", EHelpTopic::ModelDirectory, Manager());
}
