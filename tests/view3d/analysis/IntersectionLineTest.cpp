#include <gtest/gtest.h>

#include "tests/support/Meshes.h"
#include "tests/view3d/Placed.h"
#include "view3d/analysis/EffectIntersectionLine.h"

namespace {

/// Whether a pixel of that colour is at most two pixels away.
bool IsNear(const QImage& picture, int x, int y, QColor color) {
  for (int i = std::max(x - 2, 0); i <= std::min(x + 2, picture.width() - 1); ++i) {
    for (int k = std::max(y - 2, 0); k <= std::min(y + 2, picture.height() - 1); ++k) {
      if (picture.pixelColor(i, k) == color) return true;
    }
  }
  return false;
}

TEST(IntersectionLine, OutlinesTheVisiblePartThatIsInside) {
  for (const auto projection : c_projections) {
    CPlacedScene scene(projection, TestMeshes::MakeBall(1));
    auto& effect = scene.Use<KvEffectIntersectionLine>();
    effect.SetIntersectionLineColor({0x000000FF});
    const CbVector3f corner = scene.world.GetTranslation() + CbVector3f{-0.2f, -0.3f, -2};
    KvTriangulationObject& volume = scene.Add(TestMeshes::MakeBox({0, 0, 0}, {4, 4, 4}), KvColorRGBA::c_BLACK);
    volume.SetTranslation(corner);
    volume.SetVisible(false);
    effect.AddIntersectionObject(volume);

    // The second picture is larger, and the object translucent.
    for (const float opacity : {1.0f, 0.5f}) {
      scene.object.GetCurrentMaterial().GetProperty(0)->SetOpacity(opacity);
      const QImage picture = scene.Draw();
      const QImage inside = scene.Paint([&](const RayCheck::SRay&, std::span<const RayCheck::SHit> hits) {
        const bool isInside = !hits.empty() && hits[0].point.x > corner.x && hits[0].point.y > corner.y;
        return isInside ? KvColorRGBA::c_BLACK : KvColorRGBA::c_WHITE;
      });
      int border = 0, missing = 0, stray = 0;
      for (int y = 0; y < picture.height(); ++y) {
        for (int x = 1; x < picture.width(); ++x) {
          const bool isBorder = inside.pixel(x, y) != inside.pixel(x - 1, y);
          const bool isNearBorder = IsNear(inside, x, y, Qt::black) && IsNear(inside, x, y, Qt::white);
          border += isBorder;
          missing += isBorder && !IsNear(picture, x, y, Qt::blue);
          stray += !isNearBorder && picture.pixelColor(x, y) != Qt::white;
        }
      }
      EXPECT_GT(border, 50);
      EXPECT_EQ(missing, 0);
      EXPECT_EQ(stray, 0);
      scene.OnSize(120, 100);
    }

    scene.GetSceneGraph().RemoveItem(volume);
    const QImage empty = scene.Draw();
    EXPECT_TRUE(RayCheck::Matches(empty, RayCheck::CWorld().Paint(scene.GetView())));
  }
}

}  // namespace
