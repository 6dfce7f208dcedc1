#include "builder/documents/VNBDocument.h"

#include <QFileInfo>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/documents/BuildingJobs.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/ExportPlatformAction.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/framework/FileSystemHelper.h"
#include "builder/state/VNBStateManager.h"

using EFile = CVNBDocumentContext::EFile;
namespace LastUsedValues = VNB::LocalSettings::LastUsedValues;

namespace {

/// Keeps the choices of the export dialog for the next time.
void RememberChoices(const CExportOptions& options) {
  const vns::KvPropletData& settings = State()->Registry.LocalSettings;
  vns::KvPropletData choices;
  choices.Set(LastUsedValues::SaveDocumentAfterExport, options.SaveDocument.Get());
  choices.Set(LastUsedValues::CloseDocumentAfterExport, options.CloseDocument.Get());
  const auto isKnown = [&](const auto& key) { return settings.Get(key) == choices.Get(key); };
  if (isKnown(LastUsedValues::SaveDocumentAfterExport) && isKnown(LastUsedValues::CloseDocumentAfterExport)) return;
  State().Execute(CSetLocalSettingsAction{choices});
}

}  // namespace

bool CVNBDocument::IsModified() const {
  const CPlatform* platform = context_.GetPlatform();
  return platform && platform->IsModified();
}

void CVNBDocument::report(ERPLink::EStatusCode status, const CExportOptions& options) {
  if (isJob()) SendBuildingUpdated(context_, options, status);
}

void CVNBDocument::report(ERPLink::EStatusCode status) { report(status, CExportOptions()); }

// --- Save ---

bool CVNBDocument::Save() {
  const QString path = context_.GetFilePath(EFile::Document);
  return mayReplace(path) && saveTo(path);
}

/// Any other file than its own may be another order's.
bool CVNBDocument::mayReplace(const QString& path) const {
  return (hasFile_ && path == context_.GetFilePath(EFile::Document)) ||
         CFileSystemHelper::ReportPathStatus(CFileSystemHelper::CheckPath(path, true), path, true);
}

bool CVNBDocument::SaveAs(const QString& path) {
  CFileSystemHelper::CreateFolderOf(path);
  return saveTo(path);
}

bool CVNBDocument::saveTo(const QString& path) {
  const CVNBDocument* other = owner_.FindDocumentOfFile(path);
  if (other && other != this) {
    ShowError(Text("The document could not be saved to:\n\n%s\n\nThis file is open as another document.", path));
    return false;
  }
  if (!State().Execute(CSavePlatformAction{context_.GetPlatformUUID(), path}).ok) return false;
  if (path == context_.GetFilePath(EFile::Document)) {
    context_.GetJobData().DocumentFile = path;  // named after the id, which its title may not tell again
  } else {
    context_.SetFilePath(EFile::Document, path);
  }
  hasFile_ = true;
  if (isJob()) {
    CExportOptions saved;
    saved.DocumentPath = path;
    report(ERPLink::EStatusCode::Saved, saved);
  }
  return true;
}

// --- Export ---

std::unique_ptr<CExportOptions> CVNBDocument::MakeExportOptions() const {
  const CPreferences& preferences = context_.GetRootState();
  const CVNBDocumentContext::SJobData& job = context_.GetJobData();
  const vns::KvPropletData& lastUsed = State()->Registry.LocalSettings;
  auto options = std::make_unique<CExportOptions>();
  options->PlatformPath = context_.GetFilePath(EFile::Platform);
  if (const CPlatform* platform = context_.GetPlatform()) {
    options->SplitComponents = platform->Printer.Properties->Get(VNB::PrinterProperties::Export::SplitComponents);
  }
  options->SeparateComponentPath = context_.GetFilePath(EFile::SeparateComponent);
  options->MovedModelsFolderPath = context_.GetMovedModelsFolder();
  // Who names a report's file in a job wants that report.
  options->GenerateReportCSV = preferences.GeneratePlatformReportCSV || !job.ReportCSVFile.isEmpty();
  options->ReportCSVPath = context_.GetFilePath(EFile::ReportCSV);
  options->GenerateReportPDF = preferences.GeneratePlatformReportPDF || !job.ReportPDFFile.isEmpty();
  options->ReportPDFPath = context_.GetFilePath(EFile::ReportPDF);
  options->OpenReportPDF = preferences.OpenPlatformReportPDF.Get();
  options->SaveDocument = lastUsed.Get(LastUsedValues::SaveDocumentAfterExport);
  options->DocumentPath = context_.GetFilePath(EFile::Document);
  if (hasFile_) options->OpenDocumentPath = options->DocumentPath.Get();
  options->CloseDocument = lastUsed.Get(LastUsedValues::CloseDocumentAfterExport);
  options->PublicMatchings = context_.GetPublicMatchings();
  return options;
}

bool CVNBDocument::Export(const CExportOptions& options) {
  if (options.SaveDocument && !mayReplace(options.DocumentPath)) return false;
  const SExportResult result = State().Execute(CExportPlatformAction(context_.GetPlatformUUID(), options));
  if (result.isCancelled) return false;
  RememberChoices(options);
  const bool isExported = result.ok || result.hasPlatform;
  if (!isExported) return false;

  bool ok = result.ok;
  if (options.SaveDocument) ok &= SaveAs(options.DocumentPath);
  if (isJob() && result.hasPlatform) {
    CExportOptions written;
    written = options;
    written.DocumentPath = hasFile_ ? context_.GetFilePath(EFile::Document) : QString();
    written.GenerateReportCSV = result.hasReportCSV;
    written.GenerateReportPDF = result.hasReportPDF;
    report(ERPLink::EStatusCode::Finished, written);
  }
  if (ok && options.CloseDocument && CanClose()) Close();
  return ok;
}

// --- Close ---

bool CVNBDocument::CanClose() {
  if (!IsModified()) return true;
  owner_.Activated.Emit(*this);  // the operator sees what he is asked about
  const QString name = QFileInfo(context_.GetFilePath(EFile::Document)).fileName();
  switch (Operator().Ask(EIcon::Warning, "VNBuilder", Text("Save changes to %s?", name),
                         {EAnswer::Yes, EAnswer::No, EAnswer::Cancel})) {
    case EAnswer::Yes:
      return Save();
    case EAnswer::No:
      return true;
    default:
      return false;
  }
}

void CVNBDocument::Close() {
  report(ERPLink::EStatusCode::Closed);
  State().Execute(CClosePlatformAction{context_.GetPlatformUUID()});
  owner_.remove(*this);
}
