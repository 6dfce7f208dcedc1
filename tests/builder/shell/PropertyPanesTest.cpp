// The panes of the model and layer properties, and that of the build factory.

#include <QDockWidget>
#include <QLabel>

#include "builder/actions/BuildTemplateActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/SettingsActions.h"
#include "builder/reactivemfc/ComboBoxCtrl.h"
#include "tests/builder/shell/MainFrameFixture.h"
#include "tests/support/Grids.h"

using namespace ReactiveMFC;
using namespace TestGrids;
using enum ECommand;
namespace Model = VNB::ModelProperties;
namespace Layer = VNB::LayerProperties;

namespace {

/// The selected models "1", "2" and "3" with the presets A, A and B; A has no supports.
class PropertyPanesTest : public MainFrameTest {
 protected:
  PropertyPanesTest() {
    State().Modify([](CVNBState& state) {
      CPrinter& printer = state.Preferences.Printers[0];
      printer.GetOrAddModelPreset("A").Properties.Modify().Set(Model::Supports::Type,
                                                               Model::Supports::TypeOptions::None);
      printer.GetOrAddModelPreset("B").Properties.Modify().Set(Model::Orientation::VerticalOffset, 4);
    });
    const CVNBDocument& document = *Create("1");
    Settle();
    for (const auto& [name, preset] : {std::pair{"1", "A"}, {"2", "A"}, {"3", "B"}}) {
      AddModel(document, MakeModel(Text("Models/%s.stl", name)));
      State().Execute(CChangePresetOfModelsAction{Platform().UUID, Platform().SelectedModelUUIDs, preset});
    }
    Settle();
    Give(SelectAll);
    window.resize(1200, 900);
    ShowActive(window);
  }
  static const CPlatform& Platform() { return *State()->GetActivePlatform(); }
  std::string GetPresets() {
    Settle();
    QStringList presets;
    for (const CModel& model : Platform().Models) presets << model.Preset;
    return presets.join(' ').toStdString();
  }
};

/// The printers "P" and "Q", and two templates.
class BuildFactoryPaneTest : public MainFrameTest {
 protected:
  BuildFactoryPaneTest() {
    State().Modify([](CVNBState& state) {
      state.Preferences.GetOrAddMaterial("Rose");
      state.Preferences.GetOrAddPrinter("Q").DefaultMaterial = "Rose";
      for (const char* const name : {"Molds", "Shells"})
        state.Preferences.GetOrAddBuildTemplate(name).DefaultPrinter = "P";
    });
    ShowActive(window);
    Settle();
  }
  std::string GetRow(const QString& name) {
    Settle();
    QStringList cells;
    for (const SListCell& cell : list.FindRow(name)->Cells) cells << cell.Text;
    return cells.mid(1).join('|').toStdString();
  }
  static void ChangeTask(const std::function<void(CBuildTask&)>& change) {
    State().Modify([&](CVNBState& state) { change(state.BuildFactory.BuildTasks[0]); });
  }

  CListCtrl& list = GetList("Build Templates");
  const CIdlePause stoppedClock;  // the factory's timer would change the tasks under the test
};

}  // namespace

TEST_F(PropertyPanesTest, PresetsAreCountedAndChosenForAllSelectedModels) {
  QDockWidget& pane = Raise("Model Properties");
  auto& presets = *Find<CComboBoxCtrl>(pane, "Preset");
  EXPECT_TRUE(Find<QLabel>(pane, "3 models selected."));
  EXPECT_EQ(presets.placeholderText(), "<2 different presets>");
  EXPECT_EQ(GetEntries(presets), (QStringList{"<Custom>", "<Default>", "A\t | 2x", "B\t | 1x"}));
  EXPECT_TRUE(CanEdit(pane, Model::Supports::MinimumDistance)) << "one of them has supports";

  Pick(presets, "A");
  EXPECT_EQ(GetPresets(), "A A A");
  EXPECT_FALSE(CanEdit(pane, Model::Supports::MinimumDistance));
  Pick(presets, "<Custom>");
  EXPECT_EQ(GetPresets(), "A A A");
  EXPECT_EQ(presets.currentText(), "A");

  Enter(pane, Model::Orientation::VerticalOffset, "1000");
  EXPECT_EQ(GetPresets(), "<Custom> <Custom> <Custom>");
  for (const CModel& model : Platform().Models)
    EXPECT_EQ(model.Properties->Get(Model::Orientation::VerticalOffset), 100);

  State().Modify([](CVNBState& state) { state.GetActivePlatform()->Printer.RemoveModelPreset("B"); });
  Settle();
  EXPECT_FALSE(GetEntries(presets).contains("B"));
  Give(SelectNone);
  EXPECT_FALSE(presets.isEnabled());
  EXPECT_EQ(GetCell(pane, Model::Orientation::VerticalOffset), "-");
}

TEST_F(PropertyPanesTest, ATypedValueGoesToTheModelItWasTypedFor) {
  QDockWidget& pane = Raise("Model Properties");
  const auto select = [&](size_t index) {
    State().Dispatch(CSelectModelsAction{.platform = Platform().UUID,
                                         .models = {Platform().Models[index].UUID},
                                         .modification = CSelectModelsAction::EModification::SelectOnly});
    Settle();
  };
  select(0);
  Type(pane, Model::Orientation::VerticalOffset, "7");
  QTest::mouseClick(window.centralWidget(), Qt::LeftButton, {}, {1, 1});
  select(1);  // with the same values as the first one had
  Type(pane, Model::Orientation::VerticalOffset, "8");
  select(2);  // as a build task does, in the middle of a number
  ReportEdits(window);
  EXPECT_EQ(GetPresets(), "<Custom> A B");
  EXPECT_EQ(Platform().Models[0].Properties->Get(Model::Orientation::VerticalOffset), 7);
}

TEST_F(PropertyPanesTest, CommandsAndClosingTakeOverWhatIsTyped) {
  QDockWidget& pane = Raise("Model Properties");
  const CVNBDocument& document = *DocumentTemplate().GetOpenDocuments().front();
  QTest::keyClick(Type(pane, Model::Orientation::VerticalOffset, "7"), Qt::Key_S, Qt::ControlModifier);
  Settle();
  EXPECT_EQ(Platform().Models[0].Properties->Get(Model::Orientation::VerticalOffset), 7);
  ASSERT_FALSE(document.IsModified());

  user.answer = EAnswer::Cancel;
  user.texts.clear();
  Type(pane, Model::Orientation::VerticalOffset, "8");
  ASSERT_FALSE(window.close());
  EXPECT_EQ(user.texts.size(), 1) << "whether to save";
}

TEST_F(PropertyPanesTest, ColumnsAreEditedFromTheLayerBelow) {
  QDockWidget& pane = Raise("Layer Properties");
  EXPECT_EQ(GetCell(pane, Layer::Columns::GapHeight), "-");
  Give(AddLayer);
  Enter(pane, Layer::Columns::GapHeight, "2");
  Enter(pane, Layer::Nesting::MinimumDistance, "3");
  Settle();
  const auto get = [](size_t layer, const CPropletKey<float>& key) {
    return Platform().Layers[layer].Properties->Get(key);
  };
  EXPECT_EQ(std::pair(get(0, Layer::Columns::GapHeight), get(1, Layer::Columns::GapHeight)), std::pair(4.f, 2.f));
  EXPECT_EQ(std::pair(get(0, Layer::Nesting::MinimumDistance), get(1, Layer::Nesting::MinimumDistance)),
            std::pair(3.f, 0.5f));

  EXPECT_FALSE(CanEdit(pane, Layer::Label::FontSize));
  Pick(pane, Layer::Label::Type, "Use the platform name");
  Settle();
  EXPECT_TRUE(CanEdit(pane, Layer::Label::FontSize));
  Give(LayerAbove);
  EXPECT_EQ(GetCell(pane, Layer::Nesting::MinimumDistance), "0.50 mm");
}

TEST_F(PropertyPanesTest, ThePreviewOnlyShows) {
  Give(AddLayer);
  Give(SelectAll);
  for (const bool isEditable : {false, true}) {
    Give(TogglePreview);
    EXPECT_EQ(CanEdit(window, Layer::Nesting::MinimumDistance), isEditable);
    EXPECT_EQ(CanEdit(window, Model::Orientation::VerticalOffset), isEditable);
    EXPECT_EQ(Find<CComboBoxCtrl>(window, "Preset")->isEnabled(), isEditable);
  }
}

TEST_F(PropertyPanesTest, AWorkspaceFromBeforeAPaneStillShowsIt) {
  auto& pane = *window.findChild<QDockWidget*>("Model Properties");
  window.removeDockWidget(&pane);
  window.SaveWorkspace("Userdefined");
  window.LoadWorkspace("Userdefined");
  EXPECT_TRUE(window.tabifiedDockWidgets(window.findChild<QDockWidget*>("Working Layer")).contains(&pane));
  EXPECT_FALSE(pane.isHidden());
}

TEST_F(BuildFactoryPaneTest, ATaskIsRunPausedShownAndKilled) {
  EXPECT_EQ(GetRow("Molds"), "-|-|-|-|P|<Default>");
  Click(list, "Molds");
  Give(RunTasks);
  EXPECT_EQ(GetRow("Molds"), "Running|0 %|0|00:00:00|P|<Default>");
  Give(PauseTasks);
  ChangeTask([](CBuildTask& task) { task.Duration = (25 * 3600 + 61) * 1000; });
  for (const auto& [level, icon] :
       {std::pair{0.f, "Fill0"}, {0.02f, "Fill1"}, {0.5f, "Fill5"}, {0.99f, "Fill9"}, {1.f, "FillFull"}}) {
    ChangeTask([level = level](CBuildTask& task) { task.FillLevel = level; });
    Settle();
    EXPECT_EQ(list.FindRow("Molds")->Cells[2].Icon, icon);
  }
  EXPECT_EQ(GetRow("Molds"), "Paused|100 %|0|25:01:01|P|<Default>");

  const QUuid ofTask = State()->ActivePlatformUUID;
  Create("Own");
  Click(list, "Shells");
  Give(AttachTask);
  EXPECT_EQ(State()->BuildFactory.FindBuildTask("Shells")->PlatformUUID, State()->ActivePlatformUUID);
  Click(list, "Molds");
  QTest::keyClick(&list, Qt::Key_Return);
  Settle();
  EXPECT_EQ(State()->ActivePlatformUUID, ofTask);
  Give(KillTasks);
  EXPECT_EQ(GetRow("Molds"), "-|-|-|-|P|<Default>");
  EXPECT_EQ(State()->Platforms.size(), 1u);
}

TEST_F(BuildFactoryPaneTest, APrinterIsChosenWhileATaskRuns) {
  Click(list, "Molds");
  Give(RunTasks);
  list.BeginComboEdit("Shells", 5);
  QApplication::processEvents();
  const QPointer choices = list.findChild<QComboBox*>();
  ChangeTask([](CBuildTask& task) { task.Duration = 1000; });
  Settle();
  ASSERT_TRUE(choices && choices->isVisible());
  Pick(*choices, "Q");
  QApplication::processEvents();
  EXPECT_EQ(GetRow("Shells"), "-|-|-|-|Q|Rose");
  EXPECT_EQ(GetRow("Molds"), "Running|0 %|0|00:00:01|P|<Default>");

  State().Modify([](CVNBState& state) { state.Preferences.RemovePrinter("Q"); });
  EXPECT_EQ(GetRow("Shells"), "-|-|-|-|<No Printer>|<No Material>");
}

TEST_F(BuildFactoryPaneTest, TasksAndChoicesFollowWhatIsRenamedOrDeleted) {
  const auto edit = [](const std::function<void(CPreferences&)>& change) {
    const auto edited = ReactiveState::Clone(State()->Preferences);
    change(*edited);
    State().Execute(CSetPreferencesAction(*edited));
  };
  const auto rename = [](CPreferences& preferences, const QString& oldName, const QString& newName) {
    preferences.FindBuildTemplate(oldName)->Name = newName;
    preferences.RenameBuildTemplateReferences(oldName, newName);
  };
  State().Execute(CSetBuildTemplatePrinterAction{"Shells", "Q"});
  State().Execute(CSetBuildTemplateMaterialAction{"Shells", "Rose"});
  Click(list, "Molds");
  Give(RunTasks);
  const QUuid platform = State()->ActivePlatformUUID;
  const CBuildFactory& factory = State()->BuildFactory;

  // The second template takes the name that the first one had.
  edit([&](CPreferences& preferences) {
    rename(preferences, "Molds", "Casts");
    rename(preferences, "Shells", "Molds");
    preferences.FindPrinter("Q")->Name = "R";
    preferences.RenamePrinterReferences("Q", "R");
    preferences.FindMaterial("Rose")->Name = "Red";
    preferences.RenameMaterialReferences("Rose", "Red");
  });
  EXPECT_TRUE(QString::fromStdString(GetRow("Casts")).startsWith("Running|"));
  EXPECT_EQ(GetRow("Molds"), "-|-|-|-|R|Red");
  EXPECT_EQ(factory.SelectedBuildTemplates, std::set<QString>{"Casts"});

  edit([](CPreferences& preferences) {
    preferences.RemoveBuildTemplate("Casts");
    preferences.RemovePrinter("R");
    preferences.RenamePrinterReferences("R", {});
  });
  EXPECT_EQ(GetRow("Molds"), "-|-|-|-|P|Red");
  State().Execute(CActivatePlatformAction{platform});
  EXPECT_TRUE(factory.BuildTasks.empty() && factory.SelectedBuildTemplates->empty());
  EXPECT_TRUE(State()->FindPlatform(platform));
}
