#include <gtest/gtest.h>

#include "tests/view3d/Placed.h"
#include "view3d/objects/TexturePlaneObject.h"

TEST(TexturePlane, ShowsEachCellAsAGreyOnItsSquare) {
  for (const auto projection : c_projections) {
    CTestScene scene({120, 100});
    scene.camera->GetCamera().SetMode(projection, KvCamera::EViewMode::Keep);
    auto& plane = scene.GetSceneGraph().AppendItem(
        std::make_unique<KvTexturePlaneObject>(KvRect{.left = 2, .right = 5, .top = -1, .bottom = 1}));
    static_cast<KvPropertyPhong&>(*plane.GetCurrentMaterial().GetProperty(0)).SetColorSpecular(KvColorRGBA::c_BLACK);
    const CbMatrix4Rf world = Place(plane, {0, 0, 1}, 0.4f, {3, 1, 2});
    scene.SetBackgroundColor(KvColorRGBA::c_RED);
    scene.LookFrom({0, 0, 1});
    const auto getGrey = [&](const QImage& picture, int x, int y) {
      const QPointF at = RayCheck::ViewOf(scene.camera->GetCamera())
                             .Project(world.TransformPoint({2.5f + float(x), float(y) - 0.5f, 0}));
      return qGreen(picture.pixel(int(at.x()), int(at.y())));
    };
    const int white = getGrey(scene.Draw(), 1, 1);
    ASSERT_GT(white, 100);

    KvField2D<float> field(3, 2, 7);
    field.GetValues() = {0, 2, 4, 10, 7, 6};
    plane.SetTexture(field);
    const QImage picture = scene.Draw();
    const double shares[] = {0, 0.2, 0.4, 1, 0, 0.6};
    // The filter is linear, and a pixel's centre is not quite a cell's.
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(getGrey(picture, i % 3, i / 3), white * shares[i], 10) << i;

    field.GetValues().assign(6, 3);
    plane.SetTexture(field);
    EXPECT_EQ(getGrey(scene.Draw(), 1, 1), white);
    EXPECT_THROW(plane.SetTexture(KvField2D<float>(2, 2)), CbException);
  }
}
