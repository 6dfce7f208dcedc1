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
bool AreColumnsBlocked(const CPlatform& platform, const CLayer& layer) {
  const CLayer* next = platform.GetNextLayer(layer);
  if (!next || layer.ModelUUIDs->empty()) return false;
  const auto countBlocked = [&](const std::set<QUuid>& withoutModels) {
    return std::ranges::count(CPlatformTriangulator(platform).PlaceColumns(*next, withoutModels).columns, true,
                              &Geometry::SColumns::SColumn::isBlocked);
  };
  return countBlocked({}) > countBlocked(layer.ModelUUIDs);
}

/// @param problem the question's first sentence
/// @param obstacle what the models are to make room for
void OfferNesting(CPlatform& platform, const CLayer& layer, const QString& problem, const char* obstacle) {
  const QString text =
      Text("%s\n\nNest these models again, around the %s? Those that no longer fit are placed next to the platform.",
           problem, obstacle);
  if (Operator().Ask(EIcon::Warning, "VNBuilder", text, {EAnswer::Yes, EAnswer::No}) != EAnswer::Yes) return;
  Operator().RunBusy("Nest models", [&](CProgress&) {
    CPlatformComputer(platform).NestLayerAgain(layer.UUID);
    platform.BringUpToDate();
  });
}

/// For the columns that carry the layer. False when there was nothing to ask.
bool OfferRoomForColumns(CPlatform& platform, const CLayer& layer) {
  const CLayer* below = std::as_const(platform).GetPreviousLayer(layer);
  if (!below || !AreColumnsBlocked(platform, *below)) return false;
  OfferNesting(platform, *below, Text("The columns of '%s' pass through models of '%s'.", layer.Name, below->Name),
               "columns");
  return true;
}

}  // namespace

void OfferRoomOnAllLayers(CPlatform& platform) {
  const std::vector<SPrintFault> faults = CheckPlatform(platform);
  for (const CLayer& layer : std::as_const(platform.Layers)) {
    // One question for each layer: nesting it again makes room for both.
    const CLayer* next = std::as_const(platform).GetNextLayer(layer);
    if (next && OfferRoomForColumns(platform, *next)) continue;
    const auto isBlockInModel = [&](const SPrintFault& fault) {
      return fault.kind == SPrintFault::EKind::IntersectsReferenceBlock && fault.layer == layer.UUID;
    };
    if (std::ranges::any_of(faults, isBlockInModel))
      OfferNesting(platform, layer, Text("The reference block passes through models of '%s'.", layer.Name), "block");
  }
}

QString CAddLayerAction::Describe() const { return Text("platform='%s' index=%d", platform, index); }

void CAddLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CPlatformComputer(*p).UncropBaseplate();
  const CLayer& layer = p->AddLayer(static_cast<size_t>(std::max(index, 0)));
  CPlatformComputer(*p).RefitLayers();
  ReportMissingFiles(*p);
  OfferRoomForColumns(*p, layer);
}

QString CRemoveLayerAction::Describe() const { return Text("platform='%s' uuid='%s'", platform, layer); }

void CRemoveLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p || !std::as_const(*p).FindLayer(layer)) return;
  const size_t index = p->GetLayerIndex(layer);
  const std::set<QUuid> models = p->Layers[index].ModelUUIDs;
  p->RemoveLayer(layer);
  CPlatformComputer(*p).ArrangeModelsNextToPlatform(models);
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
  const auto getHeights = [&] {
    return std::pair{l->GetBaseplateThickness(), CPlatformTriangulator(*p).GetTotalHeight()};
  };
  const auto heights = getHeights();
  const bool isFileLoaded = l->SetProperties(properties);
  if (getHeights() != heights) CPlatformComputer(*p).RefitLayers();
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
  if (crop) {
    computer.CropBaseplate();
  } else {
    computer.UncropBaseplate();
  }
}
