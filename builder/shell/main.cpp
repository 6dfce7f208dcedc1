#include <QApplication>

#include "builder/reactivemfc/CrashHandler.h"
#include "builder/shell/Application.h"
#include "builder/shell/CrashReports.h"
#include "builder/shell/DocumentType.h"
#include "builder/shell/MainFrame.h"
#include "builder/shell/SessionEnd.h"

int main(int count, char** arguments) {
  const QString dump = ReactiveMFC::TakeDumpToReport();
  if (!dump.isEmpty()) return RunCrashReporter(count, arguments, dump);

  QApplication qt(count, arguments);
  CVNBApplication application;
  StartErrorReporting();
  if (const std::optional<int> exitCode = application.Start(qt.arguments().mid(1))) return *exitCode;
  CloseWhenSessionEnds(application.GetMainFrame());
  RegisterDocumentType(qt.applicationFilePath());
  return qt.exec();
}
