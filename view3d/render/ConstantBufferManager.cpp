#include "view3d/render/ConstantBufferManager.h"

#include "foundation/graphics/Device.h"
#include "foundation/graphics/Resources.h"
#include "view3d/render/Shader.h"

std::shared_ptr<Graphics::CBuffer> KvConstantBufferManager::GetBuffer(Graphics::CDevice& device, std::type_index record,
                                                                      uint32_t size) {
  std::shared_ptr<Graphics::CBuffer>& buffer = buffers_[record];
  if (!buffer || !device.IsOwner(*buffer)) buffer = device.CreateConstantBuffer(size);
  return buffer;
}

int32_t KvConstantBufferManager::Release() {
  buffers_.clear();
  return 0;
}

void KvConstantBufferUpdater::Enable(Graphics::CDevice& device, KvShader* shader, KvSceneObject* object,
                                     uint32_t attribute, KvShaderProperty* property) {
  device_ = &device;
  shader_ = shader;
  object_ = object;
  attribute_ = attribute;
  property_ = property;
}

void KvConstantBufferUpdater::Disable() {
  device_ = nullptr;
  shader_ = nullptr;
  object_ = nullptr;
  attribute_ = 0;
  property_ = nullptr;
}

void KvConstantBufferUpdater::Update() {
  if (device_ && shader_ && object_) shader_->UpdateConstants(*device_, *object_, attribute_, property_);
}

KvConstantBufferUpdaterScope::KvConstantBufferUpdaterScope(Graphics::CDevice& device, KvShader& shader,
                                                           KvSceneObject& object, uint32_t attribute,
                                                           KvShaderProperty* property)
    : updater_(object.GetConstantBufferUpdater()) {
  if (updater_) updater_->Enable(device, &shader, &object, attribute, property);
}

KvConstantBufferUpdaterScope::~KvConstantBufferUpdaterScope() {
  if (updater_) updater_->Disable();
}
