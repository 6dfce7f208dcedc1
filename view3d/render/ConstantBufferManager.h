#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <typeindex>

class KvSceneObject;
class KvShader;
class KvShaderProperty;

namespace Graphics {
class CBuffer;
class CDevice;
}  // namespace Graphics

/// One constant buffer per type of record: all effects of a scene share it. A copy shares the buffers too.
class KvConstantBufferManager {
 public:
  virtual ~KvConstantBufferManager() = default;

  template <class TRecord>
  std::shared_ptr<Graphics::CBuffer> GetBuffer(Graphics::CDevice& device) {
    return GetBuffer(device, typeid(TRecord), sizeof(TRecord));
  }
  std::shared_ptr<Graphics::CBuffer> GetBuffer(Graphics::CDevice& device, std::type_index record, uint32_t size);
  int32_t Release();

 private:
  std::map<std::type_index, std::shared_ptr<Graphics::CBuffer>> buffers_;
};

/// The draw in progress, for objects that move while they draw themselves: Update makes the shader fill its constants
/// again. Materials and effects enable it around each attribute; outside of that it does nothing.
class KvConstantBufferUpdater {
 public:
  KvConstantBufferUpdater() = default;
  KvConstantBufferUpdater(const KvConstantBufferUpdater&) = delete;
  KvConstantBufferUpdater& operator=(const KvConstantBufferUpdater&) = delete;

  void Enable(Graphics::CDevice& device, KvShader* shader, KvSceneObject* object, uint32_t attribute,
              KvShaderProperty* property);
  void Disable();
  void Update();

 private:
  Graphics::CDevice* device_ = nullptr;
  KvShader* shader_ = nullptr;
  KvSceneObject* object_ = nullptr;
  uint32_t attribute_ = 0;
  KvShaderProperty* property_ = nullptr;
};

/// Enables the object's updater, if it has one, as long as it lives.
class KvConstantBufferUpdaterScope {
 public:
  KvConstantBufferUpdaterScope(Graphics::CDevice& device, KvShader& shader, KvSceneObject& object, uint32_t attribute,
                               KvShaderProperty* property);
  ~KvConstantBufferUpdaterScope();
  KvConstantBufferUpdaterScope(const KvConstantBufferUpdaterScope&) = delete;
  KvConstantBufferUpdaterScope& operator=(const KvConstantBufferUpdaterScope&) = delete;

 private:
  std::shared_ptr<KvConstantBufferUpdater> updater_;
};
