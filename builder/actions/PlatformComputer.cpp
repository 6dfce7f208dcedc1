#include "builder/actions/PlatformComputer.h"

#include <tbb/parallel_for.h>

#include <cmath>
#include <utility>

#include "builder/geometry/Nesting.h"
#include "builder/geometry/Orientation.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"

using namespace Geometry;

namespace {

/// The given models that exist, in the platform's order: ids are random, results must not be.
std::vector<CModel*> FindModels(CPlatform& platform, const std::set<QUuid>& ids) {
  std::vector<CModel*> models;
  for (CModel& model : platform.Models)
    if (ids.contains(model.UUID)) models.push_back(&model);
  return models;
}

/// Computes something for each model, side by side; the models are only read.
template <class F>
auto ComputeAll(const std::vector<CModel*>& models, F&& compute) {
  std::vector<decltype(compute(std::as_const(*models[0])))> results(models.size());
  tbb::parallel_for(size_t(0), models.size(), [&](size_t i) { results[i] = compute(std::as_const(*models[i])); });
  return results;
}

EOrientationStrategy GetStrategy(const CModel& model) {
  namespace Keys = VNB::ModelProperties::Orientation;
  namespace Options = Keys::StrategyOptions;
  const QString name = model.Properties->Get(Keys::Strategy);
  for (const auto& [option, strategy] : {std::pair{Options::None, EOrientationStrategy::None},
                                         {Options::MinimumTorque, EOrientationStrategy::MinimumTorque},
                                         {Options::MinimumArea, EOrientationStrategy::MinimumArea},
                                         {Options::MinimumUndercut, EOrientationStrategy::MinimumUndercut},
                                         {Options::Search, EOrientationStrategy::Search},
                                         {Options::SearchMaximumTilt30, EOrientationStrategy::SearchMaximumTilt30}})
    if (name == option) return strategy;
  return EOrientationStrategy::Original;
}

void SetRotation(CModel& model, const CbMatrix4Rf& rotation) {
  model.InitialTransformation.Modify().SetRotation(rotation);
  model.Transformation.Modify().SetRotation(rotation);
}

void SetHeight(CStateAtom<KvTransformation>& transformation, float z) {
  CbVector3f translation = transformation->GetTranslation();
  if (translation.z == z) return;
  translation.z = z;
  transformation.Modify().SetTranslation(translation);
}

/// What lifts the model, as it is turned, to the height that its properties ask for on a layer.
float ComputeLift(const CPlatform& platform, const CLayer& layer, const CModel& model, const KvBoundingBox3D& box) {
  namespace Keys = VNB::ModelProperties::Orientation;
  const QString plane = model.Properties->Get(Keys::ReferencePlane);
  float height = model.Properties->Get(Keys::VerticalOffset);
  if (plane == Keys::ReferencePlaneOptions::TopOfBaseplate) height += layer.GetBaseplateThickness();
  if (plane == Keys::ReferencePlaneOptions::CenterOfBuildVolume) height += platform.Printer.GetBuildVolume().height / 2;
  return height - box.GetMin().z;
}

/// The build volume that is left for a layer's models. Taller ones would lift the layers above out of the printer.
SBuildVolume GetVolumeAbove(const CPlatform& platform, const CLayer& layer) {
  const CPlatformTriangulator triangulator(platform);
  SBuildVolume volume = platform.Printer.GetBuildVolume();
  const float height = volume.height;
  volume.height -= triangulator.GetHeightBelowLayer(layer.UUID);
  if (platform.GetNextLayer(layer)) {
    const float spare = std::max(0.0f, height - triangulator.GetTotalHeight());
    volume.height = std::min(volume.height, triangulator.GetTopOfContents(layer) + spare);
  }
  return volume;
}

/// However it is turned on the platform. Supports for it would be thousands, and take minutes.
bool IsTooLong(const SBuildVolume& volume, const CModel& model) {
  const CbVector3f size = model.GetInitialBoundingBox().GetSize();
  return std::max(size.x, size.y) > std::hypot(volume.width, volume.depth);
}

bool IsInside(const SBuildVolume& volume, const CModel& model, float lift) {
  const KvBoundingBox3D box = model.GetBoundingBox();
  if (!box.IsValid() || box.GetMax().z + lift > volume.height + 1e-3f) return false;
  const auto isAbove = [&](float x, float y) { return volume.IsAboveArea(x, y); };
  const CbVector3f min = box.GetMin(), max = box.GetMax();
  if (isAbove(min.x, min.y) && isAbove(min.x, max.y) && isAbove(max.x, min.y) && isAbove(max.x, max.y)) return true;
  if (volume.contour == EContour::Rectangle) return false;
  const CbMatrix4Rf pose = model.Transformation->GetMatrix();
  return std::ranges::all_of(model.Triangulation->GetPositions(), [&](const CbVector3f& position) {
    const CbVector3f p = pose.TransformPoint(position);
    return isAbove(p.x, p.y);
  });
}

bool ReachesOverArea(const SBuildVolume& volume, const CModel& model) {
  const KvBoundingBox3D box = model.GetBoundingBox();
  return box.Intersects(KvBoundingBox3D{{0, 0, box.GetMin().z}, {volume.width, volume.depth, box.GetMax().z}});
}

/// Whether they have the same shape on any layer, supports and label included.
bool AreClones(const CModel& a, const CModel& b) {
  const auto hashShape = [](const CModel& model) {
    return Combine(model.InitialTransformation, model.Supports, model.Properties, model.ExternalID);
  };
  return &*a.Triangulation == &*b.Triangulation && hashShape(a) == hashShape(b);
}

struct SOriginals {
  std::vector<CModel*> models;  ///< without the clones of earlier ones
  std::vector<size_t> places;   ///< for each of the given models: of its original among them
};

SOriginals FindOriginals(const std::vector<CModel*>& models) {
  SOriginals originals;
  for (CModel* model : models) {
    const auto found =
        std::ranges::find_if(originals.models, [&](const CModel* other) { return AreClones(*model, *other); });
    originals.places.push_back(size_t(found - originals.models.begin()));
    if (found == originals.models.end()) originals.models.push_back(model);
  }
  return originals;
}

/// What is no model and keeps the nested ones away.
std::vector<CTriangulation> MakeObstacles(const CPlatform& platform, const CLayer& layer, const std::set<QUuid>& nested,
                                          float height) {
  const CPlatformTriangulator triangulator(platform);
  std::vector<CTriangulation> solids{*layer.ReferenceBlockTriangulation};
  CTriangulation label;
  if (layer.Properties->Get(VNB::LayerProperties::Label::BlockNesting) &&
      triangulator.ComputeLabel(layer.UUID, label) && !label.IsEmpty()) {
    const KvBoundingBox3D box = ComputeBoundingBox(label);
    solids.push_back(MakeVolume({.width = box.GetWidth(), .depth = box.GetHeight(), .height = height}));
    Transform(solids.back(), CbMatrix4Rf::CreateTranslation({box.GetMin().x, box.GetMin().y, 0}));
  }
  // One by one: a piece is only compared with those near it.
  if (const CLayer* next = platform.GetNextLayer(layer))
    for (const SColumns::SColumn& column : triangulator.PlaceColumns(*next, nested).columns)
      solids.push_back(MakeColumnShafts({{column}}, height));
  return solids;
}

}  // namespace

void CPlatformComputer::AssignModelsToLayers(const std::set<QUuid>& ids) {
  CLayer* working = platform_.GetWorkingLayer();
  for (CModel* model : FindModels(platform_, ids)) {
    // A model that stands on another layer than the working one keeps it.
    CLayer* layer = platform_.FindLayer(model->LayerUUID);
    if (!layer) layer = working;
    if (layer) {
      const float lift = ComputeLift(platform_, *layer, *model, model->GetBoundingBox());
      if (!IsInside(GetVolumeAbove(platform_, *layer), *model, lift)) layer = nullptr;
    }
    CLayer& target = layer ? *layer : platform_.TemporaryLayer;
    SetHeight(model->Transformation, model->Transformation->GetTranslation().z +
                                         ComputeLift(platform_, target, *model, model->GetBoundingBox()));
    SetHeight(model->InitialTransformation, model->InitialTransformation->GetTranslation().z +
                                                ComputeLift(platform_, target, *model, model->GetInitialBoundingBox()));
    platform_.MoveModelToLayer(model->UUID, target.UUID);
    if (target.IsBaseplateCropped()) target.CroppedBaseplateTriangulation.Clear();
  }
}

void CPlatformComputer::RefitLayers() {
  // From the bottom up: a layer comes down when tall models below it leave.
  for (const CLayer& layer : std::as_const(platform_.Layers)) {
    std::set<QUuid> models = layer.ModelUUIDs;
    AssignModelsToLayers(models);
    std::erase_if(models, [&](const QUuid& id) { return layer.ModelUUIDs->contains(id); });
    ArrangeModelsNextToPlatform(models);
  }
}

void CPlatformComputer::ChangePrinter(const CPrinter& printer) {
  const SBuildVolume before = platform_.Printer.GetBuildVolume(), volume = printer.GetBuildVolume();
  const std::set<QUuid> unlayered = platform_.TemporaryLayer.ModelUUIDs;
  platform_.SetPrinter(printer);
  RefitLayers();
  AssignModelsToLayers(unlayered);

  std::set<QUuid> inTheWay, unsupported;
  for (const CModel* model : FindModels(platform_, unlayered)) {
    const bool isUnlayered = model->LayerUUID == platform_.TemporaryLayer.UUID;
    if (isUnlayered && ReachesOverArea(volume, *model)) inTheWay.insert(model->UUID);
    if (IsTooLong(before, *model) && !IsTooLong(volume, *model) && model->Supports->empty())
      unsupported.insert(model->UUID);
  }
  ArrangeModelsNextToPlatform(inTheWay);
  PlaceSupports(unsupported);
}

void CPlatformComputer::OrientModels(const std::set<QUuid>& ids) {
  const std::vector<CModel*> models = FindModels(platform_, ids);
  const auto rotations = ComputeAll(models, [](const CModel& model) {
    const float thickness = model.Properties->Get(VNB::ModelProperties::Supports::ThicknessAtBaseplate);
    return ComputeOrientation(*model.Triangulation, {GetStrategy(model), thickness});
  });
  for (size_t i = 0; i < models.size(); ++i) SetRotation(*models[i], rotations[i]);
  AssignModelsToLayers(ids);
}

void CPlatformComputer::PlaceSupports(const std::set<QUuid>& ids) {
  AssignModelsToLayers(ids);
  const std::vector<CModel*> models = FindModels(platform_, ids);
  auto supports = ComputeAll(models, [this](const CModel& model) {
    if (IsTooLong(platform_.Printer.GetBuildVolume(), model)) return std::vector<CModel::SSupport>();
    const CLayer& layer = *std::as_const(platform_).FindLayerOrTemporaryLayer(model.LayerUUID);
    return Geometry::PlaceSupports(*model.Triangulation, *model.GetSpatialIndex(),
                                   model.InitialTransformation->GetMatrix(),
                                   CPlatformTriangulator(platform_).GetSupportOptions(model, layer));
  });
  for (size_t i = 0; i < models.size(); ++i) models[i]->Supports = std::move(supports[i]);
}

void CPlatformComputer::SetModelsRotation(const std::set<QUuid>& ids, const CbMatrix4Rf& rotation) {
  for (CModel* model : FindModels(platform_, ids)) SetRotation(*model, rotation);
  PlaceSupports(ids);
}

void CPlatformComputer::SetModelsTranslation(const std::set<QUuid>& ids, CbVector3f translation) {
  for (CModel* model : FindModels(platform_, ids)) model->Transformation.Modify().SetTranslation(translation);
  AssignModelsToLayers(ids);
}

void CPlatformComputer::AddVerticalOffset(const std::set<QUuid>& ids, float offset) {
  constexpr auto& c_key = VNB::ModelProperties::Orientation::VerticalOffset;
  for (CModel* model : FindModels(platform_, ids)) {
    vns::KvPropletData change;
    change.Set(c_key, model->Properties->Get(c_key) + offset);
    model->Properties.SetValues(change);  // within its limits
  }
  AssignModelsToLayers(ids);
}

void CPlatformComputer::SetModelsTransformation(const std::set<QUuid>& ids, const KvTransformation& transformation) {
  constexpr float c_tolerance = 1e-4f;
  std::set<QUuid> moved;
  for (CModel* model : FindModels(platform_, ids)) {
    if (model->Transformation->IsEqualTol(transformation, c_tolerance)) continue;
    model->Transformation = transformation;
    moved.insert(model->UUID);
  }
  AssignModelsToLayers(moved);
}

void CPlatformComputer::ArrangeModelsNextToPlatform(const std::set<QUuid>& ids) {
  const std::vector<CModel*> models = FindModels(platform_, ids);
  std::vector<KvBoundingBox3D> boxes, standing;
  for (const CModel* model : models) boxes.push_back(model->GetInitialBoundingBox());
  for (const QUuid& id : platform_.TemporaryLayer.ModelUUIDs.Get())
    if (const CModel* model = ids.contains(id) ? nullptr : platform_.FindModel(id))
      standing.push_back(model->GetBoundingBox());
  const auto shifts = ArrangeNextToPlatform(boxes, standing, platform_.Printer.GetBuildVolume());
  for (size_t i = 0; i < models.size(); ++i) {
    const CbMatrix4Rf pose = models[i]->InitialTransformation->GetMatrix();
    models[i]->Transformation = KvTransformation(pose * CbMatrix4Rf::CreateTranslation(shifts[i]));
  }
  AssignModelsToLayers(ids);
}

void CPlatformComputer::NestModelsOntoPlatform(const std::set<QUuid>& ids, const std::function<bool(double)>& goOn) {
  if (const CLayer* layer = std::as_const(platform_).GetWorkingLayer()) nest(ids, *layer, goOn);
}

void CPlatformComputer::NestLayerAgain(const QUuid& id) {
  if (const CLayer* layer = std::as_const(platform_).FindLayer(id))
    nest(std::set<QUuid>(layer->ModelUUIDs.Get()), *layer);
}

void CPlatformComputer::nest(const std::set<QUuid>& ids, const CLayer& layer, const std::function<bool(double)>& goOn) {
  const std::vector<CModel*> models = FindModels(platform_, ids);
  if (models.empty()) return;
  if (layer.IsBaseplateCropped()) UncropBaseplate();  // the label returns to its place
  const CPlatformTriangulator triangulator(platform_);

  // As they will stand on the layer, with the supports that they will have there.
  struct SStanding {
    CbMatrix4Rf pose;
    CTriangulation supports;
  };
  const SOriginals originals = FindOriginals(models);
  const auto standingOriginals = ComputeAll(originals.models, [&](const CModel& model) {
    const float lift = ComputeLift(platform_, layer, model, model.GetInitialBoundingBox());
    const CbMatrix4Rf pose = model.InitialTransformation->GetMatrix() * CbMatrix4Rf::CreateTranslation({0, 0, lift});
    return SStanding{pose, triangulator.ComputeSupportGeometry(model, pose, layer)};
  });
  std::vector<SNestingPiece> pieces;
  for (size_t i = 0; i < models.size(); ++i) {
    const SStanding& standing = standingOriginals[originals.places[i]];
    pieces.push_back({&*models[i]->Triangulation, &standing.supports, standing.pose,
                      GetStrategy(*models[i]) != EOrientationStrategy::None});
  }

  // What stays where it is.
  const SBuildVolume volume = GetVolumeAbove(platform_, layer);
  std::vector<SNestingPiece> obstacles;
  for (const CModel& model : platform_.Models)
    if (layer.ModelUUIDs->contains(model.UUID) && !ids.contains(model.UUID))
      obstacles.push_back({&*model.Triangulation, &*model.SupportsTriangulation, model.Transformation->GetMatrix()});
  const std::vector<CTriangulation> solids = MakeObstacles(platform_, layer, ids, volume.height);
  for (const CTriangulation& solid : solids) obstacles.push_back({&solid, nullptr, {}});

  const vns::KvPropletData& properties = layer.Properties;
  namespace Keys = VNB::LayerProperties::Nesting;
  bool isCancelled = false;
  const auto askWhetherToGoOn = [&](double fraction) {
    isCancelled = goOn && !goOn(fraction);
    return !isCancelled;
  };
  const auto places = NestPieces(pieces, obstacles, volume,
                                 {.minimumDistance = properties.Get(Keys::MinimumDistance),
                                  .fromCentre = properties.Get(Keys::Strategy) == Keys::StrategyOptions::Center,
                                  .goOn = askWhetherToGoOn});
  if (isCancelled) return;
  std::set<QUuid> placed, unplaced;
  for (size_t i = 0; i < models.size(); ++i) {
    (places[i] ? placed : unplaced).insert(models[i]->UUID);
    if (places[i]) models[i]->Transformation = KvTransformation(pieces[i].pose * *places[i]);
  }
  for (const QUuid& id : placed) platform_.MoveModelToLayer(id, layer.UUID);
  AssignModelsToLayers(placed);
  ArrangeModelsNextToPlatform(unplaced);
}

void CPlatformComputer::CropBaseplate() {
  CLayer* layer = platform_.GetWorkingLayer();
  if (!layer) return;
  layer->CroppedBaseplateTriangulation.Clear();
  if (platform_.Layers.size() != 1 || layer->ModelUUIDs->empty()) return;
  const CPlatformTriangulator triangulator(platform_);
  CTriangulation baseplate, label;
  if (!triangulator.ComputeBaseplate(layer->UUID, baseplate) || baseplate.IsEmpty()) return;
  triangulator.ComputeLabel(layer->UUID, label);
  KvBoundingBox3D models;
  for (const QUuid& id : layer->ModelUUIDs.Get())
    if (const CModel* model = platform_.FindModel(id)) models.Extend(model->GetBoundingBox());
  const float distance = layer->Properties->Get(VNB::LayerProperties::Nesting::MinimumDistance);
  CTriangulation cropped = Geometry::CropBaseplate(baseplate, models, 2 * distance, ComputeBoundingBox(label),
                                                   platform_.Printer.GetBuildVolume());
  IdentifyNormalSets(cropped);
  layer->CroppedBaseplateTriangulation.Adopt(std::move(cropped));
}

void CPlatformComputer::UncropBaseplate() {
  if (CLayer* layer = platform_.GetWorkingLayer()) layer->CroppedBaseplateTriangulation.Clear();
}
