#include "builder/state/VNBState.h"

#include <gtest/gtest.h>
#include <sys/file.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "builder/geometry/ModelFile.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/DataDirectory.h"
#include "foundation/base/Exception.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"

namespace {

void WriteFile(const QString& path, const QByteArray& content) {
  QDir().mkpath(QFileInfo(path).path());
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
  file.write(content);
}

QByteArray ReadFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : "missing";
}

/// A state with one printer and one platform.
class VNBState : public testing::Test {
 protected:
  VNBState() {
    EnsureGuiApplication();  // tells where the installed data are
    state.Preferences.GetOrAddPrinter("P");
    platform = Open();
  }

  QUuid Open() {
    QString error;
    return state.NewPlatform("Name", "P", "<Default>", "", error);
  }
  /// Puts a model onto the base layer; its file is written first.
  void AddModel(const QString& path) {
    QDir().mkpath(QFileInfo(path).path());
    SaveModelFileSTL(path, TestMeshes::MakeBox({0, 0, 0}, {8, 6, 4}));
    CPlatform& p = *state.FindPlatform(platform);
    const auto added = p.AddModel("", EModelSide::Left, QFileInfo(path).completeBaseName(), path, "<Default>");
    ASSERT_TRUE(added.model) << added.message.toStdString();
    p.MoveModelToLayer(added.model->UUID, p.Layers[0].UUID);
  }

  QTemporaryDir folder;
  CVNBState state;
  QUuid platform;
};

}  // namespace

TEST_F(VNBState, MakesPlatformsOnlyOfWhatThereIs) {
  QString error;
  state.Preferences.FindMaterial("<Default>")->LotNumber = "7";
  state.Preferences.InitialView = CPreferences::EInitialView::TopOrthographic;
  EXPECT_TRUE(state.NewPlatform("N", "Q", "<Default>", "", error).isNull());
  EXPECT_EQ(error, "The printer 'Q' could not be found.");
  EXPECT_TRUE(state.NewPlatform("N", "P", "M", "", error).isNull());
  EXPECT_EQ(error, "The material 'M' could not be found.");
  EXPECT_EQ(state.Platforms.size(), 1u);

  const CPlatform& kept = *state.FindPlatform(state.NewPlatform("N", "P", "<Default>", "", error));
  EXPECT_EQ(kept.Material.LotNumber, "7") << "no lot number given: the material's own";
  EXPECT_FALSE(kept.GUI.Settings->Get(VNB::GUISettings::View::Perspective));
  const CPlatform& given = *state.FindPlatform(state.NewPlatform("N", "P", "<Default>", "8", error));
  EXPECT_EQ(given.Material.LotNumber, "8");
}

TEST_F(VNBState, KnowsUnsavedChanges) {
  const QString path = folder.filePath("a.vnb");
  AddModel(folder.filePath("models/a.stl"));
  QString error;
  const auto isModified = [&](const QUuid& uuid) { return std::as_const(state).FindPlatform(uuid)->IsModified(); };
  EXPECT_TRUE(isModified(platform));
  state.SavePlatform(platform, path);
  EXPECT_FALSE(isModified(platform));

  const QUuid loaded = state.LoadPlatform(path, error);
  ASSERT_FALSE(loaded.isNull()) << error.toStdString();
  EXPECT_FALSE(isModified(loaded));
  EXPECT_FALSE(state.FindPlatform(loaded)->IsChanged());
  CPlatform& p = *state.FindPlatform(loaded);
  p.GUI.Settings.Modify().Set(VNB::GUISettings::View::Preview, true);
  p.Simulation.Status = CSimulation::SStatus{true, true};
  EXPECT_FALSE(isModified(loaded)) << "looking at it is no change";
  p.Material.LotNumber = "9";
  EXPECT_TRUE(isModified(loaded));
}

TEST_F(VNBState, TellsWhyADocumentCannotBeOpened) {
  WriteFile(folder.filePath("bad.vnb"), "VNB:PLATFORM");
  for (const auto& [name, reason] :
       {std::pair{"bad.vnb", "The data ends too early."}, {"missing.vnb", "No such file or directory"}}) {
    QString error;
    EXPECT_TRUE(state.LoadPlatform(folder.filePath(name), error).isNull());
    EXPECT_EQ(error, QString("The content of the file is invalid.\n") + reason);
  }
  EXPECT_EQ(state.Platforms.size(), 1u);
}

TEST_F(VNBState, ClosesAPlatformWithItsTask) {
  CBuildTask& task = state.BuildFactory.BuildTasks.Append();
  task.PlatformUUID = platform;
  state.ActivePlatformUUID = platform;
  const QUuid other = Open();
  state.ClosePlatform(other);
  EXPECT_EQ(state.ActivePlatformUUID, platform);
  state.ClosePlatform(platform);
  EXPECT_TRUE(state.ActivePlatformUUID->isNull());
  EXPECT_TRUE(state.BuildFactory.BuildTasks.empty());
  EXPECT_TRUE(state.Platforms.empty());
  EXPECT_TRUE(state.AuxiliaryData.PlatformData.empty());
}

TEST_F(VNBState, ListsModelsForTheActivePlatform) {
  state.Preferences.GetOrAddModelDirectory(folder.filePath("{{*}}"), "{{id}}{{side}}", "Casts");
  WriteFile(folder.filePath("lab1/12L.stl"), "");
  WriteFile(folder.filePath("lab2/12R.stl"), "");
  const auto getItems = [&](bool resetFilter) {
    state.RefreshAvailableModels(resetFilter);
    QStringList names;
    for (const CAvailableModels::SItem& item : state.AvailableModels.Items.Get()) {
      names << item.Name + " " + item.DirectoryPreset + " " + item.Preset;
    }
    return names;
  };
  EXPECT_TRUE(getItems(false).isEmpty());
  state.ActivePlatformUUID = platform;
  EXPECT_EQ(getItems(false), QStringList({"12L Casts <Default>", "12R Casts <Default>"}));
  ResetPrinterModelPresets(state.FindPlatform(platform)->Printer);
  state.AvailableModels.SetFilter("R");
  EXPECT_EQ(getItems(false), QStringList({"12R Casts Casts"}));
  state.Preferences.EnableBarcodeMode = true;
  EXPECT_TRUE(getItems(false).isEmpty()) << "nothing is confirmed";
  state.AvailableModels.ConfirmFilter();
  EXPECT_EQ(getItems(false).size(), 1);
  EXPECT_TRUE(getItems(true).isEmpty());
}

TEST_F(VNBState, FillsADataDirectoryOnce) {
  state.Registry.DataPath = folder.filePath("Vantrel System");
  state.Preferences.DefaultPrinter = "P";
  const auto fill = [&] {
    CreateConfigurationFolders(state);
    CreateProductionFolders(state);
  };
  fill();
  const CPreferences& preferences = state.Preferences;
  EXPECT_EQ(preferences.ModelDirectories.size(), 13u);
  EXPECT_EQ(preferences.ModelDirectories[11].FileTitlePattern, "Example_NoiseProtection{{id}}{{side}}");
  EXPECT_EQ(preferences.FindBuildTemplate("Molds")->ModelTags, std::set<QString>{"Molds"});
  EXPECT_TRUE(QDir(folder.filePath("Vantrel System/Production/Modeling Output/Tests & Examples/RICs")).exists());
  EXPECT_TRUE(QDir(folder.filePath("Vantrel System/Configuration/Reference Blocks")).exists());

  const CStateHash filled = preferences.ComputeHash();
  fill();
  EXPECT_EQ(preferences.ComputeHash(), filled);
  state.Preferences.ModelDirectories.Clear();
  state.Preferences.FindBuildTemplate("Molds")->SetDefaultPrinter("Other");
  fill();
  EXPECT_EQ(preferences.ModelDirectories.size(), 13u);
  EXPECT_EQ(preferences.FindBuildTemplate("Molds")->DefaultPrinter, "Other") << "the operator's choice stays";
}

TEST(DataDirectory, ChecksProposedPaths) {
  const QTemporaryDir folder;
  WriteFile(GetDefaultPreferencesFilePath(folder.filePath("used/Vantrel System")), "");
  QDir(folder.path()).mkpath("new");
  const struct {
    QString path;
    bool isUsable, isCreatable;
  } cases[] = {
      {folder.filePath("used/Vantrel System"), true, false},
      {folder.filePath("new/Vantrel System"), false, true},
      {folder.filePath("new/vantrel system"), false, false},
      {folder.filePath("missing/Vantrel System"), false, false},
      {folder.filePath("used"), false, false},
      {"Vantrel System", false, false},
      {"", false, false},
  };
  for (const auto& [path, isUsable, isCreatable] : cases) {
    EXPECT_EQ(IsUsableDataDirectory(path), isUsable) << path.toStdString();
    EXPECT_EQ(IsCreatableDataDirectory(path), isCreatable) << path.toStdString();
  }
}

TEST(Registry, OutlastsTheProgram) {
  CVNBState first, second;
  first.Registry.DataPath = "/somewhere/Vantrel System";
  first.Registry.LocalSettings.Modify().Set(VNB::LocalSettings::InputSupport::SpaceballScalingFactor, 2.5f);
  EXPECT_TRUE(first.StoreRegistry());
  EXPECT_TRUE(second.LoadRegistry());
  EXPECT_EQ(second.Registry.ComputeHash(), first.Registry.ComputeHash());
  EXPECT_EQ(CApplicationSettings().GetDataPath(), "/somewhere/Vantrel System/") << "known before there is a state";
}

TEST(SystemVariables, CountPlatforms) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("PlatformCounter.config");
  EXPECT_EQ(IncrementPlatformCounterFile(path), 1u);
  EXPECT_EQ(IncrementPlatformCounterFile(path), 2u);
  WriteFile(path, "007");
  EXPECT_EQ(IncrementPlatformCounterFile(path), 8u);
  EXPECT_EQ(ReadFile(path), "8");

  CSystemVariables variables;
  variables.SetPlatformCounter(5);
  WriteFile(path, "1234");
  variables.WritePlatformCounter(path);
  EXPECT_EQ(ReadFile(path), "5");

  QFile held(path);
  ASSERT_TRUE(held.open(QIODevice::ReadWrite));
  ASSERT_EQ(flock(held.handle(), LOCK_EX), 0);
  EXPECT_THROW(variables.WritePlatformCounter(path), CbException) << "another process has it";
  EXPECT_EQ(variables.PlatformCounterValidation->Status, CStateValidation::Error);
  EXPECT_EQ(ReadFile(path), "5");
}

TEST(SystemVariables, NeverCountFromOneAgain) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("PlatformCounter.config");
  CSystemVariables variables;
  variables.ReadPlatformCounter(path);
  EXPECT_EQ(IncrementPlatformCounterFile(path), 1u) << "looking at a missing counter leaves no empty file";

  for (const QByteArray& text : {QByteArray("41\r\n"), QByteArray(" 41 "),
                                 QByteArray("\xEF\xBB\xBF"
                                            "41"),
                                 QByteArray::fromHex("fffe34003100")}) {
    WriteFile(path, text);
    EXPECT_EQ(IncrementPlatformCounterFile(path), 42u) << text.toHex().data();
    EXPECT_EQ(ReadFile(path), "42");
  }
  for (const QByteArray& damaged : {QByteArray(), QByteArray(4, '\0'), QByteArray("text"), QByteArray("-3"),
                                    QByteArray("4x17"), QByteArray("4294967296")}) {
    WriteFile(path, damaged);
    EXPECT_THROW(IncrementPlatformCounterFile(path), CbException) << damaged.data();
    EXPECT_EQ(ReadFile(path), damaged);
    variables.ReadPlatformCounter(path);
    EXPECT_EQ(variables.PlatformCounterValidation->Status, CStateValidation::Warning);
  }
}

TEST(BuildFactory, TellsWhatItDoes) {
  CBuildFactory factory;
  EXPECT_EQ(factory.GetStatusText(), "Execution on hold due to recent user interaction.");
  factory.State = EBuildFactoryState::Executing;
  EXPECT_EQ(factory.GetStatusText(), "Ready, but no build task is active.");
  for (const EBuildTaskState state : {EBuildTaskState::Created, EBuildTaskState::Paused, EBuildTaskState::Running}) {
    factory.BuildTasks.Append().State = state;
  }
  EXPECT_EQ(factory.GetStatusText(), "Executing, 1 build task is running, 1 build task is paused.");
  factory.BuildTasks.Append().State = EBuildTaskState::Idle;
  EXPECT_EQ(factory.GetStatusText(), "Executing, 2 build tasks are running, 1 build task is paused.");
}
