#include "builder/state/VNBState.h"

#include <gtest/gtest.h>
#include <sys/file.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "builder/geometry/ModelFile.h"
#include "builder/state/ApplicationSettings.h"
#include "builder/state/DataDirectory.h"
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
  QStringList List(const QString& name) const { return QDir(folder.filePath(name)).entryList(QDir::Files); }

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
  ASSERT_TRUE(state.SavePlatform(platform, path, error));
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
  for (const char* name : {"bad.vnb", "missing.vnb"}) {
    QString error;
    EXPECT_TRUE(state.LoadPlatform(folder.filePath(name), error).isNull());
    EXPECT_EQ(error, "The content of the file is invalid.");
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

TEST_F(VNBState, MovesPrintedModelsWithoutReplacingAny) {
  for (const char* name : {"a", "b"}) {
    state.Preferences.GetOrAddModelDirectory(folder.filePath(name), "{{*}}", "").ReExportModels = true;
  }
  state.Preferences.GetOrAddModelDirectory(folder.filePath("fixed"), "{{*}}", "").AllowMoveModelFiles = false;
  for (const char* name : {"a/x.stl", "b/x.stl", "a/x-2.stl", "fixed/y.stl", "elsewhere/z.stl"}) {
    AddModel(folder.filePath(name));
  }
  // The designers' files are not ours: their headers tell them apart.
  for (const char* name : {"a/x.stl", "b/x.stl", "a/x-2.stl"}) {
    WriteFile(folder.filePath(name), QByteArray(name).leftJustified(80) + ReadFile(folder.filePath(name)).mid(80));
  }
  const auto readHeader = [](const QString& path) { return ReadFile(path).left(80).trimmed(); };
  CPlatform& p = *state.FindPlatform(platform);
  AddModel(folder.filePath("a/waiting.stl"));
  p.MoveModelToLayer(p.Models[5].UUID, p.TemporaryLayer.UUID);
  p.MoveModelToLayer(p.CloneModel(p.Models[0].UUID).model->UUID, p.Layers[0].UUID);

  const QString done = folder.filePath("done");
  EXPECT_TRUE(state.MoveProcessedModelFiles(platform, done));
  EXPECT_EQ(List("done"), QStringList({"x-2-2.stl", "x-2.stl", "x.stl"}));
  EXPECT_EQ(readHeader(done + "/x.stl"), "a/x.stl");
  EXPECT_EQ(readHeader(done + "/x-2.stl"), "b/x.stl");
  EXPECT_EQ(readHeader(done + "/x-2-2.stl"), "a/x-2.stl");
  EXPECT_EQ(List("a"), QStringList({"waiting.stl"})) << "it was not printed";
  EXPECT_EQ(List("fixed"), QStringList({"y.stl"}));
  EXPECT_EQ(List("elsewhere"), QStringList({"z.stl"}));

  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(state.ReExportProcessedModelFiles(platform, done));
    EXPECT_EQ(List("done").size(), 7) << "a second export replaces those of the first";
    EXPECT_EQ(readHeader(done + "/x.stl"), "a/x.stl") << "the designer's file stays";
  }
}

TEST_F(VNBState, ExportsModelsWithTheirHandedness) {
  // A left ear must never come out as a right one. The corners of this piece have different distances from its middle.
  const Geometry::CTriangulation piece({{0, 0, 0}, {9, 0, 0}, {0, 6, 0}, {1, 1, 4}},
                                       {{0, 1, 2}, {0, 3, 1}, {1, 3, 2}, {2, 3, 0}});
  const auto getHandedness = [](const QString& path) {
    Geometry::CTriangulation mesh;
    EXPECT_TRUE(LoadModelFileDefault(path, mesh).success) << path.toStdString();
    std::vector<CbVector3f> corners(mesh.GetPositions().begin(), mesh.GetPositions().end());
    EXPECT_EQ(corners.size(), 4u);
    corners.resize(4);
    const CbVector3f middle = (corners[0] + corners[1] + corners[2] + corners[3]) * 0.25f;
    std::ranges::sort(corners, {}, [&](const CbVector3f& corner) { return (corner - middle).Length(); });
    return Dot(corners[1] - corners[0], Cross(corners[2] - corners[0], corners[3] - corners[0]));
  };
  const QString source = folder.filePath("a/x.stl");
  AddModel(source);
  ASSERT_TRUE(SaveModelFileSTL(source, piece).success);
  CPlatform& p = *state.FindPlatform(platform);
  QString message;
  ASSERT_TRUE(p.Models[0].LoadTriangulation(message)) << message.toStdString();
  p.Models[0].Transformation =
      KvTransformation(CbMatrix4Rf::CreateRotation({1, 2, 3}, 1) * CbMatrix4Rf::CreateTranslation({20, 30, 8}));
  state.Preferences.GetOrAddModelDirectory(folder.filePath("a"), "{{*}}", "").ReExportModels = true;

  const Geometry::SBuildVolume volume = p.Printer.GetBuildVolume();
  for (const char* origin : {"Corner", "Center"}) {
    p.Printer.Properties.Modify().Set(VNB::PrinterProperties::Export::PositionOfOrigin, origin);
    EXPECT_TRUE(state.ExportPlatformFiles(platform, folder.filePath("print.stl"), ""));
    EXPECT_TRUE(state.ReExportProcessedModelFiles(platform, folder.filePath("done")));
    for (const char* name : {"print.stl", "done/x.stl"}) {
      const QString path = folder.filePath(name);
      EXPECT_NEAR(getHandedness(path), getHandedness(source), 0.01f) << name;
      Geometry::CTriangulation mesh;
      LoadModelFileDefault(path, mesh);
      // In the file y points away from the operator, in the program towards him.
      const CbVector3f centre = Geometry::ComputeBoundingBox(mesh).GetCenter();
      const bool isCorner = QString(origin) == "Corner";
      EXPECT_NEAR(centre.x, isCorner ? 20 : 20 - volume.width / 2, 5) << origin << " " << name;
      EXPECT_NEAR(-centre.y, isCorner ? volume.depth - 30 : volume.depth / 2 - 30, 5) << origin << " " << name;
    }
  }
}

TEST_F(VNBState, LeavesNoNewSupportsBesideAnOldPrintFile) {
  AddModel(folder.filePath("a/x.stl"));
  const QString print = folder.filePath("out/print.stl"), separate = folder.filePath("out/separate.stl");
  QDir().mkpath(print);  // cannot be replaced, as a file that the printer holds open on a network drive
  EXPECT_FALSE(state.ExportPlatformFiles(platform, print, separate));
  EXPECT_EQ(ReadFile(separate), "missing");
  WriteFile(separate, "old");
  EXPECT_FALSE(state.ExportPlatformFiles(platform, print, separate));
  EXPECT_EQ(ReadFile(separate), "old");
}

TEST_F(VNBState, LeavesNoEmptyFolderBehind) {
  AddModel(folder.filePath("a/x.stl"));
  EXPECT_TRUE(state.MoveProcessedModelFiles(platform, folder.filePath("done")));
  EXPECT_FALSE(QDir(folder.filePath("done")).exists());
  EXPECT_FALSE(state.MoveProcessedModelFiles(QUuid(), folder.filePath("done")));
}

TEST_F(VNBState, ReportsModelsThatCannotBeWritten) {
  state.Preferences.GetOrAddModelDirectory(folder.filePath("a"), "{{*}}", "").ReExportModels = true;
  AddModel(folder.filePath("a/x.stl"));
  WriteFile(folder.filePath("file"), "");
  EXPECT_FALSE(state.MoveProcessedModelFiles(platform, folder.filePath("file/below")));
  EXPECT_FALSE(state.ReExportProcessedModelFiles(platform, folder.filePath("file/below")));
  EXPECT_EQ(List("a"), QStringList({"x.stl"}));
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
  EXPECT_TRUE(variables.WritePlatformCounter(path));
  EXPECT_EQ(ReadFile(path), "5");
  for (const auto& [text, number] : {std::pair{"41\n", 41u}, {" 41x", 41u}, {"-3", 0u}, {"text", 0u}}) {
    WriteFile(path, text);
    variables.ReadPlatformCounter(path);
    EXPECT_EQ(variables.PlatformCounter, number) << text;
  }

  QFile held(path);
  ASSERT_TRUE(held.open(QIODevice::ReadWrite));
  ASSERT_EQ(flock(held.handle(), LOCK_EX), 0);
  EXPECT_EQ(IncrementPlatformCounterFile(path), 0u) << "another process has it";
  EXPECT_FALSE(variables.WritePlatformCounter(path));
  EXPECT_EQ(variables.PlatformCounterValidation->Status, CStateValidation::Error);
  EXPECT_EQ(ReadFile(path), "text");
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
