#include <QTest>
#include <limits>
#include <set>

#include "builder/actions/LayerActions.h"
#include "builder/shell/AvailableModelsPane.h"
#include "builder/shell/ChildView.h"
#include "tests/builder/shell/MainFrameFixture.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace ReactiveMFC;
using enum ECommand;

TEST_F(MainFrameTest, NoCommandIsGreyedOutForGood) {
  CCommands& commands = window.GetCommands();
  std::set<int> greyed;
  for (int number = 1; number <= std::numeric_limits<uint16_t>::max(); ++number) {
    if (commands.IsKnown(static_cast<ECommand>(number))) greyed.insert(number);
  }
  for (const ECommand placeholder : {RecentFiles, Windows}) greyed.erase(static_cast<int>(placeholder));
  ASSERT_FALSE(greyed.empty());
  const auto look = [&] {
    Settle();
    std::erase_if(greyed, [&](int number) { return commands[static_cast<ECommand>(number)].isEnabled(); });
  };

  State().Modify([](CVNBState& state) { state.Preferences.GetOrAddBuildTemplate("Molds").DefaultPrinter = "P"; });
  Click(OfferModels(), "1L");
  look();
  for (const ECommand command : {AddModels, SelectAll, AddLayer, LayerAbove, SaveWorkspace}) {
    Give(command);
    look();
  }
  State().Modify([](CVNBState& state) {
    state.AvailableModels.SetFilter("1");
    state.BuildFactory.SelectedBuildTemplates = std::set<QString>{"Molds"};
  });
  look();
  Give(AttachTask);
  look();
  EXPECT_THAT(greyed, testing::IsEmpty());
}

TEST_F(MainFrameTest, NeitherListNorScannerAddsModelsToThePreview) {
  CListCtrl& files = OfferModels();
  const CPlatform& platform = *State()->GetActivePlatform();
  const auto activate = [&] {
    Click(files, "1L");
    QTest::keyClick(&files, Qt::Key_Return);  // the same as a double click
    Settle();
  };
  Give(AddLayer);
  Give(TogglePreview);
  activate();
  EXPECT_TRUE(platform.Models.empty());

  State().Modify([](CVNBState& state) { state.Preferences.EnableBarcodeMode = true; });
  auto& filter = *FindAll<CAvailableModelsFilterControl>(window).at(0);
  QTest::keyClicks(&filter, "1\r");
  Settle();
  EXPECT_TRUE(platform.Models.empty());
  EXPECT_EQ(user.texts.filter("No model was added").size(), 2);

  Give(TogglePreview);
  activate();
  EXPECT_EQ(platform.Models.size(), 2u);
}

TEST_F(MainFrameTest, EachSelectionCommandSelectsItsModels) {
  CVNBDocument& document = *Create("1");
  for (const char* const name : {"cloned", "unsupported", "beside"})
    AddModel(document, MakeModel(Text("%s.stl", name)));
  const CPlatform& platform = *document.GetContext().GetPlatform();
  const auto select = [&](size_t model) {
    State().Modify([&](CVNBState& state) {
      state.FindPlatform(platform.UUID)->SelectedModelUUIDs = std::set<QUuid>{platform.Models[model].UUID};
    });
    Settle();
  };
  select(0);
  Give(CloneModels);
  select(2);
  Give(ArrangeModels);
  State().Modify([&](CVNBState& state) { state.FindPlatform(platform.UUID)->Models[1].Supports = {}; });
  const auto getSelected = [&] {
    std::string numbers;
    for (size_t i = 0; i < platform.Models.size(); ++i) {
      if (platform.SelectedModelUUIDs->contains(platform.Models[i].UUID)) numbers += std::to_string(i);
    }
    return numbers;
  };

  const std::pair<ECommand, const char*> cases[] = {
      {SelectAll, "0123"},    {SelectNone, ""},       {SelectOthers, "123"},    {SelectLayered, "013"},
      {SelectUnlayered, "2"}, {SelectFinished, "03"}, {SelectUnfinished, "12"}, {SelectClones, "03"}};
  for (const auto& [command, expected] : cases) {
    select(0);
    Give(command);
    EXPECT_EQ(getSelected(), expected) << window.GetCommands()[command].text().toStdString();
  }
  select(2);
  Give(SelectClones);
  EXPECT_EQ(getSelected(), "2");
}

TEST_F(MainFrameTest, EachSwitchChangesItsOwnSettingAndShowsIt) {
  namespace View = VNB::GUISettings::View;
  namespace Tools = VNB::GUISettings::Tools;
  const CPlatform& platform = *Create("1")->GetContext().GetPlatform();
  Settle();
  Give(AddLayer);
  const auto isChecked = [&](ECommand command) { return window.GetCommands()[command].isChecked(); };

  for (const auto& [command, mode] : {std::pair{SimulateCollisions, "Simulate"},
                                      {RotateModel, "Rotate"},
                                      {AlignModel, "Align"},
                                      {DragModel, "Drag"}}) {
    Give(command);
    EXPECT_EQ(platform.GUI.Settings->Get(Tools::Mode), mode);
    for (const ECommand tool : {DragModel, SimulateCollisions, RotateModel, AlignModel}) {
      EXPECT_EQ(isChecked(tool), tool == command) << mode;
    }
  }

  const std::pair<ECommand, CPropletKey<bool>> switches[] = {{ToggleColumns, View::Visibility::Columns},
                                                             {ToggleBaseplates, View::Visibility::Baseplates},
                                                             {TogglePerspective, View::Perspective},
                                                             {TogglePreview, View::Preview}};
  for (const auto& [given, changed] : switches) {
    const vns::KvPropletData before = platform.GUI.Settings;
    Give(given);
    for (const auto& [command, key] : switches) {
      EXPECT_EQ(platform.GUI.Settings->Get(key) != before.Get(key), command == given) << static_cast<int>(given);
      EXPECT_EQ(isChecked(command), platform.GUI.Settings->Get(key)) << static_cast<int>(given);
    }
  }

  const bool wasInformed = State()->FindAuxiliaryPlatformData(platform.UUID)->EnableCollisionInformation;
  Give(CollisionInformation);
  EXPECT_NE(State()->FindAuxiliaryPlatformData(platform.UUID)->EnableCollisionInformation.Get(), wasInformed);
}

TEST_F(MainFrameTest, ModelsAreLinkedTurnedAndCroppedAndLayersSwitched) {
  CVNBDocument& document = *Create("1");
  for (const char* const name : {"a.stl", "b.stl"}) AddModel(document, MakeModel(name));
  const CPlatform& platform = *document.GetContext().GetPlatform();
  Settle();
  Give(SelectAll);
  Give(LinkModels);
  EXPECT_TRUE(platform.Models[0].LinkedModelUUIDs->contains(platform.Models[1].UUID));
  Give(UnlinkModels);
  EXPECT_TRUE(platform.Models[0].LinkedModelUUIDs->empty());

  vns::KvPropletData plate;
  plate.Set(VNB::LayerProperties::Baseplate::Type, VNB::LayerProperties::Baseplate::TypeOptions::Solid);
  State().Execute(CChangePropertiesOfLayerAction{platform.UUID, platform.WorkingLayerUUID, plate});
  for (const bool isCropped : {true, false}) {
    Give(CropBaseplate);
    EXPECT_EQ(platform.Layers[0].IsBaseplateCropped(), isCropped);
    EXPECT_EQ(window.GetCommands()[CropBaseplate].isChecked(), isCropped);
  }

  const auto getRise = [&] { return platform.Models[0].Transformation->GetMatrix().TransformDirection({1, 2, 3}).z; };
  const float rise = getRise();
  Give(TurnModels);
  EXPECT_NEAR(getRise(), -rise, 1e-3f);

  Give(AddLayer);
  for (const auto& [command, index] : {std::pair{LayerAbove, 1u}, {LayerBelow, 0u}}) {
    Give(command);
    EXPECT_EQ(platform.GetLayerIndex(platform.WorkingLayerUUID), index);
  }
}

TEST_F(MainFrameTest, EachViewCommandLooksFromItsSide) {
  Create("1");
  Settle();
  const KvCamera& camera = window.GetActiveView()->GetScene().GetSceneGraph().GetActiveCameraObject()->GetCamera();
  // x to the right, y towards the operator, z up
  const std::pair<ECommand, CbVector3f> cases[] = {
      {ViewFront, {0, 1, 0}}, {ViewBack, {0, -1, 0}}, {ViewTop, {0, 0, 1}},       {ViewBottom, {0, 0, -1}},
      {ViewLeft, {-1, 0, 0}}, {ViewRight, {1, 0, 0}}, {ViewDefault, {0, 2.5f, 1}}};
  for (const auto& [command, side] : cases) {
    Give(command);
    EXPECT_NEAR(Dot(camera.GetViewDir(), side.GetNormalized()), -1, 1e-3f) << static_cast<int>(command);
  }
}
