#include "view3d/lines/ScreenPolylineObject.h"

#include "foundation/graphics/Device.h"
#include "foundation/shapes/Ray.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/PickInfo.h"

using Graphics::ETransform;

const CbRTTI KvScreenPolylineObject::RTTI{
    "KvScreenPolylineObject", {&KvPolylineObject::RTTI}, CreateObject<KvScreenPolylineObject>};

KvScreenPolylineObject::KvScreenPolylineObject(std::shared_ptr<KvPolyline3D> polyline)
    : KvPolylineObject(std::move(polyline)) {
  SetName("screen polyline object");
  SetRenderer(eR_WideLine);
}

int32_t KvScreenPolylineObject::BeginDraw(Graphics::CDevice& device) {
  savedView_.emplace(device);
  const Graphics::CViewport viewport = device.GetViewport();
  device.SetTransform(ETransform::World, {});
  device.SetTransform(ETransform::View, {});
  device.SetTransform(ETransform::Projection, CbMatrix4Rf::CreateScaling({2 / viewport.width, 2 / viewport.height, 1}));
  return 0;
}

int32_t KvScreenPolylineObject::EndDraw(Graphics::CDevice&) {
  savedView_.reset();
  return 0;
}

bool KvScreenPolylineObject::pick(const KvRay& ray, const KvCamera& camera, KvPickInfoList& hits,
                                  const SPickOptions& options) {
  if (options.restriction && options.restriction != this) return false;
  const KvRay worldRay = BeginPick(ray).Transform(GetWorldXform()).GetNormalized();
  EndPick();
  CbVector3f pixel;
  camera.GetDeviceCoordinates(worldRay.GetCoordinates(camera.GetEyeDistance()), pixel);

  KvCamera screen(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Top);
  screen.SetScaling(1);
  const KvRay screenRay{{pixel.x - camera.GetWidth() / 2, camera.GetHeight() / 2 - pixel.y, -1}, {0, 0, 1}};
  if (!pickLine(screenRay, screen, CbMatrix4Rf::IDENTITY, hits)) return false;

  // Among the hits of other objects it counts at the depth at which it is drawn.
  KvPickInfo& hit = hits[hits.GetCount() - 1];
  CbVector3f onLine, normal, inWorld;
  KvPolylineObject::GetPickCoordinateAndNormal(onLine, normal, hit);
  camera.GetWorldCoordinates({pixel.x, pixel.y, onLine.z}, inWorld);
  hit.SetDistance((inWorld - worldRay.origin).Length() - GetPickDeltaZLine());
  return true;
}
