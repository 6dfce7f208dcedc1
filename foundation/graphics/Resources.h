#pragma once

#include <cstdint>
#include <memory>

#include "foundation/graphics/Codes.h"
#include "foundation/graphics/VertexDeclaration.h"

/// Textures, targets and buffers. A device makes them; they may outlive it and be released on any thread.
namespace Graphics {

class CTrash;

/// An OpenGL name. Its device deletes it, at its next call after the owner has gone.
class CHandle {
 public:
  enum class EKind : uint8_t { Texture, Buffer, VertexArray, Program };

  CHandle(EKind kind, uint32_t name, std::weak_ptr<CTrash> trash);
  ~CHandle();
  CHandle(const CHandle&) = delete;
  CHandle& operator=(const CHandle&) = delete;

  uint32_t GetName() const { return name_; }
  bool BelongsTo(const std::shared_ptr<CTrash>& trash) const;
  bool IsDeviceAlive() const { return !trash_.expired(); }

 private:
  std::weak_ptr<CTrash> trash_;
  uint32_t name_;
  EKind kind_;
};

/// What effects sample.
class CTexture {
 public:
  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }
  /// The texture of a depth target reads as R32F.
  EFormat GetFormat() const { return format_; }
  const CHandle& GetHandle() const { return *handle_; }

 protected:
  CTexture(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, EFormat format);
  ~CTexture() = default;

 private:
  std::unique_ptr<CHandle> handle_;
  uint32_t width_, height_;
  EFormat format_;
};

class CTexture2D : public CTexture, public std::enable_shared_from_this<CTexture2D> {
 public:
  CTexture2D(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, EFormat format, bool mipmaps);

  bool HasMipmaps() const { return mipmaps_; }

 private:
  bool mipmaps_;
};

class CTexture3D : public CTexture {
 public:
  CTexture3D(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, uint32_t depth, EFormat format);

  uint32_t GetDepth() const { return depth_; }

 private:
  uint32_t depth_;
};

/// A texture that can be drawn into.
class CRenderTarget : public std::enable_shared_from_this<CRenderTarget> {
 public:
  explicit CRenderTarget(std::shared_ptr<CTexture2D> texture) : texture_(std::move(texture)) {}

  const std::shared_ptr<CTexture2D>& GetTexture() const { return texture_; }

 private:
  std::shared_ptr<CTexture2D> texture_;
};

class CDepthStencil : public std::enable_shared_from_this<CDepthStencil> {
 public:
  CDepthStencil(std::shared_ptr<CTexture2D> texture, EDepthFormat format)
      : texture_(std::move(texture)), format_(format) {}

  const std::shared_ptr<CTexture2D>& GetTexture() const { return texture_; }
  EDepthFormat GetFormat() const { return format_; }

 private:
  std::shared_ptr<CTexture2D> texture_;
  EDepthFormat format_;
};

/// Vertices, indices, constants, or storage that programs read and write.
class CBuffer {
 public:
  /// A vertex buffer has a declaration and the vertex array that goes with it; of the others `stride` is the size of an
  /// index or of an element, or 1.
  CBuffer(std::unique_ptr<CHandle> handle, uint64_t size, uint32_t stride, CVertexDeclaration declaration = {},
          std::unique_ptr<CHandle> vertexArray = nullptr);

  uint64_t GetSize() const { return size_; }  // in bytes
  uint32_t GetCount() const { return static_cast<uint32_t>(size_ / stride_); }
  uint32_t GetStride() const { return stride_; }
  const CVertexDeclaration& GetVertexDeclaration() const { return declaration_; }
  const CHandle& GetHandle() const { return *handle_; }
  const CHandle* GetVertexArray() const { return vertexArray_.get(); }

 private:
  std::unique_ptr<CHandle> handle_, vertexArray_;
  CVertexDeclaration declaration_;
  uint64_t size_;
  uint32_t stride_;
};

}  // namespace Graphics
