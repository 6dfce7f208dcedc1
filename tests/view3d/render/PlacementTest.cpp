#include <gtest/gtest.h>

#include "foundation/shapes/Primitive.h"
#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"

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
