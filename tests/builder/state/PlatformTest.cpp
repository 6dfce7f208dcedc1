#include "builder/state/Platform.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <functional>
#include <random>

#include "builder/geometry/ModelFile.h"
#include "builder/state/Records.h"
#include "tests/support/Documents.h"
#include "tests/support/Meshes.h"

using TestDocuments::Read, TestDocuments::Write;

namespace {

/// Model files to put onto platforms.
class CFiles {
 public:
  QString Get(const QString& title) {
    const QString path = folder_.filePath(title + ".stl");
    if (!QFile::exists(path)) SaveModelFileSTL(path, TestMeshes::MakeBox({0, 0, 0}, {8, 6, 4}));
    return path;
  }

 private:
  QTemporaryDir folder_;
};

QUuid AddModel(CPlatform& platform, const QString& path, const QString& preset = "<Default>") {
  const CPlatform::SModelResult result = platform.AddModel("42", EModelSide::Left, "model", path, preset);
  EXPECT_TRUE(result.model) << result.message.toStdString();
  return result.model ? QUuid(result.model->UUID) : QUuid();
}

/// What the class promises, whatever was done to it.
void ExpectConsistent(const CPlatform& platform) {
  std::set<QUuid> models, standing;
  for (const CModel& model : platform.Models) {
    EXPECT_TRUE(models.insert(model.UUID).second);
    const CLayer* layer = platform.FindLayerOrTemporaryLayer(model.LayerUUID);
    ASSERT_TRUE(layer);
    EXPECT_TRUE(layer->ModelUUIDs->contains(model.UUID));
  }
  size_t places = platform.TemporaryLayer.ModelUUIDs->size();
  for (const CLayer& layer : platform.Layers) places += layer.ModelUUIDs->size();
  EXPECT_EQ(places, models.size()) << "each model stands on one layer";
  for (const QUuid& selected : platform.SelectedModelUUIDs.Get()) EXPECT_TRUE(models.contains(selected));
  for (const CModel& model : platform.Models) {
    for (const QUuid& partner : model.LinkedModelUUIDs.Get()) {
      const CModel* other = platform.FindModel(partner);
      EXPECT_TRUE(other && partner != model.UUID && other->LinkedModelUUIDs->contains(model.UUID));
    }
  }
  EXPECT_EQ(platform.GetWorkingLayer() != nullptr, !platform.Layers.empty());
  for (size_t i = 0; i < platform.Layers.size(); ++i) {
    EXPECT_EQ(platform.Layers[i].Name, i == 0 ? QString("Base Layer") : QString("Layer %1").arg(i));
  }
}

template <class Body>
QByteArray MakeFile(uint32_t version, Body body) {
  return TestDocuments::Make("VNB:PLATFORM", version, body);
}

}  // namespace

TEST(Platform, StaysConsistentWhateverIsDone) {
  CFiles files;
  CPlatform platform;
  std::mt19937 random(7);
  const auto pick = [&](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
  const auto pickModel = [&] {
    return platform.Models.empty() ? QUuid() : QUuid(platform.Models[pick(platform.Models.size())].UUID);
  };
  const auto pickLayer = [&] { return platform.GetLayerUUID(static_cast<int>(pick(platform.Layers.size() + 2)) - 1); };
  for (int step = 0; step < 2000 && !testing::Test::HasFailure(); ++step) {
    SCOPED_TRACE(step);
    switch (pick(10)) {
      case 0:
        platform.AddModel("1", EModelSide::Left, "m", files.Get(QString::number(pick(20))), "x");
        break;
      case 1:
        platform.CloneModel(pickModel());
        break;
      case 2:
        platform.RemoveModel(pickModel());
        break;
      case 3:
        platform.MoveModelToLayer(pickModel(), pickLayer());
        break;
      case 4:
        platform.LinkModels({pickModel(), pickModel(), pickModel(), QUuid()}, pick(4) > 0);
        break;
      case 5:
        platform.UnlinkModel(pickModel());
        break;
      case 6:
        platform.AddLayer(pick(5));
        break;
      case 7:
        platform.RemoveLayer(pickLayer());
        break;
      case 8:
        platform.SetWorkingLayer(pickLayer());
        break;
      case 9:
        platform.SelectAllModels(pick(2) > 0);
        break;
    }
    ExpectConsistent(platform);
  }
}

TEST(Platform, GivesLayersThePrintersProperties) {
  CPlatform platform;
  CPrinter printer;
  namespace Keys = VNB::LayerProperties::Baseplate;
  printer.BaseLayerProperties.Modify().Set(Keys::Thickness, 1);
  printer.MultiLayerProperties.Modify().Set(Keys::Thickness, 2);
  const auto getThicknesses = [&] {
    std::vector<float> values;
    for (const CLayer& layer : std::as_const(platform).Layers) values.push_back(layer.Properties->Get(Keys::Thickness));
    return values;
  };
  platform.AddLayer(0);
  platform.SetPrinter(printer);
  platform.AddLayer(7);
  EXPECT_EQ(platform.GetWorkingLayer(), &platform.Layers[0]);
  platform.AddLayer(1).SetProperties([] {
    vns::KvPropletData data;
    data.Set(Keys::Thickness, 1000);
    return data;
  }());
  EXPECT_EQ(getThicknesses(), (std::vector<float>{1, 10, 2})) << "limited to what the schema allows";

  const QUuid base = platform.Layers[0].UUID;
  platform.RemoveLayer(base);
  EXPECT_EQ(getThicknesses(), (std::vector<float>{10, 2}));
  EXPECT_EQ(platform.Layers[0].Name, "Base Layer");
  EXPECT_EQ(platform.GetWorkingLayer(), &platform.Layers[0]);
}

TEST(Platform, NamesPresetsByTheirProperties) {
  CFiles files;
  CPlatform platform;
  ResetPrinterModelPresets(platform.Printer);
  const CModel& model = *std::as_const(platform).FindModel(AddModel(platform, files.Get("a"), "Casts"));
  EXPECT_TRUE(model.IsFinished()) << "casts need no supports";
  platform.UpdateModelPresetName(model.UUID, "Molds");
  EXPECT_EQ(model.Preset, "Casts");

  platform.FindModel(model.UUID)->Properties = platform.Printer.FindModelPreset("ITEs")->Properties;
  platform.UpdateModelPresetName(model.UUID, "RICs");
  EXPECT_EQ(model.Preset, "RICs") << "the preferred one of several equal presets";
  platform.FindModel(model.UUID)->Properties.Modify().Set(VNB::ModelProperties::Orientation::VerticalOffset, 7);
  platform.UpdateModelPresetName(model.UUID, "RICs");
  EXPECT_EQ(model.Preset, "<Custom>");
}

TEST(Platform, SaysWhyAModelWasNotAdded) {
  CFiles files;
  CPlatform platform;
  AddModel(platform, files.Get("a"), "Unknown preset");
  EXPECT_EQ(platform.Models[0].Preset, "Unknown preset");
  const auto add = [&](const QString& path) { return platform.AddModel("", {}, "", path, "<Default>").message; };
  EXPECT_EQ(add(files.Get("a")), "Model already exists on platform.");
  EXPECT_EQ(add("/nowhere.stl"), "File not found.");
  const QTemporaryDir folder;
  const QString inMicrometres = folder.filePath("micrometres.stl");
  SaveModelFileSTL(inMicrometres, TestMeshes::MakeBox({0, 0, 0}, {8000, 6000, 4000}));
  EXPECT_EQ(add(inMicrometres), "The model is larger than any printer. Its file may not be in millimetres.");
  EXPECT_EQ(platform.CloneModel(QUuid()).message, "Model does not exist on platform.");
  platform.Printer.ModelPresets.Clear();
  EXPECT_EQ(add(files.Get("b")), "No default preset found.");
  EXPECT_EQ(platform.Models.size(), 1u);
}

TEST(Platform, RecomputesWhatDependsOnAChange) {
  CFiles files;
  CPlatform platform;
  platform.AddLayer(0);
  platform.AddLayer(1);
  platform.AddLayer(2);
  const QUuid low = AddModel(platform, files.Get("a")), high = AddModel(platform, files.Get("b"));
  platform.MoveModelToLayer(low, platform.Layers[0].UUID);
  platform.MoveModelToLayer(high, platform.Layers[1].UUID);
  platform.BringUpToDate();

  // Letters: b baseplate, l label, r reference block, c columns of each layer from below; s supports of each model.
  const auto getRevisions = [&] {
    std::vector<std::pair<QString, uint64_t>> revisions;
    for (size_t i = 0; i < platform.Layers.size(); ++i) {
      const CLayer& layer = platform.Layers[i];
      const QString number = QString::number(i);
      revisions.emplace_back("b" + number, layer.BaseplateTriangulation->GetRevision());
      revisions.emplace_back("l" + number, layer.LabelTriangulation->GetRevision());
      revisions.emplace_back("r" + number, layer.ReferenceBlockTriangulation->GetRevision());
      revisions.emplace_back("c" + number, layer.ColumnShaftsTriangulation->GetRevision());
    }
    for (size_t i = 0; i < platform.Models.size(); ++i) {
      revisions.emplace_back("s" + QString::number(i), platform.Models[i].SupportsTriangulation->GetRevision());
    }
    return revisions;
  };
  const auto getRecomputed = [&](const std::function<void()>& change) {
    const auto before = getRevisions();
    change();
    platform.BringUpToDate();
    const auto after = getRevisions();
    QStringList names;
    for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
      if (before[i].second != after[i].second) names << after[i].first;
    }
    return names.join(' ').toStdString();
  };
  const auto set = [&](size_t layer, const auto& key, const auto& value) {
    return [&platform, layer, key, value] { platform.Layers[layer].Properties.Modify().Set(key, value); };
  };

  namespace Keys = VNB::LayerProperties;
  EXPECT_EQ(getRecomputed([] {}), "");
  EXPECT_EQ(getRecomputed([&] { platform.SelectAllModels(true); }), "");
  EXPECT_EQ(getRecomputed(set(1, Keys::Columns::Thickness, 3.f)), "c1 c2")
      << "those above stand on what the layer is as a whole";
  EXPECT_EQ(getRecomputed([&] { platform.FindModel(high)->ExternalID = "43"; }), "c2 s1");
  EXPECT_EQ(getRecomputed([&] { platform.FindModel(low)->Transformation.Modify().SetTranslation({1, 2, 3}); }), "c1");
  const std::string renamed = getRecomputed([&] { platform.SetName("Renamed"); });
  EXPECT_EQ(renamed, "l0 l1 c1 l2 c2");

  platform.Layers[1].Properties.Modify().Set(Keys::Baseplate::Thickness, 2);
  platform.BringUpToDate();
  EXPECT_EQ(getRecomputed([&] { platform.MoveModelToLayer(low, platform.Layers[1].UUID); }), "c1 c2 s0")
      << "the model came to a thicker baseplate";
  EXPECT_EQ(
      getRecomputed([&] { platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Width, 50); }),
      "b0 l0 r0 b1 l1 r1 c1 b2 l2 r2 c2 s0 s1");
}

TEST(Platform, ColumnsFollowTheLayerBelow) {
  CFiles files;
  CPlatform platform;
  for (int i = 0; i < 3; ++i) platform.AddLayer(i);
  platform.MoveModelToLayer(AddModel(platform, files.Get("a")), platform.Layers[1].UUID);
  platform.BringUpToDate();
  const uint64_t top = platform.Layers[2].ColumnShaftsTriangulation->GetRevision();
  EXPECT_FALSE(platform.Layers[2].ColumnShaftsTriangulation->IsEmpty());
  platform.RemoveLayer(platform.Layers[1].UUID);
  platform.BringUpToDate();
  EXPECT_NE(platform.Layers[1].ColumnShaftsTriangulation->GetRevision(), top) << "it stands on another layer now";
  platform.RemoveLayer(platform.Layers[0].UUID);
  platform.BringUpToDate();
  EXPECT_TRUE(platform.Layers[0].ColumnShaftsTriangulation->IsEmpty()) << "nothing carries the base layer";
}

TEST(Platform, ACropLastsUntilSomethingElseChanges) {
  CFiles files;
  CPlatform platform;
  CLayer& layer = platform.AddLayer(0);
  layer.Properties.Modify().Set(VNB::LayerProperties::Baseplate::Type, "Solid");
  platform.MoveModelToLayer(AddModel(platform, files.Get("a")), layer.UUID);
  platform.BringUpToDate();
  EXPECT_TRUE(platform.CanCropBaseplate());
  layer.CroppedBaseplateTriangulation.Adopt(TestMeshes::MakeBox({0, 0, 0}, {9, 9, 1}));
  platform.BringUpToDate();
  EXPECT_TRUE(platform.CanUncropBaseplate());
  platform.SelectAllModels(false);
  platform.BringUpToDate();
  EXPECT_TRUE(layer.IsBaseplateCropped());

  CPlatform read;
  Read(read, Write(platform));
  read.BringUpToDate();
  EXPECT_TRUE(read.Layers[0].IsBaseplateCropped()) << "also in a document";
  read.SetName("Other");
  read.BringUpToDate();
  EXPECT_FALSE(read.Layers[0].IsBaseplateCropped());
}

TEST(PlatformFile, KeepsThePlatform) {
  CFiles files;
  CPlatform written, read;
  written.SetName("Über 1");
  ResetPrinterModelPresets(written.Printer);
  written.Material.LotNumber = "4711";
  for (int i = 0; i < 2; ++i) written.AddLayer(i);
  const QUuid a = AddModel(written, files.Get("a")), b = AddModel(written, files.Get("b"));
  written.LinkModels({a, b}, true);
  written.MoveModelToLayer(a, written.Layers[1].UUID);
  written.SetWorkingLayer(written.Layers[1].UUID);
  written.FindModel(a)->Transformation = KvTransformation(CbMatrix4Rf::CreateTranslation({1, 2, 3}));
  written.FindModel(a)->Supports = {{{1, 2, 3}, {0, 0, -1}, true}};
  written.BringUpToDate();
  Read(read, Write(written));
  ExpectConsistent(read);

  EXPECT_NE(read.UUID, written.UUID);
  EXPECT_EQ(read.Name, written.Name);
  EXPECT_EQ(read.WorkingLayerUUID, written.WorkingLayerUUID);
  EXPECT_EQ(read.SelectedModelUUIDs, written.SelectedModelUUIDs);
  EXPECT_EQ(read.Printer.ComputeHash(), written.Printer.ComputeHash());
  EXPECT_EQ(read.Material.ComputeHash(), written.Material.ComputeHash());
  const CModel &before = *written.FindModel(a), &after = *read.FindModel(a);
  EXPECT_EQ(after.Side, EModelSide::Left);
  EXPECT_EQ(after.LinkedModelUUIDs, before.LinkedModelUUIDs);
  EXPECT_EQ(after.Properties.ComputeHash(), before.Properties.ComputeHash());
  EXPECT_EQ(after.Transformation.ComputeHash(), before.Transformation.ComputeHash());
  EXPECT_EQ(after.Supports.ComputeHash(), before.Supports.ComputeHash());
  EXPECT_EQ(after.GetVolume(), before.GetVolume());

  const uint64_t supports = after.SupportsTriangulation->GetRevision();
  read.BringUpToDate();
  EXPECT_EQ(after.SupportsTriangulation->GetRevision(), supports) << "what the document holds is not computed again";
}

TEST(PlatformFile, KeepsWhatIsPrinted) {
  CFiles files;
  CPlatform platform;
  platform.AddLayer(0);
  const QUuid a = AddModel(platform, files.Get("a")), b = AddModel(platform, files.Get("b"));
  AddModel(platform, files.Get("waiting"));
  const std::map<QUuid, QString> cases[] = {{}, {{a, ""}, {b, "/processed/b.stl"}}};
  for (const auto& printed : cases) {
    platform.PrintedModels = printed;
    CPlatform read;
    Read(read, Write(platform));
    EXPECT_EQ(read.PrintedModels, printed);
  }
}

TEST(PlatformFile, RefusesDamagedAndNewerFiles) {
  CFiles files;
  CPlatform platform;
  platform.AddLayer(0);
  AddModel(platform, files.Get("a"));
  const QByteArray good = Write(platform);
  for (qsizetype size = 0; size < good.size(); size += 1 + good.size() / 50) {
    CPlatform read;
    EXPECT_THROW(Read(read, good.first(size)), CbException) << size << " of " << good.size() << " bytes";
  }
  CPlatform read;
  EXPECT_THROW(Read(read, QByteArray(good).replace(12, 1, "2")), CbException);
  EXPECT_THROW(Read(read, MakeFile(5, [](auto&) {})), CbExceptionWrongFileVersion);
}

TEST(PlatformFile, RefusesWhatNoPlatformCanHold) {
  const auto pose = [](const CbMatrix4Rf& matrix) {
    return [=](CPlatform& p) { p.Models[0].Transformation = KvTransformation(matrix); };
  };
  const Geometry::CTriangulation huge = TestMeshes::MakeBox({}, {1, 1e19f, 1});
  const std::pair<const char*, std::function<void(CPlatform&)>> cases[] = {
      {"flattened", pose(CbMatrix4Rf::CreateScaling({1, 1, 0}))},
      {"mirrored", pose(CbMatrix4Rf::CreateScaling({-1, 1, 1}))},
      {"scaled", pose(CbMatrix4Rf::CreateScaling({1, 1.01f, 1}))},
      {"sheared", pose(CbMatrix4Rf::CreateFromRows({1, 0, 0}, {0.6f, 0.8f, 0}, {0, 0, 1}))},
      {"model", [&](CPlatform& p) { p.Models[0].Triangulation = huge; }},
      {"pillars", [&](CPlatform& p) { p.Models[0].SupportsTriangulation = huge; }},
      {"baseplate", [&](CPlatform& p) { p.Layers[0].InitialBaseplateTriangulation = huge; }},
      {"support", [](CPlatform& p) { p.Models[0].Supports = {{{0, 0, 1e6f}, {0, 0, -1}, false}}; }},
      {"direction", [](CPlatform& p) { p.Models[0].Supports = {{{0, 0, 0}, {0, 1e19f, -1}, false}}; }},
      {"inflates", [](CPlatform& p) { p.Name = QString(24 << 20, 'x'); }},
  };
  CFiles files;
  for (const auto& [name, damage] : cases) {
    CPlatform platform, read;
    platform.AddLayer(0);
    AddModel(platform, files.Get("a"));
    damage(platform);
    EXPECT_THROW(Read(read, Write(platform)), CbExceptionStream) << name;
  }
}

TEST(PlatformFile, ReadsTheExtremesThatAnOperatorCanReach) {
  CFiles files;
  CPlatform platform, read;
  platform.AddLayer(0).ReferenceBlockTriangulation = TestMeshes::MakeBox({}, {10, 10, 10'000});
  AddModel(platform, files.Get("a"));
  platform.Models[0].Transformation.Modify().SetTranslation({1e5f, 2, 3});
  Read(read, Write(platform));
  EXPECT_EQ(read.Models[0].Transformation->GetTranslation(), CbVector3f(5000, 2, 3));
}

TEST(PlatformFile, MendsReferencesToNothing) {
  CFiles files;
  CPlatform platform;
  platform.AddLayer(0);
  const QUuid a = AddModel(platform, files.Get("a")), b = AddModel(platform, files.Get("b"));
  platform.FindModel(a)->LayerUUID = QUuid::createUuid();
  platform.FindModel(a)->LinkedModelUUIDs = std::set{QUuid::createUuid(), a, b};
  platform.FindModel(b)->UUID = a;
  platform.Layers[0].ModelUUIDs = std::set{QUuid::createUuid()};
  platform.SelectedModelUUIDs = std::set{QUuid::createUuid(), QUuid(), a};
  platform.WorkingLayerUUID = QUuid::createUuid();
  CPlatform read;
  Read(read, Write(platform));
  ExpectConsistent(read);
  EXPECT_EQ(read.Models.size(), 2u);

  platform.Layers.Clear();
  CPlatform empty;
  Read(empty, Write(platform));
  EXPECT_EQ(empty.Layers.size(), 1u);
}

TEST(PlatformFile, UpgradesVersion0) {
  // A model 10 mm high whose centre stands at z = 0, one support in the platform's coordinates.
  const QUuid layer = QUuid::createUuid(), id = QUuid::createUuid();
  const auto pose = KvTransformation(CbMatrix4Rf::CreateTranslation({20, 0, 0}));
  const CLayer layerDefaults;
  const CModel modelDefaults;
  const auto writeLayer = [&](CbStreamWriteBinary& stream, const QUuid& uuid, const std::set<QUuid>& models) {
    stream.WriteVersion(0);
    stream.Write(uuid);
    stream.Write(QString("Layer"));
    stream.Write(layerDefaults.Properties.Get());
    stream.Write(Geometry::CTriangulation());
    stream.Write(models);
  };
  CPlatform read;
  Read(read, MakeFile(0, [&](CbStreamWriteBinary& stream) {
         stream.Write(QUuid::createUuid());
         stream.Write(QString("Old"));
         writeLayer(stream, QUuid::createUuid(), {});
         stream.Write(1u);
         writeLayer(stream, layer, {id});
         stream.Write(layer);
         stream.Write(1u);
         stream.WriteVersion(0);  // the model
         stream.Write(id);
         for (const char* text : {"42", "Name", "/a.stl", "<Default>"}) stream.Write(QString(text));
         stream.Write(layer);
         stream.Write(7u);
         stream.Write(modelDefaults.Properties.Get());
         stream.Write(TestMeshes::MakeBox({0, 0, 0}, {10, 10, 10}));
         stream.Write(pose);
         stream.Write(1u);
         stream.Write(CbVector3f(21, 0, -5));
         stream.Write(false);
         stream.Write(std::set<QUuid>{id});
         stream.Write(TestMeshes::MakeBox({0, 0, 0}, {5, 5, 5}));  // the reference block
         CPrinter().Write(stream);
       }));
  ExpectConsistent(read);
  EXPECT_EQ(read.Layers[0].Properties->Get(VNB::LayerProperties::Label::Type), "PlatformName");
  EXPECT_EQ(read.Layers[0].ReferenceBlockTriangulation->GetTriangleCount(), 12u);
  EXPECT_EQ(read.Material.Name, "");
  const CModel& model = read.Models[0];
  // 3 mm above the baseplate of 0.6 mm.
  EXPECT_FLOAT_EQ(model.GetBoundingBox().GetMin().z, 3.6f);
  EXPECT_FLOAT_EQ(model.GetInitialBoundingBox().GetMin().z, 3.6f);
  EXPECT_EQ(model.Supports->at(0).position, CbVector3f(1, 0, -5));
  EXPECT_EQ(model.Supports->at(0).direction, CbVector3f(0, 0, -1));
}

TEST(Model, TellsItsGroupAndState) {
  CModel a, b;
  a.LinkedModelUUIDs = std::set{b.UUID.Get()};
  b.LinkedModelUUIDs = std::set{a.UUID.Get()};
  EXPECT_EQ(a.GetLinkGroupUUID(), b.GetLinkGroupUUID());
  EXPECT_EQ(a.GetStatusText(true), "Unfinished, Linked");
  a.Supports = {{{0, 0, 0}, {0, 0, -1}, false}};
  EXPECT_EQ(a.GetStatusText(true), "Finished, Linked");
  EXPECT_EQ(CModel().GetStatusText(false), "Completed");
  EXPECT_EQ(GetModelSideText(static_cast<EModelSide>(3)), "<Invalid>");
}
