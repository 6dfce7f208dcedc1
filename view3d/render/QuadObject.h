#pragma once

#include <memory>

#include "foundation/graphics/VertexDeclaration.h"
#include "view3d/scenegraph/SceneObject.h"

namespace Graphics {
class CBuffer;
}

/// Four vertices of its owner, drawn as a strip with whatever effect is applied. An owner declares them, calls Init,
/// and gives them with SetVertexData; without them nothing is drawn.
class KvQuadObject : public KvSceneObject {
 public:
  static const CbRTTI RTTI;

  KvQuadObject();
  ~KvQuadObject() override;

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Counts from the next Init on.
  void SetVertexDeclaration(const Graphics::CVertexDeclaration& declaration) { declaration_ = declaration; }
  /// Copies four vertices: top left, top right, bottom left, bottom right.
  void SetVertexData(Graphics::CDevice& device, const void* vertices);
  /// All of the view: clip positions of four floats and texture coordinates, ready to be drawn.
  void InitFullScreen(Graphics::CDevice& device);

  int32_t Init(Graphics::CDevice& device) override;
  int32_t Release() override;
  int32_t DrawGeometry(Graphics::CDevice& device, uint32_t attribute) override;
  int32_t DrawGeometry(Graphics::CDevice& device) override;

 private:
  Graphics::CVertexDeclaration declaration_;
  std::shared_ptr<Graphics::CBuffer> vertices_;
  bool hasVertexData_ = false;
};
