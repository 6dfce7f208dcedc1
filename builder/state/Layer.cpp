#include "builder/state/Layer.h"

#include "builder/geometry/ModelFile.h"
#include "builder/schemas/FileReferences.h"
#include "builder/state/Invalidation.h"
#include "builder/state/Records.h"
#include "builder/state/StoredGeometry.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace Keys = VNB::LayerProperties::Baseplate;

void CLayer::AddModelUUID(const QUuid& model) {
  if (!ModelUUIDs->contains(model)) ModelUUIDs.Modify().insert(model);
}

void CLayer::RemoveModelUUID(const QUuid& model) {
  if (ModelUUIDs->contains(model)) ModelUUIDs.Modify().erase(model);
}

bool CLayer::IsBaseplateFileMissing() const {
  return Properties->Get(Keys::Type) == Keys::TypeOptions::File && InitialBaseplateTriangulation->IsEmpty();
}

float CLayer::GetBaseplateThickness() const {
  const bool hasNone = Properties->Get(Keys::Type) == Keys::TypeOptions::None || IsBaseplateFileMissing();
  return hasNone ? 0 : Properties->Get(Keys::Thickness);
}

bool CLayer::SetProperties(const vns::KvPropletData& properties) {
  Properties.SetValues(properties);
  return !Invalidates(properties, EDerived::BaseplateFile) || ReloadBaseplate();
}

bool CLayer::ReloadBaseplate() {
  InitialBaseplateTriangulation.Clear();
  BaseplateTriangulation.Clear();
  CroppedBaseplateTriangulation.Clear();
  if (Properties->Get(Keys::Type) != Keys::TypeOptions::File) return true;

  Geometry::CTriangulation mesh;
  const QString path = ResolveBaseplateFilePath(Properties->Get(Keys::File));
  if (!LoadModelFileDefault(path, mesh).success || !IsWithinReach(mesh)) return false;
  InitialBaseplateTriangulation = std::move(mesh);
  return true;
}

KvBoundingBox3D CLayer::GetReferenceBlockBoundingBox() const {
  return referenceBlockBox_.Get(ReferenceBlockTriangulation.ComputeHash(),
                                [&] { return Geometry::ComputeBoundingBox(*ReferenceBlockTriangulation); });
}

float CLayer::GetVolume() const {
  const CDerivedMesh* const meshes[] = {&BaseplateTriangulation, &LabelTriangulation, &ReferenceBlockTriangulation,
                                        &ColumnShaftsTriangulation, &ColumnArchesTriangulation};
  CStateHash hash;
  for (const CDerivedMesh* mesh : meshes) hash.Combine(mesh->ComputeHash());
  return volume_.Get(hash, [&] {
    float volume = 0;
    for (const CDerivedMesh* mesh : meshes) volume += mesh->ComputeVolume();
    return volume;
  });
}

void CLayer::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  stream.Write(UUID.Get());
  stream.Write(Name.Get());
  stream.Write(Properties.Get());
  stream.Write(*InitialBaseplateTriangulation);
  stream.Write(*BaseplateTriangulation);
  stream.Write(*CroppedBaseplateTriangulation);
  stream.Write(*LabelTriangulation);
  stream.Write(*ReferenceBlockTriangulation);
  stream.Write(*ColumnShaftsTriangulation);
  stream.Write(*ColumnArchesTriangulation);
  stream.Write(ModelUUIDs.Get());
}

void CLayer::Read(CbStreamReadBinary& stream) {
  using Geometry::CTriangulation;
  const uint32_t version = stream.ReadAndCompareVersion(2);
  UUID = stream.Read<QUuid>();
  Name = stream.Read<QString>();
  ReadProperties(stream, Properties);

  auto initialBaseplate = ReadMesh(stream);
  if (version >= 2) BaseplateTriangulation.Adopt(ReadMesh(stream));
  auto croppedBaseplate = version >= 1 ? ReadMesh(stream) : CTriangulation();
  if (version >= 2) {
    LabelTriangulation.Adopt(ReadMesh(stream));
    ReadOrDropMesh(stream, ReferenceBlockTriangulation);
    ReadOrDropMesh(stream, ColumnShaftsTriangulation);
    ReadOrDropMesh(stream, ColumnArchesTriangulation);
  } else {
    Geometry::IdentifyNormalSets(initialBaseplate);
    Geometry::IdentifyNormalSets(croppedBaseplate);
  }
  InitialBaseplateTriangulation = std::move(initialBaseplate);
  CroppedBaseplateTriangulation.Adopt(std::move(croppedBaseplate));
  ModelUUIDs.Modify().merge(stream.Read<std::set<QUuid>>());
}
