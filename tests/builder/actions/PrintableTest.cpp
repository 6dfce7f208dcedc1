// Platforms made by the operator's actions: either they print, or the check before the export says why not.

#include <gmock/gmock.h>

#include <QFileInfo>
#include <QTemporaryDir>

#include "builder/actions/AddModelsAction.h"
#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/geometry/ModelFile.h"
#include "builder/state/PrinterCatalogue.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/SourceTree.h"
#include "tests/support/TestOperator.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
namespace Block = VNB::ReferenceBlockProperties;
namespace LayerKeys = VNB::LayerProperties;
namespace ModelKeys = VNB::ModelProperties;

template <class Key, class Value>
vns::KvPropletData Setting(const Key& key, const Value& value) {
  vns::KvPropletData data;
  data.Set(key, value);
  return data;
}

class Printable : public testing::Test {
 protected:
  Printable() {
    EnsureGuiApplication();
    Start("Asiga", "MAX");  // 119 x 67 x 75 mm, with a solid baseplate
  }
  ~Printable() override {
    State().Execute(CClosePlatformAction{id});
    State().Update();
    SetOperator(nullptr);
  }

  /// A new platform for a printer of the catalogue, which the preferences hold as "P".
  void Start(const QString& maker, const QString& model) {
    State().Execute(CClosePlatformAction{id});
    State().Modify([&](CVNBState& state) {
      CPreferences catalogue;
      FillPredefinedPrinterTable(catalogue);
      state.Preferences = CPreferences();
      CPrinter& printer = state.Preferences.GetOrAddPrinter("P");
      printer = *catalogue.FindPredefinedPrinterCompany(maker)->FindPrinter(model);
      printer.Name = "P";
      ResetPrinterModelPresets(printer);
      // By its full path: tests have no installed data folder.
      for (auto* layer : {&printer.BaseLayerProperties, &printer.MultiLayerProperties})
        layer->Modify().Set(LayerKeys::Baseplate::File, InSourceTree("data/Baseplates/Hex_HA90.stl"));
      printer.ReferenceBlockProperties.Modify().Set(Block::Object::File,
                                                    InSourceTree("data/ReferenceBlocks/Cross_10x10x5mm.stl"));
    });
    id = State().Execute(CNewPlatformAction{"7", "P", "<Default>", ""}).platform;
  }

  const CPlatform& Platform() const { return *State()->FindPlatform(id); }

  const CModel& AddFile(const QString& path, const QString& preset) {
    const QString name = QFileInfo(path).baseName();
    const CAddModelsAction::SModel model{name, name, path, EModelSide::Left, preset};
    State().Execute(CAddModelsAction{id, {{{model}, false}}, CAddModelsAction::EPlacement::OntoOrNextToPlatform});
    return Platform().Models[Platform().Models.size() - 1];
  }
  const CModel& Add(const QString& name, const Geometry::CTriangulation& mesh, const QString& preset = "<Default>") {
    SaveModelFileSTL(folder.filePath(name + ".stl"), mesh);
    return AddFile(folder.filePath(name + ".stl"), preset);
  }
  const CModel& AddBox(const QString& name, float height = 4, const QString& preset = "<Default>") {
    return Add(name, TestMeshes::MakeBox({0, 0, 0}, {8, 6, height}), preset);
  }
  void AddLayer(int index) {
    State().Execute(CAddLayerAction{id, index});
    State().Execute(CSelectLayerAction{id, index});
  }
  /// As dragging does: nothing gives way.
  void Move(const CModel& model, float x, float y) {
    KvTransformation place;
    place.SetTranslation({x, y, 0});
    using EOperation = CSetModelsTransformationAction::EOperation;
    State().Execute(CSetModelsTransformationAction{id, {{model.UUID, EOperation::SetTransformation, place}}});
  }
  void Change(const CModel& model, const vns::KvPropletData& values) {
    State().Execute(CChangePropertiesOfModelsAction{id, {model.UUID}, values});
  }
  void ChangeLayer(size_t index, const vns::KvPropletData& values) {
    State().Execute(CChangePropertiesOfLayerAction{id, Platform().Layers[index].UUID, values});
  }
  /// Switches the printer's reference block on, with further settings.
  void ChangeBlock(const vns::KvPropletData& values = {}) {
    State().Modify([&](CVNBState& state) {
      auto& properties = state.Preferences.FindPrinter("P")->ReferenceBlockProperties;
      properties.Modify().Set(Block::Object::Type, Block::Object::TypeOptions::File);
      properties.SetValues(values);
    });
    State().Execute(CChangePrinterAction{id, "P"});
  }
  /// What the check says, with each paragraph as one sentence.
  std::string Check() {
    QString text;
    State().Modify([&](CVNBState& state) { text = DescribePrintFaults(CheckPlatform(*state.FindPlatform(id))); });
    if (!text.isEmpty()) text.replace(":\n• ", ": ").replace("\n• ", ", ").replace("\n\n", ".\n\n").append('.');
    return text.toStdString();
  }
  bool IsNextToPlatform(const CModel& model) const {
    return model.LayerUUID == Platform().TemporaryLayer.UUID && model.GetBoundingBox().GetMin().x > 119;
  }

  QTemporaryDir folder;
  CTestOperator& user = CTestOperator::Install();
  QUuid id;
};

TEST_F(Printable, ExamplesWithTheirPresetsOnEachKindOfBaseplate) {
  const std::pair<const char*, const char*> examples[] = {
      {"CastL", "Casts"}, {"InEarMonitoringR", "In Ear Monitorings"}, {"ITEL", "ITEs"},
      {"MoldR", "Molds"}, {"NoiseProtectionL", "Noise Protections"},  {"RICR", "RICs"}};
  for (const auto& [maker, printer] : {std::pair{"Asiga", "MAX"}, {"Formlabs", "Form 2"}, {"DWS", "30"}}) {
    Start(maker, printer);
    for (const auto& [name, preset] : examples)
      AddFile(InSourceTree(QString("data/Examples/Modeling Output/Example_%1.stl").arg(name)), preset);
    EXPECT_EQ(Check(), "") << printer;
  }
}

TEST_F(Printable, StacksWithEachKindOfConnector) {
  namespace Options = ModelKeys::Supports::ConnectorsOptions;
  for (const QLatin1String connectors :
       {Options::MinimumSpanningTree, Options::DiagonalStruts, Options::Walls, Options::None}) {
    Start("Asiga", "Pro 4K80");  // high enough for three layers
    for (int layer = 0; layer < 3; ++layer) {
      if (layer > 0) AddLayer(layer);
      for (const char* example : {"Mold", "ITE", "RIC"}) {
        const QString path = folder.filePath(Text("%s%d.stl", example, layer));
        QFile::copy(InSourceTree(Text("data/Examples/Modeling Output/Example_%sL.stl", example)), path);
        Change(AddFile(path, "Molds"), Setting(ModelKeys::Supports::Connectors, connectors));
      }
      EXPECT_EQ(Check(), "") << connectors.data() << ", layer " << layer;
    }
  }
}

TEST_F(Printable, APartRightBesideAnotherGetsAPillarOfItsOwn) {
  Geometry::CTriangulation mesh = TestMeshes::MakeBox({0, 0, 0}, {10, 10, 3});
  Append(mesh, TestMeshes::MakeBox({0, 0, 2}, {12, 10, 3.5f}));
  Append(mesh, TestMeshes::MakeBox({10.3f, 3, 0}, {10.7f, 7, 2.5f}));
  Add("1L", mesh);
  EXPECT_EQ(Check(), "");
}

TEST_F(Printable, NamesWhatLeavesThePrinter) {
  const CModel& model = AddBox("1L");
  Move(model, 4.5f, 20);
  EXPECT_EQ(Check(), "");
  Change(model, Setting(ModelKeys::Supports::ThicknessAtBaseplate, 5));
  EXPECT_EQ(Check(), "Beyond the edge of the build area: '1L'.");
  Move(model, 20, 20);
  Change(model, Setting(ModelKeys::Orientation::VerticalOffset, -2));
  EXPECT_EQ(Check(), "Below the printer's platform: '1L'.");

  Start("Asiga", "MAX");
  AddBox("tall", 68);
  AddLayer(1);
  EXPECT_THAT(Check(), StartsWith("Above the printer's height: the columns of 'Layer 1', the baseplate of 'Layer 1'."));
}

TEST_F(Printable, NamesModelsThatIntersectSomething) {
  ChangeBlock();
  const CModel &first = AddBox("1L"), &second = AddBox("2L");
  Move(first, 20, 20);
  Move(second, 20, 27);
  EXPECT_EQ(Check(), "");
  Move(second, 20, 25.8f);
  EXPECT_EQ(Check(), "Intersecting another model: '1L', '2L'.");
  Move(second, 60, 33);
  EXPECT_EQ(Check(), "Intersecting the reference block: '2L'.");

  Start("Asiga", "MAX");
  Move(Add("wide", TestMeshes::MakeBox({0, 0, 0}, {30, 30, 4})), 40, 33);
  user.answer = EAnswer::No;  // to nesting it again
  AddLayer(1);
  AddBox("top");
  EXPECT_EQ(Check(), "Intersecting a column: 'wide' on 'Base Layer'.");
}

TEST_F(Printable, TellsClonesFromTheirModel) {
  const CModel& model = AddBox("1L");
  for (int i = 0; i < 2; ++i) State().Execute(CCloneModelsAction{id, {model.UUID}});
  Move(model, 20, 20);
  Move(Platform().Models[1], 60, 20);
  Move(Platform().Models[2], 22, 20);
  EXPECT_EQ(Check(), "Intersecting another model: '1L', '1L' (clone 2).");
}

TEST_F(Printable, NamesWhatHangsInTheAir) {
  Geometry::CTriangulation mesh = TestMeshes::MakeBox({0, 0, 0}, {3, 6, 9});
  Append(mesh, TestMeshes::MakeBox({0, 0, 8}, {12, 6, 10}));
  Append(mesh, TestMeshes::MakeBox({10, 0, 5}, {11, 1.1f, 9}));
  const CModel& hook = Add("hook", mesh);
  EXPECT_EQ(Check(), "");
  Change(hook, Setting(ModelKeys::Supports::MaximumSupportedHeight, 2));
  EXPECT_EQ(Check(), "With an unsupported part that starts in the air: 'hook'.");
  Change(hook, Setting(ModelKeys::Supports::Type, ModelKeys::Supports::TypeOptions::None));
  EXPECT_EQ(Check(), "Standing on nothing: 'hook'.");

  Start("Asiga", "MAX");
  AddBox("1L");
  State().Modify([&](CVNBState& state) { state.FindPlatform(id)->Models[0].Supports.Modify().clear(); });
  EXPECT_EQ(Check(), "Unfinished, without supports: '1L'.");
}

TEST_F(Printable, NamesMissingFilesAndWhatWouldHaveStoodOnThem) {
  AddBox("base");
  AddLayer(1);
  Move(AddBox("1L"), 20, 8);  // between the arches
  EXPECT_EQ(Check(), "");
  ChangeLayer(1, Setting(LayerKeys::Baseplate::File, folder.filePath("gone.stl")));
  EXPECT_EQ(Check(),
            "On an upper layer that has no baseplate: '1L' on 'Layer 1'.\n\n"
            "Missing, because the file could not be loaded: the baseplate of 'Layer 1'.");
  ChangeBlock(Setting(Block::Object::File, folder.filePath("gone.stl")));
  EXPECT_EQ(Check(), "Missing, because the file could not be loaded: the reference block of 'Base Layer'.");
}

TEST_F(Printable, ColumnsOnALayerWithoutBaseplateAreHeldAndPassThroughNoModel) {
  AddBox("base");
  AddLayer(1);
  ChangeLayer(1, Setting(LayerKeys::Baseplate::Type, LayerKeys::Baseplate::TypeOptions::None));
  Move(AddBox("cast", 4, "Casts"), 20, 33.5f);  // between two columns
  AddLayer(2);
  ChangeLayer(2, Setting(LayerKeys::Columns::CountAlongDepth, 5));  // some stand on no arch
  AddBox("top");
  EXPECT_THAT(Check(), Not(HasSubstr("column")));

  // Documents of earlier versions hold bars that lie above the ground.
  State().Modify([&](CVNBState& state) {
    CDerivedMesh& arches = state.FindPlatform(id)->Layers[2].ColumnArchesTriangulation;
    Geometry::CTriangulation mesh = *arches;
    Append(mesh, TestMeshes::MakeBox({2, 32.5f, 0}, {40, 34.5f, 0.6f}));
    arches.Adopt(std::move(mesh));
  });
  EXPECT_THAT(Check(), HasSubstr("Intersecting a column: 'cast' on 'Layer 1'."));
}

TEST_F(Printable, AnArchIsNoBaseplate) {
  Start("Custom", "Printer");
  AddBox("base", 4, "Casts");
  AddLayer(1);
  Move(AddBox("1L", 4, "Casts"), 12, 4);  // with one side on the arch along the edge
  EXPECT_EQ(Check(), "On an upper layer that has no baseplate: '1L' on 'Layer 1'.");
  ChangeLayer(1, Setting(LayerKeys::Baseplate::Type, LayerKeys::Baseplate::TypeOptions::Solid));
  EXPECT_EQ(Check(), "");
}

TEST_F(Printable, NamesEmptyLayersOfAStack) {
  EXPECT_EQ(Check(), "");
  AddBox("1L");
  AddLayer(1);
  AddLayer(2);
  EXPECT_EQ(Check(), "Printed, although no model stands on it: 'Layer 1', 'Layer 2'.");
  AddBox("2L");
  EXPECT_EQ(Check(), "Printed, although no model stands on it: 'Layer 1'.");
}

TEST_F(Printable, NamesModelsInAnotherUnit) {
  Add("small", TestMeshes::MakeBox({0, 0, 0}, {3, 3, 3}));
  EXPECT_EQ(Check(), "");
  Add("centimetres", TestMeshes::MakeBox({0, 0, 0}, {2.5f, 2.5f, 3}));
  EXPECT_EQ(Check(), "Smaller than 5 mm, so its file may be in inches or centimetres: 'centimetres'.");
}

TEST_F(Printable, NamesModelsThatLackTheirLabel) {
  const auto label = Setting(ModelKeys::Label::Type, ModelKeys::Label::TypeOptions::LastTwoDigits);
  const CModel &bar = Add("12L", TestMeshes::MakeBox({0, 0, 0}, {20, 1.5f, 1.5f})), &sample = AddBox("sample");
  Change(AddBox("34L"), label);
  EXPECT_EQ(Check(), "");
  Change(bar, label);
  Change(sample, label);
  EXPECT_EQ(Check(),
            "Without its label, which finds no flat place that is large enough: '12L'.\n\n"
            "Without its label, because its ID has no digits: 'sample'.");
}

TEST_F(Printable, NamesModelsInALabelThatBlocksNesting) {
  ChangeLayer(0, Setting(LayerKeys::Label::BlockNesting, true));
  Move(AddBox("1L", 4, "Casts"), 100, 63.5f);
  EXPECT_EQ(Check(), "");
  State().Execute(CSetPlatformNameAction{id, "Monday morning, first print"});
  EXPECT_EQ(Check(), "Intersecting the platform's label: '1L'.");
  ChangeLayer(0, Setting(LayerKeys::Label::BlockNesting, false));
  EXPECT_EQ(Check(), "");
}

TEST_F(Printable, SaysThatNoFileIsChosen) {
  for (const char* none : {"", "u: "}) {
    Start("Formlabs", "Form 2");
    ChangeBlock(Setting(Block::Object::File, none));
    user.texts.clear();
    ChangeLayer(0, Setting(LayerKeys::Baseplate::File, none));
    EXPECT_EQ(user.texts, QStringList{"No file is chosen for the baseplate or reference block."});
    EXPECT_EQ(
        Check(),
        "Missing, because no file is chosen: the baseplate of 'Base Layer', the reference block of 'Base Layer'.");
  }
}

TEST_F(Printable, CastsFollowTheTopOfTheBaseplate) {
  const CModel& cast = AddBox("1L", 4, "Casts");
  namespace Types = LayerKeys::Baseplate::TypeOptions;
  for (const auto& [type, bottom] : {std::pair{Types::None, 0.0f}, {Types::File, 0.6f}, {Types::Solid, 0.6f}}) {
    ChangeLayer(0, Setting(LayerKeys::Baseplate::Type, type));
    EXPECT_NEAR(cast.GetBoundingBox().GetMin().z, bottom, 1e-5f);
    EXPECT_EQ(Check(), "");
  }
}

TEST_F(Printable, RoundCastsFindPlateOverEveryOpening) {
  Start("Formlabs", "Form 2");
  const CModel& lower = Add("1L", TestMeshes::MakeBall(6), "Casts");
  AddLayer(1);
  const CModel& upper = Add("2L", TestMeshes::MakeBall(6), "Casts");
  for (float x : {56.5f, 58.5f, 60.5f}) {  // from the middle of an opening to a bar
    Move(lower, x, 58.6f);
    Move(upper, x, 58.6f);
    EXPECT_EQ(Check(), "") << x;
  }
}

TEST_F(Printable, ReferenceBlockStandsWhereThePrintFileSays) {
  const auto getBox = [&] {
    Check();
    Geometry::CTriangulation block = *Platform().Layers[0].ReferenceBlockTriangulation;
    Platform().TransformToPrinterCoordinates(block, {});
    MirrorY(block);  // as the writer does
    return ComputeBoundingBox(block);
  };
  ChangeBlock(Setting(Block::Placement::Offset::X, 10));
  ChangeBlock(Setting(Block::Placement::Offset::Y, 20));
  EXPECT_NEAR(getBox().GetCenter().x, 59.5f + 10, 1e-3f);
  EXPECT_NEAR(getBox().GetCenter().y, 33.5f + 20, 1e-3f);
  ChangeBlock(Setting(Block::Placement::Offset::Z, -2));
  EXPECT_EQ(getBox().GetMin().z, 0);
  EXPECT_NEAR(getBox().GetMax().z, 3, 1e-3f);
  EXPECT_EQ(Check(), "");
  ChangeBlock(Setting(Block::Placement::Offset::Z, 1));
  EXPECT_EQ(Check(), "Standing on nothing: the reference block of 'Base Layer'.");
  ChangeBlock(Setting(Block::Placement::Scale::Z, 1000));
  EXPECT_THAT(Check(), HasSubstr("Above the printer's height: the reference block of 'Base Layer'."));
}

TEST_F(Printable, AnotherPrinterOffersRoomForItsBlockAndColumns) {
  Move(Add("wide", TestMeshes::MakeBox({0, 0, 0}, {20, 20, 4})), 60, 33);
  ChangeBlock();
  ASSERT_EQ(user.texts.size(), 1);
  EXPECT_TRUE(user.texts[0].startsWith("The reference block passes through models of 'Base Layer'."));
  EXPECT_EQ(Check(), "");

  Start("Asiga", "MAX");
  AddLayer(1);
  AddBox("top");
  State().Execute(CSelectLayerAction{id, 0});
  Move(Add("wide", TestMeshes::MakeBox({0, 0, 0}, {20, 20, 4})), 40, 33);
  State().Execute(CChangePrinterAction{id, "P"});
  ASSERT_EQ(user.texts.size(), 2);
  EXPECT_TRUE(user.texts[1].startsWith("The columns of 'Layer 1' pass through"));
  EXPECT_EQ(Check(), "");
}

TEST_F(Printable, ModelsThatLoseTheirLayerStandNextToThePlatform) {
  AddBox("base");
  AddLayer(1);
  // The layer's ground is at 7.6 + 4 + 6 mm, and its models begin 6 mm above that.
  const CModel &low = AddBox("low"), &middle = AddBox("middle", 40), &tall = AddBox("tall", 50);
  EXPECT_EQ(Check(), "");
  ChangeLayer(1, Setting(LayerKeys::Columns::GapHeight, 6));
  EXPECT_TRUE(IsNextToPlatform(tall));
  EXPECT_FALSE(IsNextToPlatform(middle));
  AddLayer(1);
  EXPECT_TRUE(IsNextToPlatform(middle));
  EXPECT_THAT(Check(), StartsWith("On no layer, and so not printed: 'middle', 'tall'."));

  State().Execute(CRemoveLayerAction{id, low.LayerUUID});
  EXPECT_TRUE(IsNextToPlatform(low));
  EXPECT_FALSE(low.GetBoundingBox().Intersects(tall.GetBoundingBox()));
}

TEST_F(Printable, CroppingTakesTheLabelAlong) {
  Move(AddBox("1L"), 20, 20);
  const auto getLabel = [&] {
    EXPECT_EQ(Check(), "");
    return Geometry::ComputeBoundingBox(*Platform().Layers[0].LabelTriangulation);
  };
  const KvBoundingBox3D before = getLabel();
  State().Execute(CCropBaseplateAction{id, true});
  const CbVector3f corner = getLabel().GetMax();
  const KvBoundingBox3D plate = Geometry::ComputeBoundingBox(*Platform().Layers[0].BaseplateTriangulation);
  EXPECT_LT(plate.GetMax().x, 30);
  EXPECT_NEAR(corner.x, plate.GetMax().x, 1e-3f);
  EXPECT_NEAR(corner.y, plate.GetMax().y, 1e-3f);
  State().Execute(CCropBaseplateAction{id, false});
  EXPECT_EQ(getLabel(), before);
}

}  // namespace
