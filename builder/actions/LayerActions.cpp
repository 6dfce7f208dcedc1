#include "builder/actions/LayerActions.h"

#include <algorithm>

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/Invalidation.h"
#include "builder/state/PlatformTriangulator.h"
#include "builder/state/VNBState.h"

namespace {

/// On a full layer the columns of the next one find no room, and would be printed through the models.
void OfferRoomForColumns(CPlatform& platform, const CLayer& layer) {
  const CLayer* below = std::as_const(platform).GetPreviousLayer(layer);
  if (!below || below->ModelUUIDs->empty()) return;
  const auto countBlocked = [&](const std::set<QUuid>& withoutModels) {
    return std::ranges::count(CPlatformTriangulator(platform).PlaceColumns(layer, withoutModels).columns, true,
                              &Geometry::SColumns::SColumn::isBlocked);
  };
  if (countBlocked({}) <= countBlocked(below->ModelUUIDs)) return;
  const QString text = Text(
      "The columns of '%s' pass through models of '%s'.\n\nNest these models again, around the columns? "
      "Those that no longer fit are placed next to the platform.",
      layer.Name, below->Name);
  if (Operator().Ask(EIcon::Warning, "VNBuilder", text, {EAnswer::Yes, EAnswer::No}) != EAnswer::Yes) return;
  Operator().RunBusy("Nest models", [&](CProgress&) {
    CPlatformComputer(platform).MakeRoomForColumns(layer.UUID);
    platform.BringUpToDate();
  });
}

}  // namespace

QString CAddLayerAction::Describe() const { return Text("platform='%s' index=%d", platform, index); }

void CAddLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CPlatformComputer(*p).UncropBaseplate();
  const CLayer& layer = p->AddLayer(static_cast<size_t>(std::max(index, 0)));
  ReportMissingFiles(*p);
  OfferRoomForColumns(*p, layer);
}

QString CRemoveLayerAction::Describe() const { return Text("platform='%s' uuid='%s'", platform, layer); }

void CRemoveLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p || !std::as_const(*p).FindLayer(layer)) return;
  const size_t index = p->GetLayerIndex(layer);
  p->RemoveLayer(layer);
  if (index < p->Layers.size()) OfferRoomForColumns(*p, p->Layers[index]);  // it has come down onto another one
}

QString CSelectLayerAction::Describe() const { return Text("platform='%s' index='%d'", platform, index); }

void CSelectLayerAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->SetWorkingLayer(p->GetLayerUUID(index));
}

QString CChangePropertiesOfLayerAction::Describe() const {
  return Text("platform='%s' uuid='%s'", platform, layer) + DescribeValues(properties);
}

void CChangePropertiesOfLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  CLayer* l = p ? p->FindLayer(layer) : nullptr;
  if (!l) return;
  const bool isFileLoaded = l->SetProperties(properties);
  if (Invalidates(properties, EDerived::ModelHeights)) {
    CPlatformComputer(*p).AssignModelsToLayers(std::set<QUuid>(l->ModelUUIDs));
  }
  if (!isFileLoaded) ReportMissingFiles(*p);
  if (Invalidates(properties, EDerived::ColumnPlaces)) OfferRoomForColumns(*p, *l);
}

QString CCropBaseplateAction::Describe() const {
  return Text("platform='%s' mode=%s", platform, crop ? "Crop" : "Uncrop");
}

void CCropBaseplateAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CPlatformComputer computer(*p);
  crop ? computer.CropBaseplate() : computer.UncropBaseplate();
}
