#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <optional>
#include <sstream>

#include "foundation/base/DataManager.h"
#include "foundation/shapes/SurfelCollection.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/RayCheck.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Scenes.h"
#include "view3d/lines/HermiteSplineObject.h"
#include "view3d/lines/PolylineObject.h"
#include "view3d/messages/D3DSceneMessageWrapper.h"
#include "view3d/messages/GroupObjectMessageWrapper.h"
#include "view3d/messages/HermiteSplineObjectMessageWrapper.h"
#include "view3d/messages/PolylineObjectMessageWrapper.h"
#include "view3d/messages/SceneGraphMessageWrapper.h"
#include "view3d/messages/SurfelCollectionObjectMessageWrapper.h"
#include "view3d/messages/TriangulationObjectMessageWrapper.h"
#include "view3d/render/Shader.h"

namespace {

using Geometry::CTriangulation;
using EProjectionMode = KvCamera::EProjectionMode;

const CbMatrix4Rf c_groupPlace =
    CbMatrix4Rf::CreateRotation({1, 2, 3}, 0.7f) * CbMatrix4Rf::CreateTranslation({4, -2, 1});
const CbMatrix4Rf c_boxPlace = CbMatrix4Rf::CreateScaling({1, 2, 1}) * CbMatrix4Rf::CreateRotation({0, 0, 1}, 0.4f) *
                               CbMatrix4Rf::CreateTranslation({0, 3, 0});

/// A red box in a group, both moved and turned and both over a node, beside a ball without one.
struct SWorld {
  SWorld() {
    group.SetTransformation(KvTransformation(c_groupPlace));
    box.SetTransformation(KvTransformation(c_boxPlace));
    box.GetCurrentMaterial().SetProperty(0, MakePhongProperty(KvColorRGBA::c_RED));
    scene.Add(TestMeshes::MakeBall(2, 8), KvColorRGBA::c_BLUE);
    scene.LookFrom({1, 5, 2});
    scene.Draw();
  }

  /// All that the operations may change, without the addresses.
  std::string Describe() {
    std::ostringstream text;
    KvSceneGraph::ForEachSceneObject(graph.GetSceneObjects(), [&](KvSceneObject& object) {
      text << object.GetPath().toStdString() << " " << object.IsVisible() << object.GetCurrentState()
           << static_cast<int>(object.GetPickability()) << object.GetForceInit() << graph.IsSelected(object) << " "
           << object.GetRotationPivot().x << " " << object.GetWorldXform().GetTranslation().x << "\n";
      return true;
    });
    text << scene.IsRenderingInitiated() << " " << scene.camera->GetRotationPivot().x;
    return text.str();
  }
  KvCamera& Camera() { return scene.camera->GetCamera(); }

  const bool hasApplication = (EnsureGuiApplication(), true);
  const std::shared_ptr<KvDataManager> manager = std::make_shared<KvDataManager>();
  const std::shared_ptr<CTriangulation> mesh =
      std::make_shared<CTriangulation>(TestMeshes::MakeBox({0, 0, 0}, {4, 2, 3}));
  const KvNodePtr groupNode = std::make_shared<KvNode>("group", manager);
  const KvNodePtr otherNode = std::make_shared<KvNode>("other", manager);
  const KvNodePtr boxNode = std::make_shared<KvNode>("box", manager, mesh);

  CTestScene scene;
  KvSceneGraph& graph = scene.GetSceneGraph();
  KvGroupObject& group = graph.AppendItem(std::make_unique<KvGroupObject>(groupNode));
  KvGroupObject& other = graph.AppendItem(std::make_unique<KvGroupObject>(otherNode));
  KvTriangulationObject& box = group.AppendItem(std::make_unique<KvTriangulationObject>(boxNode));

  std::optional<KvSceneMessageHandler> handler{scene};
  const KvD3DSceneMessageWrapper toScene{*handler};
  const KvSceneGraphMessageWrapper toGraph{*handler};
  const KvTriangulationObjectMessageWrapper toBox{boxNode, *handler};
};

struct MessageWrapper : testing::Test, SWorld {};

}  // namespace

TEST(MessageWrappers, AWorkerDoesWhatADirectCallDoes) {
  const KvBoundingSphere sphere({3, 1, 1}, 4);
  const KvTransformation moved(CbMatrix4Rf::CreateTranslation({-2, 0, 1}));
  const struct {
    const char* name;
    std::function<void(SWorld&)> direct, wrapped;
  } steps[] = {
      {"hide", [](SWorld& w) { w.box.SetVisible(false); },
       [](SWorld& w) {
         EXPECT_TRUE(w.toBox.SetVisible(false));
         EXPECT_FALSE(w.toBox.IsVisible());
       }},
      {"show", [](SWorld& w) { w.box.SetVisible(true); },
       [](SWorld& w) {
         w.toBox.SetVisible(true);
         EXPECT_TRUE(w.toBox.IsVisible());
       }},
      {"mark", [](SWorld& w) { w.box.SetCurrentState(KvSceneObject::eOS_Marked); },
       [](SWorld& w) { w.toBox.SetCurrentState(KvSceneObject::eOS_Marked); }},
      {"select", [](SWorld& w) { w.box.Select(); },
       [](SWorld& w) {
         w.toBox.SetSelected(true);
         EXPECT_TRUE(w.toBox.IsSelected());
       }},
      {"unselect", [](SWorld& w) { w.box.Unselect(); }, [](SWorld& w) { w.toBox.SetSelected(false); }},
      {"unmark", [](SWorld& w) { w.box.SetCurrentState(KvSceneObject::eOS_Normal); },
       [](SWorld& w) { w.toBox.SetCurrentState(KvSceneObject::eOS_Normal); }},
      {"name", [](SWorld& w) { w.box.SetName("shell"); }, [](SWorld& w) { w.toBox.SetName("shell"); }},
      {"pickable", [](SWorld& w) { w.box.SetPickable(false); }, [](SWorld& w) { w.toBox.SetPickable(false); }},
      {"center", [](SWorld& w) { w.box.Center(); }, [](SWorld& w) { w.toBox.Center(); }},
      {"transform", [&](SWorld& w) { w.box.SetTransformation(moved); },
       [&](SWorld& w) { w.toBox.SetTransformation(moved); }},
      {"move", [](SWorld& w) { w.box.MoveTo(w.other); }, [](SWorld& w) { w.toBox.Move(w.otherNode); }},
      {"update",
       [](SWorld& w) {
         w.mesh->SetPosition(0, {-2, -2, -2});
         w.box.Update();
       },
       [](SWorld& w) {
         KvDataInterface<CTriangulation>(w.boxNode).GetScopedAccessWrite()->SetPosition(0, {-2, -2, -2});
         w.toBox.Update();
       }},
      {"release", [](SWorld& w) { w.box.Release(); }, [](SWorld& w) { w.toBox.Release(); }},
      {"smooth", [](SWorld& w) { w.box.SetSmoothNormalsIterations(3); },
       [](SWorld& w) { w.toBox.SetSmoothNormalsIterations(3); }},
      {"opacity", [](SWorld& w) { w.box.GetCurrentMaterial().GetProperty(0)->SetOpacity(0.25f); },
       [](SWorld& w) { w.toBox.SetOpacity(0.25f); }},
      {"look at node",
       [](SWorld& w) {
         w.scene.LookAt(w.box, 0.2f);
         w.scene.InitiateRendering();
       },
       [](SWorld& w) { w.toScene.LookAt(w.boxNode, 0.2f); }},
      {"look at sphere", [&](SWorld& w) { w.scene.LookAt(sphere, 0.1f); },
       [&](SWorld& w) { w.toScene.LookAt(sphere, 0.1f); }},
      {"projection",
       [](SWorld& w) {
         w.graph.SetCameraMode(EProjectionMode::Orthographic);
         w.scene.InitiateRendering();
       },
       [](SWorld& w) { w.toScene.SetCameraMode(EProjectionMode::Orthographic); }},
      {"ask for a frame", [](SWorld& w) { w.scene.InitiateRendering(); },
       [](SWorld& w) { w.toScene.InitiateRendering(); }},
      {"delete", [](SWorld& w) { w.other.RemoveItem(w.box); },
       [](SWorld& w) {
         w.toBox.Delete();
         w.toBox.Delete();
       }},
  };
  SWorld direct, wrapped;
  for (const auto& step : steps) {
    SCOPED_TRACE(step.name);
    const std::pair before(direct.Describe(), direct.scene.GetPicture());
    step.direct(direct);
    RunOnWorker([&] { step.wrapped(wrapped); });
    const std::string state = direct.Describe();
    EXPECT_EQ(wrapped.Describe(), state);
    RunOnWorker([&] { wrapped.toScene.Render(); });
    EXPECT_TRUE(wrapped.scene.GetPicture() == direct.scene.Draw());
    EXPECT_TRUE(before != std::pair(state, direct.scene.GetPicture())) << "the step shows nothing";
  }
}

TEST_F(MessageWrapper, GettersAnswerForTheObjectAndWithZerosWithoutIt) {
  KvTransformation transformation;
  CbMatrix4Rf world, rotation;
  CbVector3f scaling;
  KvBoundingBox3D bounds;
  KvBoundingSphere sphere;
  const auto countAnswers = [&] {
    return toBox.GetTransformation(transformation) + toBox.GetWorldXform(world) + toBox.GetWorldRotation(rotation) +
           toBox.GetWorldScaling(scaling) + toBox.GetBoundingBox(bounds) + toBox.GetBoundingSphere(sphere) +
           toGraph.Exists(boxNode);
  };
  for (CbVector3f& position : mesh->ModifyPositions()) position *= 2;  // and no Update: the bounds are stale
  RunOnWorker([&] { EXPECT_EQ(countAnswers(), 7); });
  EXPECT_TRUE(transformation.IsEqualTol(KvTransformation(c_boxPlace), 1e-5f));
  EXPECT_TRUE(KvTransformation(world).IsEqualTol(KvTransformation(c_boxPlace * c_groupPlace), 1e-5f));
  EXPECT_EQ(rotation, box.GetWorldRotation());
  EXPECT_NEAR(scaling.y, 2, 1e-5f);
  EXPECT_EQ(bounds.GetWidth(), 8);
  EXPECT_NEAR(sphere.GetRadius(), std::sqrt(29.0f), 1e-4f);
  EXPECT_NE(toGraph.Dump().find("#Triangles:   \t12"), std::string::npos);

  toBox.Delete();
  EXPECT_EQ(countAnswers(), 0);
  EXPECT_EQ(transformation.GetMatrix(), CbMatrix4Rf());
  EXPECT_EQ(world, CbMatrix4Rf{.m = {}});
  EXPECT_EQ(rotation, world);
  EXPECT_EQ(scaling, CbVector3f());
  EXPECT_FALSE(bounds.IsValid() || sphere.IsValid() || toGraph.Exists(nullptr));
}

TEST_F(MessageWrapper, PicksThePointInTheWorld) {
  for (const auto projection : {EProjectionMode::Orthographic, EProjectionMode::Perspective}) {
    toScene.SetCameraMode(projection);
    toScene.LookAt(box.GetWorldBoundingSphere(), {-1, -1, -1}, {0, 0, 1}, 0);
    EXPECT_LT((Camera().GetViewDir() - CbVector3f{-1, -1, -1}.GetNormalized()).Length(), 1e-5f);
    RayCheck::CWorld world;
    world.Add(*mesh, c_boxPlace * c_groupPlace);
    const auto hits = world.Cast(RayCheck::ViewOf(Camera()).GetRay({40, 40}));

    CbVector3f point;
    KvNodePtr node;
    RunOnWorker([&] {
      EXPECT_TRUE(toScene.Pick({40, 40}, point, node));
      EXPECT_FALSE(toScene.Pick({0, 0}, point, node));
    });
    EXPECT_LT((point - hits.at(0).point).Length(), 2 * Camera().GetPixelSize());
    EXPECT_EQ(node, boxNode);
  }
}

TEST_F(MessageWrapper, AScreenshotIsWrittenOrItsFailureReachesTheSender) {
  const QTemporaryDir folder;
  RunOnWorker([&] {
    toScene.SaveScreenshot(folder.filePath("a.png"), Graphics::EImageFileFormat::Png);
    EXPECT_THROW(toScene.SaveScreenshot(folder.filePath("missing/a.png"), Graphics::EImageFileFormat::Png),
                 CbException);
  });
  EXPECT_EQ(QImage(folder.filePath("a.png")).pixel(40, 40), scene.GetPicture().pixel(40, 40));
}

TEST_F(MessageWrapper, CreatesInvisibleObjectsBelowTheirFather) {
  const KvNodePtr inner = std::make_shared<KvNode>("inner", manager);
  const KvNodePtr line = std::make_shared<KvNode>("line", manager, std::make_shared<KvPolyline3D>());
  const KvNodePtr shell = std::make_shared<KvNode>("shell", manager, mesh);
  RunOnWorker([&] {
    EXPECT_FALSE(KvPolylineObjectMessageWrapper(shell, *handler).Create(nullptr));
    EXPECT_FALSE(KvGroupObjectMessageWrapper(std::make_shared<KvNode>("unmanaged"), *handler).Create(nullptr));
    EXPECT_FALSE(KvGroupObjectMessageWrapper(nullptr, *handler).Create(nullptr));
    EXPECT_TRUE(KvGroupObjectMessageWrapper(inner, *handler).Create(groupNode));
    EXPECT_TRUE(KvPolylineObjectMessageWrapper(line, *handler).Create(inner));
    EXPECT_TRUE(KvTriangulationObjectMessageWrapper(shell, *handler).Create(boxNode));  // which is no group
  });
  EXPECT_EQ(graph.GetSceneObjects().GetObjectCount(), 4u);
  EXPECT_EQ(graph.GetObject(line)->GetPath(), "/top level group/group object/inner/line");
  EXPECT_EQ(graph.GetObject(shell)->GetPath(), "/top level group/shell");
  EXPECT_TRUE(graph.GetObject(line)->Is(KvPolylineObject::RTTI));
  EXPECT_FALSE(graph.GetObject(inner)->IsVisible() || graph.GetObject(shell)->IsVisible());
  EXPECT_EQ(graph.GetObject(shell, &group), nullptr);
}

TEST_F(MessageWrapper, SplinesAndSurfelsAreCreatedOverDataOfTheirKind) {
  const KvNodePtr spline = std::make_shared<KvNode>("spline", manager, std::make_shared<KvHermiteSpline>());
  const KvNodePtr surfels = std::make_shared<KvNode>("surfels", manager, std::make_shared<KvSurfelCollectionBase>());
  RunOnWorker([&] {
    for (const KvNodePtr& node : {spline, surfels, boxNode}) {
      const KvHermiteSplineObjectMessageWrapper toSpline(node, *handler);
      EXPECT_EQ(toSpline.Create(nullptr), node == spline);
      EXPECT_EQ(KvSurfelCollectionObjectMessageWrapper(node, *handler).Create(nullptr), node == surfels);
      EXPECT_EQ(toSpline.RunLocking(KvMessageHermiteSplineObjectFunctions::GetFunctionDefaultUpdateInitialize()),
                node == spline);
    }
  });
  EXPECT_STREQ(graph.GetObject(surfels)->GetMaterial(KvSceneObject::eOS_Selected).GetShader(0)->GetClassName(),
               "KvEffectPhongSurfel");
}

TEST_F(MessageWrapper, LockedDataStopsNoFrameAndItsFunctionRunsOnceLater) {
  const QImage before = scene.GetPicture();
  int attempts = 0, runs = 0;
  const SLockingRunnable counting{.mailbox = handler->GetSceneMailbox(),
                                  .manager = manager,
                                  .isWanted = [&](KvD3DScene&) { return ++attempts > 0; },
                                  .work = [&](KvD3DScene&) { ++runs; }};
  box.Update();
  {
    const CLockedElsewhere locked(*manager);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(counting(scene));
    EXPECT_FALSE(toBox.RunLocking([&](KvD3DScene&, KvTriangulationObject&) { ++runs; }));
    EXPECT_FALSE(toBox.RunLocking(KvMessageTriangulationObjectFunctions::GetFunctionDefaultUpdateInitializeRender()));
    EXPECT_TRUE(scene.Draw() != before);  // without the box, which waits for its data
    ASSERT_TRUE(ProcessEventsUntil([&] { return attempts >= 4; }));
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(3 * 49));
    EXPECT_EQ(runs, 0);
  }
  ASSERT_TRUE(ProcessEventsUntil([&] { return runs == 2 && scene.IsRenderingInitiated(); }));
  bool hasWaited = false;
  handler->GetMailbox().Post([&] { hasWaited = true; }, 2 * KvDataManager::c_retryDelay);
  ASSERT_TRUE(ProcessEventsUntil([&] { return hasWaited; }));
  EXPECT_EQ(runs, 2);
  EXPECT_TRUE(scene.Draw() == before);
}

TEST_F(MessageWrapper, SeveralObjectsAreServedUnderOneLock) {
  using Wrapper = KvTriangulationObjectMessageWrapper;
  const KvNodePtr absent = std::make_shared<KvNode>("absent", manager, mesh);
  int runs = 0;
  const auto count = [&](KvD3DScene&, KvTriangulationObject&) {
    EXPECT_FALSE(std::async(std::launch::async, [&] { return manager->TryLock() != nullptr; }).get());
    ++runs;
  };
  EXPECT_FALSE(Wrapper::RunLocking(manager, {boxNode, groupNode}, *handler, count));
  EXPECT_TRUE(Wrapper::RunLocking(manager, {}, *handler, count));
  EXPECT_TRUE(Wrapper::RunLocking(manager, {boxNode, absent, boxNode}, *handler, count));
  EXPECT_EQ(runs, 2);
  scene.Destroy();
  EXPECT_FALSE(Wrapper::RunLocking(manager, {boxNode}, *handler, count));
}

// Most of all for the thread sanitizer.
TEST_F(MessageWrapper, WorkersChangeTheMeshWhileFramesAreDrawnAndTheHandlerGoes) {
  std::atomic<int> changes = 0;
  const auto work = [&] {
    KvDataInterface<CTriangulation> data(boxNode);
    while (toBox.SetVisible(true)) {
      data.GetScopedAccessWrite()->SetPosition(0, {static_cast<float>(-(++changes % 3)), 0, 0});
      toBox.RunLocking(KvMessageTriangulationObjectFunctions::GetFunctionDefaultUpdateInitializeRender(), false);
      toBox.Update();
    }
  };
  const std::jthread first(work), second(work);
  EXPECT_TRUE(ProcessEventsUntil([&] { return scene.Render() && changes > 20; }));
  handler.reset();
}

TEST(MessageWrappers, NothingRunsAfterTheSceneHasGone) {
  EnsureGuiApplication();
  std::optional<CTestScene> scene(std::in_place);
  const KvSceneMessageHandler handler(*scene);
  int runs = 0;
  KvMessageRunnableScene::Send(handler, [&](KvD3DScene&) { ++runs; });
  KvMessageRunnableScene::Post(handler, [&](KvD3DScene&) { ++runs; });
  EXPECT_EQ(runs, 1);
  scene.reset();
  RunOnWorker([&] { KvMessageRunnableScene::Send(handler, [&](KvD3DScene&) { ++runs; }); });
  EXPECT_EQ(runs, 1);
}
