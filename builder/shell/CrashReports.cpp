#include "builder/shell/CrashReports.h"

#include <QApplication>
#include <cstdlib>

#include "builder/reactivemfc/ErrorReporting.h"
#include "builder/reactivemfc/ProductVersion.h"
#include "builder/shell/Application.h"
#include "builder/state/ApplicationSettings.h"
#include "foundation/base/OptionStore.h"
#include "foundation/graphics/Renderer.h"

using namespace ReactiveMFC;

namespace {

bool HasDisplay() { return QApplication::platformName() != "offscreen" && QApplication::platformName() != "minimal"; }

SErrorReportingOptions MakeOptions() {
  return {.ProductName = GetProduct().name,
          .Version = GetProduct().version.toString(),
          .HelpContextId = EHelpTopic::ErrorReports,
          .HelpFilePath = [] { return CApplicationSettings().GetHelpFilePath(); },
          .Service = OptionStore::GetServiceAddress()};
}

}  // namespace

void StartErrorReporting() {
  InstallErrorReporting(&Graphics::GetRendererName);
  if (HasDisplay()) ReportPendingCrashDumps(MakeOptions());
}

int RunCrashReporter(int count, char** arguments, const QString& dumpPath) {
  // Qt would abort, with many words, when it finds no display.
  qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString&) {
    if (type == QtFatalMsg) std::_Exit(EXIT_FAILURE);
  });
  const QApplication qt(count, arguments);
  const CVNBApplication application;  // never started, so it reads no preferences
  if (!HasDisplay()) return EXIT_FAILURE;
  ShowErrorReportingDialog(MakeOptions(), dumpPath);
  return EXIT_SUCCESS;
}
