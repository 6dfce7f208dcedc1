#include "builder/actions/LayerActions.h"
#include "builder/documents/BuildFactoryActions.h"
#include "builder/documents/BuildFactoryTimer.h"
#include "tests/builder/documents/DocumentsFixture.h"

namespace {

using testing::ElementsAre;

/// The template "T" takes models from the folder "Tagged".
class BuildFactory : public CDocumentsFixture {
 protected:
  BuildFactory() {
    State().Modify([this](CVNBState& state) {
      const auto addDirectory = [&](const char* name, const char* tag) {
        state.Preferences.GetOrAddModelDirectory(Path(name), "{{id}}{{side}}", "<Default>").ModelTags =
            std::set<QString>{tag};
      };
      addDirectory("Tagged", "a");
      addDirectory("Other", "b");
      for (const char* name : {"T", "Twin"}) {
        CBuildTemplate& buildTemplate = state.Preferences.GetOrAddBuildTemplate(name);
        buildTemplate.ModelTags = std::set<QString>{"a", "c"};
        buildTemplate.DefaultPrinter = "P";
      }
    });
  }

  /// One that was written a while ago.
  void AddWaitingModel(const QString& path, CbVector3f size = {8, 6, 4}) { SetAge(MakeModel(path, size), 60); }
  void Tick(int count = 1) {
    for (int i = 0; i < count; ++i) State().Execute(CUpdateBuildFactoryAction{EBuildFactoryState::Executing});
  }
  const CBuildTask* Task(const QString& name = "T") { return State()->BuildFactory.FindBuildTask(name); }
  std::vector<std::string> GetModels(const QString& name = "T") {
    std::vector<std::string> names;
    for (const CModel& model : State()->FindPlatform(Task(name)->PlatformUUID)->Models)
      names.push_back(model.Name->toStdString());
    std::ranges::sort(names);
    return names;
  }
};

TEST_F(BuildFactory, FillsAPlatformWhileTheOperatorIsIdle) {
  AddWaitingModel("Tagged/1L.stl");
  AddWaitingModel("Tagged/1R.stl");
  AddWaitingModel("Other/2L.stl");
  MakeModel("Tagged/3L.stl");  // may still be written
  State().Execute(CRunBuildTemplatesAction{{"T", "unknown"}});
  ASSERT_TRUE(Task());
  EXPECT_EQ(State()->BuildFactory.BuildTasks.size(), 1u);
  EXPECT_EQ(Task()->State, EBuildTaskState::Running);

  State().Execute(CUpdateBuildFactoryAction{EBuildFactoryState::Halted});
  EXPECT_TRUE(GetModels().empty());
  Tick();
  EXPECT_THAT(GetModels(), ElementsAre("1L", "1R"));
  EXPECT_GT(Task()->FillLevel, 0.f);
  Tick();
  EXPECT_EQ(Task()->State, EBuildTaskState::Idle);

  // What is on a platform is not built a second time.
  State().Execute(CRunBuildTemplatesAction{{"Twin"}});
  Tick(2);
  EXPECT_TRUE(GetModels("Twin").empty());

  // The next scan comes after ten seconds, or when the operator runs the task again.
  AddWaitingModel("Tagged/4L.stl");
  Tick();
  EXPECT_EQ(GetModels().size(), 2u);
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  Tick();
  EXPECT_THAT(GetModels(), ElementsAre("1L", "1R", "4L"));
  EXPECT_TRUE(user.texts.isEmpty());
}

TEST_F(BuildFactory, TriesFilesAgainThatWereWrittenAnew) {
  const QString path = MakeModel("Tagged/1L.stl");
  QFile(path).resize(200);  // the other computer made a pause
  SetAge(path, 60);
  SetAge(MakeModel("Tagged/2L.stl"), -3600);  // its clock goes wrong
  const auto run = [&] {
    State().Execute(CRunBuildTemplatesAction{{"T"}});
    Tick();
  };
  run();
  EXPECT_THAT(GetModels(), ElementsAre("2L"));
  run();
  EXPECT_TRUE(State()->AvailableModels.FilePathsOfInvalidItems->contains(path));
  SetAge(MakeModel("Tagged/1L.stl"), 30);
  run();
  EXPECT_THAT(GetModels(), ElementsAre("1L", "2L"));

  // Also when the damaged one was taken away in between.
  const QString withdrawn = MakeModel("Tagged/3L.stl");
  QFile(withdrawn).resize(200);
  SetAge(withdrawn, 60);
  run();
  QFile::remove(withdrawn);
  run();
  SetAge(MakeModel("Tagged/3L.stl"), 30);
  run();
  EXPECT_THAT(GetModels(), ElementsAre("1L", "2L", "3L"));
  EXPECT_TRUE(State()->AvailableModels.FilePathsOfInvalidItems->empty());
}

TEST_F(BuildFactory, PausesWhenTheOperatorCancelsItsStep) {
  AddWaitingModel("Tagged/1L.stl");
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  user.cancelAt = "Orient models";
  Tick(2);
  EXPECT_EQ(Task()->State, EBuildTaskState::Paused);
  EXPECT_EQ(Task()->FillLevel, 0.f);
  user.cancelAt.clear();
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  Tick();
  EXPECT_THAT(GetModels(), ElementsAre("1L"));
}

TEST_F(BuildFactory, ModelsTooLargeForThePrinterHoldUpNoOthers) {
  for (int i = 10; i < 20; ++i) AddWaitingModel(QString("Tagged/%1L.stl").arg(i), {300, 300, 300});
  AddWaitingModel("Tagged/20L.stl");
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  Tick(4);
  EXPECT_THAT(GetModels(), ElementsAre("20L"));
  EXPECT_EQ(Task()->State, EBuildTaskState::Idle);
  EXPECT_LT(Task()->FillLevel, 0.1f);
}

TEST_F(BuildFactory, GoesIdleWhenThePlatformIsFull) {
  AddWaitingModel("Tagged/1L.stl", {28, 28, 10});
  for (int i = 2; i < 12; ++i) AddWaitingModel(QString("Tagged/%1L.stl").arg(i), {28, 28, 10});
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  Tick(3);
  const size_t count = GetModels().size();
  EXPECT_GT(count, 0u);
  EXPECT_LT(count, 11u);
  EXPECT_EQ(Task()->State, EBuildTaskState::Idle);
  EXPECT_EQ(Task()->FillLevel, 1.f);

  // Room that the operator makes is used.
  State().Modify([&](CVNBState& state) {
    CPlatform& platform = *state.FindPlatform(Task()->PlatformUUID);
    while (!platform.Models.empty()) platform.RemoveModel(QUuid(platform.Models[0].UUID));
  });
  Tick(3);
  EXPECT_EQ(GetModels().size(), count);

  // So is a layer that he adds and turns to later.
  State().Execute(CAddLayerAction{Task()->PlatformUUID, 1});
  Tick(3);
  State().Execute(CSelectLayerAction{Task()->PlatformUUID, 1});
  Tick(3);
  EXPECT_GT(GetModels().size(), count);
}

TEST_F(BuildFactory, TasksArePausedAttachedAndKilled) {
  State().Execute(CPauseBuildTemplatesAction{{"T"}});
  EXPECT_EQ(Task()->State, EBuildTaskState::Paused);
  AddWaitingModel("Tagged/1L.stl");
  Tick();
  EXPECT_TRUE(GetModels().empty());

  const CVNBDocument& document = *Create("9");
  const QUuid platform = document.GetContext().GetPlatformUUID();
  State().Execute(CAttachBuildTemplateAction{"", platform});
  State().Execute(CAttachBuildTemplateAction{"Twin", QUuid::createUuid()});
  EXPECT_EQ(Task("Twin"), nullptr);
  State().Execute(CAttachBuildTemplateAction{"Twin", platform});
  EXPECT_EQ(Task("Twin")->PlatformUUID, platform);
  EXPECT_EQ(document.GetContext().GetOrigin(), EOrigin::BuildTask);
  Tick();
  EXPECT_THAT(GetModels("Twin"), ElementsAre("1L"));

  user.answer = EAnswer::Cancel;  // keeps the document
  State().Execute(CKillBuildTemplatesAction{{"Twin"}});
  EXPECT_TRUE(Task("Twin"));
  user.answer = EAnswer::No;
  State().Execute(CKillBuildTemplatesAction{{"T", "Twin"}});
  EXPECT_TRUE(State()->BuildFactory.BuildTasks.empty());
  EXPECT_TRUE(DocumentTemplate().GetOpenDocuments().empty());
}

TEST_F(BuildFactory, TheTimerWakesItOnlyForWork) {
  CBuildFactoryTimer timer;
  const auto tick = [&](bool isInteracting) {
    timer.OnTick(isInteracting);
    State().Update();
    return State()->BuildFactory.State.Get();
  };
  EXPECT_EQ(tick(false), EBuildFactoryState::Executing);
  EXPECT_EQ(tick(true), EBuildFactoryState::Halted);
  AddWaitingModel("Tagged/1L.stl");
  State().Execute(CRunBuildTemplatesAction{{"T"}});
  tick(false);
  tick(false);
  EXPECT_EQ(GetModels().size(), 1u);
}

}  // namespace
