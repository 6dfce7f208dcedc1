#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/AuxiliaryDataActions.h"
#include "builder/actions/AvailableModelsActions.h"
#include "builder/actions/BuildTemplateActions.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/actions/SettingsActions.h"
#include "builder/geometry/ModelFile.h"
#include "builder/state/DataDirectory.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/OptionStore.h"
#include "tests/support/FullDisk.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/TestOperator.h"

namespace {

/// The application's state with one active platform for a printer "P".
class Actions : public testing::Test {
 protected:
  using ESelection = CSelectModelsAction::ESelection;
  using EModification = CSelectModelsAction::EModification;
  using EPlacement = CAddModelsAction::EPlacement;

  Actions() {
    EnsureGuiApplication();
    State().Modify([this](CVNBState& state) {
      state.Preferences = CPreferences();
      state.AvailableModels = CAvailableModels(nullptr);
      state.Preferences.GetOrAddPrinter("P");
      state.Registry.DataPath = folder.path();
      QDir(folder.path()).mkpath("System/Preferences");
      QDir(folder.path()).mkpath("System/System Variables");
    });
    platform = State().Execute(CNewPlatformAction{"Name", "P", "<Default>", ""}).platform;
    State().Execute(CActivatePlatformAction{platform});
  }
  ~Actions() override {
    State().Execute(CClosePlatformAction{platform});
    State().Update();
    SetOperator(nullptr);
  }

  const CPlatform& Platform() const { return *State()->FindPlatform(platform); }
  CAddModelsAction::SModel MakeFile(const QString& name) const {
    const QString path = folder.filePath(name + ".stl");
    SaveModelFileSTL(path, TestMeshes::MakeBox({0, 0, 0}, {8, 6, 4}));
    return {name, name, path, EModelSide::Left, "<Default>"};
  }
  void Add(const std::vector<CAddModelsAction::SModel>& models, bool link = false,
           EPlacement placement = EPlacement::OntoOrNextToPlatform) {
    State().Execute(CAddModelsAction{platform, {{models, link}}, placement});
  }
  QUuid Find(const QString& name) const {
    const CModel* model = Platform().Models.Find(&CModel::Name, name);
    return model ? QUuid(model->UUID) : QUuid();
  }
  /// The names of the selected models.
  std::string GetSelection() const {
    QStringList names;
    for (const CModel& model : Platform().Models) {
      if (Platform().SelectedModelUUIDs->contains(model.UUID)) names << model.Name;
    }
    return names.join(' ').toStdString();
  }

  QTemporaryDir folder;
  QStringList& texts = CTestOperator::Install().texts;  // what the operator was asked and told
  QUuid platform;
};

}  // namespace

TEST_F(Actions, AddModelsLinksPlacesAndReports) {
  CAddModelsAction::SModel missing = MakeFile("missing");
  QFile::remove(missing.filePath);
  Add({MakeFile("a"), missing, MakeFile("b")}, true);
  EXPECT_EQ(GetSelection(), "a b");
  EXPECT_EQ(texts, QStringList({"The model 'missing' could not be added:\n\nFile not found."}));
  EXPECT_EQ(State()->AvailableModels.FilePathsOfInvalidItems, std::set{missing.filePath});
  EXPECT_EQ(Platform().FindModel(Find("a"))->LinkedModelUUIDs, std::set{Find("b")});
  EXPECT_EQ(Platform().Layers[0].ModelUUIDs->size(), 2u);

  texts.clear();
  Add({MakeFile("missing"), MakeFile("a")});
  EXPECT_TRUE(State()->AvailableModels.FilePathsOfInvalidItems->empty());
  ASSERT_EQ(texts.size(), 1);
  EXPECT_TRUE(texts[0].startsWith("The model 'a' already exists on the platform.")) << texts[0].toStdString();
  EXPECT_EQ(GetSelection(), "missing a");
  EXPECT_EQ(Platform().Models.size(), 4u);
}

TEST_F(Actions, AddModelsAsksNobodyForABuildTask) {
  testing::internal::CaptureStderr();
  CAddModelsAction::SModel missing = MakeFile("missing");
  QFile::remove(missing.filePath);
  for (int i = 0; i < 2; ++i) Add({MakeFile("a"), missing}, false, EPlacement::OntoOrRemoveFromPlatform);
  EXPECT_TRUE(texts.isEmpty());
  EXPECT_NE(testing::internal::GetCapturedStderr().find("could not be added"), std::string::npos);
  EXPECT_EQ(Platform().Models.size(), 1u);
  EXPECT_EQ(State()->AvailableModels.FilePathsOfInvalidItems->size(), 2u);
}

TEST_F(Actions, ColumnsPassThroughNoModelUnasked) {
  CAddModelsAction::SModel slab = MakeFile("slab");
  SaveModelFileSTL(slab.filePath, TestMeshes::MakeBox({0, 0, 0}, {40, 30, 4}));
  Add({slab});
  const CModel& model = Platform().Models[0];
  State().Modify([&](CVNBState& state) {  // where the middle column belongs
    CPlatformComputer(*state.FindPlatform(platform)).SetModelsTranslation({model.UUID}, {50, 25, 0});
  });
  CTestOperator& user = CTestOperator::Install();
  user.answer = EAnswer::No;
  State().Execute(CAddLayerAction{platform, 1});
  EXPECT_EQ(user.texts.size(), 1);
  EXPECT_EQ(model.Transformation->GetTranslation().x, 50);

  vns::KvPropletData thinner;
  thinner.Set(VNB::LayerProperties::Columns::Thickness, 3);
  user.answer = EAnswer::Yes;
  for (int i = 0; i < 2; ++i)
    State().Execute(CChangePropertiesOfLayerAction{platform, Platform().Layers[1].UUID, thinner});
  EXPECT_EQ(user.texts.size(), 2);  // there was room the second time
  EXPECT_EQ(model.LayerUUID, Platform().Layers[0].UUID);
}

TEST_F(Actions, SelectModelsByTheirState) {
  Add({MakeFile("a"), MakeFile("b")}, true);
  Add({MakeFile("c")});
  Add({MakeFile("d")}, false, EPlacement::NextToPlatform);
  State().Modify([this](CVNBState& state) {
    state.FindPlatform(platform)->FindModel(Find("c"))->Supports = std::vector<CModel::SSupport>();
  });
  const struct {
    std::string before;  // one model, with those linked to it
    ESelection selection;
    EModification modification;
    std::string model, after;
  } cases[] = {
      {"c", ESelection::Keep, EModification::Select, "a", "a b c"},
      {"c", ESelection::Keep, EModification::SelectOnly, "b", "a b"},
      {"a", ESelection::Keep, EModification::Toggle, "b", ""},
      {"a", ESelection::Keep, EModification::Toggle, "c", "a b c"},
      {"a", ESelection::Keep, EModification::Deselect, "c", "a b"},
      {"c", ESelection::All, EModification::None, "", "a b c d"},
      {"c", ESelection::None, EModification::None, "", ""},
      {"a", ESelection::Others, EModification::None, "", "c d"},
      {"a", ESelection::Layered, EModification::None, "", "a b c"},
      {"a", ESelection::Unlayered, EModification::None, "", "d"},
      {"d", ESelection::Finished, EModification::None, "", "a b"},
      {"a", ESelection::Unfinished, EModification::None, "", "c d"},
  };
  for (const auto& [before, selection, modification, model, after] : cases) {
    SCOPED_TRACE(before + " -> " + after);
    State().Execute(CSelectAvailableModelsAction{{"file"}, true});
    State().Execute(CSelectModelsAction{
        platform, {Find(QString::fromStdString(before))}, ESelection::Keep, EModification::SelectOnly});
    std::set<QUuid> models;
    if (!model.empty()) models.insert(Find(QString::fromStdString(model)));
    State().Execute(CSelectModelsAction{platform, models, selection, modification});
    EXPECT_EQ(GetSelection(), after);
    EXPECT_TRUE(State()->AvailableModels.FilePathsOfSelectedItems->empty());
  }
}

TEST_F(Actions, CloneModelsWithTheirLinksAmongThemselves) {
  Add({MakeFile("a"), MakeFile("b"), MakeFile("c")}, true);
  State().Execute(CCloneModelsAction{platform, {Find("a"), Find("b")}, 2});
  ASSERT_EQ(Platform().Models.size(), 7u);
  EXPECT_EQ(GetSelection(), "a b a b");
  for (size_t i = 0; i < 7; ++i) EXPECT_EQ(Platform().Models[i].LinkedModelUUIDs->size(), i < 3 ? 2u : 1u) << i;
}

TEST_F(Actions, ACancelledCloneLeavesThePlatformAsItWas) {
  Add({MakeFile("a"), MakeFile("b")});
  const KvTransformation before = Platform().Models[0].Transformation;
  CTestOperator::Install().cancelAt = "Place models";
  State().Execute(CCloneModelsAction{platform, {Find("a")}, 3});
  EXPECT_EQ(Platform().Models.size(), 2u);
  State().Execute(CNestModelsOntoPlatformAction{platform, {Find("a")}});
  EXPECT_EQ(Platform().Layers[0].ModelUUIDs->size(), 2u);
  EXPECT_TRUE(before.IsEqualTol(Platform().Models[0].Transformation, 0));
}

TEST_F(Actions, UpsideDownTwiceIsNothing) {
  Add({MakeFile("a")});
  const KvTransformation before = Platform().Models[0].InitialTransformation;
  const auto action = CSetModelsTransformationAction::ForAll(platform, {Find("a")},
                                                             CSetModelsTransformationAction::EOperation::UpsideDown);
  State().Execute(action);
  const CbVector3f up = Platform().Models[0].InitialTransformation->GetMatrix().TransformDirection({0, 0, 1});
  EXPECT_NEAR(up.z, -before.GetMatrix().TransformDirection({0, 0, 1}).z, 1e-5f);
  State().Execute(action);
  EXPECT_TRUE(before.IsEqualTol(Platform().Models[0].InitialTransformation, 1e-4f));
}

TEST_F(Actions, SimulationSkipsModelsThatAreGone) {
  Add({MakeFile("a"), MakeFile("b")});
  State().Execute(CSynchronizeSimulatedModelsAction{
      platform, {{QUuid::createUuid(), {}, true}, {Find("a"), {}, true}, {Find("b"), {}, false}}});
  EXPECT_EQ(Platform().Simulation.CollisionInformation, std::set{Find("a")});
}

TEST_F(Actions, BarcodesAddTheModelsOfThatId) {
  State().Modify([this](CVNBState& state) {
    state.Preferences.EnableBarcodeMode = true;
    state.Preferences.GetOrAddModelDirectory(folder.filePath("orders"), "{{id}}", "");
  });
  QDir(folder.path()).mkdir("orders");
  for (const char* name : {"orders/AB12", "orders/ab12", "orders/ab123"}) MakeFile(name);
  const auto confirm = [](const QString& filter) {
    State().Execute(CSetFilterOfAvailableModelsAction{filter});
    State().Execute(CConfirmFilterOfAvailableModelsAction{});
    State().Update();
  };
  confirm("ab1");
  EXPECT_TRUE(Platform().Models.empty());
  confirm("aB12");
  EXPECT_EQ(GetSelection(), "AB12 ab12");

  // A short id behind more longer ones than are listed.
  for (int i = 0; i < 250; ++i) QFile(folder.filePath(Text("orders/07%d.stl", i))).open(QIODevice::WriteOnly);
  MakeFile("orders/7");
  confirm("7");
  EXPECT_EQ(GetSelection(), "7");
  EXPECT_EQ(State()->AvailableModels.Items->size(), 202u) << "with the marker";
}

TEST_F(Actions, MaterialKeepsItsReservedName) {
  State().Execute(CSetMaterialAction{platform, "<Default>", "4711"});
  EXPECT_EQ(Platform().Material.LotNumber, "4711");
  EXPECT_EQ(Platform().Material.NameValidation->Status, CStateValidation::Valid);
  State().Execute(CSetMaterialAction{platform, "", "4712"});
  EXPECT_EQ(Platform().Material.Name, "<Default>");
  EXPECT_EQ(Platform().Material.NameValidation->Message, "Name is empty or invalid.");
}

TEST_F(Actions, SayWhenAFileCannotBeWritten) {
  QFile blocked(folder.filePath("blocked"));
  ASSERT_TRUE(blocked.open(QIODevice::WriteOnly));
  const QString path = folder.filePath("blocked/a.vnb");
  const SPlatformResult saved = State().Execute(CSavePlatformAction{platform, path});
  EXPECT_FALSE(saved.ok);
  EXPECT_EQ(texts.takeLast(),
            "The document could not be saved to:\n\n" + path + "\n\nThe file could not be saved.\nNot a directory");

  State().Modify([&](CVNBState& state) { state.Registry.DataPath = folder.filePath("blocked"); });
  State().Execute(CSetPreferencesAction(State()->Preferences));
  EXPECT_TRUE(texts.takeLast().startsWith("The preferences could not be saved to:"));
  State().Execute(CSetPlatformCounterAction{3});
  EXPECT_TRUE(texts.takeLast().startsWith("The platform counter could not be saved to:"));
  EXPECT_EQ(State()->SystemVariables.PlatformCounterValidation->Status, CStateValidation::Error);
}

TEST_F(Actions, LeaveBesideASmallerPrinterWhatNoLongerFits) {
  Add({MakeFile("a")});
  const auto change = [&](const QString& printer, float height) {
    State().Modify([&](CVNBState& state) {
      state.Preferences.GetOrAddPrinter(printer).Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Height,
                                                                         height);
      namespace Baseplate = VNB::LayerProperties::Baseplate;
      KvPropletData& layer = state.Preferences.FindPrinter(printer)->BaseLayerProperties.Modify();
      layer.Set(Baseplate::Type, Baseplate::TypeOptions::Solid);
      layer.Set(Baseplate::Thickness, 5.f);
    });
    State().Execute(CChangePrinterAction{platform, printer});
    EXPECT_EQ(Platform().Printer.Name, printer);
  };
  change("High", 200);
  EXPECT_EQ(Platform().Layers[0].Properties->Get(VNB::LayerProperties::Baseplate::Thickness), 5);
  EXPECT_EQ(Platform().Layers[0].ModelUUIDs->size(), 1u);
  change("Low", 10);
  EXPECT_EQ(Platform().TemporaryLayer.ModelUUIDs->size(), 1u);
  State().Execute(CChangePrinterAction{platform, "Unknown"});
  EXPECT_EQ(Platform().Printer.Name, "Low");
}

TEST_F(Actions, StoreTheRegistryOrKeepTheDataPath) {
  CRegistry edited;
  edited.DataPath = folder.filePath("other");
  State().Execute(CSetRegistryAction(edited));
  EXPECT_EQ(OptionStore::Open()->value("DataPath").toString(), folder.filePath("other"));

  {
    const CFullDisk disk(0);  // or it would start this program again
    State().Execute(CResetDataPathAction());
  }
  EXPECT_EQ(texts, QStringList("The local settings could not be saved."));
  EXPECT_EQ(State()->Registry.DataPath, folder.filePath("other"));
  EXPECT_EQ(OptionStore::Open()->value("DataPath").toString(), folder.filePath("other"));
}

TEST_F(Actions, TellAboutMissingBaseplates) {
  vns::KvPropletData properties;
  properties.Set(VNB::LayerProperties::Baseplate::Type, "File");
  properties.Set(VNB::LayerProperties::Baseplate::File, "/nowhere/plate.stl");
  State().Execute(CChangePropertiesOfLayerAction{platform, Platform().Layers[0].UUID, properties});
  ASSERT_EQ(texts.size(), 1);
  EXPECT_TRUE(texts[0].endsWith("/nowhere/plate.stl"));
}

TEST_F(Actions, LeaveClosedPlatformsAlone) {
  const QUuid closed = QUuid::createUuid();
  State().Dispatch(CAddLayerAction{closed, 0});
  State().Dispatch(CSelectLayerAction{platform, 7});
  State().Dispatch(CRemoveModelsAction{closed, {closed}});
  State().Dispatch(CSetPlatformNameAction{closed, "Name"});
  State().Dispatch(MakeEnableCollisionInformationAction(closed, true));
  State().Dispatch(MakeEnableCollisionInformationAction(platform, true));
  State().Dispatch(CSetBuildTemplateMaterialAction{"T", "M"});
  State().Dispatch(CSetBuildTemplatePrinterAction{"T", "P"});
  State().Update();
  EXPECT_TRUE(State()->FindAuxiliaryPlatformData(platform)->EnableCollisionInformation);
  EXPECT_EQ(Platform().GetWorkingLayer(), &Platform().Layers[0]);
  EXPECT_TRUE(State()->BuildFactory.BuildTemplateMaterials->empty()) << "another printer, another material";
}

// A model that the operator has turned, and whose supports are gone, shows what an edit does anew.
TEST_F(Actions, AnEditOrientsAndSupportsAnewWhereItsKeyAsksForIt) {
  namespace Keys = VNB::ModelProperties;
  State().Modify([&](CVNBState& state) {
    CPrinter& printer = state.FindPlatform(platform)->Printer;
    printer.GetOrAddModelPreset("Thick").Properties.Modify().Set(Keys::Supports::ThicknessAtModel, 0.9f);
  });
  struct SCase {
    QStringView key;  // none: the value is a preset to choose
    CbVariant value;
    bool isOriented, isSupported;
    const char* preset;
  };
  const SCase cases[] = {{Keys::Orientation::Strategy, QString("MinimumArea"), true, true, "<Custom>"},
                         {Keys::Orientation::VerticalOffset, 5.f, false, false, "<Custom>"},
                         {Keys::Supports::Type, QString("SlopedCrossPillar"), false, true, "<Custom>"},
                         {Keys::Supports::MinimumDistance, 2.f, false, true, "<Custom>"},
                         {Keys::Supports::MinimumDistance, 5.f, false, true, "<Default>"},
                         {Keys::Supports::AddWithinCavity, true, false, true, "<Custom>"},
                         {Keys::Supports::ThicknessAtModel, 0.9f, false, false, "Thick"},
                         {Keys::Label::Type, QString("LastTwoDigits"), false, false, "<Custom>"},
                         {{}, QString("Thick"), true, true, "Thick"}};
  for (const SCase& test : cases) {
    SCOPED_TRACE(test.key.toString().toStdString());
    Add({MakeFile("edited"), MakeFile("other")});
    const QUuid id = Find("edited");
    const CModel& model = *Platform().FindModel(id);
    const KvTransformation tilt(CbMatrix4Rf::CreateRotation({1, 0, 0}, 0.5f));
    using EOperation = CSetModelsTransformationAction::EOperation;
    State().Execute(CSetModelsTransformationAction{platform, {{id, EOperation::SetOrientation, tilt}}});
    State().Modify([&](CVNBState& state) { state.FindPlatform(platform)->FindModel(id)->Supports.Modify().clear(); });
    const float tiltedHeight = model.GetBoundingBox().GetSize().z;

    if (test.key.isEmpty()) {
      State().Execute(CChangePresetOfModelsAction{platform, {id}, test.value.ConvertTo<QString>()});
    } else {
      KvPropletData edit;
      edit.SetValue(test.key, test.value);
      State().Execute(CChangePropertiesOfModelsAction{platform, {id}, edit});
      EXPECT_EQ(model.Properties->GetVariant(test.key), test.value);
    }
    EXPECT_EQ(std::abs(model.GetBoundingBox().GetSize().z - tiltedHeight) > 0.01f, test.isOriented);
    EXPECT_EQ(!model.Supports->empty(), test.isSupported);
    EXPECT_EQ(model.Preset, test.preset);
    EXPECT_EQ(Platform().FindModel(Find("other"))->Preset, "<Default>");
    State().Execute(CRemoveModelsAction{platform, {id, Find("other")}});
  }
}
