#pragma once

#include "foundation/graphics/ViewSnapshot.h"
#include "view3d/cameras/Camera.h"
#include "view3d/scenegraph/SceneGraph.h"

/// While it lives, coordinates are pixels from the middle of the camera's picture, x to the right and y upwards, and z
/// is the depth. The transformations of the groups that are being drawn do not count.
class CPixelFrame {
 public:
  CPixelFrame(Graphics::CDevice& device, KvSceneGraph& graph, const KvCamera& camera);
  ~CPixelFrame();
  CPixelFrame(const CPixelFrame&) = delete;
  CPixelFrame& operator=(const CPixelFrame&) = delete;

  CbVector2f GetHalfSize() const { return CbVector2f{camera_.GetWidth(), camera_.GetHeight()} / 2; }
  CbVector2f Project(const CbVector3f& world) const;
  /// The same point in pixels from the top left, as texts are placed.
  CbVector2f ToWindow(const CbVector2f& point) const { return GetHalfSize() + CbVector2f{point.x, -point.y}; }

 private:
  Graphics::CViewSnapshot snapshot_;
  KvSceneGraph& graph_;
  const KvCamera& camera_;
};
