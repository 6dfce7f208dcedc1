#pragma once

#include <functional>

#include "foundation/base/Color.h"
#include "foundation/graphics/Codes.h"
#include "view3d/scenegraph/SceneObject.h"

/// Owns a texture of the device for effects to sample, and draws nothing itself. As a view item it is initialised and
/// released with its scene; any other is its owner's to initialise and release.
///
/// Filter, wrap mode and border colour are only kept here, for the effects to ask.
class KvTextureObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  Graphics::EFormat GetFormat() const { return format_; }
  Graphics::ETextureFilter GetFilter() const { return filter_; }
  void SetFilter(Graphics::ETextureFilter filter) { filter_ = filter; }
  Graphics::ETextureWrapMode GetWrapMode() const { return wrapMode_; }
  void SetWrapMode(Graphics::ETextureWrapMode mode) { wrapMode_ = mode; }
  KvColorRGBA GetBorderColor() const { return borderColor_; }
  bool HasBorderColor() const { return hasBorderColor_; }
  void SetBorderColor(KvColorRGBA color, bool hasBorderColor);

  int32_t Draw(Graphics::CDevice&, bool /*transparentPass*/) override { return 0; }
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  explicit KvTextureObject(Graphics::EFormat format);

  /// Whether the processor's texels can have this format: bytes or 32-bit words.
  bool hasPlainTexels() const;
  /// Runs what creates the device's texture, then the base's Init. E_FAIL when it throws; a lost device is passed on.
  int32_t initWith(Graphics::CDevice& device, const std::function<void()>& create);

 private:
  Graphics::EFormat format_;
  Graphics::ETextureFilter filter_ = Graphics::ETextureFilter::Linear;
  Graphics::ETextureWrapMode wrapMode_ = Graphics::ETextureWrapMode::Clamp;
  KvColorRGBA borderColor_ = KvColorRGBA::c_BLACK;
  bool hasBorderColor_ = false;
};
