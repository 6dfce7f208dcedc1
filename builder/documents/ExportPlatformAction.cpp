#include "builder/documents/ExportPlatformAction.h"

#include <QDesktopServices>
#include <QUrl>

#include "builder/actions/Describe.h"
#include "builder/documents/ExportOptions.h"
#include "builder/framework/FileSystemHelper.h"
#include "builder/reports/CSVReporter.h"
#include "builder/reports/PDF3DReporter.h"
#include "builder/state/VNBState.h"

namespace {

bool WritesPlatform(const CExportOptions& o) { return o.ExportPlatform && !o.PlatformPath->isEmpty(); }
bool WritesSeparateComponents(const CExportOptions& o) { return WritesPlatform(o) && o.SplitComponents; }
bool WritesReportCSV(const CExportOptions& o) { return o.GenerateReportCSV && !o.ReportCSVPath->isEmpty(); }
bool WritesReportPDF(const CExportOptions& o) { return o.GenerateReportPDF && !o.ReportPDFPath->isEmpty(); }

/// Checks them all, so that the operator hears of everything at once.
bool MayWriteFiles(const CExportOptions& o) {
  bool mayWrite = true;
  const auto check = [&](bool isWritten, const QString& path) {
    if (!isWritten) return;
    mayWrite &= CFileSystemHelper::ReportPathStatus(CFileSystemHelper::CheckPath(path, true), path, true);
  };
  check(WritesPlatform(o), o.PlatformPath);
  check(WritesSeparateComponents(o), o.SeparateComponentPath);
  check(WritesReportCSV(o), o.ReportCSVPath);
  check(WritesReportPDF(o), o.ReportPDFPath);
  return mayWrite;
}

/// Writes the files of one export and keeps what is to be said about it.
class CExport {
 public:
  CExport(CVNBState& state, const QUuid& platform, const CExportOptions& options, CProgress& progress)
      : state_(state), platform_(platform), options_(options), progress_(progress) {}

  void Run() {
    if (WritesPlatform(options_)) {
      if (!writePrintFiles()) return;
      progress_.SetCancelText(WritesReportCSV(options_) || WritesReportPDF(options_) ? "Skip Reports" : "");
      moveModels();
    }
    writeReports();
  }

  SExportResult result;
  QStringList errors;

 private:
  void check(bool isDone, const char* error, const QString& path) {
    if (!isDone) errors.append(Text(error, path));
  }

  bool writePrintFiles() {
    result.hasPlatform =
        state_.ExportPlatformFiles(platform_, options_.PlatformPath,
                                   options_.SplitComponents ? options_.SeparateComponentPath : QString(), &progress_);
    result.isCancelled = !result.hasPlatform && progress_.IsCancelled();
    if (!result.isCancelled) {
      check(result.hasPlatform, "The platform could not be exported to:\n\n%s", options_.PlatformPath);
    }
    return result.hasPlatform;
  }

  void moveModels() {
    const QString& folder = options_.MovedModelsFolderPath;
    if (folder.isEmpty()) return;
    progress_.SetStep("Move models", 0.6);
    if (state_.Preferences.MoveProcessedModelFiles) {
      QStringList changed;
      check(state_.MoveProcessedModelFiles(platform_, folder, &changed), "The models could not be moved to:\n\n%s",
            folder);
      check(changed.isEmpty(),
            "These model files have changed since they were added. The platform holds the earlier models, so the files "
            "were not moved:\n\n%s",
            changed.join('\n'));
    }
    check(state_.ReExportProcessedModelFiles(platform_, folder), "The models could not be re-exported to:\n\n%s",
          folder);
  }

  void writeReports() {
    CPlatform* platform = state_.FindPlatform(platform_);
    if (!platform) return;
    platform->BringUpToDate();
    if (WritesReportCSV(options_) && !progress_.IsCancelled()) {
      progress_.SetStep("Write report CSV", 0.7);
      result.hasReportCSV = CCSVReporter(*platform).Write(options_.ReportCSVPath);
      check(result.hasReportCSV, "The report CSV could not be exported to:\n\n%s", options_.ReportCSVPath);
    }
    if (WritesReportPDF(options_) && !progress_.IsCancelled()) {
      progress_.SetStep("Write report PDF", 0.75);
      CPDF3DReporter reporter(state_.Preferences, options_.PublicMatchings, *platform);
      reporter.SetLogo(state_.Preferences.FileAndDirectorySettings->Get(
          VNB::FileAndDirectorySettings::ReportPDFs::Content::LogoFile));
      result.hasReportPDF = reporter.Write(options_.ReportPDFPath, &progress_);
      if (progress_.IsCancelled()) return;
      check(result.hasReportPDF, "The report PDF could not be exported to:\n\n%s", options_.ReportPDFPath);
    }
  }

  CVNBState& state_;
  const QUuid platform_;
  const CExportOptions& options_;
  CProgress& progress_;
};

}  // namespace

CExportPlatformAction::CExportPlatformAction(const QUuid& uuid, const CExportOptions& edited)
    : platform(uuid), options(ReactiveState::Clone(edited)) {}

QString CExportPlatformAction::Describe() const {
  QString text = Text("platform='%s'", platform);
  if (options->ExportPlatform) {
    text += Text(" file='%s'", options->PlatformPath);
    if (options->SplitComponents) text += Text(" separate_component_file='%s'", options->SeparateComponentPath);
  }
  if (options->GenerateReportCSV) text += Text(" csv_file='%s'", options->ReportCSVPath);
  if (options->GenerateReportPDF) text += Text(" pdf_file='%s'", options->ReportPDFPath);
  return text;
}

SExportResult CExportPlatformAction::Execute(CVNBState& state) const {
  SExportResult result;
  if (!MayWriteFiles(*options)) {
    result.ok = false;
    result.message = "The platform could not be exported because write access was denied.";
    return result;
  }

  QStringList errors;
  Operator().RunBusy("Export platform", [&](CProgress& progress) {
    CExport work(state, platform, *options, progress);
    work.Run();
    result = work.result;
    errors = work.errors;
  });
  if (result.hasReportPDF && options->OpenReportPDF &&
      !QDesktopServices::openUrl(QUrl::fromLocalFile(options->ReportPDFPath))) {
    errors.append(Text("The report PDF could not be opened:\n\n%s", options->ReportPDFPath));
  }
  for (const QString& error : errors) ShowError(error);
  result.ok = errors.isEmpty() && !result.isCancelled;
  result.message = result.isCancelled ? "The export was cancelled." : errors.join("\n\n");
  state.RefreshAvailableModels(false);
  return result;
}
