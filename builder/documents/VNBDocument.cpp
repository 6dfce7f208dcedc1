#include "builder/documents/VNBDocument.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>

#include "builder/actions/Describe.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/documents/BuildingJobs.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/ExportPlatformAction.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/framework/FileSystemHelper.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Memory.h"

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

/// Returns false.
bool RefuseToSave(const QString& path, const QString& reason) {
  ShowError(Text("The document could not be saved to:\n\n%s\n\n%s", path, reason));
  return false;
}

/// Tells the operator when it is not.
bool IsInReach(const QString& path) {
  QString reason = CFileSystemHelper::ExplainRelativePath(path);
  if (reason.isEmpty()) reason = ExplainLostDataDirectory(path);
  return reason.isEmpty() || RefuseToSave(path, reason);
}

/// A cropped baseplate stays so, with room for the new label.
void Rename(const CPlatform& platform, const QString& name) {
  if (platform.Name == name) return;
  const bool isCropped = platform.CanUncropBaseplate();
  State().Execute(CSetPlatformNameAction{platform.UUID, name});
  if (isCropped) State().Execute(CCropBaseplateAction{platform.UUID, true});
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

void CVNBDocument::resume(CVNBDocumentContext& job) {
  if (const ERPLink::SResponseChannel& channel = job.GetResponseChannel(); !channel.IsEmpty()) {
    if (channel != context_.GetResponseChannel()) report(ERPLink::EStatusCode::Closed);
    context_.GetResponseChannel() = channel;
    context_.GetMessageContext() = job.GetMessageContext();
  } else if (const QString& sender = job.GetMessageContext().Sender; !sender.isEmpty()) {
    context_.GetMessageContext().Sender = sender;  // its custom data go into the replies
  }

  using SJobData = CVNBDocumentContext::SJobData;
  const SJobData& named = job.GetJobData();
  SJobData& data = context_.GetJobData();
  for (QString SJobData::* text : {&SJobData::ID, &SJobData::PlatformFile, &SJobData::SeparateComponentFile,
                                   &SJobData::ReportCSVFile, &SJobData::ReportPDFFile}) {
    if (!(named.*text).isEmpty()) data.*text = named.*text;
  }
  if (!named.CustomData.isEmpty()) data.CustomData = named.CustomData;
  context_.SetOrigin(CVNBDocumentContext::EOrigin::ERPLinkJob);
  context_.GetERPLinkStatus() = job.GetERPLinkStatus();
  report(ERPLink::EStatusCode::Opened);
}

// --- Save ---

bool CVNBDocument::Save() {
  const QString path = context_.GetFilePath(EFile::Document);
  return mayReplace(path) && saveTo(path);
}

/// The size and the last bytes, which hold the checksum of the whole content.
QByteArray CVNBDocument::readFingerprint(const QString& path) {
  constexpr qint64 c_length = 256;
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly) || !file.seek(std::max<qint64>(0, file.size() - c_length))) return {};
  return QByteArray::number(file.size()) + file.read(c_length);
}

bool CVNBDocument::isChangedByOthers() const {
  const QByteArray present = readFingerprint(context_.GetFilePath(EFile::Document));
  return !present.isEmpty() && present != fingerprint_;
}

bool CVNBDocument::mayReplace(const QString& path) const {
  if (!IsInReach(path)) return false;
  // Any other file than its own may be another order's.
  if (!hasFile_ || path != context_.GetFilePath(EFile::Document)) {
    // A job could name any file of the user, such as one that a shell runs.
    if (QFileInfo(path).suffix().compare("vnb", Qt::CaseInsensitive) != 0) {
      return RefuseToSave(path, CFileSystemHelper::GetPathStatusText(EPathStatus::ExtensionNotAllowed, path));
    }
    return vns::CFileSystemHelper::ReportPathStatus(vns::CFileSystemHelper::CheckPath(path, true), path, true);
  }
  if (!isChangedByOthers()) return true;
  const QString text = Text(
      "Somebody else has changed this document since it was opened or saved here:\n\n%s\n\nDo you want to replace it? "
      "Those changes will be lost.",
      path);
  return Operator().Ask(EIcon::Danger, "VNBuilder", text, {EAnswer::Yes, EAnswer::No}) == EAnswer::Yes;
}

bool CVNBDocument::SaveAs(const QString& path) {
  const CPlatform* platform = context_.GetPlatform();
  if (!platform) return false;
  // The name is on the label and in the barcode, so it follows the id unless somebody has chosen it.
  const QString oldName = platform->Name, name = context_.GetPlatformNameForFile(path);
  Rename(*platform, name);
  if (saveTo(path)) return true;
  Rename(*platform, oldName);
  return false;
}

bool CVNBDocument::saveTo(const QString& path) {
  const CVNBDocument* other = owner_.FindDocumentOfFile(path);
  if (other && other != this) return RefuseToSave(path, "This file is open as another document.");
  if (!IsInReach(path)) return false;
  CFileSystemHelper::CreateFolderOf(path);
  if (!State().Execute(CSavePlatformAction{context_.GetPlatformUUID(), path}).ok) return false;
  if (path == context_.GetFilePath(EFile::Document)) {
    context_.GetJobData().DocumentFile = path;  // named after the id, which its title may not tell again
  } else {
    context_.SetFilePath(EFile::Document, path);
  }
  hasFile_ = true;
  fingerprint_ = readFingerprint(path);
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
  // A job that names a report's file wants that report. One that exists already would describe another platform.
  options->ReportCSVPath = context_.GetFilePath(EFile::ReportCSV);
  options->GenerateReportCSV = preferences.GeneratePlatformReportCSV || !job.ReportCSVFile.isEmpty() ||
                               QFileInfo::exists(options->ReportCSVPath);
  options->ReportPDFPath = context_.GetFilePath(EFile::ReportPDF);
  options->GenerateReportPDF = preferences.GeneratePlatformReportPDF || !job.ReportPDFFile.isEmpty() ||
                               QFileInfo::exists(options->ReportPDFPath);
  options->OpenReportPDF = preferences.OpenPlatformReportPDF.Get();
  options->SaveDocument = isJob() || lastUsed.Get(LastUsedValues::SaveDocumentAfterExport);
  options->DocumentPath = context_.GetFilePath(EFile::Document);
  if (hasFile_) options->OpenDocumentPath = options->DocumentPath.Get();
  options->CloseDocument = isJob() || lastUsed.Get(LastUsedValues::CloseDocumentAfterExport);
  options->PublicMatchings = context_.GetPublicMatchings();
  return options;
}

bool CVNBDocument::Export(const CExportOptions& options) {
  if (options.SaveDocument && !mayReplace(options.DocumentPath)) return false;
  const SExportResult result = State().Execute(CExportPlatformAction(context_.GetPlatformUUID(), options));
  if (result.isCancelled) return false;
  if (!isJob()) RememberChoices(options);
  const bool isExported = result.ok || result.hasPlatform;
  if (!isExported) return false;

  bool ok = result.ok;
  if (options.SaveDocument) ok &= saveTo(options.DocumentPath);  // with the name that was printed
  if (isJob() && result.hasPlatform) {
    CExportOptions written;
    written = options;
    const bool isInFile = hasFile_ && (result.isPlatformSaved || !IsModified()) && !isChangedByOthers();
    written.DocumentPath = isInFile ? context_.GetFilePath(EFile::Document) : QString();
    written.GenerateReportCSV = result.hasReportCSV;
    written.GenerateReportPDF = result.hasReportPDF;
    report(ERPLink::EStatusCode::Finished, written);
  }
  if (ok && options.CloseDocument && CanClose()) Close();
  return ok;
}

// --- Close ---

void CVNBDocument::Show() {
  owner_.Activated.Emit(*this);
  State().Update();
}

bool CVNBDocument::CanClose() {
  if (!IsModified()) return true;
  Show();  // the operator sees what he is asked about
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
  ReturnFreeMemory();
}
