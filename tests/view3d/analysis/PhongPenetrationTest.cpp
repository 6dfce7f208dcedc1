#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/view3d/Scenes.h"
#include "view3d/analysis/EffectPhongPenetration.h"
#include "view3d/csg/CSGProduct.h"
#include "view3d/render/TransparencyManager.h"

namespace {

using ERenderer = KvTransparencyManager::ETransparencyRenderer;
using EMode = KvEffectPhongPenetration::EPenetrationMode;

/// A golden ball, seen from above, and a box that it may penetrate. Marks are blue.
class PhongPenetrationTest : public testing::Test {
 protected:
  PhongPenetrationTest() {
    volume.SetVisible(false);
    effect.AddPenetratingObject(volume);
    effect.SetPenetrationColor(KvColorRGBA::c_BLUE);
    ball.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &effect);
    KvCamera& camera = scene.camera->GetCamera();
    camera.SetViewParams({0, 0, 20}, {0, 0, 0}, {0, -1, 0});
    camera.SetProjParams(0.3f, 1, 100);
  }

  void Use(ERenderer renderer) { scene.GetSceneGraph().GetTransparencyManager()->SetTransparencyRenderer(renderer); }

  enum ELook { Nothing, Own, Marked };
  static ELook GetLook(const QImage& picture, int x) {
    const QRgb pixel = picture.pixel(x, 40);
    if (pixel == picture.pixel(2, 2)) return Nothing;
    return qBlue(pixel) > qRed(pixel) ? Marked : Own;
  }

  CTestScene scene;
  KvTriangulationObject& volume = scene.Add(TestMeshes::MakeBox({-3, -3, -3}, {3, 3, 3}), KvColorRGBA::c_BLACK);
  KvTriangulationObject& ball = scene.Add(TestMeshes::MakeBall(1), KvColorRGBA::c_GOLD);
  KvEffectPhongPenetration& effect = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhongPenetration>());
};

TEST_F(PhongPenetrationTest, MarksWhatItsModeSays) {
  const struct {
    const char* name;
    float volumeX;
    EMode mode;
    ELook left, right;  // halves of the ball
  } cases[] = {{"inside", 0, EMode::Inside, Marked, Marked}, {"inside", 0, EMode::Outside, Own, Own},
               {"half", -3, EMode::Inside, Marked, Own},     {"half", -3, EMode::Outside, Own, Marked},
               {"beside", -9, EMode::Inside, Own, Own},      {"beside", -9, EMode::Outside, Marked, Marked}};
  // With the attributes named, the pixels decide; else boxes and planes where they can. Both must agree.
  for (const bool byPixels : {false, true}) {
    effect.RemoveAllPenetratingObjects();
    const std::vector<uint32_t> attributes{0};
    effect.AddPenetratingObject(volume, byPixels ? &attributes : nullptr);
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " mode " << int(c.mode) << (byPixels ? " by pixels" : ""));
      volume.SetTranslation({c.volumeX, 0, 0});
      effect.SetPenetrationMode(c.mode);
      for (const float mirror : {1.0f, -1.0f}) {
        volume.GetTransformation().SetScaling({1, mirror, 1});
        const QImage picture = scene.Draw();
        EXPECT_EQ(GetLook(picture, 35), c.left) << mirror;
        EXPECT_EQ(GetLook(picture, 45), c.right) << mirror;
      }
    }
  }
}

TEST_F(PhongPenetrationTest, StencilModeChoosesTheFacesThatAreCounted) {
  using EStencilMode = KvEffectPhongPenetration::EStencilMode;
  const struct {
    const char* name;
    float removedZ;  // the box loses its face at this height
    ELook depthPass, depthFail;
  } cases[] = {{"closed", 0, Marked, Marked}, {"no bottom", -3, Marked, Own}, {"no top", 3, Own, Marked}};
  volume.SetTranslation({-3, 0, 0});  // around the left half of the ball
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto box = std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBox({-3, -3, -3}, {3, 3, 3}));
    std::vector<bool> removed;
    for (const auto& corners : box->GetTriangles()) {
      removed.push_back(
          std::ranges::all_of(corners, [&](uint32_t i) { return box->GetPositions()[i].z == c.removedZ; }));
    }
    box->RemoveTriangles(removed);
    volume.SetData(box);
    volume.Update();
    for (const auto& [mode, look] :
         {std::pair{EStencilMode::DepthPass, c.depthPass}, {EStencilMode::DepthFail, c.depthFail}}) {
      effect.SetStencilMode(mode);
      const QImage picture = scene.Draw();
      EXPECT_EQ(GetLook(picture, 35), look) << int(mode);
      EXPECT_EQ(GetLook(picture, 45), Own) << int(mode);
    }
  }
}

TEST_F(PhongPenetrationTest, PeelingMarksEachLayerOfATranslucentObjectByItself) {
  constexpr KvColorRGBA c_own{0x80FFD700}, c_marked{0x800000FF};
  ball.GetMaterial(KvSceneObject::eOS_Normal).SetProperty(0, MakeUnlitProperty(c_own));
  scene.GetSceneGraph().GetSceneObjects().RemoveAllLights();
  effect.SetPenetrationColorEmissive(KvColorRGBA::c_BLUE);
  // The box's top runs aslant through the ball: there are pixels with no, one and two layers inside.
  const CbMatrix4Rf turn = CbMatrix4Rf::CreateRotation({0, 1, 0}, 0.7f);
  const CbVector3f up = turn.GetRow(2);
  volume.SetRotation(turn);
  volume.SetTranslation(up * -3);
  RayCheck::CWorld world;
  world.Add(TestMeshes::MakeBall(1), {}, c_own);
  const auto shade = [&](const RayCheck::SRay&, std::span<const RayCheck::SHit> hits) {
    std::vector<RayCheck::SHit> marked(hits.begin(), hits.end());
    for (RayCheck::SHit& hit : marked) hit.color = Dot(hit.point, up) < 0 ? c_marked : c_own;
    return RayCheck::Blend(marked);
  };
  const RayCheck::SView view = RayCheck::ViewOf(scene.camera->GetCamera());
  for (const ERenderer renderer : {ERenderer::DepthPeelingSRT, ERenderer::DepthPeelingMRT}) {
    Use(renderer);
    effect.SetIgnorePenetrationTransparentMode(true);
    EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(view), {.step = 3}));
    effect.SetIgnorePenetrationTransparentMode(false);
    EXPECT_TRUE(RayCheck::Matches(scene.Draw(), world.Paint(view, shade), {.step = 3})) << int(renderer);
  }
}

TEST_F(PhongPenetrationTest, TranslucentVertexColorsAreMarkedLikeATranslucentMaterial) {
  constexpr KvColorRGBA c_translucentGold{0x80FFD700};
  auto& property = static_cast<KvPropertyPhong&>(*ball.GetCurrentMaterial().GetProperty(0));
  std::ranges::fill(ball.GetData()->GetOrCreate(Geometry::Attributes::Color), c_translucentGold);
  for (const ERenderer renderer : {ERenderer::None, ERenderer::WeightedAverage, ERenderer::DepthPeelingMRT,
                                   ERenderer::DepthPeelingSRT, ERenderer::LinkedLists}) {
    Use(renderer);
    for (const auto& [mode, volumeX] : {std::pair{EMode::Inside, -3.0f}, {EMode::Outside, -3}, {EMode::Inside, 0}}) {
      effect.SetPenetrationMode(mode);
      volume.SetTranslation({volumeX, 0, 0});
      property.SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColor);
      property.SetOpacity(c_translucentGold.GetFloats()[3]);
      const QImage expected = scene.Draw();
      property.SetDiffuseMaterialSource(KvPropertyPhong::eDMS_VertexColorAlpha);
      property.SetOpacity(1);
      EXPECT_TRUE(RayCheck::Matches(scene.Draw(), expected))
          << "renderer " << int(renderer) << ", mode " << int(mode) << ", at " << volumeX;
    }
  }
}

TEST_F(PhongPenetrationTest, MarksOnlyWhatAProductKeepsOfASubtractedMember) {
  auto& product = scene.GetSceneGraph().AppendItem(std::make_unique<KvCSGProduct>());
  scene.Add(TestMeshes::MakeBox({-2, -2, -2}, {2, 2, 0}), KvColorRGBA::c_RED).MoveTo(product);
  ball.MoveTo(product);
  product.SetComplemented(ball, true);
  product.EnableCSG(true);
  // The dent is made of the ball's back faces. With a colour of their own they look the same when they are marked.
  static_cast<KvPropertyPhong&>(*ball.GetCurrentMaterial().GetProperty(0)).SetColorDiffuseBackFace(KvColorRGBA::c_GOLD);
  volume.SetTranslation({-9, 0, 0});
  const QImage unmarked = scene.Draw();
  volume.SetTranslation({-3, 0, 0});
  EXPECT_TRUE(RayCheck::Matches(scene.Draw(), unmarked));
}

TEST_F(PhongPenetrationTest, AMeshIsInsideThoughItsBoxIsNot) {
  ball.GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0)->SetOpacity(0.5f);
  Use(ERenderer::WeightedAverage);  // marks it only when it is wholly inside
  ball.SetRotation(CbMatrix4Rf::CreateRotation({0, 0, 1}, 0.8f));
  for (const auto& [volumeX, look] : {std::pair{-1.9f, Marked}, {-2.1f, Own}, {-1.9f, Marked}}) {
    volume.SetTranslation({volumeX, 0, 0});
    EXPECT_EQ(GetLook(scene.Draw(), 40), look) << volumeX;
  }
  ball.SetData(std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBall(1.2f)));
  ball.Update();
  EXPECT_EQ(GetLook(scene.Draw(), 40), Own);
}

// The box of the turned ball reaches far through the wall; only the ball itself counts.
TEST_F(PhongPenetrationTest, DrawsOnceWhatLiesInside) {
  struct CCounted : KvTriangulationObject {
    using KvTriangulationObject::KvTriangulationObject;
    int32_t DrawGeometry(Graphics::CDevice&, uint32_t) override { return ++draws, 0; }
    using KvTriangulationObject::DrawGeometry;
    bool IsBesidePicture(const Graphics::CDevice&) override { return false; }
    int draws = 0;
  };
  auto& model = scene.GetSceneGraph().AppendItem(
      std::make_unique<CCounted>(std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeBall(1))));
  model.GetMaterial(KvSceneObject::eOS_Normal).SetShader(0, &effect);
  model.SetRotation(CbMatrix4Rf::CreateRotation({0, 0, 1}, 0.8f));

  Geometry::CTriangulation round = Geometry::MakePrimitive(Geometry::EPrimitiveType::Cylinder, {.tessellation = 4});
  Geometry::Transform(round, CbMatrix4Rf::CreateScaling({6, 6, 6}) * CbMatrix4Rf::CreateTranslation({0, 0, -3}));
  for (const Geometry::CTriangulation& shape : {TestMeshes::MakeBox({-3, -3, -3}, {3, 3, 3}), round}) {
    volume.SetData(std::make_shared<Geometry::CTriangulation>(shape));
    volume.Update();
    for (const auto& [x, draws] : {std::pair{0.0f, 1}, {1.95f, 1}, {2.05f, 2}, {-1.95f, 1}, {-2.05f, 2}, {9.0f, 1}}) {
      model.SetTranslation({x, 0, 0});
      model.draws = 0;
      scene.Draw();
      EXPECT_EQ(model.draws, draws) << "at " << x << " in " << shape.GetTriangleCount() << " triangles";
    }
  }
}

TEST_F(PhongPenetrationTest, LeavesNoTraces) {
  volume.SetTranslation({-3, 0, 0});
  KvTriangulationObject& other = scene.Add(TestMeshes::MakeBall(1), KvColorRGBA::c_BLACK);
  KvMaterial& material = other.GetMaterial(KvSceneObject::eOS_Normal);
  const auto property = ball.GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0);
  const KvColorRGBA color = static_cast<KvPropertyPhong&>(*property).GetColorDiffuse();
  material.SetProperty(0, property);  // shared, but drawn without marks
  other.SetTranslation({0, 0, 5});
  const QImage picture = scene.Draw();
  EXPECT_EQ(GetLook(picture, 35), Own);
  EXPECT_EQ(GetLook(picture, 45), Own);
  EXPECT_EQ(static_cast<KvPropertyPhong&>(*property).GetColorDiffuse(), color);
  EXPECT_TRUE(scene.GetSceneGraph().IsClippingAllowed());
}

TEST_F(PhongPenetrationTest, ForgetsVolumesThatAreGone) {
  EXPECT_TRUE(effect.ExistsPenetratingObject(volume));
  scene.GetSceneGraph().RemoveItem(volume);
  EXPECT_TRUE(effect.IsPenetratingObjectListEmpty());
  EXPECT_EQ(GetLook(scene.Draw(), 40), Own);
}

TEST_F(PhongPenetrationTest, CountsAVolumeOfAnotherScene) {
  volume.SetTranslation({-3, 0, 0});
  const QImage expected = scene.Draw();
  CTestScene other;
  other.Add(TestMeshes::MakeBall(3), KvColorRGBA::c_BLUE);
  volume.MoveTo(other.GetSceneGraph().GetSceneObjects());
  volume.SetVisible(true);
  other.LookFrom({0, 0, 20});
  const QImage picture = other.Draw();
  EXPECT_EQ(scene.Draw(), expected);
  EXPECT_EQ(other.Draw(), picture);
}

TEST_F(PhongPenetrationTest, DrawsTransparentObjectsToo) {
  ball.GetMaterial(KvSceneObject::eOS_Normal).GetProperty(0)->SetOpacity(0.5f);
  EXPECT_EQ(GetLook(scene.Draw(), 40), Marked);
  volume.SetTranslation({-3, 0, 0});
  Use(ERenderer::LinkedLists);
  EXPECT_EQ(GetLook(scene.Draw(), 35), Own) << "where only pixels could tell, it keeps its own colour";
  volume.SetTranslation({0, 0, 0});
  effect.SetIgnorePenetrationTransparentMode(true);
  EXPECT_EQ(GetLook(scene.Draw(), 40), Own);
}

}  // namespace
