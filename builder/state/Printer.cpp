#include "builder/state/Printer.h"

#include "builder/geometry/ModelFile.h"
#include "builder/schemas/FileReferences.h"
#include "builder/state/NamedElements.h"
#include "builder/state/Records.h"

CPrinter::CPrinter(CStateClass* owner) : CStateClass(owner) { GetOrAddModelPreset(GetDefaultPresetName()); }

const CModelPreset* CPrinter::FindModelPreset(const QString& name) const {
  return ModelPresets.Find(&CModelPreset::Name, name);
}
CModelPreset* CPrinter::FindModelPreset(const QString& name) { return ModelPresets.Find(&CModelPreset::Name, name); }

CModelPreset& CPrinter::GetOrAddModelPreset(const QString& name) { return GetOrAddNamed(ModelPresets, name); }

void CPrinter::RemoveModelPreset(const QString& name) { RemoveFirst(ModelPresets, &CModelPreset::Name, name); }

bool CPrinter::SetID(const QString& id) {
  ReactiveState::SetValidation(IDValidation.Modify(), false, {}, id.isEmpty(), "ID is empty.");
  ID = id;
  return true;
}

bool CPrinter::SetName(const QString& name) {
  if (!ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) return false;
  Name = name;
  return true;
}

bool CPrinter::SetDefaultMaterial(const QString& name) {
  if (!ReactiveState::SetValidation(DefaultMaterialValidation.Modify(), name.isEmpty(), "Default material is invalid."))
    return false;
  DefaultMaterial = name;
  return true;
}

Geometry::SBuildVolume CPrinter::GetBuildVolume() const {
  namespace Keys = VNB::PrinterProperties::BuildVolume;
  const bool isEllipse = Properties->Get(Keys::Contour) == Keys::ContourOptions::Ellipse;
  return {.contour = isEllipse ? Geometry::EContour::Ellipse : Geometry::EContour::Rectangle,
          .width = Properties->Get(Keys::Width),
          .depth = Properties->Get(Keys::Depth),
          .height = Properties->Get(Keys::Height)};
}

QString CPrinter::GetReferenceBlockFilePath() const {
  return ResolveReferenceBlockFilePath(ReferenceBlockProperties->Get(VNB::ReferenceBlockProperties::Object::File));
}

bool CPrinter::LoadReferenceBlock(Geometry::CTriangulation& mesh) const {
  namespace Keys = VNB::ReferenceBlockProperties::Object;
  mesh.Reset();
  if (ReferenceBlockProperties->Get(Keys::Type) != Keys::TypeOptions::File) return true;
  return LoadModelFileDefault(GetReferenceBlockFilePath(), mesh).success;
}

void CPrinter::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(3);
  stream.Write(ID.Get());
  stream.Write(Name.Get());
  stream.Write(DefaultMaterial.Get());
  stream.Write(Properties.Get());
  stream.Write(BaseLayerProperties.Get());
  stream.Write(MultiLayerProperties.Get());
  stream.Write(ReferenceBlockProperties.Get());
  WriteElements(stream, ModelPresets);
}

void CPrinter::Read(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(3);
  if (version >= 2) ID = stream.Read<QString>();
  Name = stream.Read<QString>();
  if (version >= 3) DefaultMaterial = stream.Read<QString>();
  ReadProperties(stream, Properties);
  ReadProperties(stream, BaseLayerProperties);
  if (version == 0)
    BaseLayerProperties.Modify().Set(VNB::LayerProperties::Label::Type,
                                     VNB::LayerProperties::Label::TypeOptions::PlatformName);
  ReadProperties(stream, MultiLayerProperties);
  ReadProperties(stream, ReferenceBlockProperties);
  ModelPresets.Clear();
  ReadElements(stream, ModelPresets);
}

void ResetPrinterModelPresets(CPrinter& printer) {
  namespace Keys = VNB::ModelProperties;
  printer.ModelPresets.Clear();
  for (const QString& name : {GetDefaultPresetName(), QString("Casts"), QString("In Ear Monitorings"), QString("ITEs"),
                              QString("Molds"), QString("Noise Protections"), QString("RICs")}) {
    vns::KvPropletData& properties = printer.GetOrAddModelPreset(name).Properties.Modify();
    if (name == "Casts" || name == "Noise Protections") {
      properties.Set(Keys::Orientation::VerticalOffset, 0);
      properties.Set(Keys::Supports::Type, Keys::Supports::TypeOptions::None);
    } else if (name == "Molds") {
      properties.Set(Keys::Orientation::Strategy, Keys::Orientation::StrategyOptions::SearchMaximumTilt30);
    }
  }
}
