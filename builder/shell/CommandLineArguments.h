#pragma once

#include <QStringList>

/// What the program is started with: one document to open, and `-execute` with the message file or URL of a job. Tells
/// the operator what it does not know, and goes on.
struct CCommandLineArguments {
  CCommandLineArguments() = default;
  /// Without the program's name.
  explicit CCommandLineArguments(const QStringList& arguments);

  QString FileName;
  QString MessageSource;  // an absolute path or a URL
};
