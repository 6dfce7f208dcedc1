#include "builder/state/Model.h"

#include "builder/geometry/ModelFile.h"
#include "builder/state/Records.h"
#include "builder/state/StoredGeometry.h"
#include "foundation/base/Text.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/SpatialIndex.h"

ReactiveState::CStateHash Geometry::HashValue(const SSupportPoint& support) {
  return ReactiveState::Combine(support.position, support.direction, support.onModel);
}

KvBoundingBox3D CModel::GetBoundingBox() const {
  return box_.Get({Triangulation.ComputeHash(), Transformation.ComputeHash()},
                  [&] { return Geometry::ComputeBoundingBox(*Triangulation, Transformation->GetMatrix()); });
}

KvBoundingBox3D CModel::GetInitialBoundingBox() const {
  return initialBox_.Get({Triangulation.ComputeHash(), InitialTransformation.ComputeHash()}, [&] {
    return Geometry::ComputeBoundingBox(*Triangulation, InitialTransformation->GetMatrix());
  });
}

std::shared_ptr<const Geometry::CSpatialIndex> CModel::GetSpatialIndex() const {
  return spatialIndex_.Get(Triangulation.ComputeHash(),
                           [&] { return std::make_shared<const Geometry::CSpatialIndex>(*Triangulation); });
}

float CModel::GetVolume() const {
  return volume_.Get({Triangulation.ComputeHash(), SupportsTriangulation.ComputeHash()},
                     [&] { return Triangulation.ComputeVolume() + SupportsTriangulation.ComputeVolume(); });
}

SModelShape CModel::GetShape() const {
  return shape_.Get(Triangulation.ComputeHash(), [&] { return SModelShape::Measure(*Triangulation); });
}

bool CModel::IsFinished() const {
  namespace Keys = VNB::ModelProperties::Supports;
  return Properties->Get(Keys::Type) == Keys::TypeOptions::None || !Supports->empty();
}

QString CModel::GetStatusText(bool unlayered) const {
  const QString text = !unlayered ? "Completed" : IsFinished() ? "Finished" : "Unfinished";
  return LinkedModelUUIDs->empty() ? text : text + ", Linked";
}

QUuid CModel::GetLinkGroupUUID() const {
  return LinkedModelUUIDs->empty() ? UUID : std::min(UUID.Get(), *LinkedModelUUIDs->begin());
}

bool CModel::LoadTriangulation(QString& message) {
  Geometry::CTriangulation mesh;
  const SModelFileResult result =
      LoadModelFile({.repair = true, .identifyNormalSets = true, .centre = true}, FilePath, mesh);
  message = result.message;
  if (!result.success) return false;
  Triangulation = std::move(mesh);
  return true;
}

void CModel::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(6);
  stream.Write(UUID.Get());
  stream.Write(ExternalID.Get());
  stream.Write(static_cast<uint32_t>(Side.Get()));
  stream.Write(Name.Get());
  stream.Write(FilePath.Get());
  stream.Write(Preset.Get());
  stream.Write(LayerUUID.Get());
  stream.Write(LinkedModelUUIDs.Get());
  stream.Write(Properties.Get());
  stream.Write(*Triangulation);
  WritePose(stream, Transformation);
  WritePose(stream, InitialTransformation);
  stream.Write(static_cast<uint32_t>(Supports->size()));
  for (const SSupport& support : Supports.Get()) {
    stream.Write(support.position);
    stream.Write(support.direction);
    stream.Write(support.onModel);
  }
  stream.Write(*SupportsTriangulation);
}

void CModel::Read(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(6);
  UUID = stream.Read<QUuid>();
  ExternalID = stream.Read<QString>();
  const uint32_t side = version >= 5 ? stream.Read<uint32_t>() : 0;
  Side = side <= static_cast<uint32_t>(EModelSide::Right) ? static_cast<EModelSide>(side) : EModelSide::Unknown;
  Name = stream.Read<QString>();
  FilePath = stream.Read<QString>();
  Preset = stream.Read<QString>();
  LayerUUID = stream.Read<QUuid>();
  LinkedModelUUIDs = version >= 3 ? stream.Read<std::set<QUuid>>() : std::set<QUuid>();
  if (version < 6) stream.Read<uint32_t>();
  ReadProperties(stream, Properties);

  auto mesh = ReadMesh(stream);
  if (version < 6) Geometry::IdentifyNormalSets(mesh);
  if (version < 4) Geometry::CenterTriangulation(mesh);
  Triangulation = std::move(mesh);
  Transformation = ReadPose(stream);
  if (version >= 2) InitialTransformation = ReadPose(stream);

  std::vector<SSupport> supports;
  for (uint32_t count = stream.Read<uint32_t>(); count > 0; --count) {
    SSupport& support = supports.emplace_back();
    support.position = ReadVector(stream);
    support.direction = version >= 1 ? ReadVector(stream) : CbVector3f(0, 0, -1);
    support.onModel = stream.Read<bool>();
  }
  Supports = std::move(supports);
  if (version >= 6) SupportsTriangulation.Adopt(ReadMesh(stream));
}
