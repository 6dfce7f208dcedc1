#include <QFileInfo>
#include <QStorageInfo>
#include <QSysInfo>
#include <algorithm>
#include <array>
#include <cstring>

#include "builder/state/Platform.h"
#include "builder/state/Records.h"
#include "builder/state/StoredGeometry.h"
#include "foundation/base/DeflateDevice.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace {

constexpr std::array<char, 16> c_signature = {"VNB:PLATFORM"};  // filled up with zeros

using CPrintedModels = std::map<QUuid, CPlatform::SPrintedModel>;

// A document holds an id, but a platform gets a new one when it is opened. So the id is free to tell, in a way that
// earlier programs pass over, whether models still wait for their print: then it is made of the computer's name. The
// documents of those programs have a random one and count as printed, as most are that are opened again.

QUuid MakeComputerID() { return QUuid::createUuidV5(QUuid(), QSysInfo::machineHostName()); }

/// Such a folder is the same one on every computer. Its device is named "//server/share" or "server:/share".
bool IsOnNetwork(const QString& folder) {
  const QByteArray device = QStorageInfo(folder).device();
  return device.startsWith("//") || device.contains(":/");
}

/// Whether a model that the document does not list as printed is an order that waits in its folder, as seen from here.
bool IsWaitingHere(const CModel& model, const QUuid& documentID) {
  if (documentID.version() != QUuid::Sha1) return false;
  return documentID == MakeComputerID() || IsOnNetwork(QFileInfo(model.FilePath).path());
}

void WritePrintedModels(CbStreamWriteBinary& stream, const CPrintedModels& models) {
  stream.Write(static_cast<uint32_t>(models.size()));
  for (const auto& [model, printed] : models) {
    stream.Write(model);
    stream.Write(printed.filePath);
    stream.Write(printed.movedTo);
  }
}

CPrintedModels ReadPrintedModels(CbStreamReadBinary& stream) {
  CPrintedModels models;
  for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) {
    CPlatform::SPrintedModel& printed = models[stream.Read<QUuid>()];
    printed.filePath = stream.Read<QString>();
    printed.movedTo = stream.Read<QString>();
    printed.isFromDocument = true;
  }
  return models;
}

}  // namespace

void CPlatform::WriteFile(QIODevice& file) const {
  const auto isPrinted = [this](const CModel& model) { return FindPrintedModel(model.UUID) != nullptr; };
  const auto isMoved = [](const auto& entry) { return !entry.second.movedTo.isEmpty(); };
  const bool isAllPrinted = std::ranges::all_of(Models, isPrinted);
  // Earlier programs refuse version 4, so it is written only where the id cannot tell all.
  const bool needsList =
      std::ranges::any_of(PrintedModels.Get(), isMoved) || (!isAllPrinted && std::ranges::any_of(Models, isPrinted));

  CbStreamWriteBinary(file).WriteBuffer(c_signature.data(), c_signature.size());
  CbDeflateDevice deflate(file);
  CbStreamWriteBinary stream(deflate);
  stream.WriteVersion(needsList ? 4 : 3);
  stream.Write(isAllPrinted ? UUID.Get() : MakeComputerID());
  stream.Write(Name.Get());
  TemporaryLayer.Write(stream);
  WriteElements(stream, Layers);
  stream.Write(WorkingLayerUUID.Get());
  WriteElements(stream, Models);
  stream.Write(SelectedModelUUIDs.Get());
  Printer.Write(stream);
  Material.Write(stream);
  if (needsList) WritePrintedModels(stream, PrintedModels);
  deflate.close();
}

void CPlatform::ReadFile(QIODevice& file) {
  std::array<char, 16> signature;
  CbStreamReadBinary(file).ReadBuffer(signature.data(), signature.size());
  if (signature != c_signature) throw CbException("This is no platform document.");

  CbInflateDevice inflate(file);
  CbStreamReadBinary stream(inflate);
  const uint32_t version = stream.ReadAndCompareVersion(4);
  const QUuid documentID = stream.Read<QUuid>();
  Name = stream.Read<QString>();
  TemporaryLayer.Read(stream);
  ReadElements(stream, Layers);
  namespace Keys = VNB::LayerProperties::Label;
  if (version == 0 && !Layers.empty()) {
    Layers[0].Properties.Modify().Set(Keys::Type, Keys::TypeOptions::PlatformName);
  }
  WorkingLayerUUID = stream.Read<QUuid>();
  ReadElements(stream, Models);
  SelectedModelUUIDs = stream.Read<std::set<QUuid>>();
  if (version <= 1) {
    auto referenceBlock = ReadMesh(stream);
    Geometry::IdentifyNormalSets(referenceBlock);
    for (CLayer& layer : Layers) layer.ReferenceBlockTriangulation.Adopt(referenceBlock);
  }
  Printer.Read(stream);
  if (version >= 3) Material.Read(stream);
  if (version >= 4) PrintedModels = ReadPrintedModels(stream);
  inflate.VerifyEnd();

  repairReferences();
  for (const CModel& model : std::as_const(Models)) {
    if (FindPrintedModel(model.UUID) || IsWaitingHere(model, documentID)) continue;
    PrintedModels.Modify()[model.UUID] = {.filePath = model.FilePath, .isFromDocument = true};
  }
  RenumberLayers();
  if (version <= 1) UpgradeModelPlacement();
}

/// Whatever a document names must exist, and nothing may have two owners.
void CPlatform::repairReferences() {
  std::set<QUuid> layers = {QUuid(), TemporaryLayer.UUID};
  TemporaryLayer.ModelUUIDs = std::set<QUuid>();
  for (CLayer& layer : Layers) {
    if (!layers.insert(layer.UUID).second) layer.UUID = QUuid::createUuid();
    layer.ModelUUIDs = std::set<QUuid>();
  }
  if (Layers.empty()) AddLayer(0);
  if (!FindLayer(WorkingLayerUUID)) WorkingLayerUUID = Layers[0].UUID.Get();

  std::set<QUuid> models = {QUuid()};
  for (CModel& model : Models) {
    if (!models.insert(model.UUID).second) model.UUID = QUuid::createUuid();
    CLayer* layer = FindLayerOrTemporaryLayer(model.LayerUUID);
    if (!layer) layer = &TemporaryLayer;
    model.LayerUUID = layer->UUID.Get();
    layer->AddModelUUID(model.UUID);
  }
  for (CModel& model : Models) {
    std::erase_if(model.LinkedModelUUIDs.Modify(), [&](const QUuid& partner) {
      const CModel* other = std::as_const(*this).FindModel(partner);
      return !other || other == &model || !other->LinkedModelUUIDs->contains(model.UUID);
    });
  }
  std::erase_if(SelectedModelUUIDs.Modify(), [&](const QUuid& uuid) { return !std::as_const(*this).FindModel(uuid); });
}

/// Documents before version 2 kept the models at another height, and the supports in the platform's coordinates.
void CPlatform::UpgradeModelPlacement() {
  namespace Keys = VNB::ModelProperties::Orientation;
  for (CModel& model : Models) {
    const CLayer* layer = std::as_const(*this).FindLayerOrTemporaryLayer(model.LayerUUID);
    float height = model.Properties->Get(Keys::VerticalOffset);
    if (model.Properties->Get(Keys::ReferencePlane) == Keys::ReferencePlaneOptions::TopOfBaseplate) {
      height += layer->Properties->Get(VNB::LayerProperties::Baseplate::Thickness);
    }
    const auto lift = [height](KvTransformation& transformation, const KvBoundingBox3D& box) {
      CbVector3f translation = transformation.GetTranslation();
      translation.z += height - box.GetMin().z;
      transformation.SetTranslation(translation);
    };
    const KvBoundingBox3D initialBox = model.GetInitialBoundingBox(), box = model.GetBoundingBox();
    lift(model.InitialTransformation.Modify(), initialBox);

    const CbMatrix4Rf toModel = model.Transformation->GetMatrix().GetInverse();
    for (CModel::SSupport& support : model.Supports.Modify()) {
      support.position = toModel.TransformPoint(support.position);
      support.direction = toModel.TransformDirection(support.direction);
    }
    lift(model.Transformation.Modify(), box);
  }
}
