#include "builder/actions/RigidBodySimulator.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <new>
#include <thread>

#include "builder/actions/ModelActions.h"
#include "builder/actions/PlatformActions.h"
#include "builder/actions/PlatformComputer.h"
#include "builder/state/VNBStateManager.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/TestOperator.h"

#ifndef __SANITIZE_ADDRESS__
static std::atomic<bool> isMemoryShortOnWorkers = false;
static const std::thread::id c_mainThread = std::this_thread::get_id();

[[gnu::noinline]] void* operator new(size_t size) {
  const bool isRefused = isMemoryShortOnWorkers && std::this_thread::get_id() != c_mainThread;
  if (void* const memory = isRefused ? nullptr : std::malloc(size)) return memory;
  throw std::bad_alloc();
}
#endif

namespace {

using Clock = std::chrono::steady_clock;

class RigidBodySimulator : public testing::Test {
 protected:
  RigidBodySimulator() {
    EnsureGuiApplication();
    State().Modify([](CVNBState& state) { state.Preferences.GetOrAddPrinter("P"); });
    platform = State().Execute(CNewPlatformAction{"Name", "P", "<Default>", ""}).platform;
    for (float x : {30.0f, 36.0f}) {
      State().Modify([&](CVNBState& state) {
        CPlatform& p = *state.FindPlatform(platform);
        auto model = std::make_unique<CModel>();
        model->Triangulation = TestMeshes::MakeBall(5);
        model->Transformation.Modify().SetTranslation({x, 25, 0});
        const QUuid id = p.AddModel(std::move(model)).UUID;
        CPlatformComputer(p).AssignModelsToLayers({id});
      });
    }
    State().Update();
    simulator.AttachPlatform(platform);
    simulator.Start();
  }
  ~RigidBodySimulator() override {
    simulator.Stop();
    State().Execute(CClosePlatformAction{platform});
    State().Update();
  }

  const CPlatform& Platform() const { return *State()->FindPlatform(platform); }
  float GetDistance() const {
    return (Platform().Models[0].GetBoundingBox().GetCenter() - Platform().Models[1].GetBoundingBox().GetCenter())
        .Length();
  }
  void SetMode(const QString& mode) {
    State().Modify([&](CVNBState& state) {
      state.FindPlatform(platform)->GUI.Settings.Modify().Set(VNB::GUISettings::Tools::Mode, mode);
    });
  }
  /// The idle loop of a view, until the condition holds or the simulation rests; false after 20 s.
  bool Run(const std::function<bool()>& condition) {
    for (const auto end = Clock::now() + std::chrono::seconds(20); Clock::now() < end;) {
      State().Update();
      const bool isRunning = simulator.Synchronize();
      State().Update();
      if (condition()) return true;
      if (!isRunning) std::this_thread::sleep_for(std::chrono::milliseconds(5));
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
  }

  QUuid platform;
  CRigidBodySimulator simulator;
};

TEST_F(RigidBodySimulator, PushesModelsApartThenSleeps) {
  const float height = Platform().Models[0].GetBoundingBox().GetMin().z;
  SetMode(VNB::GUISettings::Tools::ModeOptions::Simulate);
  ASSERT_TRUE(Run([&] { return GetDistance() > 10 && Platform().Simulation.Status->sleeping; }));
  EXPECT_TRUE(Platform().Simulation.CollisionInformation->empty());
  EXPECT_LT(GetDistance(), 12);
  for (const CModel& model : Platform().Models) {
    EXPECT_FLOAT_EQ(model.GetBoundingBox().GetMin().z, height);
    EXPECT_NEAR(model.Transformation->GetMatrix().TransformDirection({0, 0, 1}).z, 1, 1e-5f);
  }
  EXPECT_TRUE(Run([&] { return !simulator.Synchronize(); }));
}

TEST_F(RigidBodySimulator, PartsHollowShellsToo) {
  Geometry::CTriangulation shell = TestMeshes::MakeBall(5), hollow = TestMeshes::MakeBall(4.3f);
  hollow.FlipTriangles();
  Geometry::Append(shell, hollow);
  State().Modify([&](CVNBState& state) {
    for (CModel& model : state.FindPlatform(platform)->Models) model.Triangulation = shell;
  });
  SetMode(VNB::GUISettings::Tools::ModeOptions::Simulate);
  EXPECT_TRUE(Run([&] { return GetDistance() > 10; }));
}

TEST_F(RigidBodySimulator, FollowsThePickedModelAndTheOperator) {
  const QUuid id = Platform().Models[0].UUID;
  const CbVector3f grabbed = Platform().Models[0].GetBoundingBox().GetCenter();
  State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Pick, id, grabbed, {0, 0, -1}, true});
  State().Update();
  State().Dispatch(
      CPickModelAction{platform, CPickModelAction::EMode::Move, {}, grabbed + CbVector3f{20, 10, 0}, {0, 0, -1}});
  const auto isNear = [&](CbVector3f place) {
    const CbVector3f way = Platform().FindModel(id)->GetBoundingBox().GetCenter() - place;
    return std::hypot(way.x, way.y) < 0.5f;
  };
  EXPECT_TRUE(Run([&] { return isNear(grabbed + CbVector3f{20, 10, 0}); }));
  State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Release});

  // What the operator moves by other means stays where it was put.
  State().Modify([&](CVNBState& state) {
    CPlatformComputer(*state.FindPlatform(platform)).SetModelsTranslation({id}, {70, 25, 0});
  });
  EXPECT_TRUE(Run([&] { return Platform().Simulation.Status->sleeping; }));
  EXPECT_TRUE(isNear({70, 25, 0}));
}

TEST_F(RigidBodySimulator, NoModelIsPressedOverTheEdge) {
  namespace Volume = VNB::PrinterProperties::BuildVolume;
  SetMode(VNB::GUISettings::Tools::ModeOptions::Simulate);
  for (const QLatin1String contour : {Volume::ContourOptions::Rectangle, Volume::ContourOptions::Ellipse}) {
    const CModel &pushing = Platform().Models[0], &pressed = Platform().Models[1];
    State().Modify([&](CVNBState& state) {
      CPlatform& p = *state.FindPlatform(platform);
      p.Printer.Properties.Modify().Set(Volume::Contour, contour);
      for (CModel& model : p.Models) model.Triangulation = TestMeshes::MakeBox({-5, -5, -5}, {5, 5, 5});
      const float y = p.Printer.GetBuildVolume().depth / 2;
      CPlatformComputer(p).SetModelsTranslation({pushing.UUID}, {20, y, 0});
      CPlatformComputer(p).SetModelsTranslation({pressed.UUID}, {8, y, 0});
    });
    const CbVector3f grabbed = pushing.GetBoundingBox().GetCenter();
    State().Dispatch(
        CPickModelAction{platform, CPickModelAction::EMode::Pick, pushing.UUID, grabbed, {0, 0, -1}, true});
    State().Update();
    State().Dispatch(
        CPickModelAction{platform, CPickModelAction::EMode::Move, {}, grabbed - CbVector3f{10, 0, 0}, {0, 0, -1}});
    bool hasLostItsLayer = false;
    const auto runUntil = [&](const std::function<bool()>& condition) {
      return Run([&] {
        hasLostItsLayer |= pressed.LayerUUID != Platform().Layers[0].UUID;
        return condition();
      });
    };
    EXPECT_TRUE(runUntil([&] { return pushing.GetBoundingBox().GetCenter().x < 16.5f; }));
    State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Release});
    EXPECT_TRUE(runUntil([&] { return Platform().Simulation.Status->sleeping; }));
    EXPECT_FALSE(hasLostItsLayer) << contour.data();
  }
}

TEST_F(RigidBodySimulator, APickedModelLeavesOnlyWithTheMouse) {
  SetMode(VNB::GUISettings::Tools::ModeOptions::Simulate);
  const CModel& model = Platform().Models[0];
  const auto isOnLayer = [&] { return model.LayerUUID == Platform().Layers[0].UUID; };
  const CbVector3f fromAbove{0, 0.5f, -1}, fromTheFront{0, -1, 0};
  for (const CbVector3f& direction : {fromAbove, fromTheFront}) {
    SCOPED_TRACE(direction.z);
    State().Modify([&](CVNBState& state) {
      CPlatformComputer(*state.FindPlatform(platform)).SetModelsTranslation({model.UUID}, {8, 25, 0});
    });
    const CbVector3f grabbed = model.GetBoundingBox().GetCenter();
    const auto pointTo = [&](float x) {
      // A place on the line of sight that is as far from the eye as the grabbed one was, not as high.
      const CbVector3f place = CbVector3f{x, grabbed.y, grabbed.z} - direction * 60;
      State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Move, {}, place, direction});
    };
    State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Pick, model.UUID, grabbed, direction, true});
    State().Update();

    pointTo(1);  // where a half of it would be outside
    EXPECT_FALSE(Run([&] { return !isOnLayer() || Platform().Simulation.Status->sleeping; }) && !isOnLayer());
    EXPECT_LT(model.GetBoundingBox().GetMin().x, 0.2f);
    pointTo(-1);
    EXPECT_TRUE(Run([&] { return !isOnLayer(); }));
    pointTo(20);
    EXPECT_TRUE(Run(isOnLayer));
    State().Dispatch(CPickModelAction{platform, CPickModelAction::EMode::Release});
    State().Update();
  }
}

TEST_F(RigidBodySimulator, StopsAtOnce) {
  SetMode(VNB::GUISettings::Tools::ModeOptions::Simulate);
  Run([&] { return GetDistance() > 6.1f; });
  const auto start = Clock::now();
  simulator.Stop();
  EXPECT_LT(Clock::now() - start, std::chrono::seconds(1));
  EXPECT_FALSE(simulator.Synchronize());
}

}  // namespace

TEST_F(RigidBodySimulator, TellsTheViewsOfNewCollisionGeometry) {
  const auto getTrigger = [&] { return State()->FindAuxiliaryPlatformData(platform)->RefreshTrigger.ComputeHash(); };
  ASSERT_TRUE(Run([&] { return Platform().Simulation.Status->sleeping; }));
  const CStateHash before = getTrigger();
  const auto geometry = Platform().Models[0].GetCollisionGeometryCache();
  State().Modify(
      [&](CVNBState& state) { state.FindPlatform(platform)->Models[0].Triangulation = TestMeshes::MakeBall(4); });
  ASSERT_TRUE(Run([&] { return Platform().Models[0].GetCollisionGeometryCache() != geometry; }));
  EXPECT_NE(getTrigger(), before);
}

#ifndef __SANITIZE_ADDRESS__
TEST_F(RigidBodySimulator, SurvivesAFailedAllocation) {
  CTestOperator& user = CTestOperator::Install();
  ASSERT_TRUE(Run([&] { return Platform().Simulation.Status->sleeping; }));
  isMemoryShortOnWorkers = true;
  SetMode("Simulate");
  EXPECT_TRUE(Run([&] { return !user.texts.isEmpty(); }));
  isMemoryShortOnWorkers = false;
  EXPECT_TRUE(user.texts.value(0).endsWith("There is not enough memory."));

  State().Modify([&](CVNBState& state) {
    CPlatform& p = *state.FindPlatform(platform);
    p.Simulation.PickInformation = CSimulation::SPickInformation{p.Models[0].UUID, {30, 25, 8}, {0, 0, -1}};
  });
  EXPECT_TRUE(Run([&] { return GetDistance() > 9; })) << "it pushes the models apart again";
  EXPECT_EQ(user.texts.size(), 1);
  SetOperator(nullptr);
}
#endif
