#pragma once

#include <QString>
#include <QUuid>
#include <memory>

class CExportOptions;
class CVNBState;

/// What became of an export. Failures have been shown to the operator already.
struct SExportResult {
  bool ok = true;  ///< all that was asked for is done; reports that the operator skipped do not count
  QString message;
  bool isCancelled = false;  ///< nothing was written
  bool hasPlatform = false, hasReportCSV = false, hasReportPDF = false;
  bool isPlatformSaved = false;  ///< what was printed had no unsaved changes
};

/// Writes the print files, moves the printed models away, and writes the reports. With the print files
/// written, the platform's build task is paused.
///
/// First the platform and its models' files are checked, and the operator is asked whether to go on if it may not print
/// what is ordered.
/// All paths are checked before anything is written. Until the print files are complete and renamed into place the
/// operator can cancel: then nothing has changed, as after a failure. After that only the reports can be skipped.
struct CExportPlatformAction {
  CExportPlatformAction(const QUuid& platform, const CExportOptions&);

  QUuid platform;
  std::shared_ptr<const CExportOptions> options;

  QString Describe() const;
  SExportResult Execute(CVNBState&) const;
};
