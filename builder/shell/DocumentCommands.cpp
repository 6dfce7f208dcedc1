#include "builder/shell/DocumentCommands.h"

#include <QDir>
#include <QFileInfo>

#include "builder/configuration/ExportDialog.h"
#include "builder/configuration/NewPlatformSheet.h"
#include "builder/configuration/OpenJobDialog.h"
#include "builder/documents/BuildingJobs.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/framework/FileSystemHelper.h"
#include "builder/reactivemfc/BrowseCtrl.h"
#include "builder/reactivemfc/FileDialogs.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/OptionStore.h"

using namespace ReactiveMFC;
using EFile = CVNBDocumentContext::EFile;

namespace {

constexpr const char* c_recentFiles = "Recent Files";
constexpr qsizetype c_maxRecentFiles = 4;
const std::vector<CBrowseCtrl::SFilter> c_filters = {{"VNBuilder Files (*.vnb)", "*.vnb"}};

/// Where a file dialog begins.
QString FindFolder(const QString& path) {
  QString folder;
  CFileSystemHelper::FindExistingAncestor(path, folder);
  return folder;
}

CVNBDocumentContext MakeContext() {
  CVNBDocumentContext context;
  context.AttachState(State()->Preferences);
  return context;
}

}  // namespace

void NewPlatform(QWidget* parent) {
  CVNBDocumentContext context = MakeContext();
  const std::unique_ptr<CPlatform> platform = DocumentTemplate().PreparePlatform(context);
  if (!platform) return;
  CNewPlatformSheet sheet(context, *platform);
  if (!sheet.DoModal(parent)) return;
  const CPlatform& edited = sheet.GetEditedState();
  CVNBDocumentContext::SJobData& job = context.GetJobData();
  job.Name = edited.Name;
  job.Printer = edited.Printer.Name;
  job.Material = edited.Material.Name;
  job.LotNumber = edited.Material.LotNumber;
  job.HasNoLotNumber = job.LotNumber.isEmpty();
  DocumentTemplate().CreateDocument(context);
}

void OpenPlatforms(QWidget* parent) {
  const QString folder = FindFolder(MakeContext().GetFileFolder(EFile::Document));
  const QStringList paths = ShowFileDialog(EFileDialog::Open, parent, folder, {}, c_filters, "vnb", AllowMultiSelect);
  for (const QString& path : paths) OpenDocumentFile(path);
}

CVNBDocument* OpenDocumentFile(const QString& path) {
  CVNBDocumentContext context = MakeContext();
  context.GetJobData().DocumentFile = QFileInfo(path).absoluteFilePath();
  return DocumentTemplate().OpenDocument(context);
}

void OpenPrintJob(QWidget* parent) {
  COpenJobDialog dialog;
  if (!dialog.DoModal(parent)) return;
  const CJob& job = dialog.GetJob();
  CVNBDocumentContext context = MakeContext();
  if (job.IsPlainReference()) {
    context.SetID(job.Reference);
  } else {
    context.SetFilePath(EFile::Message, job.Reference);
  }
  ReceiveERPLinkMessages(State()->Preferences, context.GetFilePath(EFile::Message));
}

void SaveDocumentAs(CVNBDocument& document, QWidget* parent) {
  const QFileInfo present(document.GetContext().GetFilePath(EFile::Document));
  const QString folder = FindFolder(present.path());
  const QStringList paths =
      ShowFileDialog(EFileDialog::Save, parent, folder, present.fileName(), c_filters, "vnb", PromptOverwrite);
  if (!paths.isEmpty()) document.SaveAs(paths.front());
}

void ExportDocument(CVNBDocument& document, QWidget* parent) {
  CExportDialog dialog(*document.MakeExportOptions());
  if (dialog.DoModal(parent)) document.Export(dialog.GetEditedState());
}

void CloseDocument(CVNBDocument& document) {
  if (document.CanClose()) document.Close();
}

QStringList GetRecentFiles() { return OptionStore::Open()->value(c_recentFiles).toStringList(); }

void AddRecentFile(const QString& path) {
  QStringList files = GetRecentFiles();
  files.removeAll(path);
  files.prepend(path);
  OptionStore::Open()->setValue(c_recentFiles, files.mid(0, c_maxRecentFiles));
}

void OpenRecentFile(const QString& path) {
  if (OpenDocumentFile(path)) return;
  QStringList files = GetRecentFiles();
  files.removeAll(path);
  OptionStore::Open()->setValue(c_recentFiles, files);
}
