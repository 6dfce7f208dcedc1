#pragma once

#include <memory>

#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/render/QuadObject.h"

namespace Graphics {
class CDepthStencil;
class CRenderTarget;
}  // namespace Graphics

/// Draws, in front of everything, the outline of that part of an object's visible surface that lies inside other,
/// closed objects. It draws nothing else of the object.
class KvEffectIntersectionLine : public KvEffect {
 public:
  static const CbRTTI RTTI;

  KvEffectIntersectionLine();

  const CbRTTI& GetRTTI() const override { return RTTI; }

  /// Borrowed, and forgotten when it is destroyed.
  void AddIntersectionObject(KvTriangulationObject& object) { penetration_.AddPenetratingObject(object); }
  void RemoveAllIntersectionObjects() { penetration_.RemoveAllPenetratingObjects(); }
  /// Its alpha is not used.
  void SetIntersectionLineColor(KvColorRGBA color) { color_ = color; }

  int32_t Release() override;

  using KvEffect::DrawShader;
  void DrawShader(Graphics::CDevice& device, KvSceneObject* object, uint32_t attribute,
                  KvShaderProperty* property) override;

 private:
  void fitTargetsToViewport(Graphics::CDevice& device);
  void drawInsideRegion(Graphics::CDevice& device, KvSceneObject& object, uint32_t attribute);
  void drawOutline(Graphics::CDevice& device);

  KvEffectPhongPenetration penetration_;
  KvQuadObject quad_;
  std::shared_ptr<Graphics::CRenderTarget> inside_;  // black where the object is inside, else white
  std::shared_ptr<Graphics::CDepthStencil> depthStencil_;
  KvColorRGBA color_ = KvColorRGBA::c_BLACK;
};
