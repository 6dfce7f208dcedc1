#pragma once

#include <memory>
#include <vector>

#include "foundation/graphics/Codes.h"
#include "view3d/scenegraph/SceneObject.h"

namespace Graphics {
class CRenderTarget;

struct STexture2DDesc {
  uint32_t width = 1, height = 1;
  EFormat format = EFormat::Color;
};
}  // namespace Graphics

/// Owns the render targets of a pass that draws into several at once.
class KvTexture2DMRTObject : public KvSceneObject {
 public:
  KvTexture2DMRTObject(const Graphics::STexture2DDesc& description, uint32_t count);
  explicit KvTexture2DMRTObject(std::vector<Graphics::STexture2DDesc> descriptions);

  uint32_t GetNumberOfRenderTargets() const { return static_cast<uint32_t>(descriptions_.size()); }
  /// Null behind the last one, until Init and after Release.
  std::shared_ptr<Graphics::CRenderTarget> GetRenderTarget(uint32_t index) const;

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Draw(Graphics::CDevice&, bool /*transparentPass*/) override { return 0; }
  int32_t Release() override;

 private:
  std::vector<Graphics::STexture2DDesc> descriptions_;
  std::vector<std::shared_ptr<Graphics::CRenderTarget>> targets_;
};
