#include "view3d/mesh/MeshOperatorThinShell.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "foundation/base/StreamChecks.h"
#include "view3d/mesh/Mesh.h"

const CbRTTI KvMeshOperatorThinShell::RTTI{
    "KvMeshOperatorThinShell", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorThinShell>};
const CbRTTI KvMeshOperatorThinShellRegion::RTTI{
    "KvMeshOperatorThinShellRegion", {&KvMeshOperator::RTTI}, CreateObject<KvMeshOperatorThinShellRegion>};

namespace {

constexpr size_t c_position = 0, c_normal = 1, c_accessCount = 2;

/// Appends the values of the copied triangles, unless there are none at all. Flags outlast a conversion, so those of
/// the last back layer are cut off first.
template <class T>
void RepeatValues(std::vector<T>& values, uint32_t triangleCount, std::span<const uint32_t> copied) {
  if (values.empty()) return;
  values.resize(triangleCount);
  for (const uint32_t triangle : copied) values.push_back(values[triangle]);
}

}  // namespace

CMeshOperatorBackLayer::CMeshOperatorBackLayer(const Graphics::CVertexElement& position,
                                               const Graphics::CVertexElement& normal, float thickness)
    : thickness_(thickness) {
  addElementAccess(EAccessType::Write, position);
  addElementAccess(EAccessType::Write, normal);
  checkElementSize(sizeof(CbVector3f));
}

bool CMeshOperatorBackLayer::Initialize() { return GetElementAccesses().size() == c_accessCount; }

std::vector<bool> CMeshOperatorBackLayer::findRim(std::span<const uint32_t> triangles,
                                                  std::span<const uint32_t> corners) const {
  const Geometry::CTriangulation& source = getTriangulation();
  const Geometry::CAdjacency adjacency(source);
  std::vector<bool> isOnRim(getMesh().GetVertexCount());
  for (const uint32_t triangle : triangles) {
    if (triangle >= source.GetTriangleCount()) continue;  // of another back layer
    for (size_t k = 0; k < 3; ++k) {
      if (adjacency.GetNeighbours(triangle)[k] != Geometry::c_none) continue;
      isOnRim[source.GetTriangles()[triangle][k]] = isOnRim[source.GetTriangles()[triangle][(k + 1) % 3]] = true;
    }
  }
  // The copies of split vertices lie on it too.
  for (size_t i = 0; i < 3 * size_t{source.GetTriangleCount()}; ++i) {
    if (isOnRim[source.GetTriangles()[i / 3][i % 3]]) isOnRim[corners[i]] = true;
  }
  return isOnRim;
}

void CMeshOperatorBackLayer::addBackLayer(IFinalizeContext& context, std::span<const uint32_t> triangles,
                                          std::span<const uint32_t> corners, const std::vector<bool>& isCopied) {
  if (triangles.empty() || getUpdateMode() == Kv3DView::EMeshUpdateMode::Update) return;
  KvMesh& mesh = context.GetMesh();
  const uint32_t vertexCount = mesh.GetVertexCount(), triangleCount = mesh.GetTriangleCount();
  const std::vector<bool> isOnRim = findRim(triangles, corners);
  context.GrowVertexCount(vertexCount + static_cast<uint32_t>(std::ranges::count(isCopied, true)));

  KvMeshVertexBuffer& vertices = mesh.GetVertexBuffer();
  std::vector<uint32_t> copies(vertexCount);
  for (uint32_t vertex = 0, next = vertexCount; vertex < vertexCount; ++vertex) {
    if (!isCopied[vertex]) continue;
    const uint32_t copy = copies[vertex] = next++;
    std::memcpy(vertices.GetVertex(copy), vertices.GetVertex(vertex), vertices.GetVertexSize());
    CbVector3f position, normal;
    std::memcpy(&position, getElement(copy, c_position), sizeof position);
    std::memcpy(&normal, getElement(copy, c_normal), sizeof normal);
    normal = -normal;
    if (!isOnRim[vertex]) position += normal * thickness_;
    std::memcpy(getElement(copy, c_position), &position, sizeof position);
    std::memcpy(getElement(copy, c_normal), &normal, sizeof normal);
  }

  std::vector<uint32_t> back;  // apart, because the corners may be the mesh's own indices
  for (const uint32_t triangle : triangles) {
    for (const size_t k : {0u, 2u, 1u}) back.push_back(copies[corners[3 * size_t{triangle} + k]]);
  }
  mesh.GetIndices().insert(mesh.GetIndices().end(), back.begin(), back.end());
  RepeatValues(mesh.GetAttributes().GetIDBuffer(), triangleCount, triangles);
  RepeatValues(mesh.GetAttributes().GetTriangleFlags(), triangleCount, triangles);
}

void CMeshOperatorBackLayer::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  KvMeshOperator::Serialize(stream);
  stream.Write(thickness_);
}

void CMeshOperatorBackLayer::Serialize(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  KvMeshOperator::Serialize(stream);
  checkElementSize(sizeof(CbVector3f));
  thickness_ = ReadFinite(stream, "The thickness of a shell is not finite.");
}

void KvMeshOperatorThinShell::Finalize(IFinalizeContext& context) {
  const KvMesh& mesh = context.GetMesh();
  std::vector<uint32_t> triangles(mesh.GetTriangleCount());
  std::iota(triangles.begin(), triangles.end(), 0u);
  addBackLayer(context, triangles, mesh.GetIndices(), std::vector<bool>(mesh.GetVertexCount(), true));
}

const Geometry::CAttributeId<uint32_t>& KvMeshOperatorThinShellRegion::GetRegion() {
  static constexpr Geometry::CAttributeId<uint32_t> c_region{Geometry::EDomain::Triangle, "thin shell region", 0, true};
  return c_region;
}

bool KvMeshOperatorThinShellRegion::Initialize() {
  return CMeshOperatorBackLayer::Initialize() && getTriangulation().Find(GetRegion());
}

void KvMeshOperatorThinShellRegion::Finalize(IFinalizeContext& context) {
  const std::vector<uint32_t>& flags = *getTriangulation().Find(GetRegion());
  std::vector<uint32_t> triangles, corners;
  std::vector<bool> isCopied(context.GetMesh().GetVertexCount());
  for (uint32_t triangle = 0; triangle < flags.size(); ++triangle) {
    if (flags[triangle]) triangles.push_back(triangle);
    for (const uint32_t vertex : getTriangulation().GetTriangles()[triangle]) {
      corners.push_back(vertex);
      if (flags[triangle]) isCopied[vertex] = true;
    }
  }
  addBackLayer(context, triangles, corners, isCopied);
}
