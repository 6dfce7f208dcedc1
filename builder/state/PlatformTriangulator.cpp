#include "builder/state/PlatformTriangulator.h"

#include <tbb/parallel_for.h>

#include <utility>

#include "builder/geometry/PrintGeometry.h"
#include "builder/state/Platform.h"

using namespace Geometry;

namespace {

template <class T>
T FindOption(const QString& value, std::initializer_list<std::pair<QLatin1String, T>> options, T otherwise) {
  for (const auto& [name, option] : options)
    if (value == name) return option;
  return otherwise;
}

}  // namespace

bool CPlatformTriangulator::TriangulateBuildVolume(CTriangulation& mesh) const {
  mesh = MakeVolume(platform_.Printer.GetBuildVolume());
  return true;
}

bool CPlatformTriangulator::TriangulateLayerVolume(const QUuid& id, CTriangulation& mesh) const {
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  SBuildVolume volume = platform_.Printer.GetBuildVolume();
  if (volume.contour == EContour::Rectangle) volume.height = GetLayerHeight(*layer);
  mesh = MakeVolume(volume);
  return true;
}

bool CPlatformTriangulator::ComputeBaseplate(const QUuid& id, CTriangulation& mesh) const {
  namespace Keys = VNB::LayerProperties::Baseplate;
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  mesh = {};
  if (layer->IsBaseplateCropped()) {
    mesh = *layer->CroppedBaseplateTriangulation;
    return true;
  }
  const SBuildVolume volume = platform_.Printer.GetBuildVolume();
  const QString type = layer->Properties->Get(Keys::Type);
  const float thickness = layer->Properties->Get(Keys::Thickness);
  if (type == Keys::TypeOptions::Solid) mesh = MakeBaseplate(volume, thickness);
  if (type == Keys::TypeOptions::File) {
    if (layer->InitialBaseplateTriangulation->IsEmpty()) return false;
    mesh = FitBaseplate(*layer->InitialBaseplateTriangulation, volume, thickness);
  }
  IdentifyNormalSets(mesh);
  return true;
}

bool CPlatformTriangulator::ComputeLabel(const QUuid& id, CTriangulation& mesh) const {
  namespace Keys = VNB::LayerProperties::Label;
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  mesh = {};
  if (layer->Properties->Get(Keys::Type) == Keys::TypeOptions::None) return true;
  mesh = MakeLabel(platform_.Name, layer->Properties->Get(Keys::FontSize), platform_.Printer.GetBuildVolume(),
                   layer->Properties->Get(VNB::LayerProperties::Baseplate::Thickness));
  if (layer->IsBaseplateCropped())
    MoveLabelOntoPlate(mesh, ComputeBoundingBox(*layer->CroppedBaseplateTriangulation),
                       platform_.Printer.GetBuildVolume());
  IdentifyNormalSets(mesh);
  return true;
}

bool CPlatformTriangulator::ComputeReferenceBlock(const QUuid& id, CTriangulation& mesh) const {
  namespace Keys = VNB::ReferenceBlockProperties::Placement;
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  mesh = {};
  const vns::KvPropletData& properties = platform_.Printer.ReferenceBlockProperties;
  if (properties.Get(Keys::Layer) == Keys::LayerOptions::Base && platform_.GetLayerIndex(id) > 0) return true;
  CTriangulation file;
  if (!platform_.Printer.LoadReferenceBlock(file)) return false;
  if (file.IsEmpty()) return true;
  mesh = PlaceReferenceBlock(
      file, platform_.Printer.GetBuildVolume(),
      {properties.Get(Keys::Offset::X), properties.Get(Keys::Offset::Y), properties.Get(Keys::Offset::Z)},
      {properties.Get(Keys::Scale::X), properties.Get(Keys::Scale::Y), properties.Get(Keys::Scale::Z)});
  IdentifyNormalSets(mesh);
  return true;
}

SColumns CPlatformTriangulator::PlaceColumns(const CLayer& layer, const std::set<QUuid>& withoutModels) const {
  namespace Keys = VNB::LayerProperties::Columns;
  const CLayer* below = platform_.GetPreviousLayer(layer);
  if (!below) return {};
  struct SObstacle {
    const CTriangulation* mesh;
    CbMatrix4Rf pose;
  };
  std::vector<SObstacle> obstacles{{&*below->ReferenceBlockTriangulation, {}}, {&*below->LabelTriangulation, {}}};
  for (const QUuid& id : below->ModelUUIDs.Get()) {
    const CModel* model = withoutModels.contains(id) ? nullptr : platform_.FindModel(id);
    if (!model) continue;
    const CbMatrix4Rf pose = model->Transformation->GetMatrix();
    obstacles.push_back({&*model->Triangulation, pose});
    obstacles.push_back({&*model->SupportsTriangulation, pose});
  }
  std::vector<CShadow> shadows(obstacles.size());
  tbb::parallel_for(size_t(0), obstacles.size(),
                    [&](size_t i) { shadows[i] = {*obstacles[i].mesh, obstacles[i].pose}; });
  const vns::KvPropletData& properties = layer.Properties;
  return Geometry::PlaceColumns({.countAlongWidth = properties.Get(Keys::CountAlongWidth),
                                 .countAlongDepth = properties.Get(Keys::CountAlongDepth),
                                 .addColumnsInBetween = properties.Get(Keys::AddColumnsInBetween),
                                 .thickness = properties.Get(Keys::Thickness),
                                 .cornerThickness = properties.Get(Keys::CornerThickness)},
                                platform_.Printer.GetBuildVolume(), shadows);
}

bool CPlatformTriangulator::ComputeColumnShafts(const QUuid& id, CTriangulation& mesh) const {
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  mesh = {};
  if (const CLayer* below = platform_.GetPreviousLayer(*layer))
    mesh = MakeColumnShafts(PlaceColumns(*layer), GetLayerHeight(*below));
  IdentifyNormalSets(mesh);
  return true;
}

bool CPlatformTriangulator::ComputeColumnArches(const QUuid& id, CTriangulation& mesh) const {
  const CLayer* layer = platform_.FindLayer(id);
  if (!layer) return false;
  mesh = {};
  const CLayer* below = platform_.GetPreviousLayer(*layer);
  if (!below) return true;
  const SColumns columns = PlaceColumns(*layer);
  mesh = MakeColumnArches(columns, layer->Properties->Get(VNB::LayerProperties::Columns::ArchHeight),
                          GetLayerHeight(*below));
  // Not with the shafts, which push models away: ties run between the feet of their pillars.
  if (HasOpenings(*below))
    Append(mesh, MakeColumnTies(columns, below->GetBaseplateThickness(),
                                below->Properties->Get(VNB::LayerProperties::Columns::ArchHeight)));
  IdentifyNormalSets(mesh);
  return true;
}

bool CPlatformTriangulator::HasOpenings(const CLayer& layer) const {
  namespace Keys = VNB::LayerProperties::Baseplate;
  return platform_.GetPreviousLayer(layer) && layer.Properties->Get(Keys::Type) != Keys::TypeOptions::Solid;
}

SSupportOptions CPlatformTriangulator::GetSupportOptions(const CModel& model, const CLayer& layer) const {
  namespace Keys = VNB::ModelProperties::Supports;
  const vns::KvPropletData& properties = model.Properties;
  SSupportOptions options;
  options.type = FindOption(properties.Get(Keys::Type),
                            {{Keys::TypeOptions::CrossPillar, ESupportType::CrossPillar},
                             {Keys::TypeOptions::CrossPillarWithSphere, ESupportType::CrossPillarWithSphere},
                             {Keys::TypeOptions::SlopedCrossPillar, ESupportType::SlopedCrossPillar}},
                            ESupportType::None);
  options.connectors = FindOption(properties.Get(Keys::Connectors),
                                  {{Keys::ConnectorsOptions::MinimumSpanningTree, EConnectors::MinimumSpanningTree},
                                   {Keys::ConnectorsOptions::DiagonalStruts, EConnectors::DiagonalStruts},
                                   {Keys::ConnectorsOptions::Walls, EConnectors::Walls}},
                                  EConnectors::None);
  options.intersectionResolution =
      FindOption(properties.Get(Keys::IntersectionResolution),
                 {{Keys::IntersectionResolutionOptions::RemoveIntersectingPillars,
                   EIntersectionResolution::RemoveIntersectingPillars},
                  {Keys::IntersectionResolutionOptions::RemoveAllPillars, EIntersectionResolution::RemoveAllPillars}},
                 EIntersectionResolution::None);
  options.thicknessAtModel = properties.Get(Keys::ThicknessAtModel);
  options.thicknessAtBaseplate = properties.Get(Keys::ThicknessAtBaseplate);
  options.thicknessOfConnectors = properties.Get(Keys::ThicknessOfConnectors);
  options.penetrationDepth = properties.Get(Keys::PenetrationDepth);
  options.minimumDistance = properties.Get(Keys::MinimumDistance);
  options.maximumSupportedHeight = properties.Get(Keys::MaximumSupportedHeight);
  options.addWithinCavity = properties.Get(Keys::AddWithinCavity);
  options.baseplateThickness = layer.Properties->Get(VNB::LayerProperties::Baseplate::Thickness);
  options.hasOpenings = HasOpenings(layer);
  return options;
}

QString CPlatformTriangulator::GetLabelText(const CModel& model) {
  namespace Keys = VNB::ModelProperties::Label;
  const int count = FindOption(model.Properties->Get(Keys::Type),
                               {{Keys::TypeOptions::LastTwoDigits, 2},
                                {Keys::TypeOptions::LastThreeDigits, 3},
                                {Keys::TypeOptions::LastFourDigits, 4}},
                               0);
  QString digits;
  for (QChar c : model.ExternalID.Get())
    if (c.isDigit()) digits += c;
  return digits.right(count);
}

CTriangulation CPlatformTriangulator::ComputeSupportGeometry(const CModel& model, const CbMatrix4Rf& pose,
                                                             const CLayer& layer) const {
  if (model.Triangulation->IsEmpty()) return {};
  const auto index = model.GetSpatialIndex();
  CTriangulation mesh = BuildSupports(*index, pose, model.Supports, GetSupportOptions(model, layer));
  if (mesh.IsEmpty() && layer.IsBaseplatePerforated())
    mesh = MakePad(*model.Triangulation, pose, layer.GetBaseplateThickness());
  Append(mesh, MakeModelLabel(*model.Triangulation, *index, pose, model.Supports, GetLabelText(model)));
  IdentifyNormalSets(mesh);
  return mesh;
}

bool CPlatformTriangulator::ComputeSupportGeometry(const QUuid& id, CTriangulation& mesh, bool placed) const {
  const CModel* model = platform_.FindModel(id);
  const CLayer* layer = model ? platform_.FindLayerOrTemporaryLayer(model->LayerUUID) : nullptr;
  if (!layer) return false;
  mesh = ComputeSupportGeometry(*model, model->InitialTransformation->GetMatrix(), *layer);
  if (placed) Transform(mesh, model->Transformation->GetMatrix());
  return true;
}

bool CPlatformTriangulator::ComputePrintGeometry(CTriangulation& print, CTriangulation* separate) const {
  CombinePrintGeometry(GetPrintParts(), print, separate);
  return true;
}

std::vector<SPrintPart> CPlatformTriangulator::GetPrintParts() const {
  std::vector<SPrintPart> parts;
  float ground = 0;
  for (const CLayer& layer : platform_.Layers) {
    const CbMatrix4Rf lift = CbMatrix4Rf::CreateTranslation({0, 0, ground});
    const auto add = [&](const CTriangulation& mesh, const CbMatrix4Rf& pose, bool isSeparate) {
      if (!mesh.IsEmpty()) parts.push_back({&mesh, pose * lift, isSeparate});
    };
    add(*layer.BaseplateTriangulation, {}, true);
    add(*layer.LabelTriangulation, {}, true);
    add(*layer.ReferenceBlockTriangulation, {}, true);
    if (const CLayer* next = platform_.GetNextLayer(layer)) {
      add(*next->ColumnShaftsTriangulation, {}, true);
      add(*next->ColumnArchesTriangulation, {}, true);
    }
    // In the order in which they were added, not by their random ids.
    for (const CModel& model : platform_.Models) {
      if (!layer.ModelUUIDs->contains(model.UUID)) continue;
      const CbMatrix4Rf pose = model.Transformation->GetMatrix();
      add(*model.Triangulation, pose, false);
      add(*model.SupportsTriangulation, pose, true);
    }
    ground += GetLayerHeight(layer);
  }
  return parts;
}

float CPlatformTriangulator::GetTopOfContents(const CLayer& layer) const {
  float top = layer.Properties->Get(VNB::LayerProperties::Baseplate::Thickness);
  if (layer.Properties->Get(VNB::LayerProperties::Label::Type) != VNB::LayerProperties::Label::TypeOptions::None)
    top += c_labelHeight;
  const auto reach = [&](const KvBoundingBox3D& box) {
    if (box.IsValid()) top = std::max(top, box.GetMax().z);
  };
  reach(layer.GetReferenceBlockBoundingBox());
  for (const QUuid& id : layer.ModelUUIDs.Get())
    if (const CModel* model = platform_.FindModel(id)) reach(model->GetBoundingBox());
  return top;
}

float CPlatformTriangulator::GetLayerHeight(const CLayer& layer) const {
  namespace Keys = VNB::LayerProperties::Columns;
  const CLayer* next = platform_.GetNextLayer(layer);
  return GetTopOfContents(layer) +
         (next ? next->Properties->Get(Keys::GapHeight) + next->Properties->Get(Keys::ArchHeight) : 0);
}

float CPlatformTriangulator::GetHeightBelowLayer(const QUuid& id) const {
  float height = 0;
  for (const CLayer& layer : platform_.Layers) {
    if (layer.UUID == id) break;
    height += GetLayerHeight(layer);
  }
  return height;
}

float CPlatformTriangulator::GetTotalHeight() const { return GetHeightBelowLayer({}); }
