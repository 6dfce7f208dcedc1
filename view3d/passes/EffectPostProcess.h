#pragma once

#include <memory>

#include "view3d/render/Effect.h"
#include "view3d/render/QuadObject.h"

namespace Graphics {
class CRenderTarget;
class CTexture2D;
}  // namespace Graphics

/// Works on the finished picture; to be given to KvSceneGraph::AppendPostProcess. Drawing it copies the picture into a
/// texture, from which the derived class draws over the picture.
///
/// A post process never fails a frame: when it cannot be made or throws, the picture stays as it is.
class KvEffectPostProcess : public KvEffect {
 public:
  static const CbRTTI RTTI;

  explicit KvEffectPostProcess(const QString& name);

  const CbRTTI& GetRTTI() const override { return RTTI; }

  int32_t Init(Graphics::CDevice& device) override;
  /// 1 when nothing is bound to be drawn into.
  int32_t Draw(Graphics::CDevice& device, bool transparentPass) override;
  int32_t Release() override;

  /// Begins with the target bound, the default render states and no depth test. Whatever it binds or sets is undone.
  virtual int32_t PostProcess(Graphics::CDevice& device, Graphics::CRenderTarget& target) = 0;

 protected:
  /// For what the derived class needs on the device; called by Init when the size is known.
  virtual void createResources(Graphics::CDevice&) {}
  /// Draws the quad with the current technique. It covers the viewport until it is given other vertices.
  void drawQuad(Graphics::CDevice& device);
  KvQuadObject& getQuadObject() { return quad_; }
  /// The copy of the picture, and its size. It holds all of the target, also when the viewport is only a part of it.
  const std::shared_ptr<Graphics::CTexture2D>& getTexture() const { return frame_; }
  uint32_t getWidth() const;
  uint32_t getHeight() const;

 private:
  KvQuadObject quad_;
  std::shared_ptr<Graphics::CTexture2D> frame_;
};
