#include <QThread>

#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/documents/BuildFactoryActions.h"
#include "builder/documents/BuildingJobs.h"
#include "builder/documents/ExportOptions.h"
#include "builder/state/Records.h"
#include "foundation/base/FileSystem.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/builder/documents/DocumentsFixture.h"
#include "tests/support/Documents.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

constexpr CbVector3f c_shape = {8, 6, 4}, c_otherShape = {8, 6, 5}, c_large = {28, 28, 10}, c_tooLarge = {300, 300, 10};

/// A laboratory's day: orders arrive in the folder "Models", the tasks "T" and "Next" take them, and exports move them.
class Orders : public CDocumentsFixture {
 protected:
  Orders() {
    State().Modify([this](CVNBState& state) {
      CPreferences& preferences = state.Preferences;
      preferences.MoveProcessedModelFiles = true;
      preferences.EnableLinkModelsByDefault = true;
      preferences.FindPrinter("P")->BaseLayerProperties.Modify().Set(VNB::LayerProperties::Baseplate::Type, "Solid");
      preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>").ModelTags =
          std::set<QString>{"a"};
      for (const char* name : {"T", "Next"}) {
        CBuildTemplate& buildTemplate = preferences.GetOrAddBuildTemplate(name);
        buildTemplate.ModelTags = std::set<QString>{"a"};
        buildTemplate.DefaultPrinter = "P";
      }
    });
  }

  QString File(const QString& name) const { return Path("Models/" + name + ".stl"); }
  /// Long enough ago for a task to take it, and later than all before.
  void Deliver(const QString& name, CbVector3f size = c_shape) {
    SetAge(MakeModel("Models/" + name + ".stl", size), 1000 - ++deliveries);
  }
  void Tick(int count = 1) {
    for (int i = 0; i < count; ++i) State().Execute(CUpdateBuildFactoryAction{EBuildFactoryState::Executing});
  }
  /// Until the tasks have looked into the folder again.
  void Wait() {
    State().Modify([](CVNBState& state) {
      for (CBuildTask& task : state.BuildFactory.BuildTasks) task.LastRescanTimeStamp = QDateTime();
    });
    Tick(3);
  }
  CVNBDocument& Run(const QString& name = "T", int ticks = 3) {
    State().Execute(CRunBuildTemplatesAction{{name}});
    Tick(ticks);
    return *DocumentTemplate().FindDocumentOfPlatform(Task(name).PlatformUUID);
  }
  static const CBuildTask& Task(const QString& name = "T") { return *State()->BuildFactory.FindBuildTask(name); }
  static const CPlatform& Platform(const CVNBDocument& document) { return *document.GetContext().GetPlatform(); }
  static std::string Models(const CVNBDocument& document) {
    QStringList names;
    for (const CModel& model : Platform(document).Models) names.append(model.Name);
    names.sort();
    return names.join(' ').toStdString();
  }
  static std::set<QUuid> Find(const CVNBDocument& document, const QString& name) {
    return {Platform(document).Models.Find(&CModel::Name, name)->UUID};
  }
  static void Delete(const CVNBDocument& document, const QString& name) {
    State().Execute(CRemoveModelsAction{Platform(document).UUID, Find(document, name)});
  }
  static const std::set<QString>& Marked() { return State()->AvailableModels.FilePathsOfInvalidItems; }

  /// @return what the operator was asked and told, apart from the files that are replaced
  std::string Export(CVNBDocument& document, EAnswer answer = EAnswer::Yes, bool save = true) {
    const std::unique_ptr<CExportOptions> options = document.MakeExportOptions();
    options->SaveDocument = save;
    options->CloseDocument = false;
    user.answer = answer;
    user.texts.clear();
    document.Export(*options);
    user.answer = EAnswer::Ok;
    user.texts.removeIf([&](const QString& text) { return text.contains(options->PlatformPath.Get()); });
    return user.texts.join('|').toStdString();
  }
  CVNBDocument& Reopen(CVNBDocument& document) {
    const QString path = document.GetContext().GetFilePath(EFile::Document);
    document.Close();
    return *Open(path);
  }

  int deliveries = 0;
};

TEST_F(Orders, TheExportNamesFilesThatHaveChangedOrGone) {
  for (const char* name : {"1L", "2L", "3L", "4L", "5L"}) Deliver(name);
  CVNBDocument& document = Run();
  QFile::rename(File("1L"), File("1R"));
  QFile::remove(File("2L"));
  Deliver("3L", c_otherShape);
  Deliver("4L");  // written anew, but the same
  Wait();
  EXPECT_EQ(Models(document), "1L 1R 2L 3L 4L 5L");
  const auto namesThem = AllOf(HasSubstr("since it was added:\n• '3L'\n\n"), HasSubstr("already:\n• '1L'\n• '2L'\n\n"));
  EXPECT_THAT(Export(document, EAnswer::No), namesThem);
  EXPECT_EQ(user.texts.size(), 1);
  EXPECT_EQ(List("Platforms"), "");

  // The operator mends it, and the task brings the new shape.
  for (const char* name : {"1L", "2L", "3L"}) Delete(document, name);
  Wait();
  EXPECT_EQ(Models(document), "1R 3L 4L 5L");
  EXPECT_EQ(Export(document), "");
  EXPECT_EQ(List("Models"), "");
}

TEST_F(Orders, FilesThatAreKnownSinceTheyWereAddedCannotSwapTheirNamesUnseen) {
  Deliver("1L");
  Deliver("1R", c_otherShape);
  Deliver("2L");
  const QDateTime time = QFileInfo(File("1L")).lastModified();
  QFile other(File("1R"));
  ASSERT_TRUE(other.open(QIODevice::ReadWrite) && other.setFileTime(time, QFileDevice::FileModificationTime));
  QThread::sleep(2);  // younger files are read again anyway
  CVNBDocument& document = Run();
  QFile::rename(File("1L"), File("x"));
  QFile::rename(File("1R"), File("1L"));
  QFile::rename(File("x"), File("1R"));
  EXPECT_THAT(Export(document, EAnswer::No), HasSubstr("since it was added:\n• '1L'\n• '1R'\n\n"));
}

TEST_F(Orders, AnOrderThatAnotherPlatformHasPrintedIsNamed) {
  Deliver("1L");
  CVNBDocument& yesterday = Run();
  ASSERT_TRUE(yesterday.Save());
  const QString path = yesterday.GetContext().GetFilePath(EFile::Document);
  yesterday.Close();
  EXPECT_EQ(Export(Run("Next")), "");

  CVNBDocument& opened = *Open(path);
  EXPECT_THAT(Export(opened, EAnswer::No), HasSubstr("already:\n• '1L'"));
  QDir(Path("Models")).removeRecursively();  // as on another computer
  EXPECT_THAT(Export(opened), AllOf(Not(HasSubstr("already")), HasSubstr("out of reach")));
  EXPECT_EQ(Export(opened), "") << "a reprint misses nothing";
}

TEST_F(Orders, AnOrderThatAnotherComputerPrintsAtTheSameMomentIsNamed) {
  /// The other computer moves the file between the check and the moving.
  struct SRace : CTestOperator {
    bool RunBusy(const QString& title, const std::function<void(CProgress&)>& work) override {
      if (title == "Export platform") QFile::remove(file);
      return CTestOperator::RunBusy(title, work);
    }
    QString file;
  };
  for (const char* name : {"1L", "2L"}) Deliver(name);
  CVNBDocument& document = Run();
  QFile::remove(File("2L"));
  auto owned = std::make_unique<SRace>();
  SRace& race = *owned;
  race.file = File("1L");
  SetOperator(std::move(owned));
  const std::unique_ptr<CExportOptions> options = document.MakeExportOptions();
  document.Export(*options);
  ASSERT_EQ(race.texts.size(), 2);
  EXPECT_THAT(race.texts[0].toStdString(), AllOf(HasSubstr("already:\n• '2L'"), Not(HasSubstr("1L"))));
  EXPECT_THAT(race.texts[1].toStdString(), AllOf(HasSubstr(race.file.toStdString()), Not(HasSubstr("2L"))));

  Deliver("1L");
  race.texts.clear();
  document.Export(*options);
  EXPECT_THAT(race.texts.join('|').toStdString(), Not(HasSubstr("1L"))) << "a reprint misses nothing";
}

TEST_F(Orders, AReprintRaisesNoQuestion) {
  for (const bool move : {true, false}) {
    SCOPED_TRACE(move);
    State().Modify([&](CVNBState& state) { state.Preferences.MoveProcessedModelFiles = move; });
    Deliver("1L");
    CVNBDocument& document = Run();
    EXPECT_EQ(Export(document), "");
    State().Execute(CCloneModelsAction{Platform(document).UUID, Find(document, "1L"), 1});
    EXPECT_EQ(Export(document), "");

    // The laboratory clears its folders.
    QFile::remove(File("1L"));
    QDir(Path("Platforms")).removeRecursively();
    EXPECT_EQ(Export(document), "");
    CVNBDocument& opened = Reopen(document);
    EXPECT_EQ(Export(opened), "");
    opened.Close();
  }
}

TEST_F(Orders, ADocumentIsAskedForWhenItIsClosedAfterItsExport) {
  Deliver("1L");
  CVNBDocument& document = Run();
  ASSERT_TRUE(document.Save());
  EXPECT_EQ(Export(document, EAnswer::Yes, false), "");
  CVNBDocument& unsaved = Reopen(document);
  EXPECT_THAT(Export(unsaved, EAnswer::No), HasSubstr("already:\n• '1L'"))
      << "it does not know what became of its order";

  QFile::rename(unsaved.GetContext().GetMovedModelsFolder() + "/1L.stl", File("1L"));
  EXPECT_EQ(Export(unsaved, EAnswer::Yes, false), "");
  user.texts.clear();
  user.answer = EAnswer::Yes;
  EXPECT_TRUE(unsaved.CanClose());
  EXPECT_EQ(user.texts, QStringList("Save changes to 1.vnb?"));
  CVNBDocument& saved = Reopen(unsaved);
  EXPECT_EQ(Export(saved, EAnswer::Yes, false), "");
  EXPECT_FALSE(saved.IsModified()) << "a reprint changes nothing";
}

TEST_F(Orders, AMovedFileThatWasPutBackIsMovedAgain) {
  Deliver("1L");
  CVNBDocument& document = Run();
  EXPECT_EQ(Export(document), "");
  const QString moved = document.GetContext().GetMovedModelsFolder() + "/1L.stl";
  ASSERT_TRUE(QFile::rename(moved, File("1L")));
  EXPECT_EQ(Export(document), "");
  EXPECT_EQ(List("Models"), "");
  EXPECT_TRUE(QFile::exists(moved));
}

TEST_F(Orders, ARemakeIsNotTakenForTheFileThatWasMoved) {
  Deliver("1L");
  CVNBDocument& document = Run();
  EXPECT_EQ(Export(document), "");
  Deliver("1L");
  EXPECT_EQ(Models(Run()), "1L 1L");
  QFile::remove(File("1L"));
  EXPECT_THAT(Export(document, EAnswer::No), HasSubstr("already:\n• '1L'"));
  ASSERT_TRUE(document.Save());
  EXPECT_THAT(Export(Reopen(document), EAnswer::No), HasSubstr("already:\n• '1L'"));
}

TEST_F(Orders, AnOrderThatHasGoneWithTheFolderOfItsDayIsNamed) {
  State().Modify([&](CVNBState& state) { state.Preferences.ModelDirectories[0].Location = Path("Models/{{year}}"); });
  const QString year = QString::number(QDate::currentDate().year());
  Deliver(year + "/1L");
  CVNBDocument& document = Run();
  QDir(Path("Models/" + year)).removeRecursively();
  EXPECT_THAT(Export(document), AllOf(HasSubstr("already:\n• '1L'"), Not(HasSubstr("out of reach"))));

  Deliver(year + "/2L");
  Run();
  QDir(Path("Models")).removeRecursively();
  EXPECT_THAT(Export(document), AllOf(Not(HasSubstr("already")), HasSubstr("out of reach")));
}

TEST_F(Orders, ADocumentOfAnEarlierProgramRaisesNoQuestion) {
  Deliver("1L");
  const CPlatform& platform = Platform(Run());
  QFile::remove(File("1L"));
  KvFileSystem::ReplaceFile(Path("old.vnb"), TestDocuments::Make("VNB:PLATFORM", 3, [&](CbStreamWriteBinary& stream) {
                              stream.Write(platform.UUID.Get());
                              stream.Write(platform.Name.Get());
                              platform.TemporaryLayer.Write(stream);
                              WriteElements(stream, platform.Layers);
                              stream.Write(platform.WorkingLayerUUID.Get());
                              WriteElements(stream, platform.Models);
                              stream.Write(platform.SelectedModelUUIDs.Get());
                              platform.Printer.Write(stream);
                              platform.Material.Write(stream);
                            }));
  CVNBDocument* old = Open(Path("old.vnb"));
  ASSERT_TRUE(old);
  EXPECT_EQ(Models(*old), "1L");
  EXPECT_EQ(Export(*old), "");
}

TEST_F(Orders, AMovedFileThatIsNoLongerPrintedIsNamedOnce) {
  for (const char* name : {"1L", "2L"}) Deliver(name);
  CVNBDocument& first = Run();
  EXPECT_EQ(Export(first), "");
  Delete(first, "2L");
  ASSERT_TRUE(first.Save());
  CVNBDocument& document = Reopen(first);
  const QString moved = document.GetContext().GetMovedModelsFolder() + "/2L.stl";
  ASSERT_TRUE(QFile::exists(moved));
  for (const EAnswer answer : {EAnswer::No, EAnswer::Yes}) {
    EXPECT_THAT(Export(document, answer), AllOf(HasSubstr(":\n• " + moved.toStdString()), Not(HasSubstr("1L"))));
  }
  EXPECT_EQ(Export(document), "");
}

TEST_F(Orders, TheDirectoryThatGaveAModelItsIdDecidesOnMoving) {
  Deliver("1L");
  CVNBDocument& document = Run();
  State().Modify([&](CVNBState& state) { state.Preferences.ModelDirectories[0].Location = Path("Elsewhere"); });
  EXPECT_THAT(Export(document), HasSubstr("changed or deleted:\n\n" + File("1L").toStdString()));

  State().Modify([&](CVNBState& state) {
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{*}}", "<Default>").AllowMoveModelFiles = false;
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>");
  });
  EXPECT_EQ(Export(document), "");
  EXPECT_EQ(List("Models"), "");
}

TEST_F(Orders, ATaskTakesAFileOfTwoDirectoriesOnceWithItsIdAndSide) {
  State().Modify([&](CVNBState& state) {
    state.Preferences.ModelDirectories[0].FileTitlePattern = "{{*}}";
    state.Preferences.GetOrAddModelDirectory(Path("Models"), "{{id}}{{side}}", "<Default>").ModelTags =
        std::set<QString>{"a"};
  });
  for (const char* name : {"1L", "1R", "sample-"}) Deliver(name);
  const CVNBDocument& document = Run();
  ASSERT_EQ(Models(document), "1L 1R sample-");
  const CModel& ear = *Platform(document).Models.Find(&CModel::Name, QString("1R"));
  EXPECT_EQ(ear.ExternalID.Get(), "1");
  EXPECT_EQ(ear.Side.Get(), EModelSide::Right);
}

TEST_F(Orders, ATaskAddsNothingOnceThePrintFileIsWritten) {
  /// A tick is due whenever a message box has been open.
  struct SSlowOperator : IOperator {
    EAnswer Ask(EIcon, const QString&, const QString&, const std::vector<EAnswer>& answers) override {
      State().Dispatch(CUpdateBuildFactoryAction{EBuildFactoryState::Executing});
      return answers.front();
    }
  };
  for (const char* name : {"1L", "2L"}) Deliver(name);
  CVNBDocument& document = Run();
  QFile::remove(File("2L"));
  Export(document, EAnswer::No);
  EXPECT_EQ(Task().State, EBuildTaskState::Idle) << "nothing was written";

  Deliver("3L");
  Run("T", 0);
  SetOperator(std::make_unique<SSlowOperator>());
  const std::unique_ptr<CExportOptions> options = document.MakeExportOptions();
  options->SaveDocument = true;
  EXPECT_TRUE(document.Export(*options));
  Wait();
  EXPECT_EQ(Task().State, EBuildTaskState::Paused);
  EXPECT_EQ(Models(Reopen(document)), "1L 2L");
  EXPECT_EQ(Models(Run("Next")), "3L");
}

TEST_F(Orders, AJobIsFinishedWithWhatIsStillOrdered) {
  const QString job =
      "<erp_link version='6.0'><messages><message_start_building><id>4711</id><response_channel><file>" +
      Path("replies.xml") + "</file></response_channel></message_start_building></messages></erp_link>";
  KvFileSystem::ReplaceFile(Path("job.xml"), job.toUtf8());
  ASSERT_TRUE(ReceiveERPLinkMessages(State()->Preferences, Path("job.xml")));
  CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().at(0);
  for (const char* name : {"1L", "2L"}) Deliver(name);
  State().Execute(CAttachBuildTemplateAction{"T", Platform(document).UUID});
  Tick();
  QFile::remove(File("2L"));
  EXPECT_THAT(Export(document, EAnswer::No), HasSubstr("'2L'"));
  EXPECT_THAT(Read(Path("replies.xml")).toStdString(), Not(HasSubstr("finished")));

  Delete(document, "2L");
  ASSERT_TRUE(document.Save());
  QFile::remove(Path("replies.xml"));
  EXPECT_EQ(Export(document, EAnswer::Yes, false), "");
  Deliver("3L");
  Wait();
  EXPECT_THAT(Read(Path("replies.xml")).toStdString(),
              AllOf(HasSubstr("finished"), HasSubstr("/4711.vnb"), HasSubstr("/1L.stl"), Not(HasSubstr("/2L.stl"))));
  EXPECT_EQ(Models(Run("Next")), "3L");
}

TEST_F(Orders, ADeletedModelStaysOutUntilItsFileChangesOrRunIsGiven) {
  for (const char* name : {"1L", "2L", "3L"}) Deliver(name);
  CVNBDocument &document = Run(), &next = Run("Next");
  QDir().rename(Path("Models"), Path("Away"));
  for (const char* name : {"1L", "2L"}) Delete(document, name);
  QDir().rename(Path("Away"), Path("Models"));
  Wait();
  EXPECT_EQ(Models(document), "3L");
  EXPECT_EQ(Models(next), "");
  Deliver("1L", c_otherShape);
  Wait();
  EXPECT_EQ(Models(document), "1L 3L");
  EXPECT_EQ(Models(Run()), "1L 2L 3L");

  // Nobody forgets it once the platform is printed.
  Delete(document, "2L");
  EXPECT_EQ(Export(document), "");
  Wait();
  EXPECT_EQ(Models(next), "2L");
  Run();
  Delete(document, "3L");
  Deliver("3L");
  Wait();
  EXPECT_EQ(Models(document), "1L 3L") << "its file was moved, so this is a new order";
}

TEST_F(Orders, ADeletedModelThatAnotherPlatformPrintsCanBeOrderedAgain) {
  Deliver("1L");
  CVNBDocument &document = Run(), &next = Run("Next", 0);
  Delete(document, "1L");
  AddModel(next, File("1L"));
  EXPECT_EQ(Export(next), "");
  Deliver("1L");
  Wait();
  EXPECT_EQ(Models(document), "1L");
}

TEST_F(Orders, FilesComeWhenTheirFolderIsBack) {
  Deliver("1L");
  CVNBDocument& document = Run("T", 0);
  QDir().rename(Path("Models"), Path("Away"));
  Tick();
  QDir().rename(Path("Away"), Path("Models"));
  EXPECT_TRUE(Marked().empty());
  Wait();
  EXPECT_EQ(Models(document), "1L");
}

TEST_F(Orders, AClockThatIsSetBackStopsNoTask) {
  CVNBDocument& document = Run();
  State().Modify([](CVNBState& state) {
    state.BuildFactory.BuildTasks[0].LastRescanTimeStamp = QDateTime::currentDateTimeUtc().addSecs(3600);
  });
  Deliver("1L");
  Tick();
  EXPECT_EQ(Models(document), "1L");
}

TEST_F(Orders, ARemakeIsANewOrderWhileTheOldPlatformIsOpen) {
  for (const char* name : {"1L", "2L"}) Deliver(name);
  CVNBDocument& old = Run();
  EXPECT_EQ(Export(old), "");
  Deliver("1L", c_otherShape);
  Deliver("2L");  // a lost piece is ordered again
  EXPECT_EQ(Export(old), "");
  EXPECT_EQ(List("Models"), "1L.stl 2L.stl") << "a reprint leaves them waiting";
  EXPECT_EQ(Models(Run("Next")), "1L 2L");

  user.texts.clear();
  AddModel(old, File("1L"));
  EXPECT_TRUE(user.texts.isEmpty());
  EXPECT_EQ(Geometry::ComputeBoundingBox(*Platform(old).Models[2].Triangulation).GetSize().z, c_otherShape.z);
}

TEST_F(Orders, AChangedFileIsNotClonedInItsEarlierShape) {
  Deliver("1L");
  CVNBDocument& document = Run();
  Deliver("1L", c_otherShape);
  EXPECT_EQ(Models(Run("Next")), "") << "the operator decides which shape is printed";
  AddModel(document, File("1L"));
  EXPECT_THAT(user.texts.join('|').toStdString(), HasSubstr("earlier shape"));
  EXPECT_THAT(Export(document, EAnswer::No), HasSubstr("since it was added:\n• '1L' (earlier shape)\n\n"));
  EXPECT_EQ(Geometry::ComputeBoundingBox(*Platform(document).Models[1].Triangulation).GetSize().z, c_otherShape.z);

  State().Execute(CCloneModelsAction{Platform(document).UUID, Find(document, "1L"), 1});
  EXPECT_THAT(Export(document, EAnswer::No),
              HasSubstr("since it was added:\n• '1L' (earlier shape)\n• '1L' (earlier shape) (clone 1)\n\n"));
}

TEST_F(Orders, TheNewShapeWaitsForTheNextTaskWhenTheEarlierOneIsPrinted) {
  Deliver("1L");
  CVNBDocument& document = Run();
  Deliver("1L", c_otherShape);
  EXPECT_THAT(Export(document), HasSubstr("were not moved"));
  EXPECT_EQ(Models(Run("Next")), "1L");
}

TEST_F(Orders, AFileThatIsTooLargeIsMarkedAndCostsNoCrop) {
  for (const char* name : {"1L", "2L"}) Deliver(name, c_large);
  CVNBDocument& document = Run();
  const float fillLevel = Task().FillLevel;
  ASSERT_GT(fillLevel, 0.25f);
  State().Execute(CCropBaseplateAction{Platform(document).UUID, true});
  Deliver("3L", c_tooLarge);
  Wait();
  EXPECT_EQ(Marked(), std::set{File("3L")});
  EXPECT_EQ(Task().FillLevel, fillLevel);
  EXPECT_TRUE(Platform(document).CanUncropBaseplate());

  Deliver("4L", c_tooLarge);
  Deliver("4R");
  Wait();
  EXPECT_EQ(Models(document), "1L 2L 4R") << "its partner does not wait for it";
  EXPECT_EQ(Marked(), (std::set{File("3L"), File("4L")}));
}

TEST_F(Orders, BothEarsComeOrNeither) {
  // Whatever room the platform has, one of the two rounds leaves that of a single ear.
  for (const bool withSingleEar : {false, true}) {
    SCOPED_TRACE(withSingleEar);
    if (withSingleEar) Deliver("0L", c_large);
    for (const char* name : {"1L", "1R", "2L", "2R", "3L", "3R", "4L", "4R"}) Deliver(name, c_large);
    CVNBDocument& document = Run();
    // The partner of one that finds no room would fit.
    Deliver("5L", {45, 45, 10});
    Wait();
    Deliver("5R", {4, 4, 4});
    Wait();
    const QString models = QString::fromStdString(Models(document));
    EXPECT_EQ(Task().FillLevel, 1.f);
    for (const char id : {'1', '2', '3', '4', '5'}) EXPECT_NE(models.count(id), 1) << Models(document);
    EXPECT_GE(Platform(document).Models.size(), 2u);
    EXPECT_TRUE(Marked().empty());
    document.Close();
    QDir(Path("Models")).removeRecursively();
  }
}

TEST_F(Orders, AnEarWaitsAgainWhenItsLatePartnerFindsNoRoom) {
  for (const char* name : {"1L", "2L"}) Deliver(name, {4, 4, 4});
  for (const char* name : {"3L", "4L", "5L", "6L", "7L", "8L", "9L"}) Deliver(name, c_large);
  CVNBDocument& document = Run();
  ASSERT_THAT(Models(document), testing::StartsWith("1L 2L"));
  State().Modify([&](CVNBState& state) {
    CModel& edited = *state.FindPlatform(Platform(document).UUID)->FindModel(*Find(document, "2L").begin());
    edited.Properties.Modify().Set(VNB::ModelProperties::Orientation::VerticalOffset, 4.5f);
  });
  for (const char* name : {"1R", "2R"}) Deliver(name, {45, 45, 10});
  Wait();
  Wait();
  EXPECT_THAT(Models(document), testing::StartsWith("2L 3L")) << "the operator's work stays";
  EXPECT_EQ(Task().FillLevel, 1.f);
  Export(document);
  EXPECT_THAT(Models(Run("Next")), testing::StartsWith("1L 1R"));
}

TEST_F(Orders, ALateEarGoesToTheTaskThatHasItsPartner) {
  CVNBDocument& first = Run();
  Deliver("1L");
  CVNBDocument& second = Run("Next");
  ASSERT_EQ(Models(second), "1L");
  State().Execute(CCloneModelsAction{Platform(second).UUID, Find(second, "1L"), 1});
  Deliver("1R");
  Wait();
  EXPECT_EQ(Models(first), "");
  EXPECT_EQ(Models(second), "1L 1L 1R");
  EXPECT_EQ(Platform(second).Models[2].LinkedModelUUIDs->size(), 1u) << "who deletes a clone deletes no order";
}

TEST_F(Orders, ARemadeEarWaitsForItsPartnerThatWasDeletedWithIt) {
  for (const char* name : {"1L", "1R", "2L"}) Deliver(name);
  CVNBDocument& document = Run();
  Deliver("1L", c_otherShape);
  for (const char* name : {"1L", "1R"}) Delete(document, name);  // a click selects both
  Wait();
  EXPECT_EQ(Models(document), "2L");
  EXPECT_EQ(Export(document), "");
  EXPECT_EQ(Models(Run("Next")), "1L 1R");
}

TEST_F(Orders, AnEarWaitsWhileItsPartnerIsBeingWritten) {
  Deliver("1L");
  SetAge(MakeModel("Models/1R.stl"), -50);
  CVNBDocument& document = Run();
  EXPECT_EQ(Models(document), "");
  Deliver("1R");
  Wait();
  EXPECT_EQ(Models(document), "1L 1R");
}

TEST_F(Orders, WaitingModelsGetThePresetsOfANewPrinter) {
  State().Modify([](CVNBState& state) {
    state.Preferences.ModelDirectories[0].ModelPreset = "Casts";
    state.Preferences.GetOrAddPrinter("Q").GetOrAddModelPreset("Casts");
  });
  Deliver("1L");
  const CPlatform& platform = Platform(Run("T", 0));
  State().Execute(CActivatePlatformAction{platform.UUID});
  EXPECT_EQ(State()->AvailableModels.Items->at(0).Preset, "<Default>");
  State().Execute(CChangePrinterAction{platform.UUID, "Q"});
  EXPECT_EQ(State()->AvailableModels.Items->at(0).Preset, "Casts");
  Tick();
  EXPECT_EQ(platform.Models[0].Preset, "Casts");
}

TEST_F(Orders, CropAndSelectionOutlastWhatIsCancelled) {
  Deliver("1L");
  CVNBDocument& document = Run();
  const CPlatform& platform = Platform(document);
  const std::set<QUuid> model = Find(document, "1L");
  State().Execute(CSelectModelsAction{.platform = platform.UUID, .selection = CSelectModelsAction::ESelection::All});
  State().Execute(CCropBaseplateAction{platform.UUID, true});
  ASSERT_TRUE(document.SaveAs(Path("Documents/4711.vnb")));
  EXPECT_EQ(platform.Name, "4711");

  Deliver("2L");
  user.cancelAt = "Place models";
  user.answer = EAnswer::Cancel;
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"save as", [] {}},
      {"add", [&] { AddModel(document, File("2L")); }},
      {"clone", [&] { State().Execute(CCloneModelsAction{platform.UUID, model, 2}); }},
      {"nest", [&] { State().Execute(CNestModelsOntoPlatformAction{platform.UUID, model}); }},
      {"add again",
       [&] {
         user.cancelAt.clear();
         AddModel(document, File("1L"));
       }},
  };
  for (const auto& [name, act] : cases) {
    act();
    State().Update();
    EXPECT_TRUE(platform.CanUncropBaseplate()) << name;
    EXPECT_EQ(platform.SelectedModelUUIDs, model) << name;
    EXPECT_FALSE(document.IsModified()) << name;
  }
}

}  // namespace
