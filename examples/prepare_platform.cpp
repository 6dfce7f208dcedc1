// The whole job without a window, through the same actions that an operator's clicks cause: makes a platform for a
// catalogue printer, brings the models onto it, exports it and saves it. It reads and changes none of the operator's
// settings.
//
//     prepare_platform --out DIR [--printer "Asiga/MAX"] [--name NAME] [--set KEY=VALUE]... MODEL...
//
// A platform document among the models is opened and exported again. DIR then holds NAME.vnb, NAME.stl, NAME.csv and
// NAME.pdf. Standard output gets one JSON object. Models that cannot be read or do not fit, and whatever else
// will not print, are named on the error stream; the files are still written, and the exit code is 1.

#include <QCommandLineParser>
#include <QDir>
#include <QGuiApplication>
#include <chrono>
#include <clocale>
#include <cmath>
#include <iostream>
#include <mutex>
#include <nlohmann/json.hpp>
#include <optional>

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/framework/Operator.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Exception.h"
#include "foundation/base/Text.h"

namespace {

using Clock = std::chrono::steady_clock;
using EFile = CVNBDocumentContext::EFile;

/// Notes when the work had loaded its files.
class CLoadTime : public CProgress {
 public:
  void SetStep(const QString& name, double) override {
    const std::lock_guard lock(mutex_);
    if (end == Clock::time_point() && !name.startsWith("Load")) end = Clock::now();
  }
  Clock::time_point end;

 private:
  std::mutex mutex_;
};

/// Agrees to everything, since the caller chose folder and models, and remembers whether anything failed.
class CCaller : public IOperator {
 public:
  EAnswer Ask(EIcon icon, const QString&, const QString& text, const std::vector<EAnswer>& answers) override {
    if (icon == EIcon::Error) Tell(QString(text).replace("\n\n", " "));
    if (icon == EIcon::Danger) Tell(text.section("\n\n", 0, -2));  // without the question that ends it
    return answers.front();
  }
  bool RunBusy(const QString&, const std::function<void(CProgress&)>& work) override {
    CLoadTime time;
    work(time);
    loaded = time.end;
    return true;
  }
  void Tell(const QString& error) {
    std::cerr << error.toStdString() << std::endl;
    hasFailed = true;
  }

  bool hasFailed = false;
  Clock::time_point loaded;  // in the last work
};

// --- Settings from the command line ---

using CTexts = std::map<QString, QString>;  // by full key

/// A text as a value of the type that stands there. Nothing for "1,5", which would be read as 1 and printed so.
std::optional<CbVariant> Convert(const QString& text, const CbVariant& place) {
  const auto convert = [&]<class T>(const T&) -> std::optional<CbVariant> {
    bool isOfType = true;
    if constexpr (std::is_same_v<T, bool>) {
      isOfType = QStringList{"true", "false", "1", "0"}.contains(text);
    } else if constexpr (std::is_integral_v<T>) {
      text.toLongLong(&isOfType);
    } else if constexpr (std::is_floating_point_v<T>) {
      isOfType = std::isfinite(text.toDouble(&isOfType)) && isOfType;
    }
    if constexpr (!std::is_same_v<T, std::monostate>) {
      if (isOfType) return CbVariant(CbVariant(text).ConvertTo<T>());
    }
    return std::nullopt;
  };
  return std::visit(convert, static_cast<const CbVariantBase&>(place));
}

/// The ones that the schema knows.
vns::KvPropletData Select(const CTexts& texts, const CStatePropletsCore& properties) {
  vns::KvPropletData selected;
  for (const auto& [key, text] : texts) {
    if (!properties->HasValue(key)) continue;
    const std::optional<CbVariant> value = Convert(text, properties->GetVariant(key));
    if (value) selected.SetValue(key, *value);
    const auto element = properties.GetSchema().FindElement(key);
    if (!value || !element || !element->Validate(selected)) throw CbException(Text("%s cannot be '%s'.", key, text));
  }
  return selected;
}

void Apply(const CTexts& texts, CPrinter& printer) {
  printer.Properties.SetValues(Select(texts, printer.Properties));
  printer.BaseLayerProperties.SetValues(Select(texts, printer.BaseLayerProperties));
  printer.MultiLayerProperties.SetValues(Select(texts, printer.MultiLayerProperties));
  printer.ReferenceBlockProperties.SetValues(Select(texts, printer.ReferenceBlockProperties));
  for (CModelPreset& preset : printer.ModelPresets) preset.Properties.SetValues(Select(texts, preset.Properties));
}

CTexts ParseSettings(const QStringList& arguments) {
  const CPrinter printer;
  const vns::KvPropletData* const c_known[] = {&printer.Properties.Get(), &printer.BaseLayerProperties.Get(),
                                               &printer.ReferenceBlockProperties.Get(),
                                               &printer.ModelPresets[0].Properties.Get()};
  CTexts texts;
  for (const QString& argument : arguments) {
    const QString key = argument.section('=', 0, 0);
    const auto isKnown = [&](const vns::KvPropletData* data) { return data->HasValue(key); };
    if (!argument.contains('=') || std::ranges::none_of(c_known, isKnown)) {
      throw CbException(Text("'%s' is no KEY=VALUE of a printer, layer or model property.", argument));
    }
    texts[key] = argument.section('=', 1);
  }
  return texts;
}

// --- The job ---

struct SJob {
  QString folder, printer, name;  ///< an opened document keeps its printer and name when these are empty
  CTexts settings;
  QString document;
  QStringList models;
};

/// Takes a printer from the catalogue, as the operator does in the sheet "Create a new printer".
void AddPrinter(CPreferences& preferences, const SJob& job) {
  FillPredefinedPrinterTable(preferences);
  const QString maker = job.printer.section('/', 0, 0), name = job.printer.section('/', 1);
  const CPredefinedPrinterCompany* company = std::as_const(preferences).FindPredefinedPrinterCompany(maker);
  const CPrinter* source = company ? company->FindPrinter(name) : nullptr;
  if (!source) throw CbException(Text("There is no printer '%s' in the catalogue.", job.printer));
  const QString fullName = maker + ' ' + name;
  CPrinter& printer = preferences.GetOrAddPrinter(fullName);
  printer = *source;
  printer.Name = fullName;
  ResetPrinterModelPresets(printer);
  Apply(job.settings, printer);
  preferences.DefaultPrinter = fullName;
}

/// Fills the preferences for this run alone.
void Configure(CVNBState& state, const SJob& job) {
  CPreferences& preferences = state.Preferences;
  if (!job.printer.isEmpty()) AddPrinter(preferences, job);
  for (const QString& model : job.models) {
    preferences.GetOrAddModelDirectory(QFileInfo(model).path(), "{{id}}{{side}}", GetDefaultPresetName());
  }
  vns::KvPropletData& files = preferences.FileAndDirectorySettings.Modify();
  files.Set(VNB::FileAndDirectorySettings::Documents::Location, job.folder);
  files.Set(VNB::FileAndDirectorySettings::Platforms::Location, job.folder);
  preferences.GeneratePlatformReportCSV = true;
  preferences.GeneratePlatformReportPDF = true;
  state.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::LastUsedValues::SaveDocumentAfterExport, false);
}

/// Gives an opened platform the printer, name and settings of the command line.
void Change(const CPlatform& platform, const SJob& job) {
  const QUuid uuid = platform.UUID;
  if (!job.printer.isEmpty()) State().Execute(CChangePrinterAction{uuid, State()->Preferences.DefaultPrinter});
  if (!job.name.isEmpty()) State().Execute(CSetPlatformNameAction{uuid, job.name});
  if (job.settings.empty()) return;
  State().Modify([&](CVNBState& state) { Apply(job.settings, state.FindPlatform(uuid)->Printer); });
  for (const CLayer& layer : platform.Layers) {
    State().Execute(CChangePropertiesOfLayerAction{uuid, layer.UUID, Select(job.settings, layer.Properties)});
  }
  if (platform.Models.empty()) return;
  std::set<QUuid> models;
  for (const CModel& model : platform.Models) models.insert(model.UUID);
  State().Execute(CChangePropertiesOfModelsAction{uuid, models, Select(job.settings, platform.Models[0].Properties)});
}

CVNBDocument* OpenDocument(const SJob& job) {
  CVNBDocumentContext context;
  context.AttachState(State()->Preferences);
  CVNBDocument* document;
  if (job.document.isEmpty()) {
    context.SetID(job.name);
    context.GetJobData().Name = job.name;
    document = DocumentTemplate().CreateDocument(context);
  } else {
    context.SetFilePath(EFile::Document, job.document);
    document = DocumentTemplate().OpenDocument(context);
    if (document) Change(*document->GetContext().GetPlatform(), job);
  }
  if (!document) throw CbException("There is no platform.");
  // From now on it is a file of the caller's folder, called after the platform as all others.
  document->GetContext().SetFilePath(EFile::Document, {});
  document->GetContext().SetID(document->GetContext().GetPlatform()->Name);
  return document;
}

void AddModels(const SJob& job, const QUuid& platform) {
  if (job.models.isEmpty()) return;
  CAddModelsAction::SGroup group{{}, false};
  CFileTitleMatcher titles(State()->Preferences.Placeholders, "{{id}}{{side}}");
  for (const QString& path : job.models) {
    CAvailableModels::SItem item;
    std::map<QString, QString> values;
    item.Name = QFileInfo(path).completeBaseName();
    titles.Match(item.Name, values);
    item.ID = values["id"];
    item.FilePath = path;
    item.Side = values["side"] == "left"    ? EModelSide::Left
                : values["side"] == "right" ? EModelSide::Right
                                            : EModelSide::Unknown;
    item.Preset = GetDefaultPresetName();
    group.models.push_back(CAddModelsAction::SModel::From(item));
  }
  State().Execute(CAddModelsAction{platform, {group}, CAddModelsAction::EPlacement::OntoOrNextToPlatform});
}

double GetSeconds(Clock::duration time) {
  return std::round(std::chrono::duration<double>(time).count() * 1000) / 1000;
}

/// @return what goes to standard output
nlohmann::ordered_json Run(const SJob& job, CCaller& caller) {
  State().Modify([&](CVNBState& state) { Configure(state, job); });
  const Clock::time_point start = Clock::now();
  CVNBDocument* const document = OpenDocument(job);
  const CPlatform& platform = *document->GetContext().GetPlatform();
  caller.loaded = Clock::now();
  AddModels(job, platform.UUID);
  const Clock::time_point placed = Clock::now(), loaded = caller.loaded;

  size_t placedCount = 0;
  for (const CModel& model : platform.Models) {
    if (model.LayerUUID == platform.TemporaryLayer.UUID) {
      caller.Tell(Text("The model '%s' does not fit onto the platform.", model.Name));
    } else {
      ++placedCount;
    }
  }

  if (!document->Export(*document->MakeExportOptions())) caller.hasFailed = true;
  const Clock::time_point exported = Clock::now();
  // After the export, so that the document knows what is printed.
  if (!document->SaveAs(document->GetContext().GetFilePath(EFile::Document))) caller.hasFailed = true;
  const Clock::time_point saved = Clock::now();

  return {{"name", platform.Name->toStdString()},
          {"models", platform.Models.size()},
          {"placed", placedCount},
          {"layers", platform.Layers.size()},
          {"seconds",
           {{"load", GetSeconds(loaded - start)},
            {"place", GetSeconds(placed - loaded)},
            {"export", GetSeconds(exported - placed)},
            {"save", GetSeconds(saved - exported)}}}};
}

SJob ParseArguments(const QCoreApplication& application) {
  QCommandLineParser parser;
  parser.setApplicationDescription("Prepares a platform for printing, without a window.");
  parser.addHelpOption();
  parser.addOptions({{"out", "The folder for all results.", "DIR"},
                     {"printer", "Maker and name of a catalogue printer, \"Asiga/MAX\" for a new platform.", "PRINTER"},
                     {"name", "Name of the platform and its files, \"Platform\" for a new one.", "NAME"},
                     {"set", "Changes a printer, layer or model property.", "KEY=VALUE"}});
  parser.addPositionalArgument("MODEL", "Model files (asc, hps, ply, stl), or a platform document (vnb).", "MODEL...");
  parser.process(application);
  if (!parser.isSet("out") || parser.positionalArguments().isEmpty()) parser.showHelp(1);

  SJob job{QDir(parser.value("out")).absolutePath(),
           parser.value("printer"),
           parser.value("name"),
           ParseSettings(parser.values("set")),
           {},
           {}};
  for (const QString& argument : parser.positionalArguments()) {
    const QFileInfo file(argument);
    const bool isDocument = file.suffix().compare("vnb", Qt::CaseInsensitive) == 0;
    if (isDocument && !job.document.isEmpty()) throw CbException("Only one platform document can be opened.");
    if (isDocument) {
      job.document = file.absoluteFilePath();
    } else {
      job.models.append(file.absoluteFilePath());
    }
  }
  if (job.document.isEmpty()) {
    if (job.printer.isEmpty()) job.printer = "Asiga/MAX";
    if (job.name.isEmpty()) job.name = "Platform";
  }
  return job;
}

}  // namespace

int main(int argc, char* argv[]) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QGuiApplication application(argc, argv);
  std::setlocale(LC_NUMERIC, "C");
  const auto settings = std::make_shared<CApplicationSettings>();
  QCoreApplication::setApplicationName(settings->GetProductInformation().name);
  QCoreApplication::setApplicationVersion(c_productVersion);
  Settings::SetApplicationSettings(settings);

  auto owned = std::make_unique<CCaller>();
  CCaller& caller = *owned;
  SetOperator(std::move(owned));
  try {
    std::cout << Run(ParseArguments(application), caller).dump() << std::endl;
  } catch (const std::exception& failure) {
    caller.Tell(QString::fromUtf8(failure.what()));
  }
  return caller.hasFailed ? 1 : 0;
}
