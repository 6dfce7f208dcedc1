#pragma once

#include <QImage>
#include <memory>

#include "view3d/textures/TextureObject.h"

namespace Graphics {
class CRenderTarget;
class CTexture2D;
}  // namespace Graphics

/// A picture on the device: either filled from texels that the object keeps, or a render target to be drawn into.
///
///     auto& texture = graph.AppendViewItem(std::make_unique<KvTexture2DObject>(64, 64));
///     texture.GetTexelArray().fill(Qt::red);
///     texture.Update();  // after each change of the texels
class KvTexture2DObject : public KvTextureObject {
 public:
  enum class EUsage { Plain, RenderTarget };

  static const CbRTTI RTTI;

  KvTexture2DObject() : KvTexture2DObject(1, 1) {}
  KvTexture2DObject(uint32_t width, uint32_t height, Graphics::EFormat format = Graphics::EFormat::Color,
                    EUsage usage = EUsage::Plain);
  /// With the picture's size and colours. A null picture is no error: Get stays null.
  explicit KvTexture2DObject(const QImage& picture);
  /// The same with a picture from a file or from the program's resources (":/...").
  explicit KvTexture2DObject(const QString& path) : KvTexture2DObject(QImage(path)) {}

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Null until Init and after Release.
  const std::shared_ptr<Graphics::CTexture2D>& Get() const { return texture_; }
  /// The same after Init, should that be pending.
  const std::shared_ptr<Graphics::CTexture2D>& GetInitialized(Graphics::CDevice& device);
  /// Null for plain textures. Ask for it each time you draw into it: the texels are read back anew after that.
  const std::shared_ptr<Graphics::CRenderTarget>& GetRenderTarget();
  bool IsRenderTarget() const { return usage_ == EUsage::RenderTarget; }

  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  /// Of the device's texture, 0 without one.
  uint32_t GetTexWidth() const;
  uint32_t GetTexHeight() const;
  /// The device's texture keeps its size until the next Init. The texels are cut off or filled up with zeros.
  void SetSize(uint32_t width, uint32_t height);
  /// Gives up the texture and the texels.
  void ResetSize(uint32_t width, uint32_t height);

  /// Only squares whose side is a power of two get mipmaps.
  bool IsMipMapsSupported() const;
  bool GetCreateMips() const { return createMips_; }
  void SetCreateMips(bool create) { createMips_ = create; }

  /// The texels: zeros at first, and of a render target what was drawn. Bytes are QImage::Format_Grayscale8, words of
  /// 32 bits QImage::Format_ARGB32 whatever they mean. Null for an empty size and for texels of other sizes.
  QImage& GetTexelArray() { return updateTexels(); }
  QImage GetTexels() const { return updateTexels(); }

  /// E_FAIL when the device cannot make the texture, and for a plain one whose texels are neither bytes nor words.
  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  void OnBeforeResizeBuffers(Graphics::CDevice& device) override;  ///< releases a render target

  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 private:
  QImage::Format getImageFormat() const;
  QImage& updateTexels() const;
  void upload(Graphics::CDevice& device);

  uint32_t width_, height_;
  EUsage usage_;
  bool createMips_ = false;
  bool isPictureMissing_ = false;
  Graphics::CDevice* device_ = nullptr;  // of the texture
  std::shared_ptr<Graphics::CTexture2D> texture_;
  std::shared_ptr<Graphics::CRenderTarget> renderTarget_;
  mutable QImage texels_;  // made when first asked for
  mutable bool isReadBackPending_ = false;
};
