#include <gtest/gtest.h>

#include "tests/support/Meshes.h"
#include "tests/view3d/Placed.h"
#include "view3d/analysis/EffectPhongUndercut.h"

namespace {

using ETechnique = KvEffectPhongUndercut::ETechnique;

// Translucent, the picture tells how many surfaces are left, also in the passes that draw no colours.
TEST(Undercut, KeepsThePartOfASphereThatLooksAwayFromBothDirections) {
  const CbVector3f first{1, 0, 0.5f}, second{0, 1, 0.3f};
  for (const auto projection : c_projections) {
    for (const KvColorRGBA color : {KvColorRGBA::c_RED, KvColorRGBA{0x80FF0000}}) {
      CPlacedScene scene(projection, TestMeshes::MakeBall(1));
      scene.object.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(color));
      auto& effect = scene.Use<KvEffectPhongUndercut>();
      effect.SetTechniqueActive(ETechnique::DirectionalCulling);
      effect.SetDirection(0, first);
      effect.SetDirection(1, second);
      const QImage expected = scene.Paint([&](const RayCheck::SRay&, std::span<const RayCheck::SHit> hits) {
        std::vector<RayCheck::SHit> kept;
        for (RayCheck::SHit hit : hits) {
          const CbVector3f normal = scene.world.GetInverse().TransformPoint(hit.point);
          hit.color = color;
          if (Dot(normal, first) <= 0 && Dot(normal, second) <= 0) kept.push_back(hit);
        }
        return RayCheck::Blend(kept);
      });
      EXPECT_TRUE(RayCheck::Matches(scene.Draw(), expected));
    }
  }
}

TEST(Undercut, ShowsBackFacesThroughWhatStandsInFront) {
  CPlacedScene scene(KvCamera::EProjectionMode::Perspective, TestMeshes::MakeBall(1));
  KvTriangulationObject& cover = scene.AddUnlit(TestMeshes::MakeBall(1.1f), KvColorRGBA::c_BLUE);
  cover.SetTranslation(scene.world.GetTranslation());
  cover.MoveToListHead();
  const auto property = MakeUnlitProperty(KvColorRGBA::c_BLACK);
  property->SetColorDiffuse(KvColorRGBA::c_RED);
  property->SetColorDiffuseBackFace(KvColorRGBA::c_BLACK);
  scene.object.GetCurrentMaterial().SetProperty(0, property);
  auto& effect = scene.Use<KvEffectPhongUndercut>();
  effect.SetDirection(0, -scene.world.GetInverse().TransformDirection(scene.GetView().eye - scene.GetView().lookAt));

  const auto getMiddle = [&](ETechnique technique) {
    effect.SetTechniqueActive(technique);
    return scene.Draw().pixelColor(48, 40);
  };
  EXPECT_EQ(getMiddle(ETechnique::Culling), Qt::black);
  EXPECT_EQ(getMiddle(ETechnique::DirectionalCulling), Qt::blue);
  EXPECT_GT(getMiddle(ETechnique::DirectionalCullingOnTop).red(), 240);
}

TEST(Undercut, ForgetsListedObjectsThatAreDestroyed) {
  KvEffectPhongUndercut effect;
  KvTriangulationObject kept;
  {
    KvTriangulationObject destroyed;
    effect.AddTriangulationObjectList({&kept, &destroyed, &kept});
  }
  EXPECT_FALSE(effect.IsObjectListEmpty());
  effect.RemoveTriangulationObject(kept);
  EXPECT_TRUE(effect.IsObjectListEmpty());
}

}  // namespace
