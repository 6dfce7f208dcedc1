#pragma once

#include <QPoint>
#include <memory>

#include "foundation/base/Rect.h"
#include "view3d/render/QuadObject.h"
#include "view3d/textures/Texture2DObject.h"

class KvEffectSimple;

/// Shows a texture in a rectangle of pixels: behind everything else and over all of the viewport, until it is given a
/// depth and a position. Usually a view item.
class KvBackgroundTextureObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvBackgroundTextureObject();  ///< with a texture of its own that has no picture yet
  /// The texture is borrowed. When it has gone nothing is drawn, and Init throws CbException.
  explicit KvBackgroundTextureObject(KvTexture2DObject& texture);
  explicit KvBackgroundTextureObject(std::unique_ptr<KvTexture2DObject> texture);
  ~KvBackgroundTextureObject() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  KvTexture2DObject* GetTexture2DObject() const { return texture_.Get(); }
  void SetPosition(const QPoint& topLeft, const QPoint& bottomRight);
  /// Without a position of its own these give the viewport that was last drawn.
  void GetPosition(QPoint& topLeft, QPoint& bottomRight) const;
  int GetWidth() const { return rectangle_.GetWidth(); }
  int GetHeight() const { return rectangle_.GetHeight(); }

  void SetColor(KvColorRGBA color) { color_ = color; }  ///< the texels are multiplied by it
  KvColorRGBA GetColor() const { return color_; }
  void SetDepth(float depth) { depth_ = depth; }  ///< from 0, before everything, to 1
  float GetDepth() const { return depth_; }
  /// Whether the object's own transformation moves the corners, in pixels.
  void SetUseTransformation(bool use) { useTransformation_ = use; }
  /// Whether the texture is cut off evenly at two sides, instead of being stretched to the rectangle.
  void SetPreserverAspectRatioTexture(bool preserve) { preserveAspectRatio_ = preserve; }

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  using KvSceneObject::DrawGeometry;

 private:
  CbVector2f getShownShare() const;

  std::unique_ptr<KvTexture2DObject> ownTexture_;
  KvObservablePointerWeak<KvTexture2DObject> texture_;
  std::unique_ptr<KvEffectSimple> effect_;
  KvQuadObject quad_;
  KvRect rectangle_;
  KvColorRGBA color_ = KvColorRGBA::c_WHITE;
  float depth_ = 1;
  bool isPositionSet_ = false;
  bool useTransformation_ = false;
  bool preserveAspectRatio_ = false;
};
