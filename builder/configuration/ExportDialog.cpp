#include "builder/configuration/ExportDialog.h"

#include "builder/reactivemfc/Form.h"
#include "builder/state/VNBStateManager.h"

namespace {

using Flag = CStateAtom<bool> CExportOptions::*;
using Path = CStateAtom<QString> CExportOptions::*;
using Validation = CStateAtom<CStateValidation> CExportOptions::*;

/// Whether the settings let models go anywhere when they are printed.
bool MovesModels(const CPreferences& preferences) {
  return preferences.MoveProcessedModelFiles ||
         preferences.ModelDirectories.Find(&CModelDirectory::ReExportModels, true);
}

class CExportForm : public CForm<CExportOptions> {
 public:
  CExportForm(CExportDialog& dialog, CStateManager<CExportOptions>& options)
      : CForm(&dialog, options), options_(options) {}

  /// Whether a file is written, and where. The other flag has to be set as well, if there is one.
  void AddFile(const QString& text, Flag isWritten, Path path, Validation validation, const CBrowseCtrl::SFilter& type,
               Flag condition = nullptr) {
    auto* const check = new CCheckBoxCtrl(text);
    if (condition) BindEnabled(*check, options_, condition);
    AddPath(check, path, validation,
            {.BrowseKind = CBrowseCtrl::SaveFile, .Filters = {type}, .DefaultExtension = type.Pattern},
            [=](const CExportOptions& o) { return o.*isWritten && (!condition || o.*condition); });
    Bind(*check, options_, isWritten);
  }

  /// The path stands below what it is for, and what is the matter with it beside that.
  void AddPath(QWidget* heading, Path path, Validation validation, const CBrowseCtrl::Settings& browse,
               std::function<bool(const CExportOptions&)> isEnabled) {
    BeginRow();
    Add(heading);
    Add(
        new CValidationCtrl, [=](const CExportOptions& o) { return GetShortValidation(o.*validation, o.*path); },
        nullptr)
        .SetStretchWidth(100);
    EndRow();
    BeginIndent();
    auto* const field = new CBrowseCtrl(browse);
    Add(field, path, SAssignEdit(), validation);
    BindEnabled(*field, options_, isEnabled);
    EndIndent();
  }

 private:
  /// The path itself can be read already.
  static CStateValidation GetShortValidation(CStateValidation validation, const QString& path) {
    validation.Message.remove(" '" + path + "'");
    return validation;
  }

  CStateManager<CExportOptions>& options_;
};

}  // namespace

CExportDialog::CExportDialog(const CExportOptions& options)
    : CDialog({.Caption = "Export, Save and Close Document",
               .HelpId = 1068,
               .Size = {360, 0},
               .ResizeMode = EResize::Width}),
      options_(EditCopy("VNBuilder.Export", options)) {
  using O = CExportOptions;
  const CBrowseCtrl::SFilter stl{"STL Files", "*.stl"}, csv{"CSV Files", "*.csv"}, pdf{"PDF Files", "*.pdf"},
      vnb{"Platform Documents", "*.vnb"};
  CExportForm form(*this, options_);
  form.Section("Platform");
  form.AddFile("Platform file", &O::ExportPlatform, &O::PlatformPath, &O::PlatformPathValidation, stl);
  form.AddFile("Separate components", &O::SplitComponents, &O::SeparateComponentPath,
               &O::SeparateComponentPathValidation, stl, &O::ExportPlatform);
  if (MovesModels(State()->Preferences)) {
    form.AddPath(new CStaticCtrl("Processed models", {.AutoWidth = true}), &O::MovedModelsFolderPath,
                 &O::MovedModelsFolderPathValidation, {.BrowseKind = CBrowseCtrl::Folder}, &O::ExportPlatform);
  }
  form.Section("Reports");
  form.AddFile("Report CSV", &O::GenerateReportCSV, &O::ReportCSVPath, &O::ReportCSVPathValidation, csv);
  form.AddFile("Report PDF", &O::GenerateReportPDF, &O::ReportPDFPath, &O::ReportPDFPathValidation, pdf);
  auto* const open = new CCheckBoxCtrl("Open report PDF");
  form.Add(open, &O::OpenReportPDF);
  BindEnabled(*open, options_, &O::GenerateReportPDF);
  form.Section("Document");
  form.AddFile("Save document", &O::SaveDocument, &O::DocumentPath, &O::DocumentPathValidation, vnb);
  form.Add(new CCheckBoxCtrl("Close document"), &O::CloseDocument);
  form.Section();
  form.AddButtons(MakeButtons("Export"));
}

bool CExportDialog::IsValid() const { return CDialog::IsValid() && options_->IsValid(); }
