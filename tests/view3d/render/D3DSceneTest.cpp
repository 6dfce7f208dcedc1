#include <gtest/gtest.h>

#include <malloc.h>
#include <sys/resource.h>

#include <QFile>
#include <QTemporaryDir>
#include <chrono>
#include <csignal>
#include <fstream>
#include <thread>

#include "foundation/graphics/Exception.h"
#include "foundation/graphics/Timer.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/GuiApplication.h"
#include "tests/view3d/Scenes.h"
#include "view3d/controls/SceneControlStatic.h"
#include "view3d/objects/GradientObject.h"
#include "view3d/render/WaitCursor.h"

using Geometry::EPrimitiveType;

namespace {

KvTriangulationObject& AddCube(CTestScene& scene, const CbVector3f& place, float opacity = 1) {
  KvTriangulationObject& cube = scene.Add(Geometry::MakePrimitive(EPrimitiveType::Cube), KvColorRGBA::c_GOLD, opacity);
  cube.SetTranslation(place);
  return cube;
}

/// Fails its drawings with the given status. With 1 it throws, with 2 the device is gone and nothing works any more.
class CFaultyObject : public KvSceneObject {
 public:
  explicit CFaultyObject(int32_t status) : status_(status) {}
  int32_t Draw(Graphics::CDevice&, bool) override {
    if (status_ == 1) throw std::runtime_error("no");
    if (status_ == 2) throw Graphics::CException(Graphics::CException::DeviceLost, "gone");
    return status_;
  }
  int32_t EndDraw(Graphics::CDevice& device) override {
    KvSceneObject::EndDraw(device);
    if (status_ == 2) throw Graphics::CException(Graphics::CException::DeviceLost, "gone");
    return 0;
  }

 private:
  int32_t status_;
};

class CWatchedScene : public CTestScene {
 public:
  int stopped = 0, restarted = 0, exceptions = 0;

 protected:
  void onStopDevice() override { ++stopped; }
  void onRestartDevice() override { ++restarted; }
  void handleException(std::exception_ptr) override { ++exceptions; }
};

size_t GetResidentMegabytes() {
  malloc_trim(0);
  std::ifstream statm("/proc/self/statm");
  size_t total = 0, resident = 0;
  statm >> total >> resident;
  return resident * 4096 >> 20;
}

}  // namespace

TEST(Scene, DrawsOnlyWhatCanBeSeen) {
  KvD3DScene scene(std::make_unique<IMessageDisplayer>(), "Scene");
  EXPECT_TRUE(scene.Render());  // nothing to do yet
  EXPECT_TRUE(scene.Create(0, 0));
  EXPECT_FALSE(scene.Create(10, 10));
  EXPECT_TRUE(scene.Render());
  EXPECT_TRUE(scene.GetPicture().isNull());
  EXPECT_TRUE(scene.IsRenderingInitiated());

  scene.SetWindowVisible(true);
  scene.SetBackgroundColor(KvColorRGBA::c_GOLD);
  EXPECT_TRUE(scene.Render());
  EXPECT_FALSE(scene.IsRenderingInitiated());
  EXPECT_EQ(scene.GetPicture().size(), QSize(1, 1));
  EXPECT_EQ(scene.GetPicture().pixel(0, 0), KvColorRGBA::c_GOLD.value);
}

TEST(Scene, AScreenshotReplacesAFileWholeOrNotAtAll) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("picture.png");
  CTestScene scene;
  scene.Draw();
  scene.SaveScreenshot(path, Graphics::EImageFileFormat::Png);

  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full = {5, before.rlim_max};  // as if the disk had no more room
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_THROW(scene.SaveScreenshot(path, Graphics::EImageFileFormat::Png), CbException);
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, oldHandler);
  EXPECT_EQ(QImage(path).convertToFormat(QImage::Format_ARGB32), scene.GetPicture());
  EXPECT_THROW(scene.SaveScreenshot("/no such folder/picture.png", Graphics::EImageFileFormat::Png), CbException);
}

TEST(Scene, AScreenshotHasTheFormatAskedForAndNeedsAFrame) {
  using Graphics::EImageFileFormat;
  const QTemporaryDir folder;
  QFile file(folder.filePath("picture.png"));
  CTestScene scene;
  scene.SaveScreenshot(file.fileName(), EImageFileFormat::Png);
  EXPECT_FALSE(file.exists());
  scene.Draw();
  for (const auto& [format, signature] : {std::pair{EImageFileFormat::Bmp, "BM"},
                                          {EImageFileFormat::Jpeg, "\xFF\xD8"},
                                          {EImageFileFormat::Png, "\x89P"}}) {
    scene.SaveScreenshot(file.fileName(), format);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.read(2), signature);
    file.close();
  }
}

TEST(Scene, ADerivedSceneCanBringItsOwnDeviceAndDepthBuffer) {
  struct CSquareScene : KvD3DScene {
    CSquareScene() : KvD3DScene(std::make_unique<IMessageDisplayer>(), "Square") {}
    void createDevice() override {
      setDevice(std::make_unique<Graphics::CDevice>(7, 7));
      KvD3DScene::createDevice();  // has nothing left to do
      setDepthStencil(GetDevice()->GetTargets().depthStencil);
    }
    void reset(uint32_t width, uint32_t) override { KvD3DScene::reset(width, width); }
  } scene;
  scene.SetWindowVisibilityIgnored(true);
  EXPECT_THROW(scene.GetSceneGraph().GetTimer(), CbException);
  ASSERT_TRUE(scene.Create(20, 10) && scene.Render());
  EXPECT_EQ(scene.GetPicture().size(), QSize(7, 7));
  EXPECT_TRUE(scene.GetDepthStencil());
  EXPECT_GT(scene.GetSceneGraph().GetTimer().GetElapsedSeconds(), 0);
  scene.OnSize(30, 10);
  ASSERT_TRUE(scene.Render());
  EXPECT_EQ(scene.GetPicture().size(), QSize(30, 30));
  scene.Destroy();
  EXPECT_FALSE(scene.GetDepthStencil());
  EXPECT_THROW(scene.GetSceneGraph().GetTimer(), CbException);
}

TEST(Scene, ResettingTheGraphRestartsItsTimer) {
  KvD3DScene scene(std::make_unique<IMessageDisplayer>(), "Scene");
  ASSERT_TRUE(scene.Create(1, 1));
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  const auto beforeReset = std::chrono::steady_clock::now();
  scene.GetSceneGraph().Reset();
  const double elapsed = scene.GetSceneGraph().GetTimer().GetElapsedSeconds();
  EXPECT_LE(elapsed, std::chrono::duration<double>(std::chrono::steady_clock::now() - beforeReset).count());
}

TEST(Scene, EveryFailedFrameIsReportedAndTheDeviceComesBack) {
  EnsureGuiApplication();
  for (const int32_t status : {E_FAIL, E_OUTOFMEMORY, 1, 2}) {
    SCOPED_TRACE(status);
    CWatchedScene scene;
    AddCube(scene, {0, 0, 0});
    scene.LookFrom({0, 2, 0});
    const QImage before = scene.Draw();
    auto& faulty = scene.GetSceneGraph().AppendItem(std::make_unique<CFaultyObject>(status));
    EXPECT_FALSE(scene.Render());
    EXPECT_EQ(scene.exceptions, 1);
    EXPECT_EQ(scene.stopped, status == 1 ? 0 : 1);
    EXPECT_EQ(scene.IsCreated(), status != 2);

    // Half a second later it tries again by itself.
    const uint32_t frame = scene.GetFrameNumber();
    scene.GetSceneGraph().RemoveItem(faulty);
    while (scene.GetFrameNumber() == frame) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(scene.restarted, status == 2 ? 1 : 0);
    EXPECT_EQ(scene.GetPicture(), before);
  }
}

// What was computed for a device that went before it got there is computed again.
TEST(Scene, ADeviceLostBetweenTwoObjectsLeavesNoneOut) {
  struct CLosesDevice : KvSceneObject {
    int32_t Init(Graphics::CDevice& device) override {
      if (!std::exchange(lost, true)) throw Graphics::CException(Graphics::CException::DeviceLost, "gone");
      return KvSceneObject::Init(device);
    }
    bool lost = false;
  };
  CWatchedScene scene;
  scene.LookAt(AddCube(scene, {0, 0, 0}), 0);
  AddCube(scene, {1, 0, 0});
  const QImage expected = scene.Draw();
  auto& first = scene.GetSceneGraph().AppendItem(std::make_unique<CLosesDevice>());
  first.MoveToListHead();
  for (KvSceneObject* object : scene.GetSceneGraph().GetSceneObjects().GetObjectList()) object->Update();
  EXPECT_FALSE(scene.Render());
  EXPECT_EQ(scene.Draw(), expected);
}

TEST(Scene, APendingCachedUpdateSurvivesALostDevice) {
  CTestScene scene;
  KvTriangulationObject& cube = AddCube(scene, {0, 0, 0});
  scene.LookFrom({0, 2, 0});
  const KvMeshVertexBitArray none(8);
  cube.CachedUpdate(none);
  const QImage expected = scene.Draw();
  cube.CachedUpdate(none);
  scene.Destroy();
  scene.Create(80, 80);
  EXPECT_EQ(scene.Draw(), expected);
}

TEST(Scene, AModelWhoseUploadFailedIsNotLeftOut) {
  for (const bool quick : {false, true}) {
    CTestScene scene;
    KvTriangulationObject& cube = AddCube(scene, {0, 0, 0});
    scene.LookFrom({0, 2, 0});
    const QImage expected = scene.Draw();
    if (quick) {
      cube.CachedUpdate(KvMeshVertexBitArray(8));
    } else {
      cube.Update();
    }
    // The device refuses everything to a thread that does not have it.
    std::thread([&] { EXPECT_THROW(cube.Init(*scene.GetDevice()), Graphics::CException); }).join();
    EXPECT_EQ(scene.Draw(), expected) << quick;
  }
}

TEST(Scene, WithoutADeviceFramesFailAndRenderingIsNotInitiated) {
  CWatchedScene scene;
  scene.LookAt(AddCube(scene, {0, 0, 0}), 0);
  const QImage before = scene.Draw();
  scene.OnSize(1000000, 80);  // more than any device can
  EXPECT_FALSE(scene.Render());
  EXPECT_FALSE(scene.IsRenderingInitiated()) << "the owner's idle work would try again without a pause";
  scene.OnSize(80, 80);
  EXPECT_EQ(scene.Draw(), before);
}

TEST(Scene, GoesOnWithoutItsViewItems) {
  CTestScene scene;
  AddCube(scene, {0, 0, 0});
  scene.LookFrom({0, 2, 0});
  scene.Draw();
  scene.GetSceneGraph().RemoveAllViewItems();
  ASSERT_EQ(scene.GetSceneGraph().GetDefaultShader(), nullptr);
  EXPECT_EQ(scene.Draw().pixel(40, 40), scene.GetBackgroundColor().value);
}

TEST(Scene, TheCameraFollowsTheSize) {
  CTestScene scene({80, 80});
  int resized = 0;
  const CConnection connection = scene.Resized.Connect([&] { ++resized; });
  scene.OnSize(0, 100);
  scene.OnSize(120, 60);
  EXPECT_EQ(resized, 1);
  EXPECT_EQ(scene.camera->GetCamera().GetWidth(), 120);
  EXPECT_EQ(scene.Draw().size(), QSize(120, 60));
}

TEST(Scene, PicksAgainOnlyWhenSomethingChanged) {
  CTestScene scene;
  KvTriangulationObject& cube = AddCube(scene, {0, 0, 0});
  scene.LookFrom({0, 2, 0});
  const QPoint middle(40, 40);
  EXPECT_TRUE(scene.Pick(middle));
  KvPickInfo* hit = nullptr;
  EXPECT_TRUE(scene.IsSceneObjectPicked(cube, hit));
  EXPECT_TRUE(scene.IsSceneObjectPicked(scene.GetSceneGraph().GetSceneObjects(), hit));
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->GetSceneObject(), &cube);

  cube.SetTranslation({100, 0, 0});
  EXPECT_TRUE(scene.Pick(middle));  // moves do not count until the next frame
  scene.Draw();
  EXPECT_FALSE(scene.Pick(middle));
  EXPECT_FALSE(scene.Pick(middle));
  cube.SetTranslation({0, 0, 0});
  cube.SetVisible(false);
  EXPECT_FALSE(scene.Pick(middle));
  cube.SetVisible(true);
  EXPECT_TRUE(scene.Pick(middle));
  EXPECT_FALSE(scene.Pick(QPoint(0, 0)));
}

TEST(Scene, ObjectsBehindTranslucentOnesCountAsPicked) {
  for (const float opacity : {1.0f, 0.5f}) {
    CTestScene scene;
    AddCube(scene, {0, 2, 0}, opacity);
    KvTriangulationObject& behind = AddCube(scene, {0, 0, 0});
    scene.LookFrom({0, 2, 0});
    KvPickInfo* hit = nullptr;
    EXPECT_TRUE(scene.Pick(QPoint(40, 40)));
    EXPECT_EQ(scene.IsSceneObjectPicked(behind, hit), opacity < 1);
  }
}

TEST(Scene, AClickSelectsAndAClickOnNothingClearsTheSelection) {
  CTestScene scene;
  KvTriangulationObject& cube = AddCube(scene, {0, 0, 0});
  scene.LookFrom({0, 2, 0});
  scene.Draw();
  EXPECT_FALSE(scene.Select({0, 0}));
  EXPECT_FALSE(scene.IsRenderingInitiated());
  EXPECT_TRUE(scene.Select({40, 40}));
  EXPECT_TRUE(cube.IsSelected());
  EXPECT_TRUE(scene.IsRenderingInitiated());
  EXPECT_TRUE(scene.Select({0, 0}));
  EXPECT_FALSE(cube.IsSelected());

  EXPECT_TRUE(scene.Pick({40, 40}));
  cube.SetPickability(KvSceneObjectBase::EPickability::None);  // tells nobody
  EXPECT_FALSE(scene.Select({40, 40}));
}

TEST(Scene, KnowsItsCamerasByName) {
  CTestScene scene;
  scene.GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
  auto& second = scene.GetSceneGraph().AppendViewItem(std::make_unique<KvCameraObject>());
  second.SetName("second");
  EXPECT_FALSE(scene.SetActiveCamera("gradient", nullptr, false));
  EXPECT_EQ(scene.GetSceneGraph().GetActiveCameraObject(), scene.camera);
  EXPECT_TRUE(scene.SetActiveCamera("second", nullptr, false));
  EXPECT_FALSE(scene.camera->IsVisible());
  scene.GetSceneGraph().RemoveItem(second);
  EXPECT_EQ(scene.GetSceneGraph().GetActiveCameraObject(), nullptr);
  EXPECT_FALSE(scene.Pick(QPoint(40, 40)));
}

TEST(Scene, AllCamerasChangeTheirProjectionAndKeepWhatTheyShow) {
  CTestScene scene;
  auto& second = scene.GetSceneGraph().AppendItem(std::make_unique<KvCameraObject>());
  second.GetCamera().LookAt(KvBoundingSphere({1, 2, 3}, 5), 0);
  scene.GetSceneGraph().SetCameraMode(KvCamera::EProjectionMode::Orthographic);
  EXPECT_TRUE(scene.camera->GetCamera().IsOrthographic());
  EXPECT_TRUE(second.GetCamera().IsOrthographic());
  KvBoundingSphere visible;
  second.GetCamera().ComputeVisibleBoundingSphere(visible);
  EXPECT_NEAR(visible.GetRadius(), 5, 1e-3f);
}

TEST(Scene, ShowsTheWaitCursorWhileAGuardLives) {
  CTestScene scene;
  scene.SetCursorShape(ECursorShape::Hand);
  scene.SetCursorShape(ECursorShape{99});  // not registered
  EXPECT_EQ(scene.GetCursor().shape, Qt::PointingHandCursor);
  {
    const KvWaitCursor outer;
    const KvWaitCursor inner;
    EXPECT_TRUE(KvWaitCursor::IsWaitCursor());
    EXPECT_EQ(scene.GetCursor().shape, Qt::WaitCursor);
  }
  EXPECT_FALSE(KvWaitCursor::IsWaitCursor());
  EXPECT_EQ(scene.GetCursor().shape, Qt::PointingHandCursor);

  // Other threads only leave a message.
  EnsureGuiApplication();
  std::thread([] { const KvWaitCursor other; }).join();
  std::vector<Qt::CursorShape> shown;
  const CConnection connection =
      scene.CursorChanged.Connect([&](const SCursor& cursor) { shown.push_back(cursor.shape); });
  QCoreApplication::processEvents();
  EXPECT_EQ(shown, (std::vector{Qt::WaitCursor, Qt::PointingHandCursor}));
}

TEST(Scene, IsListedWhileItLives) {
  const size_t before = SceneList().scenes.size();
  std::string events;
  const CConnection added = SceneList().Added.Connect([&](KvD3DScene&) { events += "+"; });
  const CConnection removed = SceneList().Removed.Connect([&](KvD3DScene&) { events += "-"; });
  {
    const CTestScene scene;
    EXPECT_EQ(SceneList().scenes.size(), before + 1);
  }
  EXPECT_EQ(events, "+-");
  EXPECT_EQ(SceneList().scenes.size(), before);
}

TEST(Scene, WhatDidNotChangeIsNotBuiltAgain) {
  struct CCounted : KvTriangulationObject {
    using KvTriangulationObject::KvTriangulationObject;
    int32_t Init(Graphics::CDevice& device) override {
      ++built;
      return KvTriangulationObject::Init(device);
    }
    int built = 0;
  };
  CTestScene scene;
  const auto add = [&]() -> CCounted& {
    return scene.GetSceneGraph().AppendItem(std::make_unique<CCounted>(
        std::make_shared<Geometry::CTriangulation>(Geometry::MakePrimitive(EPrimitiveType::Cube))));
  };
  CCounted &changed = add(), &unchanged = add();
  scene.LookFrom({0, 2, 0});
  scene.Draw();
  scene.LookFrom({2, 2, 0});
  scene.OnSize(90, 90);
  scene.Draw();
  changed.Update();
  scene.Draw();
  EXPECT_EQ(changed.built, 2);
  EXPECT_EQ(unchanged.built, 1);
}

TEST(Scene, MemoryStaysFlat) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the sanitizers hold freed memory back";
#endif
  EnsureGuiApplication();
  const auto fill = [](CTestScene& scene) {
    AddCube(scene, {0, 0, 0});
    AddCube(scene, {0, 2, 0}, 0.5f);
    scene.GetSceneGraph().AppendViewItem(std::make_unique<KvGradientObject>());
    scene.GetSceneGraph().AppendControl(std::make_unique<KvSceneControlStatic>()).SetText("Text");
    scene.LookFrom({0, 2, 1});
  };
  const auto makeScenes = [&](int count) {
    for (int i = 0; i < count; ++i) {
      CTestScene scene;
      fill(scene);
      scene.Draw();
    }
  };
  // A leak of one small picture a frame or one device a scene would cost a multiple of it.
  constexpr size_t c_toleratedMegabytes = 16;

  // With no other scene open: some drivers keep a closed scene's programs while another one has the same.
  makeScenes(20);
  size_t before = GetResidentMegabytes();
  makeScenes(100);
  EXPECT_LE(GetResidentMegabytes(), before + c_toleratedMegabytes) << "after closing scenes";

  CTestScene scene;
  fill(scene);
  const auto resize = [&](uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
      scene.OnSize(100 + i % 50, 60 + i % 70);
      scene.Draw();
    }
  };
  resize(100);
  before = GetResidentMegabytes();
  resize(1000);
  EXPECT_LE(GetResidentMegabytes(), before + c_toleratedMegabytes) << "after resizing";
}
