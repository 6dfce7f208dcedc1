#include "builder/views/Platform3DSceneQuery.h"

#include <gmock/gmock.h>

#include "builder/state/VNBState.h"
#include "tests/support/Meshes.h"

namespace {

/// Two layers with a model each, and a model beside the platform.
class Platform3DSceneQuery : public ::testing::Test {
 protected:
  Platform3DSceneQuery() {
    query.platform = platform.UUID;
    base = platform.AddLayer(0).UUID;
    upper = platform.AddLayer(1).UUID;
    query.nextLayer = upper;
    platform.SetWorkingLayer(base);
    for (const QUuid& layer : {base, upper, platform.TemporaryLayer.UUID.Get()}) {
      auto model = std::make_unique<CModel>();
      model->Triangulation = TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1});
      models.push_back(model->UUID);
      platform.MoveModelToLayer(platform.AddModel(std::move(model)).UUID, layer);
    }
    Settle();
  }

  void Settle() {
    state.BringUpToDate();
    state.ClearChanged();
  }

  /// Whether the change alters the query's hash, and which parts the query reports as changed.
  std::string GetChanges(const std::function<void()>& change) {
    const CStateHash before = query.ComputeResultHash(state);
    change();
    state.BringUpToDate();
    std::string changes = query.ComputeResultHash(state) == before ? "" : "hash";
    const auto note = [&](const char* name, bool changed) { changes += changed ? std::string(" ") + name : ""; };
    note("auxiliary", query.HasAuxiliaryDataChanged(state));
    note("volume", query.HasBuildVolumeChanged(state));
    note("layer", query.HasLayerGeometryChanged(state, base));
    note("content", query.HasLayerContentChanged(state, base));
    note("model", query.HasModelGeometryChanged(state, models[0]));
    note("place", query.HasModelTransformationChanged(state, models[0]));
    note("info", query.HasInfoChanged(state));
    note("collisions", query.HasCollisionInformationChanged(state));
    note("gui", query.HasGuiSettingsChanged(state));
    note("working", query.HasWorkingLayerChanged(state));
    note("models", query.HasShownModelsChanged(state));
    note("selection", query.HasSelectionChanged(state));
    state.ClearChanged();
    return changes;
  }

  CVNBState state;
  CPlatform& platform = state.Platforms.Append();
  CPlatform3DSceneQuery query;
  QUuid base, upper;
  std::vector<QUuid> models;
};

}  // namespace

TEST_F(Platform3DSceneQuery, NamesWhatHasChanged) {
  namespace View = VNB::GUISettings::View;
  KvTransformation moved;
  moved.SetTranslation({1, 2, 3});
  CModel& model = *platform.FindModel(models[0]);

  EXPECT_EQ(GetChanges([] {}), "");
  EXPECT_EQ(GetChanges([&] { platform.SelectedModelUUIDs = std::set{models[0]}; }), "hash selection");
  EXPECT_EQ(GetChanges([&] { platform.Simulation.CollisionInformation = std::set{models[0]}; }), "hash collisions");
  EXPECT_EQ(GetChanges([&] { platform.GUI.Settings.Modify().Set(View::Perspective, false); }), "hash gui");
  EXPECT_EQ(GetChanges([&] { platform.FindModel(models[2])->Transformation = moved; }), "hash info");
  EXPECT_EQ(GetChanges([&] { platform.SetWorkingLayer(upper); }), "hash info working models selection");
  EXPECT_THAT(GetChanges([&] { model.Transformation = moved; }), ::testing::HasSubstr(" content place info"));
}

TEST_F(Platform3DSceneQuery, ReportsChangesOfLayersThatAreNotShown) {
  // The texts and the height below the working layer depend on them.
  KvTransformation higher;
  higher.SetTranslation({50, 50, 40});
  EXPECT_THAT(GetChanges([&] { platform.FindModel(models[1])->Transformation = higher; }),
              ::testing::AllOf(::testing::StartsWith("hash"), ::testing::HasSubstr("info")));
  EXPECT_THAT(GetChanges([&] { platform.AddLayer(2); }),
              ::testing::AllOf(::testing::StartsWith("hash"), ::testing::HasSubstr("info")));
}

TEST_F(Platform3DSceneQuery, ReportsThatTheLayerAboveWasRemoved) {
  EXPECT_THAT(GetChanges([&] { platform.RemoveLayer(upper); }), ::testing::HasSubstr(" layer "));
}

TEST_F(Platform3DSceneQuery, ReportsNothingForAClosedPlatform) {
  query.platform = QUuid::createUuid();
  EXPECT_EQ(query.ComputeResultHash(state), CStateHash());
  EXPECT_EQ(GetChanges([&] { platform.SelectedModelUUIDs = std::set{models[0]}; }), "");
}
