#include <gtest/gtest.h>

#include <QBuffer>
#include <set>

#include "builder/state/ModelDirectory.h"
#include "builder/state/Platform.h"
#include "builder/state/Records.h"
#include "tests/support/Meshes.h"

namespace {

/// A record as one version wrote it. Each field names the versions that have it.
class COldRecord {
 public:
  explicit COldRecord(uint32_t version) : version_(version) {
    bytes_.open(QIODevice::ReadWrite);
    stream_.WriteVersion(version);
  }

  template <class T>
  COldRecord& Field(const T& value, uint32_t first = 0, uint32_t last = UINT32_MAX) {
    if (first <= version_ && version_ <= last) stream_.Write(value);
    return *this;
  }
  void ReadInto(auto& target) {
    bytes_.seek(0);
    CbStreamReadBinary stream(bytes_);
    target.Read(stream);
    EXPECT_TRUE(bytes_.atEnd());
  }

 private:
  const uint32_t version_;
  QBuffer bytes_;
  CbStreamWriteBinary stream_{bytes_};
};

const QUuid c_id = QUuid::createUuid();
const std::set<QUuid> c_ids = {QUuid::createUuid()};

void ReadMaterial(uint32_t version) {
  CMaterial read;
  COldRecord(version)
      .Field(QString("id"), 1)
      .Field(QString("name"))
      .Field(QString("clear"), 2)
      .Field(QString("soft"), 2)
      .Field(QString("lot"))
      .ReadInto(read);
  EXPECT_EQ(read.ID, version >= 1 ? "id" : "");
  EXPECT_EQ(read.Hardness, version >= 2 ? "soft" : "");
  EXPECT_EQ(read.LotNumber, "lot");
}

void ReadPrinter(uint32_t version) {
  namespace Label = VNB::LayerProperties::Label;
  vns::KvPropletData unlabelled = CLayer().Properties;
  unlabelled.Set(Label::Type, Label::TypeOptions::None);
  const CPrinter defaults;
  CPrinter read;
  COldRecord(version)
      .Field(QString("id"), 2)
      .Field(QString("name"))
      .Field(QString("resin"), 3)
      .Field(defaults.Properties.Get())
      .Field(unlabelled)
      .Field(defaults.MultiLayerProperties.Get())
      .Field(defaults.ReferenceBlockProperties.Get())
      .Field(0u)
      .ReadInto(read);
  EXPECT_EQ(read.ID, version >= 2 ? "id" : "");
  EXPECT_EQ(read.Name, "name");
  EXPECT_EQ(read.DefaultMaterial, version >= 3 ? "resin" : GetDefaultMaterialName());
  EXPECT_EQ(read.BaseLayerProperties->Get(Label::Type), version == 0 ? "PlatformName" : "None");
}

void ReadLayer(uint32_t version) {
  const auto box = [](float size) { return TestMeshes::MakeBox({}, {size, 1, 1}); };
  CLayer read;
  COldRecord(version)
      .Field(c_id)
      .Field(QString("name"))
      .Field(CLayer().Properties.Get())
      .Field(box(1))
      .Field(box(2), 2)
      .Field(box(3), 1)
      .Field(box(4), 2)
      .Field(box(5), 2)
      .Field(box(6), 2)
      .Field(box(7), 2)
      .Field(c_ids)
      .ReadInto(read);
  EXPECT_FLOAT_EQ(read.InitialBaseplateTriangulation.ComputeVolume(), 1);
  EXPECT_FLOAT_EQ(read.CroppedBaseplateTriangulation.ComputeVolume(), version >= 1 ? 3 : 0);
  EXPECT_FLOAT_EQ(read.ColumnArchesTriangulation.ComputeVolume(), version >= 2 ? 7 : 0);
  EXPECT_EQ(read.ModelUUIDs, c_ids);
}

void ReadModel(uint32_t version) {
  const KvTransformation pose(CbMatrix4Rf::CreateTranslation({10, 0, 0}));
  const Geometry::CTriangulation box = TestMeshes::MakeBox({}, {2, 2, 2});
  CModel read;
  COldRecord(version)
      .Field(c_id)
      .Field(QString("42"))
      .Field(uint32_t(EModelSide::Right), 5)
      .Field(QString("name"))
      .Field(QString("/a.stl"))
      .Field(QString("preset"))
      .Field(c_id)
      .Field(c_ids, 3)
      .Field(7u, 0, 5)
      .Field(CModel().Properties.Get())
      .Field(box)
      .Field(pose)
      .Field(pose, 2)
      .Field(1u)
      .Field(CbVector3f(1, 2, 3))
      .Field(CbVector3f(1, 0, 0), 1)
      .Field(true)
      .Field(box, 6)
      .ReadInto(read);
  EXPECT_EQ(read.Side, version >= 5 ? EModelSide::Right : EModelSide::Unknown);
  EXPECT_EQ(read.LinkedModelUUIDs->size(), version >= 3 ? 1u : 0u);
  EXPECT_FLOAT_EQ(read.GetBoundingBox().GetCenter().x, version >= 4 ? 11 : 10) << "older meshes are centred";
  EXPECT_EQ(read.InitialTransformation->GetTranslation().x, version >= 2 ? 10 : 0);
  EXPECT_EQ(read.Supports->at(0).direction, version >= 1 ? CbVector3f(1, 0, 0) : CbVector3f(0, 0, -1));
}

void ReadModelDirectory(uint32_t version) {
  CModelDirectory read;
  COldRecord(version)
      .Field(c_id, 2)
      .Field(QString("/models"))
      .Field(QString("{{id}}.STL"))
      .Field(QString("preset"))
      .Field(std::set<QString>{"tag"}, 8)
      .Field(true, 0, 0)
      .Field(false, 3)
      .Field(true, 6)
      .ReadInto(read);
  EXPECT_EQ(read.UUID == c_id, version >= 2);
  EXPECT_EQ(read.FileTitlePattern, version >= 5 ? "{{id}}.STL" : "{{id}}");
  EXPECT_EQ(read.ModelTags->size(), version >= 8 ? 1u : 0u);
  EXPECT_EQ(read.AllowMoveModelFiles, version < 3);
  EXPECT_EQ(read.ReExportModels, version >= 6);
}

}  // namespace

TEST(OldRecords, AreReadInEveryVersion) {
  const struct {
    const char* name;
    void (*read)(uint32_t version);
    uint32_t newest;
  } records[] = {{"material", ReadMaterial, 2},
                 {"printer", ReadPrinter, 3},
                 {"layer", ReadLayer, 2},
                 {"model", ReadModel, 6},
                 {"model directory", ReadModelDirectory, 8}};
  for (const auto& [name, read, newest] : records) {
    for (uint32_t version = 0; version <= newest; ++version) {
      SCOPED_TRACE(testing::Message() << name << " " << version);
      read(version);
    }
    EXPECT_THROW(read(newest + 1), CbExceptionWrongFileVersion) << name;
  }
}
