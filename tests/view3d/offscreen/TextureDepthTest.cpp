#include <gtest/gtest.h>

#include <cstring>

#include "foundation/graphics/Resources.h"
#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/support/Stored.h"
#include "tests/view3d/Scenes.h"
#include "view3d/offscreen/TextureDepthObject.h"
#include "view3d/scenegraph/VisualTransforms.h"

namespace {

constexpr int c_width = 40, c_height = 30;
constexpr float c_near = 2, c_far = 30;

class TextureDepthTest : public testing::Test {
 protected:
  TextureDepthTest() {
    camera.SetViewParams({0, 0, 10}, {0, 0, 0}, {0, 1, 0});
    camera.SetProjParams(0.5f, c_near, c_far);
    camera.SetWidth(c_width);
    camera.SetHeight(c_height);
    camera.SetScaling(0.21f);
    sheet.MoveTo(father);
    depths.AddDepthObject(sheet);
  }

  std::vector<float> DrawDepths() {
    scene.Draw();
    std::vector<float> texels(c_width * c_height);
    std::memcpy(texels.data(), scene.GetDevice()->ReadTexels(*depths.Get()).data(), texels.size() * sizeof(float));
    return texels;
  }
  bool ShowsSomething() { return std::ranges::min(DrawDepths()) < 1; }

  /// The sheet in that place: the depth of each ray's hit, and exactly 1 beside it.
  void ExpectSheetAt(const CbMatrix4Rf& place) {
    RayCheck::CWorld world;
    world.Add(mesh, place);
    const RayCheck::SView view = RayCheck::ViewOf(camera);
    const std::vector<float> texels = DrawDepths();
    int hitCount = 0, atOutline = 0;
    for (int i = 0; i < c_width * c_height; ++i) {
      const auto hits = world.Cast(view.GetRay({i % c_width + 0.5, i / c_width + 0.5}));
      if (hits.empty() != (texels[size_t(i)] == 1)) {
        ++atOutline;
      } else if (!hits.empty()) {
        const float z = Dot(hits[0].point - view.eye, camera.GetViewDir());
        const float linear = (z - c_near) / (c_far - c_near);
        EXPECT_NEAR(texels[size_t(i)], camera.IsPerspective() ? linear * c_far / z : linear, 1e-5);
        ++hitCount;
      }
    }
    EXPECT_GT(hitCount, 100);
    EXPECT_LE(atOutline, 2);
  }

  CTestScene scene;
  const Geometry::CTriangulation mesh{{{-2, -1.5f, 0}, {2, -1.5f, 0}, {2, 1.5f, 0}, {-2, 1.5f, 0}},
                                      {{0, 1, 2}, {0, 2, 3}}};
  KvGroupObject& father = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  KvTriangulationObject& sheet = scene.Add(mesh, KvColorRGBA::c_RED);
  KvTextureDepthObject& depths =
      scene.GetSceneGraph().AppendViewItem(std::make_unique<KvTextureDepthObject>(c_width, c_height));
  KvCamera& camera = depths.GetCamera();
};

TEST_F(TextureDepthTest, HoldsTheDepthsOfTheRaysHitsAfterEachChange) {
  const CbMatrix4Rf tilt = CbMatrix4Rf::CreateRotation({1, 2, 0}, 0.4f),
                    shift = CbMatrix4Rf::CreateTranslation({1, 0.3f, -2});
  ExpectSheetAt({});
  sheet.SetRotation(tilt);
  ExpectSheetAt(tilt);
  father.SetTranslation(shift.GetTranslation());
  ExpectSheetAt(tilt * shift);
  camera.SetMode(KvCamera::EProjectionMode::Orthographic, KvCamera::EViewMode::Keep);
  ExpectSheetAt(tilt * shift);

  depths.UpdateVisualTransforms(std::make_shared<KvVisualTransforms>(KvVisualTransforms::LevelMap{{&sheet, 1}}));
  father.SetTranslation({0, 0, 3});
  ExpectSheetAt(tilt * shift);
  depths.UpdateVisualTransformsFull();
  ExpectSheetAt({});
  depths.UpdateVisualTransforms(nullptr);
  scene.OnSize(50, 50);
  ExpectSheetAt(tilt * CbMatrix4Rf::CreateTranslation({0, 0, 3}));
}

TEST_F(TextureDepthTest, LeavesOutBackFacesInvisibleAttributesAndWhatHasGone) {
  sheet.SetVisible(false);
  EXPECT_TRUE(ShowsSomething());
  sheet.SetRotation(CbMatrix4Rf::CreateRotation({1, 0, 0}, 3));
  EXPECT_FALSE(ShowsSomething());
  depths.SetCullMode(Graphics::ECullMode::None);
  EXPECT_TRUE(ShowsSomething());
  sheet.SetVisible(0, false);
  EXPECT_FALSE(ShowsSomething());
  sheet.SetVisible(0, true);
  EXPECT_TRUE(ShowsSomething());

  CMessages messages(depths);
  father.RemoveAllItems();
  EXPECT_EQ(messages.Take(), std::vector{EMessage::Changed});
  EXPECT_FALSE(depths.HasDepthObjects());
  EXPECT_FALSE(ShowsSomething());
}

// Its buffers belong to the device that drew the object last.
TEST_F(TextureDepthTest, HoldsAnObjectOfAnotherSceneAndOfNone) {
  CTestScene other;
  other.Add(TestMeshes::MakeBall(3), KvColorRGBA::c_BLUE);
  other.LookFrom({0, 0, 20});
  sheet.MoveTo(other.GetSceneGraph().GetSceneObjects());
  const QImage picture = other.Draw();
  ExpectSheetAt({});
  EXPECT_EQ(other.Draw(), picture);

  const std::unique_ptr<KvSceneObject> free = other.GetSceneGraph().RemoveItem(sheet);
  ExpectSheetAt({});
  scene.Destroy();
  scene.Create(80, 80);
  scene.Add(TestMeshes::MakeBall(3), KvColorRGBA::c_BLUE);
  ExpectSheetAt({});
}

TEST_F(TextureDepthTest, IsReadWithAnyDevice) {
  const KvField2D<float> expected = depths.ReadDepths(*scene.GetDevice());
  const CTestScene other;
  EXPECT_EQ(depths.ReadDepths(*other.GetDevice()).GetValues(), expected.GetValues());
  EXPECT_EQ(depths.ReadDepths(*scene.GetDevice()).GetValues(), expected.GetValues());
}

TEST(EffectTextureDepth, IsStoredWithoutItsCullMode) {
  KvEffectTextureDepth effect;
  effect.SetCullMode(Graphics::ECullMode::Front);
  ExpectSoundStoredForm(effect);
  Load(effect, Store(effect));
  EXPECT_EQ(effect.GetCullMode(), Graphics::ECullMode::Back);
}

TEST_F(TextureDepthTest, IsKeptWhileNothingChangesAndLeavesTheWindowAlone) {
  scene.LookFrom({1, 2, 3});
  const QImage whileDrawn = scene.Draw();
  const std::vector<float> zeros(c_width * c_height);
  scene.GetDevice()->WriteTexels(*depths.Get(), zeros.data());
  depths.AddDepthObject(sheet);
  depths.SetCullMode(Graphics::ECullMode::Back);
  EXPECT_EQ(DrawDepths(), zeros);
  EXPECT_EQ(scene.GetPicture(), whileDrawn);
  depths.RemoveDepthObject(sheet);
  EXPECT_FALSE(ShowsSomething());
  sheet.SetTranslation({1, 1, 1});
  EXPECT_FALSE(depths.IsDirty());
}

}  // namespace
