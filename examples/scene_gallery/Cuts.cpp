// Objects that are cut in the picture only: by a clip plane, and by each other.

#include <cmath>

#include "examples/scene_gallery/Gallery.h"
#include "foundation/math/Pi.h"
#include "foundation/shapes/Polyline3D.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/csg/ClipLinesObject.h"
#include "view3d/csg/ClipPatchObject.h"
#include "view3d/scenegraph/ClipPlaneObject.h"
#include "view3d/scenegraph/LightObject.h"

using Geometry::EPrimitiveType;

namespace {

constexpr float c_radius = 5, c_cutHeight = 2;

KvTriangulationObject& AddCutBall(CStage& stage) {
  auto& ball = stage.AddMesh(MakeShape(EPrimitiveType::Sphere, CbVector3f{2, 2, 2} * c_radius), KvColorRGBA::c_GOLD);
  auto& plane = stage.AddToView<KvClipPlaneObject>(KvPlane({0, 0, -1}, CbVector3f{0, 0, c_cutHeight}));
  ball.GetClipPlaneAttributes().AddClipPlane(plane);
  plane.AddClippedObject(&ball);
  stage.LookFrom();
  return ball;
}

void ClipPlane(CStage& stage) { AddCutBall(stage); }

void ClipPatchAndLines(CStage& stage) {
  constexpr uint32_t c_corners = 64;
  KvTriangulationObject& ball = AddCutBall(stage);
  const float radius = std::sqrt(c_radius * c_radius - c_cutHeight * c_cutHeight);
  const auto disc = std::make_shared<Geometry::CTriangulation>();
  KvPolyline3D contour;
  contour.SetClosed();
  for (uint32_t i = 0; i < c_corners; ++i) {
    const float angle = 2 * c_pi * static_cast<float>(i) / c_corners;
    const CbVector3f corner{radius * std::cos(angle), radius * std::sin(angle), c_cutHeight};
    contour.AppendVertexTail(corner);
    disc->AddVertex(corner);
    if (i >= 2) disc->AddTriangle(0, i - 1, i);
  }
  stage.Add<KvClipPatchObject>(disc).setClippedObject(&ball);
  auto& lines = stage.Add<KvClipLinesObject>();
  lines.setClippedObject(&ball);
  lines.SetZShift(-0.05f);
  lines.AssertPolylines({&contour, 1}, {}, {0, 0, -1});
}

/// The cube within the sphere, less two cylinders.
void AddProduct(CStage& stage, float opacity) {
  // The walls of the holes are back faces of the cylinders.
  static_cast<KvLightObject*>(stage.GetSceneGraph().GetSceneObjects().GetLightObjectList().front())
      ->GetLight()
      .SetTwoSidedLighting(true);
  auto& product = stage.Add<KvCSGProduct>();
  product.EnableCSG(true);
  const auto add = [&](Geometry::CTriangulation shape, KvColorRGBA color, bool complemented) -> KvSceneObject& {
    KvTriangulationObject& member = stage.AddMesh(std::move(shape), color, opacity);
    member.MoveTo(product);
    product.SetComplemented(member, complemented);
    return member;
  };
  add(MakeShape(EPrimitiveType::Cube, {10, 10, 10}), KvColorRGBA::c_ROYALBLUE, false);
  add(MakeShape(EPrimitiveType::Sphere, {13, 13, 13}), KvColorRGBA::c_GOLD, false);
  add(MakeShape(EPrimitiveType::Cylinder, {6, 6, 14}, {0, 0, -7}), KvColorRGBA::c_ORANGERED, true);
  add(MakeShape(EPrimitiveType::Cylinder, {5, 5, 14}, {0, 0, -7}), KvColorRGBA::c_MEDIUMSEAGREEN, true)
      .SetRotation(CbMatrix4Rf::CreateRotation({1, 0, 0}, c_pi / 2));
  stage.LookFrom();
}

const SGalleryEntries c_entries{
    {"clip_plane", ClipPlane},
    {"clip_patch_and_lines", ClipPatchAndLines},
    {"csg", [](CStage& stage) { AddProduct(stage, 1); }},
    {"csg_translucent", [](CStage& stage) { AddProduct(stage, 0.5f); }},
};

}  // namespace
