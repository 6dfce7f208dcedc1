#include "builder/reactivemfc/ErrorReporting.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <memory>
#include <utility>

#include "builder/framework/Operator.h"
#include "builder/reactivemfc/CrashHandler.h"
#include "builder/reactivemfc/MessageBoxDialog.h"
#include "builder/reactivemfc/ProductVersion.h"
#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Http.h"
#include "foundation/base/Text.h"

namespace ReactiveMFC {

namespace {

QString GetDumpFolder() {
  const QString folder = KvFileSystem::GetSpecialFolder(KvFileSystem::ESpecialFolder::UserData) + "vns_crash_dumps/";
  QDir().mkpath(folder);
  return folder;
}

/// What the names of dumps begin with until the operator has been asked.
QString GetPendingPrefix() { return GetProduct().shortName + ".exe."; }

/// Keeps a program that starts meanwhile from offering the same dump. Null when it is gone or being offered.
std::unique_ptr<QFile> Claim(const QString& dumpPath) try {
  return KvFileSystem::OpenExclusively(dumpPath, QIODevice::ReadWrite | QIODevice::ExistingOnly);
} catch (const CbException&) {
  return nullptr;
}

}  // namespace

void InstallErrorReporting(const char* (*getRenderer)()) {
  static bool isInstalled = false;
  if (std::exchange(isInstalled, true)) throw CbException("Error reporting is installed already.");
  InstallCrashHandler(GetDumpFolder() + GetPendingPrefix(), QCoreApplication::applicationFilePath(), getRenderer);
}

SCrashDumpPaths GetCrashDumpPaths() {
  const QString stem = GetDumpFolder() + GetProduct().shortName;
  return {.Mini = stem + "_minidump.dmp", .Full = stem + "_fulldump.dmp"};
}

void ShowErrorReportingDialog(const SErrorReportingOptions& options, const QString& dumpPath) {
  const auto claim = Claim(dumpPath);
  bool isToBeSent = false;
  try {
    isToBeSent = CErrorReportingDialog(options).DoModal();
  } catch (const std::exception&) {
    KvMessageBoxDialog::Show(
        nullptr, "Unexpected Error",
        "An unhandled error occured and the error report dialog could not be opened. The application will be "
        "closed.\n\n"
        "Please re-install the application, and contact support@quelb.example if the problem occurs again.",
        KvMessageBoxDialog::ErrorIcon);
    return;
  }
  const SCrashDumpPaths dumps = GetCrashDumpPaths();
  QFile::remove(dumps.Mini);  // of an earlier crash: it must not be sent if this one could write none
  QFile::rename(dumpPath, dumps.Mini);
  if (isToBeSent) SendErrorReport(options.Service, "Unhandled Exception", "Unhandled Exception", dumps);
}

void ReportPendingCrashDumps(SErrorReportingOptions options) {
  options.Mode = SErrorReportingOptions::EMode::EarlierRun;
  options.QuitApplication = false;
  const QDir folder(GetDumpFolder());
  for (const QString& name : folder.entryList({GetPendingPrefix() + "*.dmp"}, QDir::Files, QDir::Name)) {
    const QString path = folder.filePath(name);
    const auto claim = Claim(path);
    if (!claim) continue;
    if (CErrorReportingDialog(options).DoModal())
      SendErrorReport(options.Service, "Unhandled crash (WER)", {}, {.Mini = path});
    QFile::remove(path);
    return;
  }
}

void SendErrorReport(const QString& service, const QString& summary, const QString& details,
                     const SCrashDumpPaths& dumps) {
  constexpr char c_notSent[] = "The error report could not be sent.";
  try {
    if (dumps.Mini.isEmpty()) throw CbException("There is no dump.");
    Operator().RunBusy("Send an error report", [&](CProgress&) {
      const QByteArray report = MakeErrorReport(summary, details, dumps);
      KvFileSystem::ReplaceFile(dumps.Mini + ".json", report);
      UploadErrorReport(service, report, dumps.Mini);
    });
  } catch (const std::exception& failure) {
    const auto* const reply = dynamic_cast<const Network::Http::CException*>(&failure);
    if (reply && reply->IsStatus()) {
      KvMessageBoxDialog::Show(nullptr, "Error",
                               Text("%s\n\nDetails: %u - %s", c_notSent, reply->code, reply->GetText()),
                               KvMessageBoxDialog::InformationIcon);
    } else {
      KvMessageBoxDialog::Show(nullptr, "Error", c_notSent, KvMessageBoxDialog::ErrorIcon);
    }
    return;
  }
  KvMessageBoxDialog::Show(nullptr, "Information", "The error report was successfully sent. Thank you!",
                           KvMessageBoxDialog::InformationIcon);
}

}  // namespace ReactiveMFC
