#include "view3d/lines/ScreenPolylineObject.h"

#include "foundation/graphics/Device.h"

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
