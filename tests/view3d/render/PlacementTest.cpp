#include <gtest/gtest.h>

#include <tuple>

#include "foundation/shapes/Primitive.h"
#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/lines/PolylineObject.h"

using EProjection = KvCamera::EProjectionMode;
using Geometry::EPrimitiveType;

TEST(Placement, ObjectsAreDrawnWhereRaysMeetThem) {
  for (const EProjection projection : {EProjection::Perspective, EProjection::Orthographic}) {
    CTestScene scene({120, 80});
    scene.camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    const auto arrow =
        Geometry::MakePrimitive(EPrimitiveType::Arrow, {.arrow = {.headRadius = 0.3f, .shaftRadius = 0.1f}});
    const auto cube = Geometry::MakePrimitive(EPrimitiveType::Cube);
    const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotation({1, 2, 0}, 1);
    const CbVector3f shift{0.4f, 0.1f, 0.3f};

    auto& father = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
    father.SetTranslation(shift);
    KvTriangulationObject& turned = scene.AddUnlit(arrow, KvColorRGBA::c_RED);
    turned.MoveTo(father);
    turned.SetRotation(turn);
    scene.AddUnlit(cube, {0x800000FF});
    scene.LookFrom({1, 3, 2});
    const QImage picture = scene.Draw();

    const auto paint = [&](const CbVector3f& place) {
      RayCheck::CWorld world;
      world.Add(arrow, turn * CbMatrix4Rf::CreateTranslation(place), KvColorRGBA::c_RED);
      world.Add(cube, {}, {0x800000FF});
      return world.Paint(RayCheck::ViewOf(scene.camera->GetCamera()));
    };
    EXPECT_TRUE(RayCheck::Matches(picture, paint(shift)));
    EXPECT_FALSE(RayCheck::Matches(picture, paint(shift + CbVector3f{0, 0, 0.1f}))) << "the check sees a few pixels";
  }
}

// Products count front and back faces, and lines show their front faces only.
TEST(Placement, AMirroredGroupIsSeenFromOutside) {
  CTestScene scene({120, 80});
  auto& group = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  auto& product = group.AppendItem(std::make_unique<KvCSGProduct>());
  product.EnableCSG(true);
  scene.Add(TestMeshes::MakeBox({-1, -1, -1}, {1, 1, 1}), KvColorRGBA::c_GOLD).MoveTo(product);
  KvTriangulationObject& hole = scene.Add(TestMeshes::MakeBox({0, 0, 0}, {2, 2, 2}), KvColorRGBA::c_BLUE);
  hole.MoveTo(product);
  product.SetComplemented(hole, true);
  for (const auto& [renderer, width, x] :
       {std::tuple{KvLineObject::eR_Tube, 0.3f, -2.0f}, {KvLineObject::eR_WideLine, 4.0f, 2.0f}}) {
    const auto polyline = std::make_shared<KvPolyline3D>();
    for (const float z : {-1.0f, 1.0f}) polyline->AppendVertexTail({x, 0, z});
    auto& line = group.AppendItem(std::make_unique<KvPolylineObject>(polyline));
    line.SetRenderer(renderer);
    line.SetLineWidth(width);
  }
  scene.LookFrom({1, 3, 2});
  const QImage picture = scene.Draw();
  group.GetTransformation().SetScaling({-1, 1, 1});
  scene.LookFrom({-1, 3, 2});
  EXPECT_TRUE(RayCheck::Matches(scene.Draw(), picture.mirrored(true, false)));
}
