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
#include "tests/support/Meshes.h"

using Geometry::CTriangulation;
using namespace vns;

namespace {

/// Edits that set the element to other values: every other option, or a number that is larger by half.
std::vector<KvPropletData> MakeEdits(const KvPropletSchemaElement& element, const KvPropletData& present) {
  const QString key = element.GetFullKey();
  std::vector<KvPropletData> edits;
  const auto add = [&](const CbVariant& value) { edits.emplace_back().SetValue(key, value); };
  if (const auto* choice = dynamic_cast<const KvPropletSchemaMultiString*>(&element)) {
    for (const auto& option : choice->GetOptions()) add(option.value);
  } else if (const auto* flag = present.Find<bool>(key)) {
    add(!*flag);
  } else if (const auto* count = present.Find<int32_t>(key)) {
    add(*count + 1);
  } else if (const auto* number = present.Find<float>(key)) {
    add(*number * 1.5f + 0.1f);
  }
  return edits;
}

/// Two labelled layers with a supported, tilted model on each.
class Invalidation : public ::testing::Test {
 protected:
  Invalidation() {
    EnsureGuiApplication();  // for the labels' font
    for (const size_t index : {0, 1}) {
      CModel& model = platform.Models.Append();
      model.ExternalID = "4711";
      model.Triangulation = TestMeshes::MakeBox({-6, -4, -2}, {6, 4, 2});
      model.Properties.Modify().Set(VNB::ModelProperties::Orientation::VerticalOffset, 4);
      model.Transformation.Modify().SetTranslation({28, 14, 0});
      CLayer& layer = platform.AddLayer(index);
      layer.Properties.Modify().Set(VNB::LayerProperties::Label::Type,
                                    VNB::LayerProperties::Label::TypeOptions::PlatformName);
      platform.MoveModelToLayer(model.UUID, layer.UUID);
    }
    platform.SetWorkingLayer(platform.Layers[0].UUID);
    CPlatformComputer(platform).SetModelsRotation({platform.Models[0].UUID, platform.Models[1].UUID},
                                                  CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.3f));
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
  EditEveryKey(platform.Printer.Properties,
               [&](const KvPropletData& edit) { platform.Printer.Properties.SetValues(edit); });
}

TEST_F(Invalidation, NoPropertyOfALayerLeavesAnythingStale) {
  for (const CLayer& layer : std::as_const(platform.Layers)) {
    EditEveryKey(layer.Properties, [&](const KvPropletData& edit) {
      CChangePropertiesOfLayerAction{platform.UUID, layer.UUID, edit}.Execute(state);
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
  namespace Keys = VNB::ModelProperties;
  const QStringView keepPillarsInPlace[] = {Keys::Orientation::VerticalOffset, Keys::Orientation::ReferencePlane,
                                            Keys::Supports::ThicknessAtModel, Keys::Supports::ThicknessAtBaseplate};
  const CModel& model = platform.Models[0];
  ASSERT_FALSE(model.Supports->empty());
  EditEveryKey(model.Properties, [&](const KvPropletData& edit) {
    CChangePropertiesOfModelsAction{platform.UUID, {model.UUID}, edit}.Execute(state);
    if (std::ranges::any_of(keepPillarsInPlace, [&](QStringView key) { return edit.HasValue(key); })) return;
    const std::vector<CModel::SSupport> kept = model.Supports;
    CPlatformComputer(platform).PlaceSupports({model.UUID});
    EXPECT_TRUE(std::ranges::equal(kept, model.Supports.Get(), [](const auto& a, const auto& b) {
      return (a.position - b.position).Length() < 1e-3f;
    }));
  });
}
