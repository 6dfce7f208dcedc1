#pragma once

#include <QByteArray>
#include <QString>

namespace ReactiveMFC {

struct SCrashDumpPaths {
  QString Mini;
  QString Full;  // its size is reported, its content never sent; may be empty
};

/// The JSON document that goes with a dump: product, system, memory, local disks and what happened. It names no model,
/// order or patient.
QByteArray MakeErrorReport(const QString& summary, const QString& details, const SCrashDumpPaths& dumps);

/// Posts report and dump to the web service, and waits up to 10 seconds. Throws `Network::Http::CException` when the
/// service does not take them, and `CbException` when there is no service or no dump.
void UploadErrorReport(const QString& service, const QByteArray& report, const QString& miniDumpPath);

}  // namespace ReactiveMFC
