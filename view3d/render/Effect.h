#pragma once

#include <QString>
#include <memory>
#include <optional>
#include <string_view>
#include <typeindex>

#include "view3d/render/EffectResource.h"
#include "view3d/render/Shader.h"

namespace Graphics {
class CBuffer;
class CEffect;
}  // namespace Graphics

/// A shader made of GLSL programs. Its source is set once, the programs are loaded by the next draw.
///
/// Derived classes choose the technique, fill the constant blocks in setEffectConstants, and set whatever render states
/// they need. An effect draws nothing while it belongs to no scene graph, and nothing when it cannot be loaded.
class KvEffect : public KvShader {
 public:
  static const CbRTTI RTTI;

  explicit KvEffect(const QString& name);
  ~KvEffect() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Text of a technique file, path of one, or one of the library's own effects.
  virtual void SetEffectString(const QString& text);
  virtual void SetEffectFile(const QString& path);
  virtual void SetEffectResource(EEffectResource resource);

  /// 1 when the effect could not be loaded.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  bool GetForceInit() const override;

  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;
  /// Draws all of the object's geometry at once.
  virtual void DrawShader(Graphics::CDevice& device, KvSceneObject* object, KvShaderProperty* property);
  void UpdateConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                       KvShaderProperty* property) override;

  /// With an unknown name nothing is drawn.
  void SetTechnique(std::string_view name);

  /// Throws CbException unless the record is exactly as large as the buffer.
  static void FillConstantBuffer(Graphics::CDevice& device, Graphics::CBuffer& buffer, const void* record, size_t size);

 protected:
  /// Unloads the effect; the next draw loads it again.
  virtual void reset();
  virtual void setEffectConstants(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute,
                                  KvShaderProperty* property);
  virtual void setClippingConstants(Graphics::CDevice& device, KvSceneObject& object);

  /// To be called before a draw: loads the effect when that is pending. False when it cannot draw.
  bool prepare(Graphics::CDevice& device);
  /// Puts the record into the scene's shared buffer of its type and binds that to the block.
  template <class TRecord>
  void setConstants(Graphics::CDevice& device, std::string_view block, const TRecord& record) {
    bindConstants(block, fillSharedBuffer(device, record));
  }
  template <class TRecord>
  std::shared_ptr<Graphics::CBuffer> fillSharedBuffer(Graphics::CDevice& device, const TRecord& record) {
    return fillSharedBuffer(device, typeid(TRecord), &record, sizeof record);
  }
  /// Whether effects without techniques for the passes of transparent objects may draw now.
  bool isPlainDrawing() const;
  /// Whether the property wants the object's vertex colours, and there are some.
  virtual bool requiresVertexColoring(const KvShaderProperty* property, const KvSceneObject& object) const;
  /// Null until it is loaded.
  Graphics::CEffect* getEffect() const { return effect_.get(); }

 private:
  enum class ESource { None, Text, Resource, File };

  void setSource(ESource source, EEffectResource resource, const QString& text);
  bool load();
  /// Of one attribute, or of all geometry.
  void drawPasses(Graphics::CDevice& device, KvSceneObject& object, std::optional<uint32_t> attribute,
                  KvShaderProperty* property);
  bool isWorthDrawing(const Graphics::CDevice& device, KvSceneObject* object) const;
  std::shared_ptr<Graphics::CBuffer> fillSharedBuffer(Graphics::CDevice& device, std::type_index type,
                                                      const void* record, size_t size);
  void bindConstants(std::string_view block, const std::shared_ptr<Graphics::CBuffer>& buffer);

  std::shared_ptr<Graphics::CEffect> effect_;
  bool hasFailed_ = false;  // loading is not tried again before reset or Release
  ESource source_ = ESource::None;
  EEffectResource resource_ = EEffectResource::None;
  QString text_;  // the technique file or its path
};
