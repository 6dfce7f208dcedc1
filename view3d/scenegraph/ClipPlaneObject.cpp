#include "view3d/scenegraph/ClipPlaneObject.h"

#include <algorithm>

#include "foundation/graphics/Device.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/InverseOrIdentity.h"
#include "view3d/scenegraph/PickInfo.h"

using Graphics::ETransform;

const CbRTTI KvClipPlaneObject::RTTI{"KvClipPlaneObject", {&KvSceneObject::RTTI}, CreateObject<KvClipPlaneObject>};

namespace {

/// The equation of the plane n·x = d for points that have gone through the matrix.
CbVector4f TransformEquation(const CbVector3f& n, float d, const CbMatrix4Rf& matrix) {
  return GetInverseOrIdentity(matrix).GetTransposed().Transform({n.x, n.y, n.z, -d});
}

}  // namespace

KvClipPlaneObject::KvClipPlaneObject(const KvPlane& plane) : plane_(plane) { SetName("clip plane object"); }

KvPlane KvClipPlaneObject::GetPlane(const CbMatrix4Rf& view, bool inWorldSpace) const {
  if (inWorldSpace == isWorldSpace_) return plane_;
  return plane_.Transform(inWorldSpace ? view.GetInverse() : view);
}

void KvClipPlaneObject::AddClippedObject(KvSceneObject* object) {
  if (object && !IsClippedObject(object)) clippedObjects_.emplace_back(object);
}

void KvClipPlaneObject::RemoveClippedObject(const KvSceneObject* object) {
  std::erase_if(clippedObjects_, [&](const auto& listed) { return !listed || listed == object; });
}

bool KvClipPlaneObject::IsClippedObject(const KvSceneObject* object) const {
  return object && std::ranges::any_of(clippedObjects_, [&](const auto& listed) { return listed == object; });
}

CbVector4f KvClipPlaneObject::GetPlaneTransform(const Graphics::CDevice& device, float offset,
                                                const CbMatrix4Rf* view) const {
  if (isWorldSpace_ || !view) {
    return TransformEquation(plane_.GetNormal(), plane_.GetD() - offset,
                             device.GetTransform(isWorldSpace_ ? ETransform::ViewProjection : ETransform::Projection));
  }
  const CbMatrix4Rf toWorld = GetInverseOrIdentity(*view);
  const CbVector3f normal = toWorld.TransformDirection(plane_.GetNormal());
  return TransformEquation(normal, Dot(normal, toWorld.TransformPoint(plane_.ProjectOrigin())),
                           device.GetTransform(ETransform::ViewProjection));
}

bool KvClipPlaneObject::IsClipped(const KvPickInfo& hit, const KvCamera& camera) const {
  const KvSceneObject* const object = hit.GetSceneObject();
  CbVector3f point;
  if (!IsClippedObject(object) || !object->GetPickCoordinate(point, hit)) return false;
  point = object->GetWorldXform().TransformPoint(point);
  if (!isWorldSpace_) point = camera.GetViewMatrix().TransformPoint(point);
  return plane_.GetDistance(point) + object->GetClipPlaneAttributes().GetClipOffset() < 0;
}
