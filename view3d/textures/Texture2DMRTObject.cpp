#include "view3d/textures/Texture2DMRTObject.h"

#include "foundation/graphics/Device.h"

using namespace Graphics;

KvTexture2DMRTObject::KvTexture2DMRTObject(const STexture2DDesc& description, uint32_t count)
    : descriptions_(count, description) {}

KvTexture2DMRTObject::KvTexture2DMRTObject(std::vector<STexture2DDesc> descriptions)
    : descriptions_(std::move(descriptions)) {}

std::shared_ptr<CRenderTarget> KvTexture2DMRTObject::GetRenderTarget(uint32_t index) const {
  return index < targets_.size() ? targets_[index] : nullptr;
}

int32_t KvTexture2DMRTObject::Init(CDevice& device) {
  targets_.clear();
  for (const auto& [width, height, format] : descriptions_) {
    targets_.push_back(device.CreateRenderTarget(width, height, format));
  }
  return KvSceneObject::Init(device);
}

int32_t KvTexture2DMRTObject::Release() {
  targets_.clear();
  return KvSceneObject::Release();
}
