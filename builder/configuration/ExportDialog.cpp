#include "builder/configuration/ExportDialog.h"

#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/CheckBoxCtrl.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/StaticCtrl.h"
#include "builder/reactivemfc/ValidationCtrl.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;

namespace {

using Options = CExportOptions;
using Flag = CStateAtom<bool> Options::*;
using Path = CStateAtom<QString> Options::*;
using Validation = CStateAtom<CStateValidation> Options::*;

/// Whether the settings let models go anywhere when they are printed.
bool MovesModels(const CPreferences& preferences) {
  return preferences.MoveProcessedModelFiles ||
         preferences.ModelDirectories.Find(&CModelDirectory::ReExportModels, true);
}

/// For a sheet without that field: nobody could correct the folder, and it would hold up the export.
void DropUnfitModelsFolder(Options& options) {
  options.BringUpToDate();
  if (options.MovedModelsFolderPathValidation->Status == CStateValidation::Error) {
    options.MovedModelsFolderPath = QString();
  }
}

class CExportPage : public CPropertyPage {
 public:
  explicit CExportPage(CStateManager<Options>& options) : options_(options), form_(this, options) {
    form_.Section("Platform");
    addFile("Platform file", {"STL Files", "*.stl"}, &Options::ExportPlatform, &Options::PlatformPath,
            &Options::PlatformPathValidation);
    addFile("Separate components", {"STL Files", "*.stl"}, &Options::SplitComponents, &Options::SeparateComponentPath,
            &Options::SeparateComponentPathValidation, &Options::ExportPlatform);
    if (MovesModels(State()->Preferences)) {
      addPath("Processed models", new CStaticCtrl("Processed models:", {.AutoWidth = true}),
              {.BrowseKind = CBrowseCtrl::Folder}, &Options::ExportPlatform, &Options::MovedModelsFolderPath,
              &Options::MovedModelsFolderPathValidation);
    } else {
      options.Modify(&DropUnfitModelsFolder);
    }
    form_.Section("Reports");
    addFile("Report CSV", {"CSV Files", "*.csv"}, &Options::GenerateReportCSV, &Options::ReportCSVPath,
            &Options::ReportCSVPathValidation);
    addFile("Report PDF", {"PDF Files", "*.pdf"}, &Options::GenerateReportPDF, &Options::ReportPDFPath,
            &Options::ReportPDFPathValidation);
    addFlag("Open report PDF", &Options::OpenReportPDF, &Options::GenerateReportPDF);
    form_.Section("Document");
    addFile("Save document", {"Platform Documents", "*.vnb"}, &Options::SaveDocument, &Options::DocumentPath,
            &Options::DocumentPathValidation);
    addFlag("Close document", &Options::CloseDocument);
  }

  bool IsValid() const override { return CPropertyPage::IsValid() && options_->IsValid(); }

 private:
  CCheckBoxCtrl* makeCheck(const QString& text, Flag flag, Flag condition) {
    auto* const check = new CCheckBoxCtrl(text);
    Bind(*check, options_, flag);
    if (condition) BindEnabled(*check, options_, condition);
    return check;
  }

  /// The condition is the flag that has to be set before this one counts.
  void addFlag(const QString& text, Flag flag, Flag condition = nullptr) {
    form_.Add(makeCheck(text, flag, condition));
  }

  void addFile(const QString& text, const CBrowseCtrl::SFilter& type, Flag isWritten, Path path, Validation validation,
               Flag condition = nullptr) {
    addPath(
        text, makeCheck(text, isWritten, condition),
        {.BrowseKind = CBrowseCtrl::SaveFile, .Filters = {type}, .DefaultExtension = type.Pattern},
        [=](const Options& o) { return o.*isWritten && (!condition || o.*condition); }, path, validation);
  }

  /// The path stands below what it is for, and what is the matter with it beside that.
  void addPath(const QString& name, QWidget* heading, const CBrowseCtrl::Settings& browse,
               std::function<bool(const Options&)> isWritten, Path path, Validation validation) {
    form_.BeginRow();
    form_.Add(heading);
    form_.Add(
        new CValidationCtrl,
        [=](const Options& o) {
          CStateValidation shown = o.*validation;
          shown.Message.remove(" '" + o.*path + "'");  // can be read in the field
          return shown;
        },
        nullptr);
    form_.EndRow();
    auto* const field = new CBrowseCtrl(browse);
    field->setAccessibleName(name);
    form_.Add(field, path, SAssignEdit(), validation).SetMargins({24, 0, 8, 0});
    BindEnabled(*field, options_, isWritten);
  }

  CStateManager<Options>& options_;
  CForm<Options> form_;
};

}  // namespace

CExportDialog::CExportDialog(const CExportOptions& options)
    : CStateSheet("VNBuilder.Export", options,
                  {.Name = "Export, Save and Close Document",
                   .OkText = "Export",
                   .Size = {340, 0},
                   .ResizeMode = EResize::Width}) {
  AddPage<CExportPage>("Export", EHelpTopic::Export, Manager());
}
