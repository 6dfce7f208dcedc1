#pragma once

#include <map>
#include <memory>

#include "foundation/shapes/Field2D.h"
#include "view3d/cameras/Camera.h"
#include "view3d/effects/EffectTextureDepth.h"
#include "view3d/textures/TextureObject.h"

class KvVisualTransforms;

namespace Graphics {
class CRenderTarget;
class CTexture2D;
}  // namespace Graphics

/// The depths of chosen objects as its own camera sees them, one float a texel: 0 at the near plane, and 1 at the far
/// plane and where nothing is. Drawing it brings the texture up to date, and costs nothing while that is so.
///
/// The objects are borrowed and forgotten when they are destroyed. They count even while invisible, but without their
/// invisible attributes, and are not clipped. Sends message Changed when one is added, changes, moves or is destroyed.
class KvTextureDepthObject : public KvTextureObject {
 public:
  /// By which an object is placed; see KvVisualTransforms::ComputeCoordTransformLocalToWorld.
  struct SDepthObjectData {
    const KvVisualTransforms* visualTransforms = nullptr;
    bool full = false;
  };
  using DepthData = std::map<KvSceneObject*, SDepthObjectData>;

  static const CbRTTI RTTI;

  static constexpr uint32_t c_defaultSize = 512;

  KvTextureDepthObject() : KvTextureDepthObject(c_defaultSize, c_defaultSize) {}
  KvTextureDepthObject(uint32_t width, uint32_t height);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Null until Init and after Release.
  std::shared_ptr<Graphics::CTexture2D> Get() const;
  /// Brings the texture up to date, also between frames, and copies it with the top row first; outside it the depth is
  /// 1. Throws CbException when it is in no scene graph or the device has no room for it.
  KvField2D<float> ReadDepths(Graphics::CDevice& device);
  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  KvCamera& GetCamera() { return camera_; }
  const KvCamera& GetCamera() const { return camera_; }
  void SetCullMode(Graphics::ECullMode mode);  ///< back faces at first

  void AddDepthObject(KvSceneObject& object);
  void RemoveDepthObject(const KvSceneObject& object);
  void RemoveAllDepthObjects();
  bool HasDepthObjects() const { return !objects_.empty(); }
  KvSceneObjectList GetDepthObjects() const;
  const DepthData& GetDepthData() const { return objects_; }

  /// Where the objects are drawn: by these transforms, untransformed, or where they really are.
  void UpdateVisualTransforms(std::shared_ptr<const KvVisualTransforms> transforms);
  void UpdateVisualTransformsFull() { setPlacement(nullptr, true); }
  void ResetVisualTransforms() { setPlacement(nullptr, false); }

  /// Whether the texture is stale. Changes of the objects, of the settings and of the camera make it so.
  bool IsDirty() const { return isDirty_ || camera_ != drawnCamera_; }
  void SetDirty(bool dirty = true);

  /// When the device has no room for the texture, Get stays null and drawing does nothing.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;
  void OnBeforeResizeBuffers(Graphics::CDevice&) override { Release(); }

  void Update(KvObservable& sender, EMessage message, void* data) override;
  using KvTextureObject::Update;

 private:
  void setPlacement(std::shared_ptr<const KvVisualTransforms> transforms, bool full);

  uint32_t width_, height_;
  KvCamera camera_, drawnCamera_;
  KvEffectTextureDepth effect_;
  DepthData objects_;
  std::shared_ptr<const KvVisualTransforms> visualTransforms_;
  std::shared_ptr<Graphics::CRenderTarget> target_;
  bool isFull_ = false;
  bool isDirty_ = true;
};
