#include "view3d/mesh/MeshOperatorTangentBasis.h"

#include <cstring>
#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/math/TangentBasis.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/mesh/Mesh.h"

const CbRTTI KvMeshOperatorTangentBasis::RTTI{
    "KvMeshOperatorTangentBasis", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorTangentBasis>};

namespace {

constexpr size_t c_position = 0, c_normal = 1, c_texCoord = 2, c_tangent = 3;  // the order of the element accesses

}  // namespace

KvMeshOperatorTangentBasis::KvMeshOperatorTangentBasis(std::shared_ptr<KvMeshOperatorNormal> normalOperator,
                                                       const Graphics::CVertexElement& position,
                                                       const Graphics::CVertexElement& normal,
                                                       const Graphics::CVertexElement& texCoord,
                                                       const Graphics::CVertexElement& tangent)
    : normalOperator_(std::move(normalOperator)) {
  if (position.GetSize() != sizeof(CbVector3f) || normal.GetSize() != sizeof(CbVector3f) ||
      texCoord.GetSize() != sizeof(CbVector2f) || tangent.GetSize() != sizeof(CbVector4f)) {
    throw CbException("A vertex element has another size than its values.");
  }
  for (const Graphics::CVertexElement& element : {position, normal, texCoord}) {
    addElementAccess(EAccessType::Read, element);
  }
  addElementAccess(EAccessType::Write, tangent);
}

template <class T>
T KvMeshOperatorTangentBasis::read(uint32_t vertex, size_t access) const {
  T value;
  std::memcpy(&value, getElement(vertex, access), sizeof value);
  return value;
}

void KvMeshOperatorTangentBasis::Prepare() {
  growDirtyVertices();
  // At most every corner becomes a vertex. In an update, those without a leader keep their tangent.
  leaders_.assign(getTriangulation().GetVertexCount() + 3 * size_t{getTriangulation().GetTriangleCount()},
                  Geometry::c_none);
}

// Only notes the groups. The tangents wait for Finalize, since other threads are still splitting the neighbours.
void KvMeshOperatorTangentBasis::FinishPartition(const SOneRing& ring, const SPartition& /*own*/,
                                                 const SPartition& combined, std::span<const uint32_t> vertices,
                                                 KvMeshOperatorMemory&) {
  const SPartition* const normals =
      normalOperator_->HasCustomPartition(ring.vertex) ? &normalOperator_->GetCustomPartition(ring.vertex) : nullptr;
  for (size_t group = 0; group < combined.groups.size(); ++group) {
    const uint32_t first = normals ? normals->groups[normals->groupOfCorner[combined.groups[group].first]].first : 0;
    leaders_[vertices[group]] = vertices[combined.groupOfCorner[first]];
  }
}

void KvMeshOperatorTangentBasis::updateTangentVectors(uint32_t triangle, CbVector3f& tangent,
                                                      CbVector3f& bitangent) const {
  const uint32_t* const corners = &getMesh().GetIndices()[3 * size_t{triangle}];
  const CbVector3f edge1 = read<CbVector3f>(corners[1], c_position) - read<CbVector3f>(corners[0], c_position);
  const CbVector3f edge2 = read<CbVector3f>(corners[2], c_position) - read<CbVector3f>(corners[0], c_position);
  const CbVector2f step1 = read<CbVector2f>(corners[1], c_texCoord) - read<CbVector2f>(corners[0], c_texCoord);
  const CbVector2f step2 = read<CbVector2f>(corners[2], c_texCoord) - read<CbVector2f>(corners[0], c_texCoord);
  const float determinant = step1.x * step2.y - step2.x * step1.y;
  if (determinant == 0) return;
  tangent += (edge1 * step2.y - edge2 * step1.y) / determinant;
  bitangent += (edge2 * step1.x - edge1 * step2.x) / determinant;
}

void KvMeshOperatorTangentBasis::Finalize(IFinalizeContext&) {
  const KvMesh& mesh = getMesh();
  std::vector<uint32_t> leaders = std::exchange(leaders_, {});
  leaders.resize(mesh.GetVertexCount(), Geometry::c_none);
  if (getUpdateMode() == Kv3DView::EMeshUpdateMode::FullBuild) {
    // Vertices that no triangle uses, and those that other operators have added since.
    for (uint32_t vertex = 0; vertex < leaders.size(); ++vertex) {
      if (leaders[vertex] == Geometry::c_none) leaders[vertex] = vertex;
    }
  }

  std::vector<KvTangentBasis> sums(leaders.size(), {.tangent = {}, .bitangent = {}});
  for (size_t corner = 0; corner < mesh.GetIndices().size(); ++corner) {
    const uint32_t leader = leaders[mesh.GetIndices()[corner]];
    if (leader == Geometry::c_none) continue;
    updateTangentVectors(static_cast<uint32_t>(corner / 3), sums[leader].tangent, sums[leader].bitangent);
  }

  for (uint32_t vertex = 0; vertex < leaders.size(); ++vertex) {
    if (leaders[vertex] == Geometry::c_none) continue;
    KvTangentBasis basis = sums[leaders[vertex]];
    basis.normal = read<CbVector3f>(leaders[vertex], c_normal);
    basis.Orthonormalize();
    const CbVector4f tangent{basis.tangent.x, basis.tangent.y, basis.tangent.z,
                             basis.GetDeterminant() < 0 ? -1.0f : 1.0f};
    std::memcpy(getElement(vertex, c_tangent), &tangent, sizeof tangent);
  }
}

void KvMeshOperatorTangentBasis::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
}

void KvMeshOperatorTangentBasis::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  normalOperator_ = nullptr;
}
