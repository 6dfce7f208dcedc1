#include "builder/documents/ExportPlatformAction.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>
#include <functional>
#include <future>
#include <set>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformActions.h"
#include "builder/documents/BuildTaskExecutor.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/PrintedFiles.h"
#include "builder/framework/FileSystemHelper.h"
#include "builder/geometry/ModelFile.h"
#include "builder/reports/CSVReporter.h"
#include "builder/reports/PDF3DReporter.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/ModelFileState.h"
#include "builder/state/VNBState.h"
#include "foundation/base/Failures.h"
#include "foundation/base/Memory.h"

namespace {

constexpr const char* c_cancelled = "The export was cancelled.";

bool WritesPlatform(const CExportOptions& o) { return o.ExportPlatform && !o.PlatformPath->isEmpty(); }
bool WritesSeparateComponents(const CExportOptions& o) { return WritesPlatform(o) && o.SplitComponents; }
bool WritesReportCSV(const CExportOptions& o) { return o.GenerateReportCSV && !o.ReportCSVPath->isEmpty(); }
bool WritesReportPDF(const CExportOptions& o) { return o.GenerateReportPDF && !o.ReportPDFPath->isEmpty(); }

/// Checks them all, so that the operator hears of everything at once.
bool MayWriteFiles(const CExportOptions& o) {
  bool mayWrite = true, isLossTold = false;
  const auto check = [&](bool isWritten, const QString& path) {
    if (!isWritten) return;
    if (const QString reason = ExplainLostDataDirectory(path); !reason.isEmpty()) {
      if (!isLossTold) ShowError(Text("The platform could not be exported to:\n\n%s\n\n%s", path, reason));
      isLossTold = true;
      mayWrite = false;
      return;
    }
    mayWrite &= CFileSystemHelper::ReportPathStatus(CFileSystemHelper::CheckPath(path, true), path, true);
  };
  check(WritesPlatform(o), o.PlatformPath);
  check(WritesSeparateComponents(o), o.SeparateComponentPath);
  check(WritesReportCSV(o), o.ReportCSVPath);
  check(WritesReportPDF(o), o.ReportPDFPath);
  return mayWrite;
}

/// True when the platform will print what is ordered, or the operator wants it as it is.
/// @param modelFiles gets what has become of them
bool IsFitToPrint(CPlatform& platform, const CPreferences& preferences, CModelFileStates& modelFiles) {
  std::vector<SPrintFault> faults = CheckPlatform(platform);
  Operator().RunBusy("Check model files", [&](CProgress&) {
    modelFiles = GetModelFileStates(platform, preferences);
    std::ranges::copy(FindModelFileFaults(platform, preferences, modelFiles), std::back_inserter(faults));
  });
  if (faults.empty()) return true;
  const QString text = Text("The platform '%s' may not print correctly.\n\n%s\n\nExport it anyway?", platform.Name,
                            DescribePrintFaults(faults));
  return Operator().Ask(EIcon::Danger, "VNBuilder", text, {EAnswer::Yes, EAnswer::No}) == EAnswer::Yes;
}

/// The files of an earlier export that must not lie beside the new print file. Reports are written anew. Separate
/// components are not, if the export is no longer split; their path may be another platform's, so the operator decides.
QStringList FindStaleFiles(const CExportOptions& o) {
  if (!WritesPlatform(o)) return {};
  QStringList files;
  if (WritesReportCSV(o)) files.append(o.ReportCSVPath);
  if (WritesReportPDF(o)) files.append(o.ReportPDFPath);

  const QFileInfo print(o.PlatformPath), separate(o.SeparateComponentPath);
  const bool leavesComponents =
      !o.SplitComponents && print.exists() && separate != print && IsOwnModelFile(o.SeparateComponentPath);
  if (!leavesComponents) return files;
  const QString text = Text(
      "The new print file holds all components. This file holds the separate components of an earlier export:\n\n%s"
      "\n\nDelete it?",
      o.SeparateComponentPath);
  if (Operator().Ask(EIcon::Question, "VNBuilder", text, {EAnswer::Yes, EAnswer::No}) == EAnswer::Yes) {
    files.append(o.SeparateComponentPath);
  }
  return files;
}

/// What arrives in place of a moved file is a new order, also for the tasks that were to leave the earlier one out.
void ForgetDeletedModels(CBuildFactory& factory, const CPlatform& platform, const SMovedFiles& moved) {
  std::set<QString> paths;
  for (const auto& [model, target] : moved.targets) paths.insert(platform.FindModel(model)->FilePath);
  for (CBuildTask& task : factory.BuildTasks) {
    std::erase_if(task.DeletedModels.Modify(), [&](const auto& deleted) { return paths.contains(deleted.first); });
  }
}

/// Writes the files of one export and keeps what is to be said about it.
class CExport {
 public:
  CExport(const CPreferences& preferences, const CPlatform& platform, const CModelFileStates& checked,
          const CExportOptions& options, CProgress& progress)
      : preferences_(preferences), platform_(platform), checked_(checked), options_(options), progress_(progress) {}

  void Run(const QStringList& staleFiles) {
    // Its pictures are drawn while the disk takes the print file.
    if (WritesReportPDF(options_)) reportPDF_ = std::async(std::launch::async, [this] { return composeReportPDF(); });
    if (WritesPlatform(options_)) {
      if (!writePrintFiles(staleFiles)) return;
      progress_.SetCancelText(WritesReportCSV(options_) || WritesReportPDF(options_) ? "Skip Reports" : "");
      moveModels();
    }
    writeReports();
  }

  SExportResult result;
  SMovedFiles moved;
  QStringList errors;

 private:
  /// Notes a failure with its reason below the error's text, which names the path.
  void attempt(const char* error, const QString& path, const std::function<void()>& step) {
    try {
      step();
    } catch (const std::exception& failure) {
      errors.append(Explain(Text(error, path), failure));
    }
  }

  bool writePrintFiles(const QStringList& staleFiles) {
    attempt("The platform could not be exported to:\n\n%s", options_.PlatformPath, [&] {
      const QString separatePath = options_.SplitComponents ? options_.SeparateComponentPath : QString();
      result.hasPlatform = ExportPlatformFiles(platform_, options_.PlatformPath, separatePath, progress_, staleFiles);
      result.isCancelled = !result.hasPlatform;
    });
    return result.hasPlatform;
  }

  void moveModels() {
    const QString& folder = options_.MovedModelsFolderPath;
    if (folder.isEmpty()) return;
    progress_.SetStep("Move models", 0.6);
    if (preferences_.MoveProcessedModelFiles) {
      attempt("The models could not be moved to:\n\n%s", folder,
              [&] { MoveProcessedModelFiles(platform_, preferences_, checked_, folder, moved); });
    }
    const auto tell = [&](const char* text, const QStringList& files) {
      if (!files.isEmpty()) errors.append(Text("%s:\n\n%s", text, files.join('\n')));
    };
    tell(
        "These model files have changed since they were added. The platform holds the earlier models, so the files "
        "were not moved",
        moved.changed);
    tell("These model files are printed, but were not moved, because their model directory has been changed or deleted",
         moved.withoutDirectory);
    tell(
        "These model files are printed, but were not moved, because their folder is out of reach. Move them away "
        "when it is back, or the next build task prints them again",
        moved.outOfReach);
    tell(
        "These model files are printed, but were gone before they could be moved, so perhaps another computer has "
        "printed them, too",
        moved.gone);
    attempt("The models could not be re-exported to:\n\n%s", folder,
            [&] { ReExportProcessedModelFiles(platform_, preferences_, folder); });
  }

  /// Null when the operator has cancelled.
  std::unique_ptr<CPDF3DReporter> composeReportPDF() const {
    auto reporter = std::make_unique<CPDF3DReporter>(preferences_, options_.PublicMatchings, platform_);
    reporter->SetLogo(
        preferences_.FileAndDirectorySettings->Get(VNB::FileAndDirectorySettings::ReportPDFs::Content::LogoFile));
    return reporter->Compose(&progress_) ? std::move(reporter) : nullptr;
  }

  void writeReports() {
    if (WritesReportCSV(options_) && !progress_.IsCancelled()) {
      progress_.SetStep("Write report CSV", 0.7);
      attempt("The report CSV could not be exported to:\n\n%s", options_.ReportCSVPath, [&] {
        CCSVReporter(platform_).Write(options_.ReportCSVPath);
        result.hasReportCSV = true;
      });
    }
    if (WritesReportPDF(options_) && !progress_.IsCancelled()) {
      progress_.SetStep("Write report PDF", 0.75);
      attempt("The report PDF could not be exported to:\n\n%s", options_.ReportPDFPath, [&] {
        const std::unique_ptr<CPDF3DReporter> reporter = reportPDF_.get();
        if (!reporter || progress_.IsCancelled()) return;  // it may have been ready before the operator cancelled
        reporter->Save(options_.ReportPDFPath);
        result.hasReportPDF = true;
      });
    }
  }

  const CPreferences& preferences_;
  const CPlatform& platform_;
  const CModelFileStates& checked_;
  const CExportOptions& options_;
  CProgress& progress_;
  std::future<std::unique_ptr<CPDF3DReporter>> reportPDF_;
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
  CPlatform* const exported = state.FindPlatform(platform);
  if (!exported) return {.ok = false, .message = "The platform could not be found."};
  CModelFileStates modelFiles;
  if (WritesPlatform(*options) && !IsFitToPrint(*exported, state.Preferences, modelFiles))
    return {.ok = false, .message = c_cancelled, .isCancelled = true};
  SExportResult result;
  if (!MayWriteFiles(*options)) {
    result.ok = false;
    result.message = "The platform could not be exported because write access was denied.";
    return result;
  }

  const QStringList staleFiles = FindStaleFiles(*options);
  SMovedFiles moved;
  QStringList errors;
  Operator().RunBusy("Export platform", [&](CProgress& progress) {
    exported->BringUpToDate();
    CExport work(state.Preferences, *exported, modelFiles, *options, progress);
    work.Run(staleFiles);
    result = work.result;
    moved = work.moved;
    errors = work.errors;
    ReturnFreeMemory();
  });
  if (result.hasPlatform) {
    result.isPlatformSaved = !exported->IsModified();  // before it notes that the models are printed
    NotePrintedModels(*exported, moved);
    ForgetDeletedModels(state.BuildFactory, *exported, moved);
    // What its task added from now on would be in the document, but in no print file.
    if (const CBuildTask* task = state.BuildFactory.FindBuildTaskOfPlatform(platform)) {
      CBuildTaskExecutor(state).Pause(task->BuildTemplate);
    }
  }
  if (result.hasReportPDF && options->OpenReportPDF &&
      !QDesktopServices::openUrl(QUrl::fromLocalFile(options->ReportPDFPath))) {
    errors.append(Text("The report PDF could not be opened:\n\n%s", options->ReportPDFPath));
  }
  for (const QString& error : errors) ShowError(error);
  result.ok = errors.isEmpty() && !result.isCancelled;
  result.message = result.isCancelled ? c_cancelled : errors.join("\n\n");
  state.RefreshAvailableModels(false);
  return result;
}
