#pragma once

#include <memory>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/graphics/VertexDeclaration.h"
#include "foundation/math/Vector.h"

namespace Graphics {
class CBuffer;
class CDevice;
}  // namespace Graphics

/// Coloured lines, one pixel wide, and their buffer on the device. For lit effects they face +z.
class CLineList {
 public:
  static const Graphics::CVertexDeclaration& GetVertexDeclaration();

  void Clear() { vertices_.clear(); }
  void Add(const CbVector3f& from, const CbVector3f& to, KvColorRGBA color) { Add(from, to, color, color); }
  void Add(const CbVector3f& from, const CbVector3f& to, KvColorRGBA fromColor, KvColorRGBA toColor);

  /// With the effect that is applied. Lines that were added are uploaded first; the buffer only grows.
  void Draw(Graphics::CDevice& device);
  void Release() { buffer_ = nullptr; }

 private:
  struct SVertex {
    CbVector3f position, normal;
    KvColorRGBA color;
  };

  std::vector<SVertex> vertices_;
  std::shared_ptr<Graphics::CBuffer> buffer_;
  bool isBufferStale_ = false;
};
