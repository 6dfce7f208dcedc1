#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "view3d/effects/EffectPhongTube.h"
#include "view3d/lines/LineObjectMeshRenderer.h"
#include "view3d/objects/GlyphObject.h"

/// Draws a line as a lit tube whose radius is the line's width, and its highlighted dots as spheres.
class KvLineObjectTubeRenderer : public KvLineObjectMeshRenderer {
 public:
  using KvLineObjectMeshRenderer::KvLineObjectMeshRenderer;

  void Init(Graphics::CDevice& device, const KvPolyline3D& polyline, const std::vector<SHighlightRegion>& regions,
            const std::vector<SHighlightDot>& dots) override;
  void OnBeforeDraw() override;
  void DrawDots(Graphics::CDevice& device, bool transparentPass) override;

 private:
  void initHighlightDots(Graphics::CDevice& device, const std::vector<SHighlightDot>& dots);

  KvEffectPhongTube effect_;
  std::unique_ptr<KvGlyphObject> dots_;  // null without any
  std::vector<float> dotSizes_;
  std::optional<float> dotDiameter_;  // of a dot of size 1, as the glyphs are scaled now
};
