// Edits every property in turn, and compares what the platform has kept with what a fresh computation gives.

#include "builder/state/Invalidation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "builder/actions/LayerActions.h"
#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/state/VNBState.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/SourceTree.h"

using Geometry::CTriangulation;
using namespace vns;

namespace {

namespace BlockKeys = VNB::ReferenceBlockProperties::Object;
namespace LayerKeys = VNB::LayerProperties;
namespace ModelKeys = VNB::ModelProperties;

/// Edits that set the element to other values: every other option, another file, or a number that is larger by half.
std::vector<KvPropletData> MakeEdits(const KvPropletSchemaElement& element, const KvPropletData& present) {
  const QString key = element.GetFullKey();
  std::vector<KvPropletData> edits;
  const auto add = [&](const CbVariant& value) { edits.emplace_back().SetValue(key, value); };
  if (const auto* choice = dynamic_cast<const KvPropletSchemaMultiString*>(&element)) {
    for (const auto& option : choice->GetOptions()) add(option.value);
  } else if (key == QStringView(LayerKeys::Baseplate::File)) {
    add(InSourceTree("data/Baseplates/Hex_Evolupt64.stl"));
  } else if (const auto* flag = present.Find<bool>(key)) {
    add(!*flag);
  } else if (const auto* count = present.Find<int32_t>(key)) {
    add(*count + 1);
  } else if (const auto* number = present.Find<float>(key)) {
    add(*number * 1.5f + 0.1f);
  }
  return edits;
}

/// A hood: its hollow opens downwards, and its walls are in the way of some pillars when it is tilted.
CTriangulation MakeHood() {
  const Geometry::Polygon outside{{-7, -5}, {7, -5}, {7, 5}, {-7, 5}}, inside{{-6, -4}, {6, -4}, {6, 4}, {-6, 4}};
  CTriangulation hood = Geometry::Extrude(std::vector{outside, inside}, -3, 2.1f);
  Append(hood, Geometry::Extrude(std::span(&outside, 1), 2, 3));
  return hood;
}

/// Two labelled layers with a supported, tilted model on each. Their settings are such that every other one has an
/// effect: the thickness of connectors has none on the spanning tree, pillars in cavities none on a solid model.
class Invalidation : public ::testing::Test {
 protected:
  Invalidation() {
    EnsureGuiApplication();  // for the labels' font
    vns::KvPropletData& block = platform.Printer.ReferenceBlockProperties.Modify();
    block.Set(BlockKeys::Type, BlockKeys::TypeOptions::File);
    block.Set(BlockKeys::File, InSourceTree("data/ReferenceBlocks/Cross_10x10x5mm.stl"));
    KvPropletData layerProperties;
    layerProperties.Set(LayerKeys::Label::Type, LayerKeys::Label::TypeOptions::PlatformName);
    layerProperties.Set(LayerKeys::Baseplate::Type, LayerKeys::Baseplate::TypeOptions::File);
    layerProperties.Set(LayerKeys::Baseplate::File, InSourceTree("data/Baseplates/Hex_Pico.stl"));
    namespace Supports = ModelKeys::Supports;
    for (const size_t index : {0, 1}) {
      CModel& model = platform.Models.Append();
      model.ExternalID = "4711";
      model.Triangulation = MakeHood();
      KvPropletData& properties = model.Properties.Modify();
      properties.Set(ModelKeys::Orientation::VerticalOffset, 4);
      properties.Set(Supports::AddWithinCavity, true);
      properties.Set(Supports::MinimumDistance, 2);
      if (index == 0) {
        properties.Set(Supports::Connectors, Supports::ConnectorsOptions::Walls);
        properties.Set(Supports::MaximumSupportedHeight, 6);  // ends within the hood's ceiling
      } else {
        properties.Set(Supports::Connectors, Supports::ConnectorsOptions::DiagonalStruts);
        properties.Set(Supports::Type, Supports::TypeOptions::CrossPillarWithSphere);
        properties.Set(Supports::PenetrationDepth, 1);
        // Else it would rise with the baseplate, and get new supports for that reason.
        properties.Set(ModelKeys::Orientation::ReferencePlane,
                       ModelKeys::Orientation::ReferencePlaneOptions::BottomOfBaseplate);
      }
      model.Transformation.Modify().SetTranslation({28, 14, 0});
      CLayer& layer = platform.AddLayer(index);
      EXPECT_TRUE(layer.SetProperties(layerProperties));
      platform.MoveModelToLayer(model.UUID, layer.UUID);
    }
    platform.SetWorkingLayer(platform.Layers[0].UUID);
    Tilt({platform.Models[0].UUID, platform.Models[1].UUID});
  }

  void Tilt(const std::set<QUuid>& models) {
    CPlatformComputer(platform).SetModelsRotation(models, CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.3f));
    state.BringUpToDate();
  }

  /// Each edit is checked, and then taken back in the same way.
  void EditEveryKey(const ReactiveState::CStatePropletsCore& properties,
                    const std::function<void(const KvPropletData&)>& apply) {
    for (const auto& element : properties.GetSchema().GetElements()) {
      const QString key = element->GetFullKey();
      if (!properties->HasValue(key)) continue;  // a group
      SCOPED_TRACE(key.toStdString());
      EXPECT_TRUE(IsInvalidationKnown(key));
      std::vector<KvPropletData> edits = MakeEdits(*element, properties);
      edits.emplace_back().SetValue(key, properties->GetVariant(key));
      for (const KvPropletData& edit : edits) {
        apply(edit);
        state.BringUpToDate();
        expectFreshMeshes();
      }
    }
  }

  CVNBState state;
  CPlatform& platform = state.Platforms.Append();

 private:
  void expectFreshMeshes() {
    const CPlatformTriangulator fresh(platform);
    const auto isFresh = [&](const CStateMesh& kept, auto compute, const QUuid& id) {
      CTriangulation mesh;
      if (!std::invoke(compute, fresh, id, mesh)) mesh.Reset();
      return std::ranges::equal(kept->GetPositions(), mesh.GetPositions());
    };
    for (const CLayer& layer : std::as_const(platform.Layers)) {
      const auto reloaded = ReactiveState::Clone(layer);
      reloaded->ReloadBaseplate();
      EXPECT_EQ(layer.InitialBaseplateTriangulation->GetVertexCount(),
                reloaded->InitialBaseplateTriangulation->GetVertexCount());
      EXPECT_TRUE(
          isFresh(layer.ReferenceBlockTriangulation, &CPlatformTriangulator::ComputeReferenceBlock, layer.UUID));
      EXPECT_TRUE(isFresh(layer.BaseplateTriangulation, &CPlatformTriangulator::ComputeBaseplate, layer.UUID));
      EXPECT_TRUE(isFresh(layer.LabelTriangulation, &CPlatformTriangulator::ComputeLabel, layer.UUID));
      EXPECT_TRUE(isFresh(layer.ColumnShaftsTriangulation, &CPlatformTriangulator::ComputeColumnShafts, layer.UUID));
      EXPECT_TRUE(isFresh(layer.ColumnArchesTriangulation, &CPlatformTriangulator::ComputeColumnArches, layer.UUID));
    }
    const auto computeSupports = [](const CPlatformTriangulator& triangulator, const QUuid& id, CTriangulation& mesh) {
      return triangulator.ComputeSupportGeometry(id, mesh);
    };
    for (const CModel& model : std::as_const(platform.Models)) {
      EXPECT_TRUE(isFresh(model.SupportsTriangulation, computeSupports, model.UUID));
    }
  }
};

}  // namespace

TEST_F(Invalidation, NoPropertyOfThePrinterLeavesAnythingStale) {
  EditEveryKey(platform.Printer.Properties, [&](const KvPropletData& edit) {
    const auto getVolume = [&] { return Geometry::MakeVolume(platform.Printer.GetBuildVolume()); };
    const CTriangulation volume = getVolume();
    platform.Printer.Properties.SetValues(edit);
    if (!std::ranges::equal(volume.GetPositions(), getVolume().GetPositions())) {
      EXPECT_TRUE(Invalidates(edit, EDerived::BuildVolume));
    }
  });
}

TEST_F(Invalidation, NoPropertyOfALayerLeavesAnythingStale) {
  for (const CLayer& layer : std::as_const(platform.Layers)) {
    EditEveryKey(layer.Properties, [&](const KvPropletData& edit) {
      const auto getColumns = [&] {
        return Geometry::MakeColumnShafts(CPlatformTriangulator(platform).PlaceColumns(layer), 1);
      };
      const CTriangulation columns = getColumns();
      CChangePropertiesOfLayerAction{platform.UUID, layer.UUID, edit}.Execute(state);
      if (!std::ranges::equal(columns.GetPositions(), getColumns().GetPositions())) {
        EXPECT_TRUE(Invalidates(edit, EDerived::ColumnPlaces));
      }
      const std::set<QUuid> models = layer.ModelUUIDs;
      ASSERT_EQ(models.size(), 1);
      const CModel& model = *platform.FindModel(*models.begin());
      const float height = model.Transformation->GetTranslation().z;
      CPlatformComputer(platform).AssignModelsToLayers(models);
      EXPECT_NEAR(model.Transformation->GetTranslation().z, height, 1e-4);
    });
  }
}

TEST_F(Invalidation, NoPropertyOfAModelLeavesAnythingStale) {
  const QStringView keepPillarsInPlace[] = {
      ModelKeys::Orientation::VerticalOffset, ModelKeys::Orientation::ReferencePlane,
      ModelKeys::Supports::ThicknessAtModel, ModelKeys::Supports::ThicknessAtBaseplate};
  for (const CModel& model : std::as_const(platform.Models)) {
    ASSERT_FALSE(model.Supports->empty());
    EditEveryKey(model.Properties, [&](const KvPropletData& edit) {
      Tilt({model.UUID});  // a strategy has stood it upright
      CChangePropertiesOfModelsAction{platform.UUID, {model.UUID}, edit}.Execute(state);
      if (std::ranges::any_of(keepPillarsInPlace, [&](QStringView key) { return edit.HasValue(key); })) return;
      const std::vector<CModel::SSupport> kept = model.Supports;
      CPlatformComputer computer(platform);
      if (edit.HasValue(ModelKeys::Orientation::Strategy)) computer.OrientModels({model.UUID});
      computer.PlaceSupports({model.UUID});
      EXPECT_TRUE(std::ranges::equal(kept, model.Supports.Get(), [](const auto& a, const auto& b) {
        return (a.position - b.position).Length() < 1e-3f;
      }));
    });
  }
}
