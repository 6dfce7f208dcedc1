#include "view3d/mesh/MeshOperatorTriangleType.h"

#include "foundation/base/StreamBinary.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/Mesh.h"

const CbRTTI KvMeshOperatorTriangleType::RTTI{
    "KvMeshOperatorTriangleType", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorTriangleType>};

const std::vector<int32_t>* KvMeshOperatorTriangleType::findTypes() const {
  return getTriangulation().Find(Geometry::Attributes::TriangleType);
}

bool KvMeshOperatorTriangleType::HasPipelineStage(EPipelineStage stage) const {
  return findTypes() &&
         (stage == EPipelineStage::Triangle || (splitByType_ && stage == EPipelineStage::PreparePartition));
}

KvMeshOperator::EPartitionType KvMeshOperatorTriangleType::GetRequiredPartitionType() const {
  return splitByType_ ? EPartitionType::Groups : EPartitionType::None;
}

void KvMeshOperatorTriangleType::Prepare() {
  types_ = findTypes();
  getMesh().GetAttributes().GetIDBuffer().resize(getTriangulation().GetTriangleCount());
}

void KvMeshOperatorTriangleType::ProcessTriangle(uint32_t triangle) {
  getMesh().GetAttributes().GetIDBuffer()[triangle] = static_cast<uint32_t>((*types_)[triangle]);
}

void KvMeshOperatorTriangleType::PreparePartition(const SOneRing& ring, EPartitionType, SPartition& partition,
                                                  KvMeshOperatorMemory&) {
  // An update splits as the last full build did: by the ids it left in the mesh.
  const std::vector<uint32_t>& ids = getMesh().GetAttributes().GetIDBuffer();
  partition.GroupBy(ring.corners.size(), [&](uint32_t i) { return ids[ring.corners[i].GetTriangle()]; });
}

void KvMeshOperatorTriangleType::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
  stream.Write(splitByType_);
}

void KvMeshOperatorTriangleType::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  splitByType_ = stream.Read<bool>();
}
