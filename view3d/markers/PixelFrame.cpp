#include "view3d/markers/PixelFrame.h"

#include "foundation/graphics/Device.h"

using Graphics::ETransform;

CPixelFrame::CPixelFrame(Graphics::CDevice& device, KvSceneGraph& graph, const KvCamera& camera)
    : snapshot_(device), graph_(graph), camera_(camera) {
  const CbVector2f half = GetHalfSize();
  device.SetTransform(ETransform::World, {});
  device.SetTransform(ETransform::View, {});
  device.SetTransform(ETransform::Projection, CbMatrix4Rf::CreateScaling({1 / half.x, 1 / half.y, 1}));
  graph_.PushWorldMatrix({});
}

CPixelFrame::~CPixelFrame() { graph_.PopMatrix(); }

CbVector2f CPixelFrame::Project(const CbVector3f& world) const {
  CbVector3f pixel;
  camera_.GetDeviceCoordinates(world, pixel);
  return {pixel.x - GetHalfSize().x, GetHalfSize().y - pixel.y};
}
