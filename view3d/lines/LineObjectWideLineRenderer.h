#pragma once

#include "view3d/effects/EffectWideLine.h"
#include "view3d/lines/LineObjectMeshRenderer.h"

/// Draws a line of constant width on the screen. Each segment is a box of eight vertices that the effect spreads.
class KvLineObjectWideLineRenderer : public KvLineObjectMeshRenderer {
 public:
  using KvLineObjectMeshRenderer::KvLineObjectMeshRenderer;

  void Init(Graphics::CDevice& device, const KvPolyline3D& polyline, const std::vector<SHighlightRegion>& regions,
            const std::vector<SHighlightDot>& dots) override;
  void OnBeforeDraw() override;

 protected:
  /// Returns the triangles of each segment; hidden ones have none.
  std::vector<KvMeshRange> createWideLineMesh(KvMesh& mesh, const SLineData& line) const;

 private:
  KvEffectWideLine effect_;
};
