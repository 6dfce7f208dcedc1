#pragma once

#include <cstdint>
#include <map>

#include "view3d/controls/SceneControlStatic.h"
#include "view3d/textures/Texture2DObject.h"

/// A text over one picture out of a set. It is hit only where that picture is not transparent.
///
/// The textures stay their owner's; one that is destroyed counts as missing. Without its current texture the control
/// shows only its text, and is not hit.
class KvSceneControlMultiTextured : public KvSceneControlStatic {
 public:
  static constexpr uint32_t c_noTexture = 0xFFFFFFFF;

  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// The first one becomes current, unless one was chosen before.
  void AddTexture(uint32_t id, KvTexture2DObject* texture);
  KvTexture2DObject* GetTexture(uint32_t id) const;  ///< may be null
  void CopyTextureReference(uint32_t destination, uint32_t source) { textures_[destination] = GetTexture(source); }
  void RemoveTexture(uint32_t id) { textures_.erase(id); }
  void RemoveAllTextures() { textures_.clear(); }
  uint32_t GetCurrentTexture() const { return current_; }
  void SetCurrentTexture(uint32_t id) { current_ = id; }

  /// The part of the control's width and height that the picture covers, each from 0 to 1.
  const CbVector2f& GetTextureScaling() const { return scaling_; }
  void SetTextureScaling(const CbVector2f& scaling);
  const QPoint& GetTextureOffset() const { return offset_; }
  void SetTextureOffset(const QPoint& offset) { offset_ = offset; }
  /// Whether the control is hit beside its picture; at first it is.
  void SetMouseOverOutsideTexture(bool isHit) { isHitOutsideTexture_ = isHit; }

  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;

 protected:
  bool isPixelTransparent(float u, float v) const override;

 private:
  std::map<uint32_t, KvObservablePointerWeak<KvTexture2DObject>> textures_;
  uint32_t current_ = c_noTexture;
  CbVector2f scaling_{1, 1};
  QPoint offset_;
  bool isHitOutsideTexture_ = true;
};
