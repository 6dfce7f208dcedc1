#include <array>
#include <cstring>

#include "builder/state/Platform.h"
#include "builder/state/Records.h"
#include "builder/state/StoredGeometry.h"
#include "foundation/base/DeflateDevice.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace {

constexpr std::array<char, 16> c_signature = {"VNB:PLATFORM"};  // filled up with zeros

}  // namespace

void CPlatform::WriteFile(QIODevice& file) const {
  CbStreamWriteBinary(file).WriteBuffer(c_signature.data(), c_signature.size());
  CbDeflateDevice deflate(file);
  CbStreamWriteBinary stream(deflate);
  stream.WriteVersion(3);
  stream.Write(UUID.Get());
  stream.Write(Name.Get());
  TemporaryLayer.Write(stream);
  WriteElements(stream, Layers);
  stream.Write(WorkingLayerUUID.Get());
  WriteElements(stream, Models);
  stream.Write(SelectedModelUUIDs.Get());
  Printer.Write(stream);
  Material.Write(stream);
  stream.Write(static_cast<uint32_t>(PrintedModels->size()));
  for (const auto& [model, movedTo] : PrintedModels.Get()) {
    stream.Write(model);
    stream.Write(movedTo);
  }
  deflate.close();
}

void CPlatform::ReadFile(QIODevice& file) {
  std::array<char, 16> signature;
  CbStreamReadBinary(file).ReadBuffer(signature.data(), signature.size());
  if (signature != c_signature) throw CbException("This is no platform document.");

  CbInflateDevice inflate(file);
  CbStreamReadBinary stream(inflate);
  const uint32_t version = stream.ReadAndCompareVersion(3);
  stream.Read<QUuid>();  // this one got its own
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
  // Earlier programs wrote no list. Most of their documents that are opened again are printed.
  const bool hasList = !inflate.peek(1).isEmpty();
  for (uint32_t count = hasList ? stream.Read<uint32_t>() : 0; count > 0; --count) {
    const auto model = stream.Read<QUuid>();
    PrintedModels.Modify()[model] = stream.Read<QString>();
  }
  inflate.VerifyEnd();

  repairReferences();
  if (!hasList) {
    for (const CModel& model : std::as_const(Models)) PrintedModels.Modify()[model.UUID];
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
