#include "view3d/objects/MeshObject.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "foundation/graphics/Device.h"
#include "foundation/shapes/Segment.h"

const CbRTTI KvMeshObject::RTTI{"KvMeshObject", {&KvSceneObject::RTTI}, CreateObject<KvMeshObject>};

namespace {

constexpr Graphics::CVertexElementUsage c_position{Graphics::VertexUsage::Position};
constexpr Graphics::CVertexElementUsage c_normal{Graphics::VertexUsage::Normal};

// Where in a vertex the three floats of the element are; nothing when it is missing or smaller.
std::optional<uint32_t> FindVector(const KvMeshVertexBuffer& vertices, Graphics::CVertexElementUsage usage) {
  const Graphics::CVertexDeclaration& declaration = vertices.GetVertexDeclaration();
  const Graphics::CVertexElement* element = declaration.FindUsage(usage.usage, usage.index);
  if (!element || element->GetSize() < sizeof(CbVector3f)) return {};
  return declaration.GetOffset(usage.usage, usage.index);
}

// The element of a vertex, or zeros when the vertices have none.
CbVector3f ReadElement(const KvMeshVertexBuffer& vertices, uint32_t vertex, Graphics::CVertexElementUsage usage) {
  CbVector3f value;
  if (const auto offset = FindVector(vertices, usage)) {
    std::memcpy(&value, vertices.GetVertex(vertex) + *offset, sizeof value);
  }
  return value;
}

}  // namespace

// Drawing

int32_t KvMeshObject::Init(Graphics::CDevice& device) {
  if (updatePending_ && buffers_.HasUpdateCache()) {
    buffers_.CachedUpdate(device, mesh_);
  } else {
    buffers_.Update(device, mesh_, updatePending_);
  }
  updatePending_ = false;
  return KvSceneObject::Init(device);  // only now: an upload that failed is tried again
}

int32_t KvMeshObject::Release() {
  KvSceneObject::Release();
  if (updatePending_) return 0;
  buffers_.ReleaseAll();
  mesh_.RemoveAll();
  return 0;
}

bool KvMeshObject::IsEmpty() const { return !GetForceInit() && mesh_.GetVertexCount() == 0; }

int32_t KvMeshObject::DrawGeometry(Graphics::CDevice& device) {
  buffers_.DrawTriangleLists(device);
  return 0;
}

int32_t KvMeshObject::DrawGeometry(Graphics::CDevice& device, uint32_t attribute) {
  buffers_.DrawTriangleLists(device, attribute);
  return 0;
}

// Whether all of it lies beyond one side of the picture. Near and far plane don't count: volumes whose faces are only
// counted are drawn beyond them, too.
bool KvMeshObject::IsBesidePicture(const Graphics::CDevice& device) {
  const KvBoundingSphere& sphere = GetBoundingSphere();
  if (!sphere.IsValid()) return false;
  const CbMatrix4Rf toClip = device.GetTransform(Graphics::ETransform::WorldViewProjection).GetTransposed();
  const CbVector3f w = toClip.GetRow(3);
  for (int axis = 0; axis < 2; ++axis) {
    for (const float side : {-1.0f, 1.0f}) {
      const CbVector3f inwards = w + toClip.GetRow(axis) * side;
      const float distance = Dot(inwards, sphere.GetCenter()) + toClip.m[3][3] + toClip.m[axis][3] * side;
      if (distance < -inwards.Length() * sphere.GetRadius()) return true;
    }
  }
  return false;
}

// Besides holes, the inside shows through hidden triangles and a second, perhaps transparent material, and where the
// near plane cuts the object open. Mirrored and flattened objects are too rare to be looked into.
bool KvMeshObject::AreBackFacesHidden(const Graphics::CDevice& device) {
  if (!closed_ || GetClipPlaneAttributes().HasClipPlanes()) return false;
  const std::vector<KvMeshRange>& materials = mesh_.GetAttributes().GetRanges();
  if (materials.size() != 1 || materials.front().count != mesh_.GetTriangleCount()) return false;
  if (device.GetTransform(Graphics::ETransform::World).GetDeterminant() <= 0) return false;
  const CbMatrix4Rf toClip = device.GetTransform(Graphics::ETransform::WorldViewProjection);
  const CbVector3f depth{toClip.m[0][2], toClip.m[1][2], toClip.m[2][2]};
  const KvBoundingSphere& sphere = GetBoundingSphere();
  return sphere.IsValid() && Dot(depth, sphere.GetCenter()) + toClip.m[3][2] > depth.Length() * sphere.GetRadius();
}

// Picking

bool KvMeshObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& list, const SPickOptions& options) {
  if (options.restriction && options.restriction != this) return false;
  const KvRay localRay = BeginPick(ray);
  const bool found = pickPredicate(localRay, camera) && purePickIntoList(localRay, list);
  EndPick();
  if (!found) return false;

  const auto isAdmitted = [&](const KvPickInfoTriangulation& info) {
    const uint32_t attribute = info.GetAttribute();
    if (!options.ignorePickability) {
      const EPickability excluded = info.IsFrontFace() ? EPickability::BackFaces : EPickability::FrontFaces;
      if (!IsPickable() || !IsPickable(attribute) || GetPickability() == excluded) return false;
    }
    return options.ignoreVisibility ||
           (IsVisible(attribute) && !mesh_.GetAttributes().IsHidden(info.GetTriangleIndex()));
  };
  bool hasHits = false;
  list.RemoveIf([&](const KvPickInfo& info) {
    if (info.GetSceneObject() != this || !info.GetHit()) return false;
    const bool admitted = isAdmitted(dynamic_cast<const KvPickInfoTriangulation&>(info));
    hasHits = hasHits || admitted;
    return !admitted;
  });
  return hasHits;
}

bool KvMeshObject::pickPredicate(const KvRay& ray, const KvCamera&) {
  const KvBoundingSphere& sphere = GetBoundingSphere();
  return !sphere.IsValid() || Intersect(sphere, KvLine{ray.origin, ray.direction}).count > 0;
}

void KvMeshObject::pickMesh(const KvRay& ray, KvMpPickMeshTriangles::SIntersectData& data) {
  const KvMeshVertexBuffer& vertices = mesh_.GetVertexBuffer();
  const std::optional<uint32_t> offset = FindVector(vertices, c_position);
  data = {};
  if (mesh_.GetVertexCount() == 0 || !offset) return;
  KvMpPickMeshTriangles::Compute({.vertexData = vertices.GetData() + *offset,
                                  .vertexStride = vertices.GetVertexSize(),
                                  .vertexCount = vertices.GetEntryCount(),
                                  .indexData = mesh_.GetIndices().data(),
                                  .triangleCount = std::min(getPickableTriangleCount(), mesh_.GetTriangleCount())},
                                 ray, data);
}

bool KvMeshObject::purePickIntoList(const KvRay& ray, KvPickInfoList& list) {
  KvMpPickMeshTriangles::SIntersectData data;
  pickMesh(ray, data);
  for (const auto& hit : data.hits) {
    fillPickInfo(list.Append(std::make_unique<KvPickInfoTriangulation>()), hit, ray.GetNormalized(), true);
  }
  return !data.hits.empty();
}

bool KvMeshObject::PurePick(const KvRay& ray, KvPickInfoTriangulation& info) {
  KvMpPickMeshTriangles::SIntersectData data;
  pickMesh(ray, data);
  info.SetHit(false);
  if (data.nearest >= 0) fillPickInfo(info, data.hits[static_cast<size_t>(data.nearest)], ray.GetNormalized(), false);
  return info.GetHit();
}

void KvMeshObject::fillPickInfo(KvPickInfoTriangulation& info, const KvMpPickMeshTriangles::SIntersectHit& hit,
                                const KvRay& ray, bool realDistance) {
  const std::vector<uint32_t>& ids = mesh_.GetAttributes().GetIDBuffer();
  info.SetHit(true);
  info.SetSceneObject(this);
  info.SetDistance(realDistance ? getRealDistance(ray.origin, ray.GetCoordinates(hit.distance)) : hit.distance);
  info.SetTriangleU(hit.u);
  info.SetTriangleV(hit.v);
  info.SetTriangleIndex(hit.triangle);
  info.SetAttribute(ids.empty() ? 0 : ids[hit.triangle]);
  info.SetFrontFace(!isBackfaceTrianglePicked(hit.triangle, ray));
}

bool KvMeshObject::isBackfaceTrianglePicked(uint32_t triangle, const KvRay& ray) {
  const auto [a, b, c] = getTriangle(triangle);
  return Dot(Cross(b.position - a.position, c.position - a.position), ray.direction) > 0;
}

std::array<KvMeshObject::SVertex, 3> KvMeshObject::getTriangle(uint32_t triangle) const {
  const KvMeshVertexBuffer& vertices = mesh_.GetVertexBuffer();
  std::array<SVertex, 3> corners;
  for (size_t i = 0; i < 3; ++i) {
    const uint32_t vertex = mesh_.GetIndices()[3 * size_t{triangle} + i];
    corners[i] = {ReadElement(vertices, vertex, c_position), ReadElement(vertices, vertex, c_normal)};
  }
  return corners;
}

CbVector3f KvMeshObject::GetPickCoordinate(const KvPickInfoTriangulation& info) const {
  if (info.GetTriangleIndex() >= mesh_.GetTriangleCount()) return {};  // the mesh changed since
  const auto [a, b, c] = getTriangle(info.GetTriangleIndex());
  return KvBarycentricCoordinates{info.GetTriangleU(), info.GetTriangleV()}.ToCartesian(a.position, b.position,
                                                                                        c.position);
}

CbVector3f KvMeshObject::GetPickNormal(const KvPickInfoTriangulation& info) const {
  if (info.GetTriangleIndex() >= mesh_.GetTriangleCount()) return {};
  const auto [a, b, c] = getTriangle(info.GetTriangleIndex());
  return KvBarycentricCoordinates{info.GetTriangleU(), info.GetTriangleV()}
      .ToCartesian(a.normal, b.normal, c.normal)
      .GetNormalized();
}

bool KvMeshObject::GetPickCoordinate(CbVector3f& point, const KvPickInfo& info) const {
  const auto* hit = dynamic_cast<const KvPickInfoTriangulation*>(&info);
  if (!hit || hit->GetSceneObject() != this || !hit->GetHit()) return false;
  point = GetPickCoordinate(*hit);
  return true;
}

bool KvMeshObject::GetPickCoordinateAndNormal(CbVector3f& point, CbVector3f& normal, const KvPickInfo& info) const {
  const auto* hit = dynamic_cast<const KvPickInfoTriangulation*>(&info);
  if (!hit || hit->GetSceneObject() != this || (!hit->GetHit() && !hit->GetClippedOff())) return false;
  point = GetPickCoordinate(*hit);
  normal = GetPickNormal(*hit);
  return true;
}
