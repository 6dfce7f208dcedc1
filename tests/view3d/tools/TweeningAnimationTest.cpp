#include "view3d/tools/TweeningAnimation.h"

#include <gtest/gtest.h>

#include "foundation/base/DataManager.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Scenes.h"
#include "view3d/effects/EffectPhongTweening.h"
#include "view3d/objects/TweeningTarget.h"

namespace {

using Geometry::CTriangulation;
using Positions = std::vector<CbVector3f>;

const CbMatrix4Rf c_groupPlace =
    CbMatrix4Rf::CreateRotation({1, 2, 3}, 0.7f) * CbMatrix4Rf::CreateTranslation({1, -2, 1});
const CbMatrix4Rf c_place = CbMatrix4Rf::CreateRotation({0, 0, 1}, 0.4f) * CbMatrix4Rf::CreateTranslation({0, 1, 0});
const CbMatrix4Rf c_step = CbMatrix4Rf::CreateRotation({0, 1, 0}, 0.8f) * CbMatrix4Rf::CreateTranslation({2, 0, 1});

Positions Map(Positions positions, const CbMatrix4Rf& matrix) {
  for (CbVector3f& position : positions) position = matrix.TransformPoint(position);
  return positions;
}

struct TweeningAnimation : testing::Test {
  static void SetUpTestSuite() { EnsureGuiApplication(); }
  TweeningAnimation() {
    group.SetTransformation(KvTransformation(c_groupPlace));
    object.SetTransformation(KvTransformation(c_place));
    object.GetCurrentMaterial().SetProperty(0, MakeUnlitProperty(KvColorRGBA::c_RED));
    scene.LookFrom({1, 5, 2});
    scene.LookAt(KvBoundingSphere({0, 0, 0}, 10), 0);
    scene.Draw();
  }

  /// Whether the next frame has the outline of the blend.
  testing::AssertionResult Shows(const Positions& from, const Positions& to, float t) {
    CTriangulation blend = ring;
    for (uint32_t i = 0; i < from.size(); ++i) blend.SetPosition(i, from[i] + (to[i] - from[i]) * t);
    RayCheck::CWorld world;
    world.Add(blend, c_place * c_groupPlace, KvColorRGBA::c_RED);
    return RayCheck::Matches(scene.Draw(), world.Paint(RayCheck::ViewOf(scene.camera->GetCamera())));
  }

  const CTriangulation ring = TestMeshes::MakeRing(4, 1.5f, 10, 6);
  const Positions a{ring.GetPositions().begin(), ring.GetPositions().end()};
  const Positions b = Map(a, CbMatrix4Rf::CreateScaling({1.5f, 0.5f, 2})), c = Map(a, c_step), d = Map(b, c_step);
  const std::shared_ptr<CTriangulation> mesh = std::make_shared<CTriangulation>(ring);
  const KvNodePtr node = std::make_shared<KvNode>("ring", std::make_shared<KvDataManager>(), mesh);
  CTestScene scene;
  KvEffectPhongTweening& effect = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvEffectPhongTweening>());
  KvGroupObject& group = scene.GetSceneGraph().AppendItem(std::make_unique<KvGroupObject>());
  KvTriangulationObject& object = group.AppendItem(std::make_unique<KvTriangulationObject>(node));
};

}  // namespace

TEST_F(TweeningAnimation, RunsFromKeyFrameToKeyFrame) {
  KvTweeningAnimation animation(object, b, &effect);
  EXPECT_TRUE(Shows(a, b, 0));
  animation.SetTime(0.4f);
  EXPECT_FALSE(object.GetForceInit()) << "time alone uploads nothing";
  EXPECT_TRUE(Shows(a, b, 0.4f));

  animation.SetTime(1);
  animation.SetNextKeyFrame(c, true);
  animation.AddFlags(KvTweeningAnimation::c_easeInAndOut);
  animation.SetTime(0.25f);
  EXPECT_TRUE(Shows(b, c, 0.1464466f));

  scene.GetSceneGraph().SetCameraMode(KvCamera::EProjectionMode::Orthographic);
  animation.RemoveFlags(KvTweeningAnimation::c_easeInAndOut);
  animation.SetNextKeyFrame(d, true);
  animation.SetTime(0.7f);
  EXPECT_TRUE(Shows(c, d, 0.7f));
}

TEST_F(TweeningAnimation, MatricesMoveOnFromTheLastKeyFrameAndTurnItsNormals) {
  KvTweeningAnimation animation(object, c_step, &effect);
  Positions from = a;
  for (int key = 0; key < 3; ++key) {
    const Positions to = Map(from, c_step);
    animation.SetTime(0.5f);
    EXPECT_TRUE(Shows(from, to, 0.5f)) << key;
    const auto& normals =
        *mesh->Find(key % 2 ? Geometry::Attributes::Normal : Geometry::Attributes::NormalInterpolated);
    EXPECT_LT((normals[7] - Geometry::ComputeNormals(ring, to)[7]).Length(), 1e-4f);
    animation.SetNextKeyFrame(c_step);
    from = to;
  }
}

TEST_F(TweeningAnimation, ANewKeyFrameChangesNoLitPixel) {
  object.GetCurrentMaterial().SetProperty(0, MakePhongProperty(KvColorRGBA::c_GOLD));
  object.SetSmoothNormalsIterations(2);
  KvTweeningAnimation animation(object, b, &effect);
  for (const Positions& next : {c, d, Positions(3)}) {
    animation.SetTime(1);
    const QImage before = scene.Draw();
    animation.SetNextKeyFrame(next, true);
    EXPECT_TRUE(RayCheck::Matches(scene.Draw(), before));
  }
}

TEST_F(TweeningAnimation, RunsOnAWorkerThroughMessages) {
  const KvSceneMessageHandler handler(scene);
  object.GetCurrentMaterial().SetShader(0, &effect);
  RunOnWorker([&] {
    KvTweeningAnimation animation(object, b, nullptr, &handler);
    animation.SetNextKeyFrame(c, true);
    animation.SetTime(0.25f);
    KvMessageRunnableScene::Send(handler, [](KvD3DScene&) {});  // behind all that was posted
  });
  EXPECT_TRUE(Shows(b, c, 0.25f));
}

TEST_F(TweeningAnimation, RefusesWhatDoesNotFit) {
  EXPECT_THROW(KvTweeningAnimation(object, Positions(3), &effect), CbException);
  KvTweeningAnimation animation(object, b, &effect);
  mesh->AddVertex({});
  animation.SetNextKeyFrame(c, true);
  EXPECT_EQ(mesh->GetPositions()[0], a[0]);
  EXPECT_EQ(effect.GetTweeningFactor(), 1);

  mesh->Remove(Geometry::EDomain::Vertex, "positionInterpolated");
  mesh->GetOrCreate(Geometry::CAttributeId<float>{Geometry::EDomain::Vertex, "positionInterpolated", 0, false});
  EXPECT_THROW(KvTweeningAnimation(object, c_step, &effect), CbExceptionPreconditionViolation);
  object.SetData(nullptr);
  EXPECT_THROW(animation.SetNextKeyFrame(c_step), CbException);
}
