#include "builder/state/Platform.h"

#include <QFileInfo>

#include "builder/geometry/PrintGeometry.h"
#include "builder/schemas/FileReferences.h"
#include "builder/state/NamedElements.h"
#include "foundation/base/Text.h"

CPlatform::CPlatform(CStateClass* owner) : CStateClass(owner) { TemporaryLayer.Name = "Unlayered Models"; }

// --- Finding ---

const CModel* CPlatform::FindModel(const QUuid& uuid) const { return Models.Find(&CModel::UUID, uuid); }
CModel* CPlatform::FindModel(const QUuid& uuid) { return Models.Find(&CModel::UUID, uuid); }

const CLayer* CPlatform::FindLayer(const QUuid& uuid) const { return Layers.Find(&CLayer::UUID, uuid); }
CLayer* CPlatform::FindLayer(const QUuid& uuid) { return Layers.Find(&CLayer::UUID, uuid); }

const CLayer* CPlatform::FindLayerOrTemporaryLayer(const QUuid& uuid) const {
  return TemporaryLayer.UUID == uuid ? &TemporaryLayer : FindLayer(uuid);
}
CLayer* CPlatform::FindLayerOrTemporaryLayer(const QUuid& uuid) {
  return TemporaryLayer.UUID == uuid ? &TemporaryLayer : FindLayer(uuid);
}

const CLayer* CPlatform::GetNextLayer(const CLayer& layer) const {
  const size_t next = GetLayerIndex(layer.UUID) + 1;
  return next < Layers.size() ? &Layers[next] : nullptr;
}

const CLayer* CPlatform::GetPreviousLayer(const CLayer& layer) const {
  const size_t index = GetLayerIndex(layer.UUID);
  return index > 0 ? &Layers[index - 1] : nullptr;
}

std::vector<const CModel*> CPlatform::GetSelectedModels() const {
  std::vector<const CModel*> selected;
  for (const CModel& model : Models) {
    if (SelectedModelUUIDs->contains(model.UUID)) selected.push_back(&model);
  }
  return selected;
}

size_t CPlatform::GetLayerIndex(const QUuid& uuid) const {
  const CLayer* layer = FindLayer(uuid);
  return layer ? Layers.GetIndex(layer) : 0;
}

QUuid CPlatform::GetLayerUUID(int index) const {
  return index >= 0 && static_cast<size_t>(index) < Layers.size() ? Layers[index].UUID.Get() : QUuid();
}

bool CPlatform::IsFileMoved(const CModel& model) const {
  const auto printed = PrintedModels->find(model.UUID);
  return printed != PrintedModels->end() && !printed->second.isEmpty();
}

std::vector<const CModel*> CPlatform::FindModelsByFilePath(const QString& path) const {
  std::vector<const CModel*> found;
  for (const CModel& model : Models) {
    if (model.FilePath == path && !IsFileMoved(model)) found.push_back(&model);
  }
  return found;
}

QStringList CPlatform::GetModelPresetNames() const { return Printer.ModelPresets.GetNames() << GetCustomPresetName(); }

// --- Models ---

CPlatform::SModelResult CPlatform::AddModel(const QString& externalId, EModelSide side, const QString& name,
                                            const QString& filePath, const QString& presetName) {
  if (!FindModelsByFilePath(filePath).empty()) return {"Model already exists on platform."};
  QString message;
  std::unique_ptr<CModel> model = MakeModel(externalId, side, name, filePath, presetName, message);
  if (!model || !model->LoadTriangulation(message)) return {message};
  return {"Successfully added.", &AddModel(std::move(model))};
}

std::unique_ptr<CModel> CPlatform::MakeModel(const QString& externalId, EModelSide side, const QString& name,
                                             const QString& filePath, const QString& presetName,
                                             QString& message) const {
  const CModelPreset* preset = Printer.FindModelPreset(presetName);
  if (!preset) preset = Printer.FindModelPreset(GetDefaultPresetName());
  if (!preset) {
    message = "No default preset found.";
    return nullptr;
  }
  auto model = std::make_unique<CModel>();
  model->ExternalID = externalId;
  model->Side = side;
  model->Name = name;
  model->FilePath = filePath;
  model->Preset = presetName;
  model->Properties = preset->Properties;
  return model;
}

CModel& CPlatform::AddModel(std::unique_ptr<CModel> model) {
  model->LayerUUID = TemporaryLayer.UUID.Get();
  TemporaryLayer.AddModelUUID(model->UUID);
  SelectedModelUUIDs.Modify().insert(model->UUID);
  return Models.Append(std::move(model));
}

CPlatform::SModelResult CPlatform::CloneModel(const QUuid& uuid) {
  const CModel* source = std::as_const(*this).FindModel(uuid);
  if (!source) return {"Model does not exist on platform."};
  auto clone = ReactiveState::Clone(*source);
  clone->UUID = QUuid::createUuid();
  clone->LinkedModelUUIDs = std::set<QUuid>();
  if (PrintedModels->contains(uuid)) PrintedModels.Modify()[clone->UUID] = PrintedModels->at(uuid);
  return {"Successfully cloned.", &AddModel(std::move(clone))};
}

void CPlatform::RemoveModel(const QUuid& uuid) {
  const CModel* model = std::as_const(*this).FindModel(uuid);
  if (!model) return;
  const QUuid id = uuid;  // the caller's may be the model's own
  if (CLayer* layer = FindLayerOrTemporaryLayer(model->LayerUUID)) layer->RemoveModelUUID(id);
  UnlinkModel(id);
  SelectModel(id, false);
  Models.Remove(Models.GetIndex(model));
}

void CPlatform::MoveModelToLayer(const QUuid& modelId, const QUuid& layerId) {
  CModel* model = FindModel(modelId);
  CLayer* target = FindLayerOrTemporaryLayer(layerId);
  if (!model || !target || model->LayerUUID == layerId) return;
  if (CLayer* source = FindLayerOrTemporaryLayer(model->LayerUUID)) source->RemoveModelUUID(model->UUID);
  target->AddModelUUID(model->UUID);
  model->LayerUUID = target->UUID.Get();
}

bool CPlatform::ApplyModelPreset(const QUuid& modelId, const QString& presetName) {
  const CModelPreset* preset = std::as_const(Printer).FindModelPreset(presetName);
  CModel* model = FindModel(modelId);
  if (!preset || !model) return false;
  model->Properties = preset->Properties;
  model->Preset = preset->Name.Get();
  return true;
}

void CPlatform::UpdateModelPresetName(const QUuid& modelId, const QString& preferredName) {
  CModel* model = FindModel(modelId);
  if (!model) return;
  const CStateHash properties = model->Properties.ComputeHash();
  const auto matches = [&](const CModelPreset* preset) {
    return preset && preset->Properties.ComputeHash() == properties;
  };
  const CPrinter& printer = Printer;
  if (matches(printer.FindModelPreset(model->Preset))) return;
  if (matches(printer.FindModelPreset(preferredName))) {
    model->Preset = preferredName;
    return;
  }
  for (const CModelPreset& preset : printer.ModelPresets) {
    if (!matches(&preset)) continue;
    model->Preset = preset.Name.Get();
    return;
  }
  model->Preset = GetCustomPresetName();
}

void CPlatform::LinkModels(const std::set<QUuid>& models, bool link) {
  for (const QUuid& uuid : models) UnlinkModel(uuid);
  if (!link) return;
  std::set<QUuid> group;
  for (const QUuid& uuid : models) {
    if (std::as_const(*this).FindModel(uuid)) group.insert(uuid);
  }
  for (const QUuid& uuid : group) {
    std::set<QUuid> others = group;
    others.erase(uuid);
    FindModel(uuid)->LinkedModelUUIDs = std::move(others);
  }
}

void CPlatform::UnlinkModel(const QUuid& uuid) {
  CModel* model = FindModel(uuid);
  if (!model || model->LinkedModelUUIDs->empty()) return;
  for (const QUuid& partner : model->LinkedModelUUIDs.Get()) {
    if (CModel* other = FindModel(partner)) other->LinkedModelUUIDs.Modify().erase(model->UUID);
  }
  model->LinkedModelUUIDs = std::set<QUuid>();
}

// --- Selection ---

void CPlatform::SelectAllModels(bool select) {
  std::set<QUuid> selection;
  if (select) {
    for (const CModel& model : std::as_const(Models)) selection.insert(model.UUID);
  }
  SelectedModelUUIDs = std::move(selection);
}

void CPlatform::SelectModel(const QUuid& uuid, bool select) {
  if (SelectedModelUUIDs->contains(uuid) == select) return;
  if (select) {
    SelectedModelUUIDs.Modify().insert(uuid);
  } else {
    SelectedModelUUIDs.Modify().erase(uuid);
  }
}

void CPlatform::AddModelsWithSameFilePath(std::set<QUuid>& models) const {
  std::set<QString> paths;
  for (const QUuid& uuid : models) {
    if (const CModel* model = FindModel(uuid)) paths.insert(model->FilePath);
  }
  for (const CModel& model : Models) {
    if (paths.contains(model.FilePath)) models.insert(model.UUID);
  }
}

void CPlatform::AddLinkedModels(std::set<QUuid>& models) const {
  std::set<QUuid> linked;
  for (const QUuid& uuid : models) {
    if (const CModel* model = FindModel(uuid))
      linked.insert(model->LinkedModelUUIDs->begin(), model->LinkedModelUUIDs->end());
  }
  models.merge(linked);
}

std::set<QUuid> CPlatform::GetModelsWithSelectedExternalIDs() const {
  std::set<QString> ids;
  for (const QUuid& uuid : SelectedModelUUIDs.Get()) {
    if (const CModel* model = FindModel(uuid)) ids.insert(model->ExternalID);
  }
  ids.erase(QString());  // models without an id do not belong together
  std::set<QUuid> found;
  for (const CModel& model : Models) {
    if (ids.contains(model.ExternalID) && !SelectedModelUUIDs->contains(model.UUID)) found.insert(model.UUID);
  }
  return found;
}

std::set<QUuid> CPlatform::GetUncompletedModelUUIDs() const {
  std::set<QUuid> uncompleted = TemporaryLayer.ModelUUIDs;
  if (const CLayer* layer = GetWorkingLayer()) {
    for (const QUuid& uuid : layer->ModelUUIDs.Get()) {
      const CModel* model = FindModel(uuid);
      if (model && !model->IsFinished()) uncompleted.insert(uuid);
    }
  }
  return uncompleted;
}

bool CPlatform::AreAllModelsFinished() const {
  return TemporaryLayer.ModelUUIDs->empty() && std::ranges::all_of(Models, &CModel::IsFinished);
}

// --- Layers ---

CLayer& CPlatform::AddLayer(size_t index) {
  index = std::min(index, Layers.size());
  CLayer& layer = Layers.Insert(index);
  layer.SetProperties(index == 0 ? Printer.BaseLayerProperties.Get() : Printer.MultiLayerProperties.Get());
  RenumberLayers();
  if (Layers.size() == 1) SetWorkingLayer(layer.UUID);
  return layer;
}

void CPlatform::RemoveLayer(const QUuid& uuid) {
  const CLayer* layer = std::as_const(*this).FindLayer(uuid);
  if (!layer) return;
  const size_t index = Layers.GetIndex(layer);
  const std::set<QUuid> models = layer->ModelUUIDs;
  for (const QUuid& model : models) MoveModelToLayer(model, TemporaryLayer.UUID);
  if (Layers.size() > 1) Layers.Remove(index);
  RenumberLayers();
  SetWorkingLayer(Layers[std::min(index, Layers.size() - 1)].UUID);
}

void CPlatform::SetWorkingLayer(const QUuid& uuid) {
  if (!std::as_const(*this).FindLayer(uuid)) return;
  WorkingLayerUUID = uuid;
  std::erase_if(SelectedModelUUIDs.Modify(), [&](const QUuid& selected) {
    const CModel* model = std::as_const(*this).FindModel(selected);
    return !model || (model->LayerUUID != WorkingLayerUUID && model->LayerUUID != TemporaryLayer.UUID);
  });
}

void CPlatform::RenumberLayers() {
  for (size_t i = 0; i < Layers.size(); ++i) {
    const QString name = i == 0 ? "Base Layer" : Text("Layer %d", i);
    if (Layers[i].Name != name) Layers[i].Name = name;
  }
}

bool CPlatform::CanCropBaseplate() const {
  const CLayer* layer = GetWorkingLayer();
  return Layers.size() == 1 && layer && !layer->ModelUUIDs->empty();
}

bool CPlatform::CanUncropBaseplate() const {
  const CLayer* layer = GetWorkingLayer();
  return Layers.size() == 1 && layer && layer->IsBaseplateCropped();
}

// --- The platform itself ---

bool CPlatform::SetName(const QString& name) {
  if (!ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) return false;
  Name = name;
  return true;
}

void CPlatform::SetPrinter(const CPrinter& printer) {
  Printer = printer;
  for (size_t i = 0; i < Layers.size(); ++i) {
    Layers[i].SetProperties(i == 0 ? printer.BaseLayerProperties.Get() : printer.MultiLayerProperties.Get());
  }
}

float CPlatform::GetTotalVolume() const {
  float volume = 0;
  for (const CLayer& layer : Layers) volume += layer.GetVolume();
  for (const CModel& model : Models) volume += model.GetVolume();
  return volume;
}

void CPlatform::TransformToPrinterCoordinates(Geometry::CTriangulation& mesh, const CbMatrix4Rf& placement) const {
  Geometry::Transform(mesh, placement * GetShiftToPrinterCoordinates());
}

CbMatrix4Rf CPlatform::GetShiftToPrinterCoordinates() const {
  namespace Keys = VNB::PrinterProperties::Export;
  const bool isCentre = Printer.Properties->Get(Keys::PositionOfOrigin) == Keys::PositionOfOriginOptions::Center;
  return Geometry::GetShiftToPrinterCoordinates(
      Printer.GetBuildVolume(), isCentre ? Geometry::EOriginPosition::Centre : Geometry::EOriginPosition::Corner);
}

QStringList CPlatform::GetMissingFiles() const {
  namespace Keys = VNB::LayerProperties::Baseplate;
  QStringList missing;
  const auto addIfMissing = [&](EFileFolder folder, const QString& reference) {
    QString path = ResolveFileReference(folder, reference);
    if (path.isEmpty()) path = reference;  // its folder is not set
    if (!IsFileChosen(reference)) path.clear();
    if (!missing.contains(path)) missing << path;
  };
  for (const CLayer& layer : Layers) {
    if (layer.IsBaseplateFileMissing()) addIfMissing(EFileFolder::Baseplates, layer.Properties->Get(Keys::File));
  }
  Geometry::CTriangulation ignored;
  if (!Printer.LoadReferenceBlock(ignored))
    addIfMissing(EFileFolder::ReferenceBlocks,
                 Printer.ReferenceBlockProperties->Get(VNB::ReferenceBlockProperties::Object::File));
  return missing;
}

CStateHash CPlatform::getDocumentHash() const {
  return ReactiveState::Combine(Name, TemporaryLayer, Layers, WorkingLayerUUID, Models, SelectedModelUUIDs,
                                PrintedModels, Printer, Material);
}

bool CPlatform::IsModified() const { return getDocumentHash() != savedHash_; }

void CPlatform::MarkSaved() { savedHash_ = getDocumentHash(); }
