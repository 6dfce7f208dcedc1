#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "foundation/base/Observable.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;
class KvSceneObject;
class KvShader;
class KvShaderProperty;

namespace Graphics {
class CDevice;
}

/// Says which shader draws an attribute of an object, and with which property. An object has one material per state.
///
/// An attribute without a shader or property of its own takes that of the default attribute, and then the one of the
/// scene graph. Shaders are borrowed and forgotten when they are destroyed; properties are shared.
class KvMaterial : public KvObserver {
 public:
  using ShaderMap = std::map<uint32_t, KvShader*>;
  using PropertyMap = std::map<uint32_t, std::shared_ptr<KvShaderProperty>>;

  /// Null removes the attribute's own one.
  void SetShader(uint32_t attribute, KvShader* shader);
  void SetProperty(uint32_t attribute, std::shared_ptr<KvShaderProperty> property);
  /// The attribute's own one or null.
  KvShader* GetShader(uint32_t attribute) const;
  std::shared_ptr<KvShaderProperty> GetProperty(uint32_t attribute) const;

  const ShaderMap& GetShaderMap() const { return shaders_; }
  const PropertyMap& GetPropertyMap() const { return properties_; }
  uint32_t GetShaderCount() const { return static_cast<uint32_t>(shaders_.size()); }
  uint32_t GetPropertyCount() const { return static_cast<uint32_t>(properties_.size()); }
  uint32_t GetDefaultAttribute() const { return defaultAttribute_; }

  /// Whether an attribute of the object with that property belongs to the opaque pass.
  static bool IsDrawnOpaque(const KvShaderProperty& property, const KvSceneObject& object);
  /// Draws the object's attributes by their priority: in the one pass those that are opaque, in the other the rest.
  int32_t Draw(Graphics::CDevice& device, KvSceneObject& object, bool transparentPass);

  void Update(KvObservable& observable, EMessage message, void* data) override;

  /// Stores the default attribute only: shaders and properties belong to the scene.
  void Serialize(CbStreamWriteBinary& stream) const;
  void Serialize(CbStreamReadBinary& stream);

 protected:
  void drawAttribute(uint32_t attribute, Graphics::CDevice& device, KvSceneObject& object, bool transparentPass);
  void removeAllShaders();

 private:
  void stopObservingUnused(KvShader* shader);

  ShaderMap shaders_;
  PropertyMap properties_;
  int32_t useDefaultAttribute_ = 1;
  uint32_t defaultAttribute_ = 0;
};
