#include "builder/actions/SettingsActions.h"
#include "builder/documents/ExportOptions.h"
#include "builder/documents/ExportPlatformAction.h"
#include "builder/documents/PrintedFiles.h"
#include "tests/builder/documents/DocumentsFixture.h"
#include "tests/support/FullDisk.h"

namespace {

/// A platform "7" with a model that may be moved away once it is printed, and everything to be written.
class Export : public CDocumentsFixture {
 protected:
  Export() {
    const QString model = MakeModel("Models/1L.stl");
    State().Modify([this](CVNBState& state) {
      state.Preferences.MoveProcessedModelFiles = true;
      state.Preferences.GeneratePlatformReportCSV = true;
      state.Preferences.GeneratePlatformReportPDF = true;
      state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>");
      state.Preferences.FindPrinter("P")->Properties.Modify().Set(VNB::PrinterProperties::Export::SplitComponents,
                                                                  true);
    });
    document = Create("7");
    AddModel(*document, model);
    options = document->MakeExportOptions();
  }

  CVNBDocument* document;
  std::unique_ptr<CExportOptions> options;
};

TEST_F(Export, WritesEverythingSavesAndCloses) {
  options->CloseDocument = true;
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(List("Platforms"), "7/ 7.csv 7.pdf 7.stl 7SeparateComponent.stl");
  EXPECT_EQ(List("Platforms/7"), "1L.stl");
  EXPECT_EQ(List("Models"), "");
  EXPECT_EQ(List("Documents"), "7.vnb");
  EXPECT_TRUE(DocumentTemplate().GetOpenDocuments().empty());
  EXPECT_TRUE(State()->Registry.LocalSettings->Get(VNB::LocalSettings::LastUsedValues::CloseDocumentAfterExport));
  EXPECT_TRUE(user.texts.isEmpty()) << user.texts.join('|').toStdString();
}

TEST_F(Export, CanBeCancelledUntilThePrintFilesAreThere) {
  EXPECT_TRUE(document->Export(*options));
  const QStringList steps = user.steps.mid(user.steps.indexOf("Join models"));
  MakeModel("Models/1L.stl");
  QDir(Path("Platforms")).removeRecursively();

  for (const QString& step : steps) {
    if (step.startsWith("Move")) break;
    user.cancelAt = step;
    EXPECT_FALSE(document->Export(*options));
    EXPECT_EQ(List("Platforms"), "") << step.toStdString();
    EXPECT_EQ(List("Models"), "1L.stl");
  }
  user.cancelAt = "Move models";
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(List("Platforms"), "7/ 7.stl 7SeparateComponent.stl");
  EXPECT_EQ(List("Models"), "");
  EXPECT_TRUE(user.texts.isEmpty()) << user.texts.join('|').toStdString();
}

TEST_F(Export, AReportThatIsBeingMadeCanBeSkipped) {
  options->GenerateReportPDF = true;
  user.cancelAt = "Write report PDF";
  EXPECT_TRUE(document->Export(*options));
  EXPECT_TRUE(user.steps.contains(user.cancelAt) && QFile::exists(options->PlatformPath));
  EXPECT_FALSE(QFile::exists(options->ReportPDFPath));
  EXPECT_TRUE(user.texts.isEmpty()) << user.texts.join('|').toStdString();
}

TEST_F(Export, FailureChangesNothing) {
  EXPECT_TRUE(document->Export(*options));
  const QByteArray before = Read(Path("Platforms/7.stl"));
  AddModel(*document, MakeModel("Models/2R.stl"));
  user.texts.clear();
  // Nobody can write a file with such a name.
  options->SeparateComponentPath = Path("Platforms/") + QString(300, 'x') + ".stl";
  const SExportResult result =
      State().Execute(CExportPlatformAction(document->GetContext().GetPlatformUUID(), *options));
  EXPECT_FALSE(result.ok || result.hasPlatform || result.hasReportCSV);
  EXPECT_EQ(user.texts.back(),
            "The platform could not be exported to:\n\n" + options->PlatformPath + "\n\nFile name too long");
  EXPECT_EQ(result.message, user.texts.back());
  EXPECT_EQ(Read(Path("Platforms/7.stl")), before);
  EXPECT_EQ(List("Models"), "2R.stl");
  EXPECT_EQ(List("Platforms"), "7/ 7.csv 7.pdf 7.stl 7SeparateComponent.stl");
}

TEST_F(Export, TellsWhyAFileFindsNoRoom) {
  options->SaveDocument = false;
  const auto getTextsOnAFullDisk = [&](const std::function<void()>& write) {
    user.texts.clear();
    const CFullDisk disk(100);
    write();
    return user.texts;
  };
  QStringList texts = getTextsOnAFullDisk([&] { document->Export(*options); });
  options->ExportPlatform = false;
  texts += getTextsOnAFullDisk([&] { document->Export(*options); });
  texts += getTextsOnAFullDisk([&] { document->Save(); });
  QDir().mkpath(Path("System/Preferences"));
  texts += getTextsOnAFullDisk([&] { State().Execute(CSetPreferencesAction(State()->Preferences)); });

  for (const char* what :
       {"The platform ", "The report CSV ", "The report PDF ", "The document ", "The preferences "}) {
    const auto isTold = [&](const QString& text) {
      return text.startsWith(what) && text.endsWith(CFullDisk::c_reason);
    };
    EXPECT_TRUE(std::ranges::any_of(texts, isTold)) << what << texts.join('|').toStdString();
  }
}

TEST_F(Export, LeavesANewerDesignInTheWorkList) {
  AddModel(*document, MakeModel("Models/2R.stl"));
  const QString redesigned = MakeModel("Models/1L.stl", {8, 6, 4.1f});
  options->CloseDocument = true;
  EXPECT_FALSE(document->Export(*options));
  EXPECT_EQ(List("Models"), "1L.stl");
  EXPECT_EQ(List("Platforms/7"), "2R.stl");
  ASSERT_EQ(user.texts.size(), 2) << "the question before the export, and what was not moved";
  EXPECT_TRUE(user.texts[1].endsWith(redesigned)) << user.texts[1].toStdString();
}

TEST_F(Export, RefusedPathsStopItBeforeItBegins) {
  QDir().mkpath(Path("Platforms/7.stl"));  // a folder
  MakeModel("Platforms/7.csv/x.stl");
  const SExportResult result =
      State().Execute(CExportPlatformAction(document->GetContext().GetPlatformUUID(), *options));
  EXPECT_FALSE(result.ok);
  EXPECT_EQ(result.message, "The platform could not be exported because write access was denied.");
  EXPECT_EQ(user.texts.size(), 2);  // both are told
  EXPECT_EQ(List("Platforms"), "7.csv/ 7.stl/");
}

TEST_F(Export, AsksBeforeItReplacesAnotherDocument) {
  options->DocumentPath = Path("other.vnb");
  ASSERT_TRUE(QFile::copy(MakeModel("other.stl"), options->DocumentPath));
  const QByteArray other = Read(options->DocumentPath);
  options->BringUpToDate();
  EXPECT_EQ(options->DocumentPathValidation->Status, CStateValidation::Warning);
  user.answer = EAnswer::No;
  EXPECT_FALSE(document->Export(*options));
  EXPECT_EQ(user.texts.size(), 1);
  EXPECT_EQ(Read(options->DocumentPath), other);
  EXPECT_EQ(List("Platforms"), "");

  user.answer = EAnswer::Yes;
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(user.texts.size(), 2);
  // From now on it is this document's own file.
  options = document->MakeExportOptions();
  options->BringUpToDate();
  EXPECT_EQ(options->DocumentPath, Path("other.vnb"));
  EXPECT_EQ(options->DocumentPathValidation->Status, CStateValidation::Valid);
}

TEST_F(Export, AsksOnceAboutAllThatWillNotPrint) {
  AddModel(*document, MakeModel("Models/2R.stl"));
  AddModel(*document, MakeModel("Models/3L.stl", {8, 6, 400}));
  State().Modify([&](CVNBState& state) {
    CPlatform& platform = *state.FindPlatform(document->GetContext().GetPlatformUUID());
    platform.Models[1].Transformation = platform.Models[0].Transformation.Get();
  });
  user.answer = EAnswer::No;
  EXPECT_FALSE(document->Export(*options));
  EXPECT_EQ(user.texts, QStringList{"The platform '7' may not print correctly.\n\n"
                                    "Intersecting another model:\n• '1L'\n• '2R'\n\n"
                                    "On no layer, and so not printed:\n• '3L'\n\nExport it anyway?"});
  EXPECT_EQ(List("Platforms"), "");
  EXPECT_EQ(List("Documents"), "");

  user.answer = EAnswer::Yes;
  EXPECT_TRUE(document->Export(*options));
  EXPECT_TRUE(QFile::exists(options->PlatformPath));
}

TEST_F(Export, LeavesNoOldReportBesideANewPrintFile) {
  EXPECT_TRUE(document->Export(*options));
  State().Modify([](CVNBState& state) {
    state.Preferences.GeneratePlatformReportCSV = false;
    state.Preferences.GeneratePlatformReportPDF = false;
  });
  options = document->MakeExportOptions();
  EXPECT_TRUE(options->GenerateReportCSV && options->GenerateReportPDF);
  user.cancelAt = "Move models";  // as if the program were killed there
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(List("Platforms"), "7/ 7.stl 7SeparateComponent.stl");
  options = document->MakeExportOptions();
  EXPECT_FALSE(options->GenerateReportCSV || options->GenerateReportPDF);
}

TEST_F(Export, OffersToDeleteTheSeparateComponentsOfTheFileThatItReplaces) {
  EXPECT_TRUE(document->Export(*options));
  options->SplitComponents = false;
  const auto exportTo = [&](const char* path) {
    options->PlatformPath = Path(path);
    document->Export(*options);
    return QFile::exists(options->SeparateComponentPath);
  };
  EXPECT_TRUE(exportTo("Copies/7.stl")) << "they still belong to the first print file";
  user.cancelAt = "Write print file";
  EXPECT_TRUE(exportTo("Platforms/7.stl")) << "a cancelled export changes nothing";

  struct SKeeper : IOperator {
    EAnswer Ask(EIcon, const QString&, const QString& text, const std::vector<EAnswer>& answers) override {
      return text.endsWith("Delete it?") ? EAnswer::No : answers.front();
    }
  };
  SetOperator(std::make_unique<SKeeper>());
  const QByteArray split = Read(Path("Platforms/7.stl"));
  EXPECT_TRUE(exportTo("Platforms/7.stl"));
  EXPECT_NE(Read(Path("Platforms/7.stl")), split);

  CTestOperator::Install();
  EXPECT_FALSE(exportTo("Platforms/7.stl"));
  EXPECT_EQ(List("Platforms"), "7/ 7.csv 7.pdf 7.stl");
}

TEST_F(Export, KeepsTheOldReportWhenThePrintFileCannotTakeItsPlace) {
  const QString report = MakeModel("Platforms/report.stl");
  MakeModel("Platforms/7.stl/in a folder.stl");
  CProgress progress;
  EXPECT_ANY_THROW(
      ExportPlatformFiles(*document->GetContext().GetPlatform(), Path("Platforms/7.stl"), {}, progress, {report}));
  EXPECT_EQ(List("Platforms"), "7.stl/ report.stl");
}

TEST_F(Export, ReportsAlone) {
  options->ExportPlatform = false;
  options->SaveDocument = false;
  EXPECT_TRUE(document->Export(*options));
  EXPECT_EQ(List("Platforms"), "7.csv 7.pdf");
  EXPECT_EQ(List("Models"), "1L.stl");
}

TEST_F(Export, ValidationsFollowTheOptions) {
  MakeModel("old.stl");
  const struct {
    QString path;
    CStateValidation::EStatus status;
  } cases[] = {
      {Path("new.stl"), CStateValidation::Valid},
      {Path("new/folder/new.STL"), CStateValidation::Valid},
      {Path("old.stl"), CStateValidation::Warning},
      {"", CStateValidation::Error},
      {"relative.stl", CStateValidation::Error},
      {Path("new.csv"), CStateValidation::Error},
      {Path("old.stl/new.stl"), CStateValidation::Error},
      {options->SeparateComponentPath, CStateValidation::Error},  // two in one file
  };
  for (const auto& [path, status] : cases) {
    options->PlatformPath = path;
    options->BringUpToDate();
    const bool isShared = path == options->SeparateComponentPath;
    const CStateValidation& validation =
        isShared ? options->SeparateComponentPathValidation : options->PlatformPathValidation;
    EXPECT_EQ(validation.Status, status) << path.toStdString() << ": " << validation.Message.toStdString();
    EXPECT_EQ(options->IsValid(), status != CStateValidation::Error);
  }
  options->ExportPlatform = false;
  options->BringUpToDate();
  EXPECT_TRUE(options->IsValid());
  options->GenerateReportCSV = false;
  options->GenerateReportPDF = false;
  options->BringUpToDate();
  EXPECT_FALSE(options->IsValid());  // nothing to do
}

TEST_F(Export, NeverMakesALostDataDirectoryAnew) {
  const QString data = Path("Share/Vantrel System");
  State().Modify([&](CVNBState& state) {
    state.Registry.DataPath = data;
    vns::KvPropletData& files = state.Preferences.FileAndDirectorySettings.Modify();
    files.Set(VNB::FileAndDirectorySettings::Documents::Location, data + "/Production/Documents");
    files.Set(VNB::FileAndDirectorySettings::Platforms::Location, data + "/Production/Platforms");
  });
  options = document->MakeExportOptions();
  options->SaveDocument = options->CloseDocument = options->SplitComponents = options->GenerateReportPDF = false;
  // The share is mounted on a folder above it, or on itself, where another program may have made a folder since.
  for (const char* mountPoint : {"Share", "Share/Vantrel System", "Share/Vantrel System/Production"}) {
    QDir().mkpath(Path(mountPoint));
    user.texts.clear();
    EXPECT_FALSE(document->Save());
    EXPECT_FALSE(document->SaveAs(data + "/Production/8.vnb"));
    EXPECT_FALSE(document->Export(*options));
    EXPECT_EQ(user.texts.filter("is missing. Is the drive of '" + data).size(), 3);
    EXPECT_EQ(List(mountPoint), "");
  }
  options->BringUpToDate();
  EXPECT_FALSE(options->IsValid());

  // Other folders can be written meanwhile, and the models wait.
  const auto elsewhere = ReactiveState::Clone(*options);
  elsewhere->PlatformPath = data + " 2/7.stl";
  elsewhere->GenerateReportCSV = false;
  EXPECT_FALSE(document->Export(*elsewhere));
  EXPECT_EQ(List("Share/Vantrel System 2"), "7.stl");
  EXPECT_EQ(List("Share/Vantrel System/Production"), "");
  EXPECT_EQ(List("Models"), "1L.stl");

  QDir().mkpath(data + "/System");
  EXPECT_TRUE(document->Export(*options) && document->Save());
}

TEST_F(Export, SaysThatAJobsPathIsRelative) {
  document->GetContext().GetJobData().PlatformFile = "out\\4711.STL";
  options = document->MakeExportOptions();
  options->BringUpToDate();
  EXPECT_TRUE(options->PlatformPathValidation->Message.contains("'out/4711.STL' is relative"));
  EXPECT_TRUE(options->MovedModelsFolderPathValidation->Message.contains("'out/4711' is relative"));
}

}  // namespace
