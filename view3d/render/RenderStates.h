#pragma once

#include "foundation/graphics/StateDescriptions.h"

namespace Graphics {
class CDevice;
}

/// The states with which something is drawn. Every scene object has one; effects keep the device's in one and put them
/// back.
class KvRenderStates {
 public:
  virtual ~KvRenderStates() = default;

  Graphics::CRasterizerStateDesc& GetRasterizerState() { return rasterizer_; }
  const Graphics::CRasterizerStateDesc& GetRasterizerState() const { return rasterizer_; }
  Graphics::CBlendStateDesc& GetBlendState() { return blend_; }
  const Graphics::CBlendStateDesc& GetBlendState() const { return blend_; }
  Graphics::CDepthStencilStateDesc& GetDepthStencilState() { return depthStencil_; }
  const Graphics::CDepthStencilStateDesc& GetDepthStencilState() const { return depthStencil_; }
  uint32_t GetStencilReference() const { return stencilReference_; }

  /// Takes over the states that the device has now.
  void CaptureStates(Graphics::CDevice& device);
  void Enable(Graphics::CDevice& device) const;
  /// Also keeps the reference.
  void Enable(Graphics::CDevice& device, uint32_t stencilReference);

  virtual void Serialize(CbStreamWriteBinary& stream) const;
  virtual void Serialize(CbStreamReadBinary& stream);

  /// The stencil reference does not count.
  bool operator==(const KvRenderStates& other) const;

 private:
  Graphics::CRasterizerStateDesc rasterizer_;
  Graphics::CBlendStateDesc blend_;
  Graphics::CDepthStencilStateDesc depthStencil_;
  uint32_t stencilReference_ = 0;
};

/// Keeps the device's states and sets them again, at the latest when it goes.
class KvRenderStatesGuard {
 public:
  explicit KvRenderStatesGuard(Graphics::CDevice& device) : device_(&device) { states_.CaptureStates(device); }
  ~KvRenderStatesGuard();
  KvRenderStatesGuard(const KvRenderStatesGuard&) = delete;
  KvRenderStatesGuard& operator=(const KvRenderStatesGuard&) = delete;

  const KvRenderStates& GetStates() const { return states_; }
  void Restore();

 private:
  Graphics::CDevice* device_;  // null once restored
  KvRenderStates states_;
};
