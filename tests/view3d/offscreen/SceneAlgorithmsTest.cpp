#include <gtest/gtest.h>

#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Placed.h"
#include "view3d/offscreen/DistanceManager.h"
#include "view3d/offscreen/OptimizeLookAt.h"
#include "view3d/offscreen/TriangulationToAmbientOcclusionValues.h"
#include "view3d/scenegraph/VisualTransforms.h"

namespace {

using Geometry::CTriangulation;
using TestMeshes::MakeBall;
using TestMeshes::MakeBox;
using EDirection = KvDistanceManager::EDirection;

#define EXPECT_AT(point, ...) EXPECT_LT(((point) - (__VA_ARGS__)).Length(), 1e-3f)

class DistanceManager : public testing::Test {
 protected:
  static void SetUpTestSuite() { EnsureGuiApplication(); }
  DistanceManager() {
    ball.SetTranslation({1, 0, 10});
    texture.AddDepthObject(ball);
    manager.SetDepthTexture(&texture);
    manager.SetReceiver(&receiver);
  }

  CTestScene scene;
  KvTriangulationObject& ball = scene.Add(MakeBall(5), KvColorRGBA::c_RED);
  KvTriangulationObject& receiver = scene.Add(MakeBox({-2, -3, -1}, {20, 1, 0}), KvColorRGBA::c_RED);
  KvTextureDepthObject& texture = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvTextureDepthObject>(64, 32));
  const KvCamera& camera = texture.GetCamera();
  KvDistanceManager manager;
};

TEST_F(DistanceManager, DepthsAreTheDistancesOfRaysAlsoAfterTheReceiverMoved) {
  EXPECT_AT(camera.GetEyePt(), CbVector3f{2, -1, 5});
  EXPECT_FLOAT_EQ(camera.GetWidth(), 8 * 1.25f);  // cut to the ball, and 8 of 32 texels more
  EXPECT_FLOAT_EQ(camera.GetHeight(), 4 * 1.25f);
  EXPECT_FLOAT_EQ(camera.GetFarPlane(), 10);

  const CbMatrix4Rf frame = Place(receiver, {1, 2, 3}, 0.3f, {-2, 1, 0});
  for (const EDirection direction : {EDirection::Up, EDirection::Down}) {
    if (direction == EDirection::Down) manager.SetDirection(direction);
    const CbVector3f ahead = frame.GetRow(2) * (direction == EDirection::Up ? 1 : -1), up = frame.GetRow(1);
    const KvField2D<float> depths = texture.ReadDepths(*scene.GetDevice());
    int checked = 0;
    for (int i = 0; i < 64 * 32; ++i) {
      const CbVector3f toCentre = ball.GetTranslation() - camera.GetEyePt() -
                                  Cross(up, ahead) * ((float(i % 64) + 0.5f) / 64 - 0.5f) * camera.GetWidth() -
                                  up * (0.5f - (float(i / 64) + 0.5f) / 32) * camera.GetHeight();
      const float beside = Cross(toCentre, ahead).Length();
      if (beside > 4.5f) continue;
      ++checked;
      ASSERT_NEAR(depths.GetValue(i % 64, i / 64),
                  (Dot(toCentre, ahead) - std::sqrt(25 - beside * beside)) / camera.GetFarPlane(), 0.01f);
    }
    EXPECT_GT(checked, 300);
  }
}

TEST_F(DistanceManager, ApproximalViewsStartInTheReceiverOrBehindTheHelper) {
  manager.SetDirection(EDirection::ApproximalHigh);
  EXPECT_AT(camera.GetEyePt(), CbVector3f{2, -1, -0.5f});
  EXPECT_AT(camera.GetLookAt(), CbVector3f{2, 5, -0.5f});

  KvHermiteSplineObject helper;
  const KvCamera before = camera;
  EXPECT_TRUE(manager.SetApproximalModeHelper(helper));
  EXPECT_EQ(camera, before);  // the spline is empty
  helper.GetData()->AppendControlVertex({0, 1, 0});
  helper.GetData()->AppendControlVertex({1, 2, 0});
  helper.Update();
  EXPECT_FLOAT_EQ(camera.GetEyePt().y, 2 - 60);
  manager.SetDirection(EDirection::ApproximalLow);
  helper.SetTranslation({0, 2, 0});
  EXPECT_FLOAT_EQ(camera.GetEyePt().y, 3 + 60);
  EXPECT_FLOAT_EQ(camera.GetFarPlane(), 63 + 5);
}

TEST_F(DistanceManager, FramesTheObjectsWhereTheVisualTransformsPutThem) {
  manager.UpdateVisualTransforms(std::make_shared<KvVisualTransforms>(KvVisualTransforms::LevelMap{{&ball, 0}}));
  ball.SetTranslation({1, 0, 30});
  receiver.SetTranslation({0, 1, 0});
  EXPECT_AT(camera.GetEyePt(), CbVector3f{2, 0, 5});  // the ball is frozen, the receiver is not

  manager.UpdateVisualTransformsFull();
  EXPECT_AT(camera.GetEyePt(), CbVector3f{1.5f, -1, -5});  // both lie at the origin

  manager.ResetVisualTransforms();
  EXPECT_AT(camera.GetEyePt(), CbVector3f{2, 0, 25});
}

TEST_F(DistanceManager, TriesABusyLockAgainAndAsksForAFrame) {
  const auto lockOwner = std::make_shared<KvDataManager>();
  KvTriangulationObject far(
      std::make_shared<KvNode>("", lockOwner, std::make_shared<CTriangulation>(MakeBox({0, 0, 20}, {1, 1, 25}))));
  const KvMessageHandlerBase handler;
  manager.SetMessageHandler(&handler);
  scene.Draw();
  {
    const CLockedElsewhere lock(*lockOwner);
    texture.AddDepthObject(far);
    KvDistanceManager(manager).SetUseReceiver(false);  // posts, and is gone when that runs
    EXPECT_FLOAT_EQ(camera.GetFarPlane(), 10);
  }
  EXPECT_TRUE(ProcessEventsUntil([&] { return scene.IsRenderingInitiated(); }));
  EXPECT_FLOAT_EQ(camera.GetFarPlane(), 20);
}

class OptimizeLookAt : public testing::Test {
 protected:
  bool Run() {
    algorithm.SetInput(scene, targets, camera, lookAt);
    EXPECT_TRUE(algorithm.Compute());
    return algorithm.GetOutputLookAtPositionsVisible();
  }

  CTestScene scene;
  KvCamera& camera = scene.camera->GetCamera();
  KvMpOptimizeLookAt::Targets targets{{{1, 2, 3}, {0, 2, 0}}};
  CbVector3f lookAt;
  KvMpOptimizeLookAt algorithm;
};

TEST_F(OptimizeLookAt, InTheOpenLooksAlongTheMeanDirection) {
  EXPECT_THROW(algorithm.GetOutputLookAtPositionsVisible(), CbException);
  scene.Add(MakeBox({-5, 4, -5}, {5, 5, 9}), KvColorRGBA::c_RED).SetVisible(false);
  ASSERT_TRUE(Run());
  EXPECT_AT(camera.GetEyePt(), CbVector3f{1, 12, 3});
  EXPECT_EQ(lookAt, targets[0].first);

  targets = {{{-90, 0, 0}, {1, 0, 1}}, {{90, 0, 0}, {-1, 0, 1}}};  // further apart than the greatest distance
  ASSERT_TRUE(Run());
  EXPECT_AT(camera.GetEyePt(), CbVector3f{-90, 0, 20});
}

TEST_F(OptimizeLookAt, LooksOverAPlate) {
  const CTriangulation plate = MakeBox({-50, 5, -50}, {50, 6, 4});
  scene.Add(plate, KvColorRGBA::c_RED);
  algorithm.SetParameters({.up = {0, 0, 1}});
  ASSERT_TRUE(Run());
  RayCheck::CWorld world;
  world.Add(plate);
  EXPECT_TRUE(world.Cast({lookAt, (camera.GetEyePt() - lookAt).GetNormalized()}).empty());
  EXPECT_NEAR(camera.GetEyeDistance(), 10, 1e-3f);
}

TEST_F(OptimizeLookAt, TheWeightingTradesClearanceForTheWantedDirection) {
  scene.Add(MakeBox({-50, 5, -50}, {50, 6, 4}), KvColorRGBA::c_RED);
  // The line over the plate's near edge rises by 1 in 3.
  const float overTheEdge = std::atan2(1.0f, 3.0f);
  float before = c_pi / 2;
  for (const float weighting : {0.2f, 0.5f, 0.8f, 1.0f}) {
    algorithm.SetParameters({.weighting = weighting, .up = {0, 0, 1}});
    ASSERT_TRUE(Run()) << weighting;
    const float rise = std::asin((camera.GetEyePt() - lookAt).GetNormalized().z);
    EXPECT_GT(rise, overTheEdge) << weighting;
    EXPECT_LT(rise, before) << weighting;
    before = rise;
  }
  EXPECT_NEAR(before, overTheEdge, 0.06f);  // two texels of the wide picture
}

TEST_F(OptimizeLookAt, LeavesTheCameraWhenTheTargetIsEnclosed) {
  scene.Add(MakeBall(6), KvColorRGBA::c_RED);
  const KvCamera before = camera;
  EXPECT_FALSE(Run());
  EXPECT_EQ(camera, before);
}

struct SOcclusion : KvMpTriangulationToAmbientOcclusionValues {
  using KvMpTriangulationToAmbientOcclusionValues::generateUniforViewDirections;
};

TEST(AmbientOcclusionValues, EqualRaysAlongTheSameDirections) {
  for (const auto& [requested, count] : {std::pair(3u, 6u), {65, 66}, {66, 258}, {258, 1026}}) {
    std::vector<CbVector3f> directions;
    SOcclusion::generateUniforViewDirections(requested, directions);
    EXPECT_EQ(directions.size(), count);
  }

  const auto ball = std::make_shared<CTriangulation>(MakeBall(2, 8));
  const std::vector occluders{std::make_shared<CTriangulation>(MakeBox({-1, -4, 3}, {5, 2, 4}))};
  std::vector<float> values;
  SOcclusion algorithm;
  algorithm.SetInput(ball, values, &occluders);
  ASSERT_TRUE(algorithm.Compute());
  ASSERT_EQ(values.size(), ball->GetVertexCount());

  std::vector<CbVector3f> directions;
  SOcclusion::generateUniforViewDirections(128, directions);
  RayCheck::CWorld world;
  world.Add(*occluders[0]);
  float error = 0, most = 0;
  for (size_t vertex = 0; vertex < values.size(); ++vertex) {
    const CbVector3f& p = ball->GetPositions()[vertex];
    float expected = 0;
    for (const CbVector3f& d : directions)
      expected += world.Cast({p, d}).empty() ? 0 : std::max(Dot(p / 2, d), 0.0f) / 258;
    error += std::abs(values[vertex] - expected) / float(values.size());
    most = std::max(most, expected);
    EXPECT_NEAR(values[vertex], expected, 0.02f);
  }
  EXPECT_LT(error, 0.015f);
  EXPECT_GT(most, 0.1f);
}

TEST(AmbientOcclusionValues, AConvexBodyIsFreeAndWhatItEnclosesHasAQuarter) {
  CTriangulation mesh = MakeBall(10, 12);
  const uint32_t outer = mesh.GetVertexCount();
  Geometry::Append(mesh, MakeBall(3, 6));
  std::vector<float> values;
  SOcclusion algorithm;
  algorithm.SetInput(mesh, values);
  ASSERT_TRUE(algorithm.Compute());
  ASSERT_EQ(values.size(), mesh.GetVertexCount());
  for (size_t vertex = 0; vertex < values.size(); ++vertex) {
    if (vertex < outer) {
      EXPECT_LE(values[vertex], 0.02f);
    } else {
      EXPECT_NEAR(values[vertex], 0.25f, 0.02f);
    }
  }
}

TEST(AmbientOcclusionValues, DirectInputUsesTheNormalsThatTheMeshHas) {
  const auto ball = std::make_shared<CTriangulation>(MakeBall(2, 8));
  Geometry::ComputeNormals(*ball);
  for (CbVector3f& normal : ball->GetOrCreate(Geometry::Attributes::Normal)) normal = -normal;
  std::vector<float> values;
  SOcclusion algorithm;
  algorithm.SetFlags(SOcclusion::DirectInput);
  algorithm.SetInput(*ball, values);
  EXPECT_THROW(algorithm.Compute(), CbException) << "a borrowed mesh cannot be drawn without a copy";

  algorithm.SetInput(ball, values);
  ASSERT_TRUE(algorithm.Compute());
  ASSERT_EQ(values.size(), ball->GetVertexCount());
  for (const float value : values) EXPECT_NEAR(value, 0.25f, 0.02f);  // each looks into the ball
}

}  // namespace
