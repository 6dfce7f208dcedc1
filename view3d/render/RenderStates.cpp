#include "view3d/render/RenderStates.h"

#include <utility>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Exception.h"

void KvRenderStates::CaptureStates(Graphics::CDevice& device) {
  rasterizer_ = device.GetRasterizer();
  blend_ = device.GetBlend();
  depthStencil_ = device.GetDepthStencil();
  stencilReference_ = device.GetStencilReference();
}

void KvRenderStates::Enable(Graphics::CDevice& device) const {
  device.SetRasterizer(rasterizer_);
  device.SetBlend(blend_);
  device.SetDepthStencil(depthStencil_, stencilReference_);
}

void KvRenderStates::Enable(Graphics::CDevice& device, uint32_t stencilReference) {
  stencilReference_ = stencilReference;
  Enable(device);
}

bool KvRenderStates::operator==(const KvRenderStates& other) const {
  return rasterizer_ == other.rasterizer_ && blend_ == other.blend_ && depthStencil_ == other.depthStencil_;
}

void KvRenderStates::Serialize(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(1);
  rasterizer_.Serialize(stream);
  blend_.Serialize(stream);
  depthStencil_.Serialize(stream);
  stream.Write(stencilReference_);
}

void KvRenderStates::Serialize(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(1);
  rasterizer_.Serialize(stream);
  blend_.Serialize(stream);
  depthStencil_.Serialize(stream);
  if (version != 0) stencilReference_ = stream.Read<uint32_t>();
}

KvRenderStatesGuard::~KvRenderStatesGuard() {
  try {
    Restore();
  } catch (const Graphics::CException&) {
    // The device has failed; the next draw call reports that.
  }
}

void KvRenderStatesGuard::Restore() {
  if (device_) states_.Enable(*std::exchange(device_, nullptr));
}
