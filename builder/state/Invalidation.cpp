#include "builder/state/Invalidation.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "builder/schemas/LayerPropertiesSchema.h"
#include "builder/schemas/ModelPropertiesSchema.h"
#include "builder/schemas/PrinterPropertiesSchema.h"

namespace {

const std::map<QStringView, std::set<EDerived>>& Table() {
  using enum EDerived;
  namespace Printer = VNB::PrinterProperties;
  namespace Layer = VNB::LayerProperties;
  namespace Model = VNB::ModelProperties;
  static const std::map<QStringView, std::set<EDerived>> table{
      {Printer::BuildVolume::Contour, {BuildVolume}},
      {Printer::BuildVolume::Width, {BuildVolume}},
      {Printer::BuildVolume::Depth, {BuildVolume}},
      {Printer::BuildVolume::Height, {BuildVolume}},
      {Printer::Export::SplitComponents, {}},
      {Printer::Export::PositionOfOrigin, {}},

      {Layer::Baseplate::Type, {BaseplateFile, Baseplate, Label, SupportMesh}},
      {Layer::Baseplate::File, {BaseplateFile}},
      {Layer::Baseplate::Thickness, {Baseplate, Label, SupportMesh}},
      {Layer::Label::Type, {Label}},
      {Layer::Label::FontSize, {Label}},
      {Layer::Label::BlockNesting, {}},
      {Layer::Nesting::Strategy, {}},
      {Layer::Nesting::MinimumDistance, {}},
      {Layer::Columns::CountAlongWidth, {ColumnPlaces, Columns}},
      {Layer::Columns::CountAlongDepth, {ColumnPlaces, Columns}},
      {Layer::Columns::AddColumnsInBetween, {ColumnPlaces, Columns}},
      {Layer::Columns::Thickness, {ColumnPlaces, Columns}},
      {Layer::Columns::CornerThickness, {ColumnPlaces, Columns}},
      {Layer::Columns::ArchHeight, {Columns}},
      {Layer::Columns::GapHeight, {Columns}},

      // Every edit of a model also sets its height anew. A new height or thickness leaves the pillars where they are.
      {Model::Orientation::Strategy, {Orientation, SupportPoints}},
      {Model::Orientation::VerticalOffset, {}},
      {Model::Orientation::ReferencePlane, {}},
      {Model::Supports::Type, {SupportPoints, SupportMesh}},
      {Model::Supports::Connectors, {SupportMesh}},
      {Model::Supports::ThicknessAtModel, {SupportMesh}},
      {Model::Supports::ThicknessAtBaseplate, {SupportMesh}},
      {Model::Supports::ThicknessOfConnectors, {SupportMesh}},
      {Model::Supports::PenetrationDepth, {SupportPoints, SupportMesh}},
      {Model::Supports::MinimumDistance, {SupportPoints, SupportMesh}},
      {Model::Supports::MaximumSupportedHeight, {SupportPoints, SupportMesh}},
      {Model::Supports::AddWithinCavity, {SupportPoints, SupportMesh}},
      {Model::Supports::IntersectionResolution, {SupportPoints, SupportMesh}},
      {Model::Label::Type, {SupportMesh}},
  };
  return table;
}

/// The keys among the properties that it depends on.
std::vector<QStringView> FindInputs(const vns::KvPropletData& properties, EDerived derived) {
  std::vector<QStringView> keys;
  for (const auto& [key, invalidated] : Table()) {
    if (invalidated.contains(derived) && properties.HasValue(key)) keys.push_back(key);
  }
  return keys;
}

}  // namespace

bool Invalidates(const vns::KvPropletData& edit, EDerived derived) { return !FindInputs(edit, derived).empty(); }

bool IsInvalidated(const ReactiveState::CStatePropletsCore& properties, EDerived derived) {
  return std::ranges::any_of(FindInputs(properties, derived),
                             [&](QStringView key) { return properties.IsChanged(key); });
}

ReactiveState::CStateHash HashInputs(const vns::KvPropletData& properties, EDerived derived) {
  ReactiveState::CStateHash hash;
  for (const QStringView key : FindInputs(properties, derived)) hash.Combine(HashValue(properties.GetVariant(key)));
  return hash;
}

bool IsInvalidationKnown(QStringView key) { return Table().contains(key); }
