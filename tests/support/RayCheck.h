#pragma once

#include <gtest/gtest.h>

#include <QImage>
#include <functional>
#include <span>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/math/Matrix4.h"
#include "foundation/shapes/Triangulation.h"

/// The picture that a scene should give, computed on the processor by one ray through each pixel centre. It shares
/// nothing with the drawing code: no camera matrix, no picking, no mesh conversion.
///
///     RayCheck::CWorld world;
///     world.Add(mesh, placement, KvColorRGBA::c_RED);  // the scene shows the same with an emissive colour
///     EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(RayCheck::ViewOf(camera))));
namespace RayCheck {

struct SRay {
  CbVector3f origin, direction;  ///< the direction has length 1
};

/// Where one looks from, and how that becomes pixels.
struct SView {
  CbVector3f eye, lookAt, up;
  QSize size;
  float fov = 0;            ///< vertical; 0: orthographic
  float unitsPerPixel = 1;  ///< of an orthographic view

  SRay GetRay(QPointF pixel) const;  ///< the centre of the top left pixel is (0.5, 0.5)
  QPointF Project(const CbVector3f& point) const;
};

/// Takes over the settings of a KvCamera without a focus region, and none of its matrices.
template <class Camera>
SView ViewOf(const Camera& camera) {
  return {.eye = camera.GetEyePt(),
          .lookAt = camera.GetLookAt(),
          .up = camera.GetUpVec(),
          .size = {static_cast<int>(camera.GetWidth()), static_cast<int>(camera.GetHeight())},
          .fov = camera.IsPerspective() ? camera.GetFOV() : 0,
          .unitsPerPixel = camera.GetScaling()};
}

struct SHit {
  uint32_t body;  ///< counted in the order of CWorld::Add
  uint32_t triangle;
  float u, v;  ///< the point is (1 - u - v) p0 + u p1 + v p2
  float distance;
  CbVector3f point, normal;  ///< in the world; the normal is the triangle's, outwards
  bool isFrontFace;
  KvColorRGBA color;  ///< of the body
};

/// The colour of a pixel from all hits of its ray, nearest first.
using Shading = std::function<KvColorRGBA(const SRay& ray, std::span<const SHit> hits)>;

/// The bodies' colours, blended by their alpha from the farthest to the nearest. With opaque ones: the nearest.
KvColorRGBA Blend(std::span<const SHit> hits, KvColorRGBA background = KvColorRGBA::c_WHITE);

/// Meshes in their places.
class CWorld {
 public:
  void Add(const Geometry::CTriangulation& mesh, const CbMatrix4Rf& placement = {},
           KvColorRGBA color = KvColorRGBA::c_BLACK);

  /// All hits in front of the ray's origin, nearest first. An edge that two triangles share is hit once.
  std::vector<SHit> Cast(const SRay& ray) const;
  /// Without a shading: Blend on white.
  QImage Paint(const SView& view, const Shading& shading = {}) const;

 private:
  /// A few triangles in a sphere, so that a ray can pass most of a mesh by.
  struct SPatch {
    uint32_t body, firstTriangle;
    KvColorRGBA color;
    CbVector3f centre;
    float radius;
    std::vector<std::array<CbVector3f, 3>> triangles;
  };

  std::vector<SPatch> patches_;
  uint32_t bodyCount_ = 0;
};

struct STolerance {
  int step = 2;          ///< per channel, of 255
  double differing = 0;  ///< part of the pixels that may differ more
};

/// Whether the pictures are equal within the tolerance. A pixel beside an edge of the expected picture may have the
/// colour of either side or one between them. On failure both pictures are written to the working directory.
testing::AssertionResult Matches(const QImage& picture, const QImage& expected, const STolerance& tolerance = {});

}  // namespace RayCheck
