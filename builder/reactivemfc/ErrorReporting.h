#pragma once

#include "builder/reactivemfc/ErrorReport.h"
#include "builder/reactivemfc/ErrorReportingDialog.h"

// What happens after a crash:
//
// 1. The crashed process writes "VNBuilder.exe.<process id>.dmp" and starts the program anew (CrashHandler.h).
// 2. That process only calls `ShowErrorReportingDialog`. After the answer the dump is "VNBuilder_minidump.dmp".
// 3. A dump that nobody was asked about keeps its first name, and `ReportPendingCrashDumps` finds it at the next start.
//
// Nothing is sent without the operator's yes.
namespace ReactiveMFC {

/// Installs the crash handler for the running program, see CrashHandler.h. A second call throws `CbException`.
void InstallErrorReporting(const char* (*getRenderer)());

/// The names of the dumps that were asked about last. Their folder exists afterwards.
SCrashDumpPaths GetCrashDumpPaths();

/// Asks about the crash that has just happened.
void ShowErrorReportingDialog(const SErrorReportingOptions& options, const QString& dumpPath);
/// Asks about one dump of an earlier run, if there is any, and deletes it.
void ReportPendingCrashDumps(SErrorReportingOptions options);

/// Writes the report beside the mini dump, uploads both, and tells the operator the outcome.
void SendErrorReport(const QString& service, const QString& summary, const QString& details,
                     const SCrashDumpPaths& dumps);

}  // namespace ReactiveMFC
