#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "foundation/graphics/Codes.h"

class CbMatrix4Rf;
class QImage;
class QString;
struct CbVector2f;
struct CbVector4f;

namespace Graphics {

class CBuffer;
class CDepthStencil;
class CEffect;
class CRenderTarget;
class CTexture2D;
class CTexture3D;
class CVertexDeclaration;
struct CBlendStateDesc;
struct CDepthStencilStateDesc;
struct CRasterizerStateDesc;

/// Where on the targets a picture is drawn, in pixels from the top left, and the depths it takes.
struct CViewport {
  float x = 0, y = 0, width = 0, height = 0, minDepth = 0, maxDepth = 1;

  /// The clip position of a point that is given in pixels from the viewport's top left.
  CbVector4f PixelToClip(const CbVector2f& pixel, float depth) const;
  /// The size of the smallest target that holds all of it. There a fragment finds its texel at its window position.
  uint32_t GetTargetWidth() const { return static_cast<uint32_t>(x + width); }
  uint32_t GetTargetHeight() const { return static_cast<uint32_t>(y + height); }
  bool operator==(const CViewport&) const = default;
};

/// What is drawn into. Holding them keeps them.
struct STargets {
  std::vector<std::shared_ptr<CRenderTarget>> colors;  // may hold nulls
  std::shared_ptr<CDepthStencil> depthStencil;
};

/// Draws pictures, without needing a window or a display: device, context and resource factory in one.
///
/// Row 0 of every picture is its top, depth runs from 0 to 1, and triangles whose corners run clockwise on the screen
/// are front faces. While the world transformation mirrors, those that run counter-clockwise are, so that an object's
/// outside stays its front. New resources read as zero. Whatever fails throws a Graphics::CException.
///
/// A device belongs to no fixed thread, but only one may use it at a time: before another thread does, the old one
/// calls ReleaseThread. Workers make their own device.
class CDevice {
 public:
  /// The picture is at least 1 x 1 pixels.
  CDevice(uint32_t width, uint32_t height);
  ~CDevice();
  CDevice(const CDevice&) = delete;
  CDevice& operator=(const CDevice&) = delete;

  /// Never 0, and never again that of another device. Another one may stand at the address of one that has gone.
  uint64_t GetId() const;

  /// Makes the picture anew in that size, binds it as target and sets the viewport to all of it.
  void Resize(uint32_t width, uint32_t height);
  /// The finished picture, opaque.
  QImage Present();
  void ReleaseThread();
  /// Returns when all that was drawn so far is done.
  void Finish();

  std::shared_ptr<CTexture2D> CreateTexture(uint32_t width, uint32_t height, EFormat format, bool mipmaps = false);
  std::shared_ptr<CTexture2D> CreateTexture(const QImage& image);
  std::shared_ptr<CTexture3D> CreateTexture3D(uint32_t width, uint32_t height, uint32_t depth, EFormat format);
  std::shared_ptr<CRenderTarget> CreateRenderTarget(uint32_t width, uint32_t height, EFormat format);
  std::shared_ptr<CDepthStencil> CreateDepthStencil(uint32_t width, uint32_t height, EDepthFormat format);
  std::shared_ptr<CBuffer> CreateVertexBuffer(const CVertexDeclaration& declaration, uint32_t count);
  std::shared_ptr<CBuffer> CreateIndexBuffer(EIndexFormat format, uint32_t count);
  std::shared_ptr<CBuffer> CreateConstantBuffer(uint32_t bytes);
  /// Storage blocks for programs. A structured buffer is a u32 counter followed by the elements, a raw one is u32
  /// words.
  std::shared_ptr<CBuffer> CreateStructuredBuffer(uint32_t count, uint32_t stride);
  std::shared_ptr<CBuffer> CreateRawBuffer(uint32_t count);
  /// The most elements of that size which a structured buffer can have.
  uint32_t GetStructuredBufferLimit(uint32_t stride);
  std::shared_ptr<CEffect> CreateEffect();
  bool IsFormatSupported(EFormat format) const;
  /// Whether this device made the buffer.
  bool IsOwner(const CBuffer& buffer) const;

  /// Memory to write the buffer's content into. It is never to be read, and gone with Unmap.
  void* Map(CBuffer& buffer, EMap map);
  void Unmap(CBuffer& buffer);
  /// All that in one: the buffer begins with these bytes then, its other content is lost.
  void WriteBuffer(CBuffer& buffer, const void* content, size_t bytes);
  /// Fills a buffer with one word; sets the counter of a structured one to 0.
  void Clear(CBuffer& buffer, uint32_t word);
  void ResetCounter(CBuffer& buffer);
  /// To be called after drawing with programs that write into buffers, before these are read or cleared.
  void WaitForBufferWrites();

  /// Texels without padding, the top row first. Of a texture with mipmaps only the largest picture.
  void WriteTexels(CTexture2D& texture, const void* texels);
  std::vector<std::byte> ReadTexels(const CTexture2D& texture);
  /// Slice after slice.
  void WriteTexels(CTexture3D& texture, const void* texels);
  std::vector<std::byte> ReadTexels(const CTexture3D& texture);
  /// The texels of a colour format, with their alpha, or those of R8 as greys. Other formats throw.
  QImage ReadImage(const CTexture2D& texture);
  /// One byte a pixel; zeros for a target without stencil.
  std::vector<uint8_t> ReadStencil(const CDepthStencil& target);
  /// Both must have the same size and format.
  void Copy(const CTexture2D& from, CTexture2D& to);
  void GenerateMipmaps(CTexture2D& texture);
  /// Writes what ReadImage gives.
  void SaveTexture(const CTexture2D& texture, const QString& path, EImageFileFormat format);

  /// Up to 8 targets of one size, nulls among them; the device keeps them while they are bound.
  void SetTargets(std::span<CRenderTarget* const> colors, CDepthStencil* depthStencil);
  void SetTarget(CRenderTarget& color, CDepthStencil* depthStencil);
  STargets GetTargets() const;
  /// Clear all of a target, whatever the render states and the viewport are.
  void Clear(CRenderTarget& target, CbVector4f color);
  void Clear(CDepthStencil& target, EClear what, float depth, uint8_t stencil);
  void SetViewport(const CViewport& viewport);
  CViewport GetViewport() const;

  /// Only World, View and Projection can be set. The inverse transpose of a singular matrix is the zero matrix.
  void SetTransform(ETransform transform, const CbMatrix4Rf& matrix);
  CbMatrix4Rf GetTransform(ETransform transform) const;
  /// Transposed, as constant blocks take it.
  CbMatrix4Rf GetTransformForShader(ETransform transform) const;

  /// Setting states that are set already costs nothing.
  void SetRasterizer(const CRasterizerStateDesc& state);
  void SetBlend(const CBlendStateDesc& state);
  void SetDepthStencil(const CDepthStencilStateDesc& state, uint32_t reference);
  const CRasterizerStateDesc& GetRasterizer() const;
  const CBlendStateDesc& GetBlend() const;
  const CDepthStencilStateDesc& GetDepthStencil() const;
  uint32_t GetStencilReference() const;

  /// Draw `count` vertices or indices from `first` on, with the effect that was applied last.
  void Draw(ETopology topology, CBuffer& vertices, uint32_t count, uint32_t first = 0);
  void DrawIndexed(ETopology topology, CBuffer& vertices, CBuffer& indices, uint32_t count, uint32_t first = 0);

 private:
  friend class CEffect;

  struct SImplementation;
  std::unique_ptr<SImplementation> impl_;
};

/// Remembers what is drawn into and binds it again, at the latest when it goes.
class CRenderTargetsSnapshot {
 public:
  explicit CRenderTargetsSnapshot(CDevice& device);
  ~CRenderTargetsSnapshot();
  CRenderTargetsSnapshot(const CRenderTargetsSnapshot&) = delete;
  CRenderTargetsSnapshot& operator=(const CRenderTargetsSnapshot&) = delete;

  void Restore();

 private:
  CDevice* device_;  // null once restored
  STargets targets_;
};

}  // namespace Graphics
