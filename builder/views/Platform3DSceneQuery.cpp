#include "builder/views/Platform3DSceneQuery.h"

#include "builder/state/Invalidation.h"
#include "builder/state/VNBState.h"

namespace {

template <class... Node>
bool IsAnyChanged(const Node&... nodes) {
  return (nodes.IsChanged() || ...);
}

bool HaveSolidsChanged(const CLayer& layer) {
  return IsAnyChanged(layer.BaseplateTriangulation, layer.LabelTriangulation, layer.ReferenceBlockTriangulation);
}

bool HaveColumnsChanged(const CLayer* layer) {
  return layer && IsAnyChanged(layer->ColumnShaftsTriangulation, layer->ColumnArchesTriangulation);
}

template <class Test>
bool TestPlatform(const CVNBState& state, const QUuid& id, Test test) {
  const CPlatform* platform = state.FindPlatform(id);
  return platform && test(*platform);
}

template <class Test>
bool TestLayer(const CVNBState& state, const QUuid& platformId, const QUuid& id, Test test) {
  return TestPlatform(state, platformId, [&](const CPlatform& platform) {
    const CLayer* layer = platform.FindLayer(id);
    return layer && test(platform, *layer, platform.GetNextLayer(*layer));
  });
}

template <class Test>
bool TestModel(const CVNBState& state, const QUuid& platformId, const QUuid& id, Test test) {
  return TestPlatform(state, platformId, [&](const CPlatform& platform) {
    const CModel* model = platform.FindModel(id);
    return model && test(*model);
  });
}

}  // namespace

CStateHash CPlatform3DSceneQuery::ComputeResultHash(const CVNBState& state) const {
  const CPlatform* p = state.FindPlatform(platform);
  if (!p) return {};
  // Layers and models as a whole, also those that are not shown: the overlay's figures cover them all.
  return ReactiveState::Combine(state.FindAuxiliaryPlatformData(platform), p->GUI.Settings, p->Printer.Properties,
                                p->Layers, p->Models, p->WorkingLayerUUID, p->SelectedModelUUIDs,
                                p->TemporaryLayer.ModelUUIDs, p->Simulation.Status, p->Simulation.CollisionInformation);
}

bool CPlatform3DSceneQuery::HasAuxiliaryDataChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [&](const CPlatform&) {
    const CAuxiliaryPlatformData* data = state.FindAuxiliaryPlatformData(platform);
    return data && data->IsChanged();
  });
}

bool CPlatform3DSceneQuery::HasBuildVolumeChanged(const CVNBState& state) const {
  return TestPlatform(state, platform,
                      [](const CPlatform& p) { return IsInvalidated(p.Printer.Properties, EDerived::BuildVolume); });
}

bool CPlatform3DSceneQuery::HasLayerGeometryChanged(const CVNBState& state, const QUuid& id) const {
  return TestLayer(state, platform, id, [&](const CPlatform&, const CLayer& layer, const CLayer* next) {
    return HaveSolidsChanged(layer) || HaveColumnsChanged(next) || (next ? next->UUID.Get() : QUuid()) != nextLayer;
  });
}

bool CPlatform3DSceneQuery::HasLayerContentChanged(const CVNBState& state, const QUuid& id) const {
  return TestLayer(state, platform, id, [](const CPlatform& p, const CLayer& layer, const CLayer* next) {
    if (layer.ModelUUIDs.IsChanged() || HaveSolidsChanged(layer) || HaveColumnsChanged(next)) return true;
    if (layer.Properties.IsChanged() || (next && next->Properties.IsChanged())) return true;  // thickness and gap
    return std::ranges::any_of(layer.ModelUUIDs.Get(), [&](const QUuid& modelId) {
      const CModel* model = p.FindModel(modelId);
      return model && IsAnyChanged(model->Properties, model->Triangulation, model->Transformation);
    });
  });
}

bool CPlatform3DSceneQuery::HasModelGeometryChanged(const CVNBState& state, const QUuid& id) const {
  return TestModel(state, platform, id,
                   [](const CModel& model) { return IsAnyChanged(model.Triangulation, model.SupportsTriangulation); });
}

bool CPlatform3DSceneQuery::HasModelTransformationChanged(const CVNBState& state, const QUuid& id) const {
  return TestModel(state, platform, id, [](const CModel& model) { return model.Transformation.IsChanged(); });
}

bool CPlatform3DSceneQuery::HasInfoChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [](const CPlatform& p) {
    return IsAnyChanged(p.Layers, p.TemporaryLayer.ModelUUIDs, p.Printer.Properties, p.Simulation.Status,
                        p.WorkingLayerUUID) ||
           std::ranges::any_of(p.Models, [](const CModel& model) {
             return IsAnyChanged(model.Properties, model.Triangulation, model.Transformation, model.Supports);
           });
  });
}

bool CPlatform3DSceneQuery::HasCollisionInformationChanged(const CVNBState& state) const {
  return TestPlatform(state, platform,
                      [](const CPlatform& p) { return p.Simulation.CollisionInformation.IsChanged(); });
}

bool CPlatform3DSceneQuery::HasGuiSettingsChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [](const CPlatform& p) { return p.GUI.Settings.IsChanged(); });
}

bool CPlatform3DSceneQuery::HasWorkingLayerChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [](const CPlatform& p) { return p.WorkingLayerUUID.IsChanged(); });
}

bool CPlatform3DSceneQuery::HasShownModelsChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [](const CPlatform& p) {
    const CLayer* layer = p.GetWorkingLayer();
    return IsAnyChanged(p.WorkingLayerUUID, p.TemporaryLayer.ModelUUIDs) || (layer && layer->ModelUUIDs.IsChanged());
  });
}

bool CPlatform3DSceneQuery::HasSelectionChanged(const CVNBState& state) const {
  return TestPlatform(state, platform, [](const CPlatform& p) { return p.SelectedModelUUIDs.IsChanged(); });
}
