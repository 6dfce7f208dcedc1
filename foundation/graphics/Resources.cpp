#include "foundation/graphics/Resources.h"

#include <epoxy/gl.h>

#include "foundation/graphics/Trash.h"

namespace Graphics {

void CTrash::Add(CHandle::EKind kind, uint32_t name) {
  const std::lock_guard lock(mutex_);
  names_.emplace_back(kind, name);
  isEmpty_ = false;
}

void CTrash::Empty() {
  if (isEmpty_) return;
  const std::lock_guard lock(mutex_);
  for (const auto& [kind, name] : names_) {
    switch (kind) {
      case CHandle::EKind::Texture:
        glDeleteTextures(1, &name);
        break;
      case CHandle::EKind::Buffer:
        glDeleteBuffers(1, &name);
        break;
      case CHandle::EKind::VertexArray:
        glDeleteVertexArrays(1, &name);
        break;
      case CHandle::EKind::Program:
        glDeleteProgram(name);
        break;
    }
  }
  names_.clear();
  isEmpty_ = true;
}

CHandle::CHandle(EKind kind, uint32_t name, std::weak_ptr<CTrash> trash)
    : trash_(std::move(trash)), name_(name), kind_(kind) {}

CHandle::~CHandle() {
  if (const std::shared_ptr<CTrash> trash = trash_.lock()) trash->Add(kind_, name_);
}

bool CHandle::BelongsTo(const std::shared_ptr<CTrash>& trash) const { return trash_.lock() == trash; }

CTexture::CTexture(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, EFormat format)
    : handle_(std::move(handle)), width_(width), height_(height), format_(format) {}

CTexture2D::CTexture2D(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, EFormat format, bool mipmaps)
    : CTexture(std::move(handle), width, height, format), mipmaps_(mipmaps) {}

CTexture3D::CTexture3D(std::unique_ptr<CHandle> handle, uint32_t width, uint32_t height, uint32_t depth, EFormat format)
    : CTexture(std::move(handle), width, height, format), depth_(depth) {}

CBuffer::CBuffer(std::unique_ptr<CHandle> handle, uint64_t size, uint32_t stride, CVertexDeclaration declaration,
                 std::unique_ptr<CHandle> vertexArray)
    : handle_(std::move(handle)),
      vertexArray_(std::move(vertexArray)),
      declaration_(std::move(declaration)),
      size_(size),
      stride_(stride) {}

}  // namespace Graphics
