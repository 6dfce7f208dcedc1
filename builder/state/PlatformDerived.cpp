#include <tbb/parallel_for_each.h>

#include <functional>

#include "builder/state/Invalidation.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"

using namespace ReactiveState;

namespace {

/// Finds the meshes whose inputs have changed, and computes them side by side.
class CDerivation {
 public:
  explicit CDerivation(CPlatform& platform)
      : platform_(platform),
        triangulator_(platform),
        volume_(HashInputs(platform.Printer.Properties, EDerived::BuildVolume)) {}

  void CheckCrop(size_t index);
  void CheckLayer(size_t index);
  void CheckColumns(size_t index);
  void CheckSupports(CModel& model);
  /// What cannot be computed is empty.
  void Compute();

  bool HasWritten() const { return hasWritten_; }

 private:
  using Operation = bool (CPlatformTriangulator::*)(const QUuid&, Geometry::CTriangulation&) const;
  struct SOutdated {
    CDerivedMesh* mesh;
    CStateHash inputs;
    std::function<bool(Geometry::CTriangulation&)> compute;
    Geometry::CTriangulation result;
  };

  void check(CDerivedMesh& mesh, const CStateHash& inputs, std::function<bool(Geometry::CTriangulation&)> compute) {
    if (!mesh.IsComputedFrom(inputs)) outdated_.push_back({&mesh, inputs, std::move(compute), {}});
  }
  void check(CDerivedMesh& mesh, const CStateHash& inputs, Operation operation, const QUuid& id) {
    check(mesh, inputs, [=, this](auto& result) { return (triangulator_.*operation)(id, result); });
  }
  CStateHash hashModelsBelow(size_t index) const;

  CPlatform& platform_;
  const CPlatformTriangulator triangulator_;
  CStateHash volume_;
  std::vector<SOutdated> outdated_;
  bool hasWritten_ = false;
};

/// A crop lasts until anything else changes that concerns the layer.
void CDerivation::CheckCrop(size_t index) {
  CLayer& layer = platform_.Layers[index];
  if (!layer.IsBaseplateCropped()) return;
  const CStateHash concerns = Combine(platform_.Name, volume_, platform_.Printer.ReferenceBlockProperties,
                                      layer.Properties, layer.InitialBaseplateTriangulation, hashModelsBelow(index));
  if (layer.CroppedBaseplateTriangulation.IsComputedFrom(concerns)) return;
  layer.CroppedBaseplateTriangulation.Clear();
  hasWritten_ = true;
}

void CDerivation::CheckLayer(size_t index) {
  CLayer& layer = platform_.Layers[index];
  const vns::KvPropletData& properties = layer.Properties;
  check(layer.BaseplateTriangulation,
        Combine(volume_, layer.InitialBaseplateTriangulation, layer.CroppedBaseplateTriangulation,
                HashInputs(properties, EDerived::Baseplate)),
        &CPlatformTriangulator::ComputeBaseplate, layer.UUID);
  check(layer.LabelTriangulation,
        Combine(volume_, platform_.Name, layer.CroppedBaseplateTriangulation, HashInputs(properties, EDerived::Label)),
        &CPlatformTriangulator::ComputeLabel, layer.UUID);
  check(layer.ReferenceBlockTriangulation, Combine(volume_, platform_.Printer.ReferenceBlockProperties, index == 0),
        &CPlatformTriangulator::ComputeReferenceBlock, layer.UUID);
}

/// Columns reach from the ground of the layer below to their own layer, around everything that stands there. So those
/// meshes come first.
void CDerivation::CheckColumns(size_t index) {
  CLayer& layer = platform_.Layers[index];
  CStateHash inputs;  // of the base layer, which has none
  if (index > 0) {
    const CLayer& below = platform_.Layers[index - 1];
    inputs = Combine(volume_, triangulator_.HasOpenings(below), below.Properties, below.BaseplateTriangulation,
                     below.LabelTriangulation, below.ReferenceBlockTriangulation, hashModelsBelow(index),
                     HashInputs(layer.Properties, EDerived::Columns));
  }
  check(layer.ColumnShaftsTriangulation, inputs, &CPlatformTriangulator::ComputeColumnShafts, layer.UUID);
  check(layer.ColumnArchesTriangulation, inputs, &CPlatformTriangulator::ComputeColumnArches, layer.UUID);
}

void CDerivation::CheckSupports(CModel& model) {
  const CLayer* layer = std::as_const(platform_).FindLayerOrTemporaryLayer(model.LayerUUID);
  if (!layer) return;
  check(model.SupportsTriangulation,
        Combine(volume_, HashInputs(layer->Properties, EDerived::SupportMesh), triangulator_.HasOpenings(*layer),
                layer->IsBaseplatePerforated(), model.ExternalID, HashInputs(model.Properties, EDerived::SupportMesh),
                model.Triangulation, model.InitialTransformation, model.Supports),
        [this, id = QUuid(model.UUID)](auto& result) { return triangulator_.ComputeSupportGeometry(id, result); });
}

void CDerivation::Compute() {
  tbb::parallel_for_each(outdated_, [](SOutdated& outdated) {
    if (!outdated.compute(outdated.result)) outdated.result.Reset();
  });
  for (SOutdated& outdated : outdated_) outdated.mesh->SetComputed(std::move(outdated.result), outdated.inputs);
  hasWritten_ |= !outdated_.empty();
  outdated_.clear();
}

CStateHash CDerivation::hashModelsBelow(size_t index) const {
  CStateHash hash;
  if (index == 0) return hash;
  for (const QUuid& uuid : platform_.Layers[index - 1].ModelUUIDs.Get()) {
    const CModel* model = std::as_const(platform_).FindModel(uuid);
    if (model) hash.Combine(Combine(model->Triangulation, model->Transformation, model->SupportsTriangulation));
  }
  return hash;
}

}  // namespace

bool CPlatform::UpdateDerived() {
  CDerivation derivation(*this);
  for (size_t i = 0; i < Layers.size(); ++i) {
    derivation.CheckCrop(i);
    derivation.CheckLayer(i);
  }
  for (CModel& model : Models) derivation.CheckSupports(model);
  derivation.Compute();
  for (const CModel& model : std::as_const(Models)) model.ForgetSpatialIndex();
  for (size_t i = 0; i < Layers.size(); ++i) derivation.CheckColumns(i);
  derivation.Compute();
  return derivation.HasWritten();
}
