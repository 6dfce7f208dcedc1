#include "view3d/markers/BillboardObject.h"

#include <array>
#include <cmath>
#include <utility>

#include "foundation/graphics/Device.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/scenegraph/SceneGraph.h"

using namespace Graphics;

const CbRTTI KvBillboardBaseObject::RTTI{
    "KvBillboardBaseObject", {&KvSceneObject::RTTI}, CreateObject<KvBillboardBaseObject>};
const CbRTTI KvBillboardShadowObject::RTTI{
    "KvBillboardShadowObject", {&KvBillboardBaseObject::RTTI}, CreateObject<KvBillboardShadowObject>};
const CbRTTI KvBillboardTexturedObject::RTTI{
    "KvBillboardTexturedObject", {&KvBillboardBaseObject::RTTI}, CreateObject<KvBillboardTexturedObject>};

namespace {

constexpr float c_floorTilt = -0.2f;  // else an orthographic camera would see only its edge

struct SVertex {
  CbVector3f position, normal;
  CbVector2f texCoord;
};

}  // namespace

KvBillboardBaseObject::KvBillboardBaseObject() {
  SetName("Billboard");
  quad_.SetVertexDeclaration({{VertexUsage::Position, 0, VertexFormat::Float3},
                              {VertexUsage::Normal, 0, VertexFormat::Float3},
                              {VertexUsage::TexCoord, 0, VertexFormat::Float2}});
  addOwnedPart(quad_);
}

int32_t KvBillboardBaseObject::DrawGeometry(CDevice& device, uint32_t /*attribute*/) {
  const KvCameraObject* const camera = GetSceneGraph() ? GetSceneGraph()->GetActiveCameraObject() : nullptr;
  if (!camera) return 0;
  const CbMatrix4Rf& axes = camera->GetCamera().GetBillboardMatrix();
  // The quad is drawn under the object's transformation. That may scale it, but must not turn it away.
  const CbMatrix4Rf toWorld = device.GetTransform(ETransform::World);
  if (toWorld.IsFlat()) return 0;
  const float determinant = toWorld.GetDeterminant();
  const float scale = std::cbrt(std::abs(determinant));
  const CbMatrix4Rf toObject = toWorld.GetInverse();
  const SQuad quad = getQuad({camera->GetRotationPivot(), axes.GetRow(0), axes.GetRow(1), axes.GetRow(2), toWorld});
  const CbVector3f normal = toWorld.GetTransposed().TransformDirection(quad.normal);
  const auto makeCorner = [&](float u, float v) {
    const CbVector3f fromCentre = quad.halfU * (2 * u - 1) + quad.halfV * (2 * v - 1);
    return SVertex{toObject.TransformPoint(quad.centre + fromCentre * scale), normal, {u, v}};
  };
  std::array corners{makeCorner(0, 0), makeCorner(0, 1), makeCorner(1, 0), makeCorner(1, 1)};
  if (determinant < 0) std::swap(corners[1], corners[2]);  // front faces run the other way round in a mirrored object
  quad_.SetVertexData(device, corners.data());
  return quad_.DrawGeometry(device);
}

KvBillboardBaseObject::SQuad KvBillboardShadowObject::getQuad(const SFrame& camera) const {
  const CbMatrix4Rf tilt = CbMatrix4Rf::CreateRotation(camera.right, c_floorTilt);
  return {.centre = camera.pivot + tilt.TransformDirection(camera.up) * GetPosition().z,
          .halfU = camera.right * halfSide_,
          .halfV = tilt.TransformDirection(camera.forward) * halfSide_,
          .normal = {1, 0, 0}};  // the shadow effects light nothing
}

KvBillboardBaseObject::SQuad KvBillboardTexturedObject::getQuad(const SFrame& camera) const {
  const CbVector3f& position = GetPosition();
  const CbVector3f offset = camera.right * position.x - camera.up * position.y + camera.forward * position.z;
  return {.centre = usePositionAsOrigin_ ? camera.toWorld.TransformPoint(position) : camera.pivot + offset,
          .halfU = camera.right * halfSides_.x,
          .halfV = -camera.up * halfSides_.y,
          .normal = -camera.forward};
}
