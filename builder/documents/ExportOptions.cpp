#include "builder/documents/ExportOptions.h"

#include <QDir>
#include <QFileInfo>
#include <set>

#include "builder/framework/FileSystemHelper.h"
#include "builder/state/DataDirectory.h"
#include "foundation/base/Text.h"

namespace {

/// What is to be said about a path before anything is written there.
CStateValidation ValidatePath(const QString& path, const char* extension) {
  const auto fail = [&](EPathStatus status) {
    return CStateValidation{CStateValidation::Error, CFileSystemHelper::GetPathStatusText(status, path)};
  };
  if (path.isEmpty()) return fail(EPathStatus::Empty);
  if (const QString reason = CFileSystemHelper::ExplainRelativePath(path); !reason.isEmpty())
    return {CStateValidation::Error, reason};
  const QFileInfo info(path);
  if (info.completeBaseName().isEmpty()) return fail(EPathStatus::InvalidName);
  if (info.suffix().compare(extension, Qt::CaseInsensitive) != 0) return fail(EPathStatus::ExtensionNotAllowed);
  if (const QString reason = ExplainLostDataDirectory(path); !reason.isEmpty())
    return {CStateValidation::Error, reason};
  QString folder;
  CFileSystemHelper::FindExistingAncestor(info.path(), folder);
  if (!QFileInfo(folder).isDir()) return fail(EPathStatus::FolderError);
  if (!QFileInfo(folder).isWritable()) return fail(EPathStatus::FolderDenied);
  const EPathStatus status = CFileSystemHelper::CheckPath(path, false);
  if (status == EPathStatus::FileExists)
    return {CStateValidation::Warning, CFileSystemHelper::GetPathStatusText(status, path)};
  return status == EPathStatus::Free ? CStateValidation() : fail(status);
}

CStateValidation ValidateFolder(const QString& path) {
  if (path.isEmpty()) return {CStateValidation::Warning, "Path is empty: the models stay where they are."};
  if (const QString reason = CFileSystemHelper::ExplainRelativePath(path); !reason.isEmpty())
    return {CStateValidation::Error, reason};
  const QFileInfo info(path);
  if (!info.exists() || info.isDir()) return {};
  return {CStateValidation::Error, CFileSystemHelper::GetPathStatusText(EPathStatus::IsFile, path)};
}

}  // namespace

bool CExportOptions::UpdateDerived() {
  bool hasWritten = false;
  const auto set = [&](CStateAtom<CStateValidation>& validation, const CStateValidation& value) {
    if (validation == value) return;
    validation = value;
    hasWritten = true;
  };

  struct SFile {
    bool isWritten;
    const QString& path;
    const char* extension;
    CStateAtom<CStateValidation>& validation;
  };
  std::set<QString> paths;
  for (const SFile& file : {
           SFile{ExportPlatform, PlatformPath, "stl", PlatformPathValidation},
           SFile{ExportPlatform && SplitComponents, SeparateComponentPath, "stl", SeparateComponentPathValidation},
           SFile{GenerateReportCSV, ReportCSVPath, "csv", ReportCSVPathValidation},
           SFile{GenerateReportPDF, ReportPDFPath, "pdf", ReportPDFPathValidation},
           SFile{SaveDocument, DocumentPath, "vnb", DocumentPathValidation},
       }) {
    CStateValidation validation;
    if (file.isWritten) {
      validation = ValidatePath(file.path, file.extension);
      if (validation.Status == CStateValidation::Warning && file.path == OpenDocumentPath) validation = {};
      if (validation.Status != CStateValidation::Error && !paths.insert(QDir::cleanPath(file.path)).second) {
        validation = {CStateValidation::Error, "Another file of this export has the same path."};
      }
    }
    set(file.validation, validation);
  }
  set(MovedModelsFolderPathValidation, ExportPlatform ? ValidateFolder(MovedModelsFolderPath) : CStateValidation());
  return hasWritten;
}

bool CExportOptions::IsValid() const {
  const auto isError = [](const CStateValidation& validation) { return validation.Status == CStateValidation::Error; };
  return (ExportPlatform || GenerateReportCSV || GenerateReportPDF) && !isError(PlatformPathValidation) &&
         !isError(SeparateComponentPathValidation) && !isError(MovedModelsFolderPathValidation) &&
         !isError(ReportCSVPathValidation) && !isError(ReportPDFPathValidation) && !isError(DocumentPathValidation);
}
