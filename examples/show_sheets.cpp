// Shows what the program asks its operator, as on a first start, and changes no settings:
//   show_sheets first-start|printer|platform|job|export
// or draws it without a display:
//   show_sheets export --picture export.png
// QT_SCALE_FACTOR=1.5 works as usual.

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <iostream>

#include "builder/configuration/ConfigurationSheet.h"
#include "builder/configuration/ExportDialog.h"
#include "builder/configuration/NewPlatformSheet.h"
#include "builder/configuration/NewPrinterSheet.h"
#include "builder/configuration/OpenJobDialog.h"
#include "builder/documents/VNBDocumentContext.h"
#include "builder/reactivemfc/IdleLoop.h"
#include "builder/reactivemfc/ProgressDialog.h"
#include "builder/reactivemfc/VisualManager.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBStateManager.h"

using namespace ReactiveMFC;

namespace {

void FillPreferences(CPreferences& preferences) {
  FillPredefinedPrinterTable(preferences);
  const CPredefinedPrinterCompany& maker = preferences.PredefinedPrinterCompanies[0];
  for (size_t i = 0; i < 2; ++i) {
    CPrinter& printer = preferences.GetOrAddPrinter(maker.Name + " " + maker.Printers[i].Name);
    const QString name = printer.Name;
    printer = maker.Printers[i];
    printer.Name = name;
  }
  preferences.DefaultPrinter = preferences.Printers[0].Name.Get();
  preferences.GetOrAddMaterial("Shell Rose").LotNumber = "2024-117";
  preferences.MoveProcessedModelFiles = true;
}

std::unique_ptr<CExportOptions> MakeExportOptions(const QString& folder) {
  auto options = std::make_unique<CExportOptions>();
  const QString title = folder + "/Platforming Output/4711";
  options->PlatformPath = title + ".stl";
  options->SeparateComponentPath = title + "SeparateComponent.stl";
  options->SplitComponents = true;
  options->MovedModelsFolderPath = title;
  options->GenerateReportPDF = true;
  options->ReportCSVPath = title + ".csv";
  options->ReportPDFPath = title + ".stl";  // a mistake
  options->DocumentPath = title + ".vnb";
  options->SaveDocument = true;
  QDir().mkpath(folder + "/Platforming Output");
  QFile(title + ".stl").open(QIODevice::WriteOnly);  // there is one already
  return options;
}

std::unique_ptr<CDialog> MakeSheet(const QString& name, CVNBDocumentContext& context, const QString& folder) {
  if (name == "first-start") {
    CConfigurationOptions options;
    options.SetDataPath(folder);
    return std::make_unique<CConfigurationSheet>(options);
  }
  if (name == "printer") return std::make_unique<CNewPrinterSheet>();
  if (name == "platform") {
    CPlatform platform;
    platform.SetPrinter(State()->Preferences.Printers[0]);
    platform.Material = State()->Preferences.Materials[0];
    return std::make_unique<CNewPlatformSheet>(context, platform);
  }
  if (name == "job") return std::make_unique<COpenJobDialog>();
  if (name == "export") return std::make_unique<CExportDialog>(*MakeExportOptions(folder));
  return nullptr;
}

}  // namespace

int main(int count, char** arguments) {
  QCommandLineParser parser;
  const QCommandLineOption picture("picture", "Draw to this file instead of a window.", "file");
  parser.addOption(picture);
  parser.addPositionalArgument("sheet", "first-start, printer, platform, job or export");
  parser.addHelpOption();
  QStringList words;
  for (int i = 0; i < count; ++i) words << QString::fromLocal8Bit(arguments[i]);
  if (words.contains("--picture")) qputenv("QT_QPA_PLATFORM", "offscreen");

  QApplication application(count, arguments);
  parser.process(application);
  QApplication::setStyle(new CVisualManager);
  SetOperator(std::make_unique<CWindowOperator>());

  const QTemporaryDir folder;
  State().Modify([](CVNBState& state) { FillPreferences(state.Preferences); });
  CVNBDocumentContext context;
  context.AttachState(State()->Preferences);
  context.SetID("4711");
  const std::unique_ptr<CDialog> sheet = MakeSheet(parser.positionalArguments().value(0), context, folder.path());
  if (!sheet) parser.showHelp(1);
  if (!parser.isSet(picture)) return sheet->DoModal() ? 0 : 1;

  sheet->show();
  sheet->UpdateNow();
  QApplication::processEvents();
  if (sheet->grab().save(parser.value(picture))) return 0;
  std::cerr << "cannot write " << parser.value(picture).toStdString() << std::endl;
  return 1;
}
