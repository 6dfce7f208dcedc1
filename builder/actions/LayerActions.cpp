#include "builder/actions/LayerActions.h"

#include "builder/actions/Describe.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/VNBState.h"

QString CAddLayerAction::Describe() const { return Text("platform='%s' index=%d", platform, index); }

void CAddLayerAction::Execute(CVNBState& state) const {
  CPlatform* p = state.FindPlatform(platform);
  if (!p) return;
  CPlatformComputer(*p).UncropBaseplate();
  p->AddLayer(static_cast<size_t>(std::max(index, 0)));
  ReportMissingFiles(*p);
}

QString CRemoveLayerAction::Describe() const { return Text("platform='%s' uuid='%s'", platform, layer); }

void CRemoveLayerAction::Execute(CVNBState& state) const {
  if (CPlatform* p = state.FindPlatform(platform)) p->RemoveLayer(layer);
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
  if (properties.HasValue(VNB::LayerProperties::Baseplate::Thickness)) {
    CPlatformComputer(*p).AssignModelsToLayers(std::set<QUuid>(l->ModelUUIDs));
  }
  if (!isFileLoaded) ReportMissingFiles(*p);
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
