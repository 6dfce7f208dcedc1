#include "builder/actions/PlatformComputer.h"

#include <gtest/gtest.h>

#include "builder/state/PlatformTriangulator.h"
#include "foundation/math/Pi.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Platforms.h"

namespace {

namespace ModelKeys = VNB::ModelProperties;
namespace LayerKeys = VNB::LayerProperties;

class PlatformComputer : public testing::Test {
 protected:
  PlatformComputer() {
    EnsureGuiApplication();
    auto& printer = test.platform.Printer.Properties.Modify();
    printer.Set(VNB::PrinterProperties::BuildVolume::Width, 60);
    printer.Set(VNB::PrinterProperties::BuildVolume::Depth, 40);
    printer.Set(VNB::PrinterProperties::BuildVolume::Height, 50);
    layer.Properties.Modify().Set(LayerKeys::Baseplate::Type, LayerKeys::Baseplate::TypeOptions::Solid);
    layer.Properties.Modify().Set(LayerKeys::Baseplate::Thickness, 1);
  }
  CModel& Add(const QString& id, CbVector3f place) {
    return test.AddModel(id, TestMeshes::MakeBox({-5, -4, -3}, {5, 4, 3}), place);
  }
  static float GetBottom(const CModel& model) { return model.GetBoundingBox().GetMin().z; }
  std::set<QUuid> GetAll() const {
    std::set<QUuid> ids;
    for (const CModel& model : platform.Models) ids.insert(model.UUID);
    return ids;
  }

  STestPlatform test;
  CPlatform& platform = test.platform;
  CLayer& layer = platform.Layers[0];
  CPlatformComputer computer{platform};
};

bool IsWithin(const std::vector<CbVector2f>& outline, const CbVector3f& p) {
  for (size_t i = 0; i < outline.size(); ++i)
    if (Cross(outline[(i + 1) % outline.size()] - outline[i], CbVector2f{p.x, p.y} - outline[i]) < 0) return false;
  return true;
}

TEST_F(PlatformComputer, GivesModelsTheirLayerAndHeight) {
  CModel &inside = Add("1L", {20, 20, 7}), &outside = Add("2L", {58, 20, 7});
  inside.Properties.Modify().Set(ModelKeys::Orientation::VerticalOffset, 2.5f);
  computer.AssignModelsToLayers(GetAll());
  EXPECT_EQ(inside.LayerUUID, layer.UUID);
  EXPECT_EQ(outside.LayerUUID, platform.TemporaryLayer.UUID);
  EXPECT_FLOAT_EQ(GetBottom(inside), 3.5f);
  EXPECT_FLOAT_EQ(inside.GetInitialBoundingBox().GetMin().z, 3.5f);

  namespace Planes = ModelKeys::Orientation::ReferencePlaneOptions;
  for (const auto& [plane, bottom] :
       {std::pair{Planes::BottomOfBaseplate, 2.5f}, {Planes::CenterOfBuildVolume, 27.5f}}) {
    inside.Properties.Modify().Set(ModelKeys::Orientation::ReferencePlane, plane);
    computer.AssignModelsToLayers(GetAll());
    EXPECT_FLOAT_EQ(GetBottom(inside), bottom);
  }

  // On top of a second layer it would not fit into the printer any more.
  platform.SetWorkingLayer(platform.AddLayer(1).UUID);
  computer.AddVerticalOffset({inside.UUID}, 30);
  EXPECT_EQ(inside.LayerUUID, platform.TemporaryLayer.UUID);
}

TEST_F(PlatformComputer, SupportsNothingThatCannotStandThere) {
  const CModel& model = test.AddModel("1L", TestMeshes::MakeBox({-40, -4, -3}, {40, 4, 3}), {});
  computer.PlaceSupports(GetAll());
  EXPECT_TRUE(model.Supports->empty());
}

TEST_F(PlatformComputer, ALargerPrinterTakesModelsInOrMovesThemAside) {
  const CModel &inside = Add("1L", {70, 10, 7}), &across = Add("2L", {100, 10, 7}), &beyond = Add("3L", {130, 70, 7});
  const CModel& bar = test.AddModel("4L", TestMeshes::MakeBox({-40, -4, -3}, {40, 4, 3}), {105, 30, 7});
  computer.PlaceSupports(GetAll());
  ASSERT_TRUE(bar.Supports->empty());
  platform.FindModel(inside.UUID)->Supports.Modify().clear();  // the operator wants none

  CPrinter larger;
  larger = platform.Printer;
  larger.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Width, 100);
  computer.ChangePrinter(larger);
  EXPECT_EQ(layer.ModelUUIDs.Get(), std::set<QUuid>{inside.UUID});
  EXPECT_TRUE(inside.Supports->empty());
  EXPECT_GT(across.GetBoundingBox().GetMin().x, 100);
  EXPECT_GT(bar.GetBoundingBox().GetMin().x, 100);
  EXPECT_FALSE(bar.GetBoundingBox().Intersects(across.GetBoundingBox()));
  EXPECT_FLOAT_EQ(beyond.GetBoundingBox().GetCenter().x, 130);
  EXPECT_FALSE(bar.Supports->empty());
}

TEST_F(PlatformComputer, ModelsOfOtherLayersStayThere) {
  CModel& model = Add("1L", {20, 20, 7});
  platform.SetWorkingLayer(platform.AddLayer(1).UUID);
  computer.AssignModelsToLayers(GetAll());
  EXPECT_EQ(model.LayerUUID, layer.UUID);
}

TEST_F(PlatformComputer, NestsOntoTheLayerAroundWhatIsThere) {
  layer.Properties.Modify().Set(LayerKeys::Label::Type, LayerKeys::Label::TypeOptions::PlatformName);
  layer.Properties.Modify().Set(LayerKeys::Label::BlockNesting, true);
  CModel& standing = Add("0L", {30, 20, 7});
  computer.AssignModelsToLayers({standing.UUID});
  const KvTransformation place = standing.Transformation;
  std::set<QUuid> added;
  for (int i = 1; i <= 24; ++i) added.insert(Add(QString("%1L").arg(i), {-50, 0, 0}).UUID);
  computer.OrientModels(added);
  computer.PlaceSupports(added);
  computer.NestModelsOntoPlatform(added);
  platform.BringUpToDate();  // computes the label and the supports

  EXPECT_EQ(platform.Models.size(), 25u);
  EXPECT_TRUE(place.IsEqualTol(standing.Transformation, 0));
  const size_t placed = layer.ModelUUIDs->size();
  EXPECT_GE(placed, 14u);
  EXPECT_LT(placed, 24u);
  const KvBoundingBox3D label = Geometry::ComputeBoundingBox(*layer.LabelTriangulation);
  std::vector<KvBoundingBox3D> beside;
  for (const CModel& model : platform.Models) {
    const KvBoundingBox3D box = model.GetBoundingBox();
    if (layer.ModelUUIDs->contains(model.UUID)) {
      const auto outline =
          Geometry::ComputeOutline(model.Triangulation->GetPositions(), model.Transformation->GetMatrix());
      for (float u = 0; u <= 1; u += 0.125f)
        EXPECT_FALSE(IsWithin(outline, label.GetMin() + label.GetSize() * u)) << model.Name->toStdString();
    } else {
      EXPECT_GT(box.GetMin().x, 60);
      for (const KvBoundingBox3D& other : beside) EXPECT_FALSE(box.Intersects(other));
      beside.push_back(box);
    }
  }
}

TEST_F(PlatformComputer, NestsBarsInRows) {
  platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Width, 119);
  platform.Printer.Properties.Modify().Set(VNB::PrinterProperties::BuildVolume::Depth, 67);
  for (int i = 0; i < 30; ++i) test.AddModel("1L", TestMeshes::MakeBox({-19, -3, 0}, {19, 3, 4}), {-50, 0, 0});
  computer.NestModelsOntoPlatform(GetAll());
  EXPECT_EQ(layer.ModelUUIDs->size(), 30u);
}

TEST_F(PlatformComputer, RotationReachesTheSupports) {
  CModel& model = Add("1L", {20, 20, 7});
  computer.PlaceSupports({model.UUID});
  ASSERT_FALSE(model.Supports->empty());
  for (const CModel::SSupport& support : model.Supports.Get()) EXPECT_NEAR(support.position.z, -3, 1e-4f);
  computer.SetModelsRotation({model.UUID}, CbMatrix4Rf::CreateRotation({0, 1, 0}, c_pi));
  for (const CModel::SSupport& support : model.Supports.Get()) EXPECT_NEAR(support.position.z, 3, 1e-4f);
  EXPECT_FLOAT_EQ(GetBottom(model), 4);
}

TEST_F(PlatformComputer, CropsTheBaseplateAroundTheModels) {
  Add("1L", {20, 20, 7});
  computer.CropBaseplate();
  platform.BringUpToDate();
  const KvBoundingBox3D cropped = Geometry::ComputeBoundingBox(*layer.BaseplateTriangulation);
  EXPECT_NEAR(cropped.GetMin().x, 14, 1e-4f);  // twice the minimum distance beside the model
  EXPECT_NEAR(cropped.GetMax().y, 25, 1e-4f);
  computer.UncropBaseplate();
  platform.BringUpToDate();
  EXPECT_FLOAT_EQ(Geometry::ComputeBoundingBox(*layer.BaseplateTriangulation).GetMax().x, 60);
}

TEST_F(PlatformComputer, StacksTheLayersForPrinting) {
  Add("1L", {20, 20, 7});
  platform.AddLayer(1);
  test.AddModel("2L", TestMeshes::MakeBox({-5, -4, -3}, {5, 4, 3}), {20, 20, 7}, 1);
  platform.BringUpToDate();
  const CPlatformTriangulator triangulator(platform);
  // 10 mm with the model, then the gap, then the arches.
  const float ground = 10 + 4 + 6;
  EXPECT_FLOAT_EQ(Geometry::ComputeBoundingBox(*platform.Layers[1].ColumnArchesTriangulation).GetMin().z, 10 + 4);
  EXPECT_FLOAT_EQ(triangulator.GetHeightBelowLayer(platform.Layers[1].UUID), ground);
  EXPECT_FLOAT_EQ(triangulator.GetTotalHeight(), ground + 10);

  Geometry::CTriangulation all, models, rest;
  ASSERT_TRUE(triangulator.ComputePrintGeometry(all));
  ASSERT_TRUE(triangulator.ComputePrintGeometry(models, &rest));
  EXPECT_EQ(all.GetTriangleCount(), models.GetTriangleCount() + rest.GetTriangleCount());
  EXPECT_EQ(TestMeshes::CountDisconnectedEdges(all), 0);
  const KvBoundingBox3D box = Geometry::ComputeBoundingBox(models);
  EXPECT_FLOAT_EQ(box.GetMin().z, 4);
  EXPECT_FLOAT_EQ(box.GetMax().z, ground + 10);
  EXPECT_FLOAT_EQ(Geometry::ComputeBoundingBox(rest).GetMin().z, 0);

  // A reference block goes with the layer's other solids.
  const size_t withoutBlock = rest.GetTriangleCount();
  layer.ReferenceBlockTriangulation.SetComputed(TestMeshes::MakeBox({1, 1, 0}, {2, 2, 2}), {});
  ASSERT_TRUE(triangulator.ComputePrintGeometry(models, &rest));
  EXPECT_EQ(models.GetTriangleCount(), 2 * 12u);
  EXPECT_EQ(rest.GetTriangleCount(), withoutBlock + 12);
}

TEST_F(PlatformComputer, NoModelLiftsTheLayersAboveOutOfThePrinter) {
  platform.AddLayer(1);
  test.AddModel("1L", TestMeshes::MakeBox({-5, -4, -3}, {5, 4, 3}), {20, 20, 17}, 1);
  // Of 50 mm the upper layer takes 20, and 10 for gap and arches. Models begin at 4.
  std::set<QUuid> added;
  for (float height : {15.0f, 17.0f}) {
    const QUuid id = test.AddModel("2L", TestMeshes::MakeBox({-2, -2, 0}, {2, 2, height}), {-50, 0, 0}).UUID;
    platform.MoveModelToLayer(id, platform.TemporaryLayer.UUID);
    added.insert(id);
  }
  computer.NestModelsOntoPlatform(added);
  EXPECT_EQ(layer.ModelUUIDs->size(), 1u);
  EXPECT_FLOAT_EQ(CPlatformTriangulator(platform).GetTotalHeight(), 49);
}

TEST_F(PlatformComputer, FeetOnUpperLayersAreTiedTogether) {
  for (size_t i = 1; i <= 2; ++i) platform.AddLayer(i);
  const auto countParts = [](const Geometry::CTriangulation& mesh) {
    return std::ranges::max(Geometry::FindComponents(mesh)) + 1;
  };
  for (size_t i = 0; i < 2; ++i) {
    CModel& model = test.AddModel("1L", TestMeshes::MakeBox({-5, -4, -3}, {5, 4, 3}), {15, 10, 7}, i);
    model.Properties.Modify().Set(ModelKeys::Supports::Connectors, ModelKeys::Supports::ConnectorsOptions::None);
    computer.PlaceSupports({model.UUID});
    platform.BringUpToDate();
    const size_t pillars = model.Supports->size();
    EXPECT_EQ(countParts(*model.SupportsTriangulation), i == 0 ? pillars : 2 * pillars - 1);
    EXPECT_EQ(Geometry::ComputeBoundingBox(*platform.Layers[i + 1].ColumnArchesTriangulation).GetMin().z <= 0, i == 1);
  }
}

}  // namespace
